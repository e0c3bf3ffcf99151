#pragma once

#include <QBasicTimer>
#include <QWidget>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/mapwindow/export.h"

/// A window that is a map: what every map window derives from. The mouse drives the map's tool, the wheel
/// zooms around the mouse.
///
/// The map counts in pixels of the screen, the window in its own, which may be larger. A window that moves to
/// a screen of another resolution goes on to show the same.
class MAPWINDOW_EXPORT MapWidget : public QWidget, private IMapHost, public CGeoMap
{
    Q_OBJECT

public:
    explicit MapWidget(QWidget* parent = nullptr);

    /// The map's pixel at a position of the window.
    QPointF ToMapPixel(const QPointF& position) const { return position * devicePixelRatioF(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* window, QEvent* event) override;
    bool MovePointer(const QPoint& pixel) override;

    /// The part of the window that the map fills: all of it.
    virtual QRectF GetMapArea() const { return rect(); }
    /// Has the map follow the window's size and screen.
    void fitScreen();

private:
    void RepaintMap(const QRect& area) override;
    void StartMapTimer(int id, int milliseconds) override;
    void StopMapTimer(int id) override;
    void SetMapCursor(const QCursor& cursor) override { setCursor(cursor); }
    void CaptureMouse(bool on) override;
    void UseResolution() override;

    MapMouse toMap(const QMouseEvent& event) const;

    std::map<int, QBasicTimer> timers;
    double ratio;      ///< pixels of the screen for one of the window
    int wheelRest = 0; ///< turned, but not yet a whole level
};
