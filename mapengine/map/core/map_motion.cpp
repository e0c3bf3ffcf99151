/*
 * Moves the map in timer ticks for as long as a glide, a scroll or a zoom lasts. A start sets the
 * state and a host timer, OnTimer hands the ticks on, and the end stops the timer and calls
 * OnMapChanged once. Gliding and scrolling shift the map itself at each tick. A zoom only
 * stretches the last picture, until EndZoom moves the map to the new level.
 */
#include "mapengine/map/core/map_motion.h"

#include <QPainter>

#include "mapengine/map/core/geo_map.h"

namespace {

constexpr int zoomSteps = 10;

} // namespace

// Gliding

void MapMotion::Glide(double speedX, double speedY)
{
    speed = {speedX, speedY};
    rest = {};
    lastStep = map.host->Now();
    gliding = true;
    map.host->StartMapTimer(PanTimer, 12);
}

void MapMotion::StopGliding()
{
    // Cleared first, so that a second call does nothing.
    if (!std::exchange(gliding, false))
        return;
    map.host->StopMapTimer(PanTimer);
    map.OnMapChanged();
}

void MapMotion::glideOn()
{
    using Milliseconds = std::chrono::duration<double, std::milli>;
    const auto now = map.host->Now();
    const double passed = Milliseconds(now - std::exchange(lastStep, now)).count();
    // Loses a thousandth of itself for each millisecond passed. A pause of a second or more gives
    // 0, not a speed backwards.
    speed *= std::max(1 - passed / 1000, 0.0);
    // Only whole pixels are moved: at 1 pixel a millisecond, a tick of 12 ms gives 0.988 * 12 =
    // 11.856, so 11 are moved and 0.856 is kept for the next tick. A tick without a whole pixel in
    // either direction ends the glide.
    rest += speed * passed;
    const QPoint step(int(rest.x()), int(rest.y()));
    if (step.isNull())
        return StopGliding();
    rest -= step;
    map.moveBy(step);
}

// Scrolling

void MapMotion::ScrollAt(const QPoint& mouse)
{
    constexpr int border = 5, step = 100; // pixels
    const QRect inner = map.GetClientBound().adjusted(border, border, -border, -border);
    // In a window 800 wide, x above 794 gives -100 and x below 5 gives 100.
    const auto away = [](int position, int first, int last) {
        return position > last ? -step : position < first ? step : 0;
    };
    scrollStep = {away(mouse.x(), inner.left(), inner.right()), away(mouse.y(), inner.top(), inner.bottom())};
    if (scrollStep.isNull())
        StopScrolling();
    else if (!std::exchange(scrolling, true))
        map.host->StartMapTimer(ScrollTimer, 50);
}

void MapMotion::StopScrolling()
{
    if (!std::exchange(scrolling, false))
        return;
    map.host->StopMapTimer(ScrollTimer);
    map.OnMapChanged();
}

// Zooming

void MapMotion::Zoom(int level, const QPointF& anchor)
{
    level = std::max(level, map.GetMinVisibleLevel());
    if (level > map.GetLevelCount() || level == map.GetCurLevel())
        return;
    StopGliding();
    if (!IsZooming()) {
        zoomed = 1;
        map.host->StartMapTimer(ZoomTimer, 20);
    }
    // What is left of the way, in ten equal factors: doubling takes 2^(1/10), about 1.072, a tick.
    // It counts from the size seen now, so the picture doesn't jump when a running zoom gets a new
    // level.
    zoomFactor = std::pow(map.GetLevelScale(level) / (zoomed * map.view.place.scaleX), 1.0 / zoomSteps);
    zoomStep = 1;
    zoomAnchor = anchor;
    zoomLevel = level;
}

void MapMotion::EndZoom()
{
    if (!IsZooming())
        return;
    zoomStep = 0;
    map.host->StopMapTimer(ZoomTimer);
    // The place is still that of the old level, so ToMap finds the map point under the anchor, and
    // that point stays there.
    map.moveTo(zoomLevel, map.view.place.ToMap(zoomAnchor), zoomAnchor);
    map.OnMapChanged();
}

void MapMotion::PaintZoom(QPainter& painter, const QImage& picture) const
{
    const QRectF all(picture.rect());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRectF(zoomAnchor + (all.topLeft() - zoomAnchor) * zoomed, all.size() * zoomed),
                      picture);

    // Four corners close in on the anchor, or open.
    const bool closer = zoomFactor > 1;
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    // During a zoom this runs from 0 to 9: the corners go from 20 to 56 pixels beside the anchor
    // on the way in, from 60 to 24 on the way out.
    const double step = zoomStep - 1, inward = closer ? -pixel : pixel;
    const QPointF corner =
        closer ? QPointF(20 + 4 * step, 15 + 3 * step) : QPointF(60 - 4 * step, 45 - 3 * step);
    painter.setPen(QPen(QColor(255, 0, 0), 2 * pixel, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    for (const QPointF side : {QPointF(1, 1), QPointF(-1, 1), QPointF(-1, -1), QPointF(1, -1)}) {
        const QPointF at = zoomAnchor + pixel * QPointF(side.x() * corner.x(), side.y() * corner.y());
        painter.drawPolyline(
            QPolygonF{at + QPointF(inward * side.x() * 6, 0), at, at + QPointF(0, inward * side.y() * 4)});
    }
}

// A tick that comes after its movement has ended still counts as handled.
bool MapMotion::OnTimer(int id)
{
    switch (id) {
    case PanTimer:
        if (gliding)
            glideOn();
        return true;
    case ScrollTimer:
        if (scrolling)
            map.moveBy(scrollStep);
        return true;
    case ZoomTimer:
        if (IsZooming()) {
            zoomed *= zoomFactor;
            // The tenth tick makes it 11 and arrives; the nine before only repaint.
            if (++zoomStep > zoomSteps)
                EndZoom();
            else
                map.FreshToolsDraw();
        }
        return true;
    default:
        return false;
    }
}
