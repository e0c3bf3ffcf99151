#include "mappage/gis_map_tools.h"

#include <QPainter>

#include "mappage/name_plate.h"
#include "mappage/object_drawing.h"
#include "mappage/tamsel_app.h"

void CGisMapTools::OnLButtonDown(const MapMouse& mouse)
{
    if (std::exchange(finished, false))
        Clear();
    if (pointAt(mouse.point) == GetPoints().end())
        CGeoTools::OnLButtonDown(mouse);
    map.FreshToolsDraw();
}

void CGisMapTools::OnLButtonDblClk(const MapMouse& mouse)
{
    if (GetToolType() != ToolType(DistanceTool))
        return CGeoTools::OnLButtonDblClk(mouse);
    finished = true;
    map.FreshToolsDraw();
}

void CGisMapTools::OnRButtonDown(const MapMouse& mouse)
{
    const auto taken = pointAt(mouse.point);
    if (taken == GetPoints().end())
        return;
    std::vector<PointD> kept = GetPoints();
    kept.erase(kept.begin() + (taken - GetPoints().begin()));
    Clear();
    for (const PointD& point : kept)
        AddPoint(point);
    map.FreshToolsDraw();
}

std::vector<PointD>::const_iterator CGisMapTools::pointAt(const QPoint& pixel) const
{
    const double reach = 12 * ScreenZoom();
    return std::ranges::find_if(GetPoints(), [&](const PointD& point) {
        const QPointF apart = map.PJtoDev(point) - pixel;
        return std::abs(apart.x()) <= reach && std::abs(apart.y()) <= reach;
    });
}

void CGisMapTools::Draw(QPainter& painter)
{
    if (GetPoints().empty())
        return;
    GIS_PRELINE path;
    path.labels = true;
    QPolygonF corners;
    for (const PointD& point : GetPoints()) {
        const PointD place = map.PJtoBL(point);
        path.points.push_back({.lng = place.x, .lat = place.y});
        corners << map.PJtoDev(point);
    }
    MeasureLine(path);

    const QPointF mouse = map.PJtoDev(map.GetCoordProvider().GetCoord());
    QPen pen(QColor(0xFF6803), ScreenZoom());
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(pen);
    painter.drawPolyline(corners);
    if (!finished) {
        pen.setColor(Qt::red);
        pen.setDashPattern({5, 2});
        painter.setPen(pen);
        painter.drawLine(corners.last(), mouse);
    }
    painter.restore();
    DrawLineLengths(map, painter, {{path.id, path}});
    if (!finished) {
        constexpr int belowCursor = 20; // above it stands the length at the point just set
        const NamePlate hint(MapText(95), NamePlate::offLine);
        painter.drawImage(mouse + QPointF(hint.corner.x(), belowCursor * ScreenZoom()), hint.image);
    }
}
