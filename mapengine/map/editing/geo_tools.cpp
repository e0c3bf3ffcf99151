#include "mapengine/map/editing/geo_tools.h"

#include <QPainter>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/map_cursors.h"
#include "mapengine/map/editing/snap_manager.h"

CGeoTools::CGeoTools(CGeoMap& map, ToolType type, ToolStyle style, CursorType cursor)
    : map(map), style(style), type(type), cursor(cursor)
{
}

CGeoTools::~CGeoTools() = default;

void CGeoTools::UpdateCursor() const
{
    IMapHost* host = map.GetHost();
    if (!host)
        return;
    if (panning)
        host->SetMapCursor(Qt::ClosedHandCursor);
    else if (const auto wanted = GetCursor())
        host->SetMapCursor(*wanted);
}

std::optional<QCursor> CGeoTools::GetCursor() const
{
    return MapCursor(cursor);
}

void CGeoTools::AddPoint(const PointD& point)
{
    points.push_back(point);
    map.GetSnapManager().Keep(point);
}

void CGeoTools::PopPoint()
{
    if (points.empty())
        return;
    points.pop_back();
    map.FreshToolsDraw();
}

bool CGeoTools::MovePoints(const PointMove& move)
{
    if (previous && !previous->MovePoints(move))
        previous->Clear();
    return std::ranges::all_of(points, move);
}

// Collecting points

void CGeoTools::OnMouseMove(const MapMouse& mouse)
{
    if (panning && mouse.buttons & Qt::MiddleButton) {
        map.OffsetOrg(mouse.point - lastMouse.toPoint());
    } else {
        if (!points.empty())
            map.UpdateAutoScroll(mouse.point);
        if (!points.empty() || cursor == CURSOR_NONE)
            map.FreshToolsDraw();
    }
    lastMouse = mouse.point;
}

void CGeoTools::OnLButtonDown(const MapMouse& mouse)
{
    AddPoint(map.GetCoordProvider().GetCoord());
    lastMouse = mouse.point;
    if (style == STYLE_POINT) {
        Do();
        Clear();
    } else if (capturesMouse || (style != STYLE_POLYLINE && style != STYLE_POLYGON)) {
        map.BegineCaptureMouse();
    }
}

void CGeoTools::OnLButtonUp(const MapMouse&)
{
    if (points.empty() || !isDragged())
        return;
    AddPoint(map.GetCoordProvider().GetCoord());
    map.EndCaptureMouse();
    Do();
    finish();
}

void CGeoTools::OnLButtonDblClk(const MapMouse&)
{
    if (points.empty())
        return;
    map.EndCaptureMouse();
    Do();
    finish();
}

void CGeoTools::finish()
{
    Clear();
    map.FreshToolsDraw();
    map.EndAutoScroll();
}

void CGeoTools::BreakDrag()
{
    if (isDragged())
        Clear();
    if (std::exchange(panning, false))
        UpdateCursor();
}

void CGeoTools::Do()
{
    if (!points.empty())
        map.OnToolDone();
}

void CGeoTools::Cancel()
{
    map.OnToolCancel();
    map.EndCaptureMouse();
    finish();
    if (temporary && previous)
        map.SetTool(std::move(previous));
    else
        map.OnMapToolReset();
    map.FreshToolsDraw();
}

// Dragging the map

void CGeoTools::OnMButtonDown(const MapMouse& mouse)
{
    panning = true;
    lastMouse = mouse.point;
    map.BegineCaptureMouse();
    UpdateCursor();
}

void CGeoTools::OnMButtonUp(const MapMouse&)
{
    if (!std::exchange(panning, false))
        return;
    UpdateCursor();
    map.EndCaptureMouse();
    map.OnMapChanged();
    map.RedrawMap();
}

// What is being collected

void CGeoTools::Draw(QPainter& painter)
{
    if (panning)
        return;
    lastMouse = map.PJtoDev(map.GetCoordProvider().GetCoord()); // it may have snapped
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    painter.save();
    if (cursor == CURSOR_NONE) {
        const QPointF right(20 * pixel, 0), down(0, 20 * pixel);
        painter.setCompositionMode(QPainter::CompositionMode_Difference);
        painter.setPen(QPen(Qt::white, pixel, Qt::SolidLine, Qt::FlatCap));
        painter.drawLines(
            {QLineF(lastMouse - right, lastMouse + right), QLineF(lastMouse - down, lastMouse + down)});
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    if (rubberBand && !points.empty() && style != STYLE_POINT) {
        QPolygonF corners;
        for (const PointD& point : points)
            corners << map.PJtoDev(point);
        corners << lastMouse;
        const QPen pen(QColor(0, 0, 0x80), pixel);
        const QColor fill(0, 0, 0xe9, 0x20);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(pen);
        switch (style) {
        case STYLE_POLYGON:
            if (corners.size() < 3) {
                painter.drawPolyline(corners);
                break;
            }
            painter.setPen(Qt::NoPen);
            painter.setBrush(fill);
            painter.drawPolygon(corners);
            break;
        case STYLE_RECTANGLE:
            painter.setBrush(fill);
            painter.drawRect(QRectF(corners[0], corners[1]).normalized());
            break;
        case STYLE_CIRCLE: {
            const double radius = QLineF(corners[0], corners[1]).length();
            painter.drawLine(corners[0], corners[1]);
            painter.setBrush(fill);
            painter.drawEllipse(corners[0], radius, radius);
            break;
        }
        default:
            painter.drawPolyline(corners);
        }
    }
    painter.restore();
}
