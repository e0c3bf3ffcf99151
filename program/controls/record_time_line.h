#pragma once

#include <map>
#include <optional>

#include <QWidget>

#include "program/controls/time_axis.h"
#include "program/controls/wheel_notches.h"
#include "support/records/record_file.h"

class CPngButton;

/// A time line with a row for each window: what is recorded, coloured by its type, and a mark at the moment
/// that plays. A click chooses a moment. The wheel, or a double click on the hours, zooms; a drag moves on.
class CRecordTimeCtrl : public QWidget
{
    Q_OBJECT

public:
    explicit CRecordTimeCtrl(QWidget* parent = nullptr);

    /// Empty rows without names.
    void SetRowCount(int count);
    void SetRowName(int row, const QString& name);
    void SetRecordTypeColor(int type, const QColor& colour);
    /// The days from the one to the other, which the time line then shows from their start.
    void SetTimeRange(QDate first, QDate last);

    void SetSegments(int row, std::vector<RecordFileInfo> segments);
    void ClearSegments();
    int GetSegmentCount(int row) const;

    /// The moment that a row plays; nothing takes its mark away. It stays in view until the operator moves
    /// the time line, or zooms to where it is not.
    void SetRowTime(int row, const std::optional<QDateTime>& time);
    /// All rows play together: the mark is one line through all of them, and that of row 0.
    void SetSyncMode(bool on);
    void SelectRow(int row);

    void ReloadTexts();

    QSize sizeHint() const override { return {600, 120}; }

signals:
    /// The operator chose a moment in a row; below the rows, which all play together then, the row is -1.
    void timeChosen(int row, const QDateTime& time);
    void rowSelected(int row);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Row
    {
        QString name;
        std::vector<RecordFileInfo> segments;
        std::optional<QDateTime> position;
    };
    QRect axisRect() const;
    QRect rowRect(int row) const;
    int rowAt(QPoint point) const; ///< -1 for none
    void drawHours(QPainter& painter) const;
    void drawRow(QPainter& painter, int row) const;
    void drawMark(QPainter& painter, const QDateTime& time, const QRect& place) const;
    /// Of the row that is kept in view.
    std::optional<QDateTime> followedTime() const;
    /// Levels in, or out when negative.
    void zoom(int levels, const QDateTime& kept);
    void showZoom();

    TimeAxis axis;
    std::vector<Row> rows;
    std::map<int, QColor> colours; ///< of the types of recordings
    CPngButton* zoomIn;
    CPngButton* zoomOut;
    bool syncMode = false;
    int selected = 0;
    bool follows = true; ///< the selected row's mark is kept in view

    WheelNotches wheel;
    std::optional<QPoint> pressed;
    int draggedFrom = 0;
    bool isDragged = false;
    int hovered = -1; ///< x of the mouse in the axis; -1 when it is elsewhere
};
