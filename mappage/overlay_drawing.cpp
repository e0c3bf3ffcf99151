/*
 * Turns corners in degrees into window pixels and draws lines, arrows and filled rings from them,
 * cut to a box 32 pixels larger than the window on each side. Ways and arrows take a line that is
 * already in pixels, such as ToPixels returns, while an area converts its own ring. No style is
 * set here, except the white of the arrows.
 */
#include "mappage/overlay_drawing.h"

#include <QTransform>

#include "mapengine/map/core/feature_drawing.h"
#include "mappage/name_plate.h"

/// The window, and what thick lines need around it.
static QRectF viewOf(const CGeoMap& map)
{
    return QRectF(map.GetClientBound()).adjusted(-32, -32, 32, 32);
}

QPolygonF ToPixels(const CGeoMap& map, std::span<const PointD> corners)
{
    QPolygonF pixels;
    for (const PointD& corner : corners)
        pixels << map.PJtoDev(map.BLtoPJ(corner));
    return pixels;
}

void DrawWay(const CGeoMap& map, CGeoRender& render, const QPolygonF& line)
{
    DrawPieces(render, ClipLineToBox(line, viewOf(map)));
}

void DrawArrows(const CGeoMap& map, CGeoRender& render, const QPolygonF& line)
{
    const double zoom = ScreenZoom(), step = 50 * zoom;
    const QPolygonF shape{{5, 0},     {0.5, -2.25}, {0.5, -0.75}, {-5, -0.75},
                          {-5, 0.75}, {0.5, 0.75},  {0.5, 2.25}};
    double next = step / 2; // from the start of the segment
    for (int i = 1; i < line.size(); ++i) {
        const QLineF segment(line[i - 1], line[i]);
        const double length = segment.length();
        if (const auto seen = ClipSegmentToBox(segment.p1(), segment.p2(), viewOf(map)); seen && length > 0) {
            // Arrows before the seen part are skipped by arithmetic: with step 50, next 25 and a
            // part seen from pixel 130, three steps lead to 175.
            const double first = next + std::max(std::ceil((seen->first * length - next) / step), 0.0) * step;
            for (double place = first; place <= seen->second * length; place += step) {
                const QPointF middle = segment.pointAt(place / length);
                // QLineF measures angles counter-clockwise while QTransform turns clockwise on a
                // screen, hence the minus sign.
                const QTransform turned = QTransform::fromTranslate(middle.x(), middle.y())
                                              .rotate(-segment.angle())
                                              .scale(zoom, zoom);
                render.GetRender()->FillPolygon(0xFFFFFFFF, turned.map(shape));
            }
        }
        // Unseen segments count too, so that arrows keep their places on the line. With step 50,
        // next 25 and length 120, the next arrow lies 5 pixels into the following segment.
        next += std::ceil(std::max(length - next, 0.0) / step) * step - length;
    }
}

void DrawArea(const CGeoMap& map, CGeoRender& render, std::span<const PointD> ring)
{
    const QPolygonF whole = ToPixels(map, ring);
    if (whole.size() < 3 || !whole.boundingRect().intersects(viewOf(map)))
        return;
    render.BeginPath();
    render.AddPolygonPath(ClipRingToBox(whole, viewOf(map)));
    render.FillPath(whole.boundingRect());
    DrawPieces(render, ClipLineToBox(whole, viewOf(map)));
}
