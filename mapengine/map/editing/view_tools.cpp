/*
 * Moves and enlarges the view with the mouse: two tools drag the map's origin, one zooms to a
 * rectangle. For the drag tools a non-empty point list means that a drag is under way: the press
 * adds a point, and the release clears the list.
 */
#include "mapengine/map/editing/view_tools.h"

#include "mapengine/map/core/geo_map.h"

CPan::CPan(CGeoMap& map) : CGeoTools(map, TOOL_PAN, STYLE_DRAG, CURSOR_ARROW)
{
    temporary = true;
}

void CPan::OnLButtonDown(const MapMouse& mouse)
{
    press = last = mouse.point;
    map.BegineCaptureMouse();
    AddPoint(map.DevtoPJ(QPointF(mouse.point)));
}

void CPan::OnMouseMove(const MapMouse& mouse)
{
    if (mouse.buttons & Qt::MiddleButton) {
        last = mouse.point; // the left button goes on from there
        return CGeoTools::OnMouseMove(mouse);
    }
    if (!(mouse.buttons & Qt::LeftButton) || GetPoints().empty())
        return;
    // The start moves on only when the map took the offset. If a move from 100 to 103 is refused,
    // the next one at 105 offers all 5 pixels.
    if (map.OffsetOrg(mouse.point - last))
        last = mouse.point;
}

void CPan::OnLButtonUp(const MapMouse& mouse)
{
    if (GetPoints().empty())
        return;
    map.EndCaptureMouse();
    Clear();
    if (mouse.point == press)
        return map.OnMapPanClick();
    map.OnMapChanged();
    map.RedrawMap();
}

void CPan::Cancel()
{
    if (!map.GetGeoLayerList()->GetSelectLayerPtr())
        return;
    map.GetGeoLayerList()->RemoveSelect();
    map.FreshExtern();
}

CGeoPan::CGeoPan(CGeoMap& map) : CGeoTools(map, TOOL_DRAG_PAN, STYLE_DRAG, CURSOR_ARROW)
{
    temporary = true;
}

void CGeoPan::OnLButtonDown(const MapMouse& mouse)
{
    last = mouse.point;
    AddPoint(map.DevtoPJ(QPointF(mouse.point)));
}

void CGeoPan::OnMouseMove(const MapMouse& mouse)
{
    if (!(mouse.buttons & Qt::LeftButton) || GetPoints().empty() || !map.OffsetOrg(mouse.point - last))
        return;
    last = mouse.point;
    map.RedrawMap();
}

void CGeoPan::OnLButtonUp(const MapMouse&)
{
    Clear();
    map.OnMapChanged();
}

CGeoZoomIn::CGeoZoomIn(CGeoMap& map) : CGeoTools(map, TOOL_ZOOM_IN, STYLE_RECTANGLE, CURSOR_ARROW)
{
    temporary = true;
}

void CGeoZoomIn::Do()
{
    const QRectF box = QRectF(map.PJtoDev(GetPoints().front()), map.PJtoDev(GetPoints().back())).normalized();
    const QSize window = map.GetClientBound().size();
    // How often the box fits into the window; the 1 avoids dividing by zero. A window of 1000 x
    // 800 and a box of 199 x 99 give min(5, 8) = 5, and log2(5) is cut to 2 levels.
    const double fit = std::min(window.width() / (box.width() + 1), window.height() / (box.height() + 1));
    int levels = 1;
    // A box under 4 pixels both ways counts as a click and goes one level in.
    if (std::max(box.width(), box.height()) >= 4)
        levels = std::max(int(std::log2(fit)), 1);
    map.ShowLevel(map.GetCurLevel() + levels, map.DevtoPJ(box.center()));
    CGeoTools::Do();
}
