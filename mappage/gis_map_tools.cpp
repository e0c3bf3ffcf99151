#include "mappage/gis_map_tools.h"

#include <QPainter>

#include "mapengine/mapwindow/map_text.h"
#include "mappage/name_plate.h"
#include "mappage/object_drawing.h"

/// Draws a text in a yellow box above a position.
static void drawLabel(QPainter& painter, const QPointF& position, const QString& text)
{
    constexpr int fontSize = 12, above = 8; // at 96 DPI
    const double zoom = ScreenZoom();
    const int border = qRound(zoom);
    QFont font = painter.font();
    font.setPixelSize(qRound(fontSize * zoom));
    painter.setFont(font);
    QRect box({}, painter.fontMetrics().size(0, text) + QSize(4, 2) * zoom);
    box.moveCenter(position.toPoint());
    box.moveBottom(qRound(position.y() - above * zoom) - 1);
    painter.fillRect(box, QColor(0x0000FF));
    painter.fillRect(box.adjusted(border, border, -border, -border), QColor(0xFCFCDC));
    painter.setPen(QColor(0xAA5930));
    painter.drawText(box, Qt::AlignCenter, text);
}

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
    // The rim tells it from routes, which have its colour.
    painter.setPen(QPen(QColor(0xFFFFFF), 5 * ScreenZoom(), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(corners);
    painter.setPen(pen);
    painter.drawPolyline(corners);
    if (!finished) {
        pen.setColor(Qt::red);
        pen.setDashPattern({5, 2});
        painter.setPen(pen);
        painter.drawLine(corners.last(), mouse);
        constexpr int belowCursor = 46; // above it stands the length at the point just set
        drawLabel(painter, mouse + QPointF(0, belowCursor * ScreenZoom()), MapText(95));
    }
    for (int i = 0; i < corners.size(); ++i)
        drawLabel(painter, corners[i], LengthText(path, size_t(i)));
    painter.restore();
}
