#pragma once

#include <optional>
#include <vector>

#include <QPainter>

#include "program/controls/cu_dialog.h"
#include "support/records/device_node.h"

class CPngButton;

/// Writes the strip above a picture from left to right, as far as there is room.
class StripWriter
{
public:
    StripWriter(QPainter& painter, const QRect& room);

    void drawIcon(const QPixmap& icon);
    /// A recording is under way.
    void drawRecordingDot();
    void write(const QString& text, const QColor& colour);

    int room() const { return place.width(); }
    /// What a text takes with the gap behind it.
    int widthOf(const QString& text) const;

private:
    QPainter& painter;
    QRect place; ///< still free
};

/// A window of a WindowGrid: a strip with what is shown and buttons, and the picture below. It tells the grid
/// what the operator does with it.
class GridWindow : public CCuDialog
{
    Q_OBJECT

public:
    /// Takes over what shows the picture.
    explicit GridWindow(QWidget* picture);

    /// What is shown, or is about to be; with an empty GUID when nothing is.
    virtual const VideoRequest& GetVideoRequest() const = 0;
    bool isPlaying() const { return !GetVideoRequest().GUID.isEmpty(); }
    virtual void SetSound(bool /*on*/) {}
    /// An alarm colours the strip and makes the window's frame blink.
    void SetAlarm(bool alarm);
    bool HasAlarm() const { return hasAlarm; }

    /// The window's number, from 0, which it shows when it is empty.
    void SetIndex(int index);
    int index() const { return number; }
    void SetSelected(bool selected);
    void SetFullView(bool full) { fullView = full; }
    void ShowStrip(bool show);
    /// Whether the operator can drag it to another place.
    void SetMovable(bool movable) { isMovable = movable; }

signals:
    /// The operator turned to this window.
    void pressed();
    /// To fill the grid with it, or to take it back to its place.
    void enlarge();
    /// The operator dragged it to this place on the screen.
    void moved(QPoint screen);
    void channelChanged();
    /// From the menu, in full view.
    void toggleTitles();
    void toggleFullScreen();

protected:
    /// At the right end of the strip, behind those before.
    CPngButton* addButton(const QString& image);
    virtual void writeStrip(StripWriter& strip) const = 0;
    void updateStrip();
    bool isFullView() const { return fullView; }
    /// Of names in the strip.
    QColor nameColour() const;

    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    bool hasStrip() const { return stripShown && !collapsed; }
    void layOut();
    bool endDrag();

    QWidget* const picture;
    std::vector<CPngButton*> buttons;
    int number = 0;
    bool isSelected = false;
    bool hasAlarm = false;
    bool fullView = false;
    bool stripShown = true;
    bool collapsed = false; ///< the operator put the strip away
    bool isMovable = true;
    std::optional<QPoint> dragStart;
    bool isDragged = false;
};
