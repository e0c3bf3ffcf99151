#pragma once

#include <QImage>

#include "mapengine/map/core/map_host.h"
#include "mapengine/map/core/map_view.h"

class CGeoMap;

/// The movements that go on by themselves: gliding after a push, scrolling while the mouse is held at the
/// border, and zooming from level to level.
class MAP_EXPORT MapMotion
{
public:
    explicit MapMotion(CGeoMap& map) : map(map) {}

    /// The speed is in pixels a millisecond. It dies away within some seconds.
    void Glide(double speedX, double speedY);
    void StopGliding();

    /// Scrolls as long as the mouse is at the border, or outside.
    void ScrollAt(const QPoint& mouse);
    void StopScrolling();

    /// Goes to a level in ten steps; a pixel stays where it is. While a zoom runs, goes on to the new level.
    void Zoom(int level, const QPointF& anchor);
    bool IsZooming() const { return zoomStep > 0; }
    int GetZoomLevel() const { return zoomLevel; }
    /// Arrives at once.
    void EndZoom();
    /// The last picture as it looks at this step.
    void PaintZoom(QPainter& painter, const QImage& picture) const;

    /// False for ids of others.
    bool OnTimer(int id);

private:
    void glideOn();

    CGeoMap& map;

    QPointF speed;
    QPointF rest; ///< parts of pixels not yet moved
    IMapHost::Clock::time_point lastStep;
    bool gliding = false;

    QPoint scrollStep;
    bool scrolling = false;

    int zoomStep = 0;      ///< 1 to 10; 0: no zoom
    double zoomed = 1;     ///< how much larger than the last picture
    double zoomFactor = 1; ///< of one step
    int zoomLevel = 1;     ///< where it goes
    QPointF zoomAnchor;
};
