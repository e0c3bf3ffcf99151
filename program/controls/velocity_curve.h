#pragma once

#include <optional>
#include <vector>

#include <QWidget>

#include "mappage/tamsel.h"
#include "program/controls/time_axis.h"
#include "program/controls/wheel_notches.h"

class CPngButton;
class QScrollBar;

/// The speed of a vehicle over the time, in the colours that its track has on the map. The wheel, or a double
/// click on the hours, zooms; a drag moves on.
class CVelocityCurveCtrl : public QWidget
{
    Q_OBJECT

public:
    explicit CVelocityCurveCtrl(QWidget* parent = nullptr);

    void SetInfo(const GIS_TRACK_SEGMENT& colors);
    /// The days from the one to the other, which are then shown from their start.
    void SetTimeRange(QDate first, QDate last);

    /// Those of a second time are left out.
    void AddPoints(const std::vector<PuGpsInfo_t>& positions);
    void ClearPoints();
    size_t pointCount() const { return points.size(); }

    /// The moment that is played: marked on the curve, and kept in view until the operator moves it.
    void SetCurrentTime(const std::optional<QDateTime>& time);
    /// A pixel for each km/h, so that high speeds are scrolled to; else all speeds fit.
    void SetFixedMode(bool on);

    void ReloadTexts();

    QSize sizeHint() const override { return {600, 120}; }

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
    struct Point
    {
        qint64 time; ///< microseconds since 1970
        float speed; ///< km/h
    };
    QRect plot() const;
    double pixelsPerKm() const;
    double yOf(double speed) const;
    /// Levels in, or out when negative.
    void zoom(int levels, const QDateTime& kept);
    void placeScrollBar();
    std::vector<Point> pointsInView(bool& isReduced) const;
    void drawScales(QPainter& painter) const;
    void drawCurve(QPainter& painter) const;
    void drawCurrent(QPainter& painter) const;
    void drawLegend(QPainter& painter) const;
    void drawMouse(QPainter& painter) const;

    TimeAxis axis{{120, 60, 30, 15, 10, 5, 1}};
    std::vector<Point> points; ///< in the order of time
    GIS_TRACK_SEGMENT colors;
    std::optional<QDateTime> current;
    bool follows = true;
    bool isFixed = true;

    CPngButton* zoomIn;
    CPngButton* zoomOut;
    CPngButton* fixed;
    QScrollBar* speeds;
    WheelNotches wheel;
    std::optional<int> draggedFrom; ///< x
    std::optional<QPoint> mouse;    ///< in the plot, or above or below it
};
