/*
 * Paints the feedback of snapping over the map: a small cross on each tracked point and, while
 * isNearHeld agrees, the held candidate's guide lines, distances and a mark whose shape tells the
 * mode. Draw only reads what the manager has found and converts map points with PJtoDev at each
 * call, so marks follow the current view. drawDistance shares its painter, and its font change is
 * undone by Draw's final restore.
 */
#include <QPainter>
#include <QPainterPath>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/snap_manager.h"
#include "support/base/text.h"

void CSnapManager::Draw(QPainter& painter) const
{
    if (!isSnapping())
        return;
    // Offsets and widths below are multiplied by this zoom: at a zoom of 2 a mark reaches 8 * 2 =
    // 16 device pixels from its middle.
    const double pixel = CRenderManager::m_RenderContex.Zoom(), size = markSize * pixel;
    const QColor orange(255, 128, 0), rim(255, 255, 255, 200);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    // The light rim makes marks clear on streets and satellite pictures.
    const auto draw = [&](const QPainterPath& path, double width, bool dashed = false) {
        // The wider rim comes first and the orange covers its middle, which leaves one scaled
        // pixel of rim on each side.
        for (const auto& [color, line] : {std::pair(rim, width + 2), {orange, width}}) {
            QPen pen(color, line * pixel, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
            // Dividing by the width keeps the dashes of both passes in step: for a width of 1.5
            // the rim is 3.5 wide, and 6 / 3.5 of its widths are again 6 pixels.
            if (dashed)
                pen.setDashPattern({6 / line, 4 / line}); // counted in widths of the line
            painter.setPen(pen);
            painter.drawPath(path);
        }
    };
    const auto lines = [](std::initializer_list<QLineF> all) {
        QPainterPath path;
        for (const QLineF& line : all) {
            path.moveTo(line.p1());
            path.lineTo(line.p2());
        }
        return path;
    };
    const auto polyline = [](std::initializer_list<QPointF> points) {
        QPainterPath path;
        path.addPolygon(QPolygonF(points));
        return path;
    };
    const auto square = [](const QPointF& middle, double half) {
        QPainterPath path;
        path.addRect(SquareAround(middle, half));
        return path;
    };
    const auto cross = [&](const QPointF& middle, double half) {
        const QPointF down(half, half), up(half, -half);
        return lines({{middle - down, middle + down}, {middle - up, middle + up}});
    };
    const auto rightAngle = [&](const QPointF& middle) {
        return polyline(
            {middle + QPointF(-size, -size), middle + QPointF(-size, size), middle + QPointF(size, size)});
    };

    for (const auto& [point, candidate] : tracked) {
        const QPointF at = map.PJtoDev(point), side(4 * pixel, 0), up(0, 4 * pixel);
        draw(lines({{at - side, at + side}, {at - up, at + up}}), 1);
    }
    if (held && isNearHeld()) {
        const QPointF at = map.PJtoDev(held->point);
        for (const SnapSegment& segment : held->segments) {
            // A tracking segment is a guide from a to b that belongs to the point c; the mark at c
            // tells its kind.
            if (segment.IsTracking()) {
                draw(lines({{map.PJtoDev(segment.a), map.PJtoDev(segment.b)}}), 1.5, true);
                const QPointF from = map.PJtoDev(segment.c), across(size, 0), beside(0, 3 * pixel);
                if (segment.kind == SnapSegment::Perpendicular)
                    draw(rightAngle(from), 2);
                else if (segment.kind == SnapSegment::Parallel)
                    draw(lines({{from - across - beside, from + across - beside},
                                {from - across + beside, from + across + beside}}),
                         2);
                else
                    draw(square(from, size), 2);
            }
            // Beside a short way there is no room.
            const PointD& end = segment.IsTracking() ? segment.c : segment.a;
            // A guide gets one number, from the held point to c. A plain edge gets two, to its
            // ends a and b, and only when held by SNAP_NEAREST.
            if (!showDistance || QLineF(at, map.PJtoDev(end)).length() <= 50 * pixel ||
                !(segment.IsTracking() || held->type == SNAP_NEAREST))
                continue;
            drawDistance(painter, held->point, end);
            if (!segment.IsTracking())
                drawDistance(painter, held->point, segment.b);
        }
        const QPointF corner(size, size), side(size, 0), down(0, size);
        switch (held->type) {
        case SNAP_VERTEX:
            draw(square(at, size), 2);
            break;
        case SNAP_MIDPOINT:
            // Top, bottom right, bottom left and top again, as device y grows downwards: a closed
            // triangle.
            draw(polyline({at - down, at + corner, at + down - side, at - down}), 2);
            break;
        case SNAP_INTERSECTION:
            draw(cross(at, size), 2);
            break;
        case SNAP_PERPENDICULAR:
            draw(rightAngle(at), 2);
            break;
        case SNAP_NEAREST:
            // Thin diagonals with a thick top and bottom edge form an hourglass.
            draw(cross(at, size), 1);
            draw(lines({{at - corner, at - down + side}, {at + down - side, at + corner}}), 2);
            break;
        default:
            draw(cross(at, 5 * pixel), 1);
        }
    }
    painter.restore();
}

// The number is measured between the map points, so zooming doesn't change it; only the place of
// its box comes from device points.
void CSnapManager::drawDistance(QPainter& painter, const PointD& from, const PointD& to) const
{
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    const QLineF way(map.PJtoDev(from), map.PJtoDev(to));
    QFont font = painter.font();
    font.setPixelSize(qRound(13 * pixel));
    painter.setFont(font);
    const QString text = fillText(distance, {from.Distance(to)});
    QRectF box(QPointF(), QSizeF(painter.fontMetrics().size(0, text)));
    box.moveCenter(way.center());
    painter.setPen(QPen(QColor(0x808080), pixel));
    painter.setBrush(Qt::white);
    painter.drawRect(box.adjusted(-pixel, -2 * pixel, pixel, 2 * pixel));
    painter.setPen(QColor(0x404040));
    painter.drawText(box, Qt::AlignCenter, text);
    // drawPath fills with the current brush, so a white one left here would cover the map inside
    // the next mark.
    painter.setBrush(Qt::NoBrush);
}
