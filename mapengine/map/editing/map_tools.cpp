// What a map does with tools.

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/create_tool.h"
#include "mapengine/map/editing/measure_tools.h"
#include "mapengine/map/editing/reshape_tool.h"
#include "mapengine/map/editing/select_tool.h"
#include "mapengine/map/editing/snap_manager.h"
#include "mapengine/map/editing/view_tools.h"

/// Ends a drag under way, of whose release no tool will hear.
void CGeoMap::endDrag()
{
    EndCaptureMouse();
    EndAutoScroll();
    if (dragged.isNull())
        return;
    RedrawMap();
    OnMapChanged();
}

void CGeoMap::SetTool(std::unique_ptr<CGeoTools> newTool)
{
    endDrag();
    snapping->ForgetKept();
    tool.Set(std::move(newTool));
    FreshExtern(); // its lasting marks, in place of those of the one before
    OnToolChanged();
}

void CGeoMap::SetTool(ToolType type)
{
    switch (type) {
    case TOOL_PAN:
        return SetTool(std::make_unique<CPan>(*this));
    case TOOL_DRAG_PAN:
        return SetTool(std::make_unique<CGeoPan>(*this));
    case TOOL_ZOOM_IN:
        return SetTool(std::make_unique<CGeoZoomIn>(*this));
    case TOOL_SELECT:
        return SetTool(std::make_unique<CGeoSelect>(*this));
    case TOOL_RECT_SELECT:
        return SetTool(std::make_unique<CGeoRectSelect>(*this));
    case TOOL_CIRCLE_SELECT:
        return SetTool(std::make_unique<CGeoCircleSelect>(*this));
    case TOOL_POLY_SELECT:
        return SetTool(std::make_unique<CGeoPolySelect>(*this));
    case TOOL_CREATE_POINT:
    case TOOL_CREATE_POLYLINE:
    case TOOL_CREATE_POLYGON:
        return SetTool(std::make_unique<CGeoCreate>(*this, type));
    case TOOL_DISTANCE:
        return SetTool(std::make_unique<CGeoDistance>(*this));
    case TOOL_POLY_AREA:
        return SetTool(std::make_unique<CGeoPolyArea>(*this));
    case TOOL_RESHAPE:
        return SetTool(std::make_unique<CGeoReshape>(*this));
    case TOOL_INFO_VIEW:
        return SetTool(std::make_unique<CGeoInfoView>(*this));
    default:
        return;
    }
}

void CGeoMap::OnMapToolReset()
{
    endDrag();
    tool.Replace(std::make_unique<CPan>(*this));
    FreshExtern();
    OnToolChanged();
}

CursorType CGeoMap::SetCursorType(CursorType type)
{
    const CursorType before = tool.Get()->GetCursorType();
    tool.Get()->SetCursorType(type);
    tool.Get()->UpdateCursor();
    return before;
}

ICoordProvider& CGeoMap::GetCoordProvider() const
{
    return coordProvider ? *coordProvider : *snapping;
}

void CGeoMap::BegineCaptureMouse()
{
    if (!std::exchange(mouseCaptured, true))
        host->CaptureMouse(true);
}

void CGeoMap::EndCaptureMouse()
{
    if (std::exchange(mouseCaptured, false))
        host->CaptureMouse(false);
}
