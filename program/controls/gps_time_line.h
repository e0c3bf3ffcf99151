#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QWidget>

#include "program/controls/time_axis.h"
#include "program/controls/wheel_notches.h"
#include "support/records/device_id.h"

/// A stretch of a vehicle's recorded positions that all have a fix, or all have none.
struct GpsSegment
{
    qint64 start = 0; ///< microseconds since 1970, as the next
    qint64 end = 0;
    bool isValid = false;
};

/// Pages of vehicles on a common time axis: at which times of a day their recordings hold positions. A double
/// click on the left button zooms in, on the right one out; a drag or the wheel moves on, over the names the
/// wheel turns pages.
class CGpsInfoTimeCtrl : public QWidget
{
    Q_OBJECT

public:
    /// Finds what a vehicle has in a span of microseconds since 1970; stretches closer together than this may
    /// be one.
    using GetSamples =
        std::function<std::vector<GpsSegment>(const DeviceId& vehicle, qint64 from, qint64 to, qint64 gap)>;
    explicit CGpsInfoTimeCtrl(GetSamples samples, QWidget* parent = nullptr);

    enum class State
    {
        NotAnalysed,
        Failed, ///< or without positions
        HasPositions,
        NothingRecorded
    };
    static QColor StateColor(State state); ///< of a dot beside the words
    static QColor FixColor(bool isValid);

    struct GpsDeviceRow
    {
        DeviceId device;
        QString area;
        QString name;
        State state = State::NotAnalysed;
    };

    /// The days from the one to the other, which are then shown from their start.
    void SetTimeRange(QDate first, QDate last);
    /// In place of those before; shows the first page.
    void SetRows(std::vector<GpsDeviceRow> rows);
    /// With positions, the vehicle's samples are asked for.
    void SetDeviceState(const DeviceId& device, State state);
    /// How many rows there are of each state, in their order.
    std::array<int, 4> GetStateCounts() const;

    static constexpr int RowsPerPage = 20;
    int pageCount() const;
    int page() const { return currentPage; }
    /// Other pages than there are change nothing.
    void SetPage(int page);
    void PrevPage() { SetPage(currentPage - 1); }
    void NextPage() { SetPage(currentPage + 1); }

    void ReloadTexts() { update(); }

    QSize sizeHint() const override { return {900, 420}; }

signals:
    /// Another page is shown, or there are more or less of them.
    void pageChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void endDrag();
    QRect axisRect() const;
    QRect laneRect(int lane) const;
    const GpsDeviceRow* rowAt(int lane) const;
    void refresh(int lane);
    void refreshAll();
    void drawHead(QPainter& painter) const;
    void drawNames(QPainter& painter, int lane) const;
    void drawSegments(QPainter& painter, int lane) const;

    GetSamples samples;
    TimeAxis axis{{120, 5, 1}};
    std::vector<GpsDeviceRow> rows;
    int currentPage = 0;
    std::array<std::vector<GpsSegment>, RowsPerPage> segments; ///< of the page, as far as it is in view
    int selectedLane = -1;
    WheelNotches wheel;
    std::optional<int> draggedFrom; ///< x
    std::optional<int> hovered;     ///< x of the mouse in the axis
};
