/*
 * Creates the tool for a tool number and gives it its cursor. Numbers from DistanceTool on find
 * their drawing style and cursor image in one table, while the map's own pan and zoom-in get small
 * subclasses with other cursors.
 */
#include "mappage/page_tool.h"

#include "mapengine/map/editing/view_tools.h"
#include "mapengine/mapwindow/map_button.h"
#include "mappage/gis_map_tools.h"

using namespace Qt::StringLiterals;

namespace {

struct ToolInfo
{
    ToolStyle style;
    const char* cursor;
};

// Type must lie from DistanceTool to ZoomOutTool, because it becomes an index.
const ToolInfo& infoOf(int type)
{
    // The rows follow the order of PageToolType, so a new tool needs its row at the same place:
    // CircleTool, 1004, takes row 3. The assertion below compares the count, not the order.
    static const ToolInfo infos[] = {
        {STYLE_POLYLINE, "CrossDistance.png"},        {STYLE_POLYGON, "CrossArea.png"},
        {STYLE_RECTANGLE, "CrossSearchVehicles.png"}, {STYLE_CIRCLE, "CrossCircle.png"},
        {STYLE_RECTANGLE, "CrossRectangle.png"},      {STYLE_POLYGON, "CrossPolygon.png"},
        {STYLE_POLYLINE, "CrossRoute.png"},           {STYLE_POINT, "CrossZoomOut.png"}};
    static_assert(std::size(infos) == EndOfTools - DistanceTool);
    return infos[type - DistanceTool];
}

QCursor crossCursor(const char* image)
{
    constexpr int middle = 15;
    return QCursor(LoadMapImage(QLatin1StringView(image)), middle, middle);
}

/// Its hand closes while it holds the map.
class PagePan : public CPan
{
public:
    using CPan::CPan;

    void OnLButtonDown(const MapMouse& mouse) override
    {
        // The base goes first: which hand is shown depends on the points that it keeps.
        CPan::OnLButtonDown(mouse);
        UpdateCursor();
    }
    void OnLButtonUp(const MapMouse& mouse) override
    {
        CPan::OnLButtonUp(mouse);
        UpdateCursor();
    }
    void BreakDrag() override
    {
        CPan::BreakDrag();
        UpdateCursor();
    }

protected:
    std::optional<QCursor> GetCursor() const override
    {
        return QCursor(GetPoints().empty() ? Qt::OpenHandCursor : Qt::ClosedHandCursor);
    }
};

class PageZoomIn : public CGeoZoomIn
{
public:
    using CGeoZoomIn::CGeoZoomIn;

    /// Fast clicks count, too.
    void OnLButtonDblClk(const MapMouse& mouse) override { OnLButtonDown(mouse); }

protected:
    std::optional<QCursor> GetCursor() const override { return crossCursor("CrossZoomIn.png"); }
};

} // namespace

PageTool::PageTool(CGeoMap& map, PageToolType type)
    : CGeoTools(map, ToolType(type), infoOf(type).style, CURSOR_CROSS)
{
}

std::unique_ptr<CGeoTools> PageTool::Create(CGeoMap& map, int type)
{
    switch (type) {
    case TOOL_PAN:
        return std::make_unique<PagePan>(map);
    case TOOL_ZOOM_IN:
        return std::make_unique<PageZoomIn>(map);
    case DistanceTool:
    case RouteTool:
        return std::make_unique<CGisMapTools>(map, PageToolType(type));
    default:
        // Any number without a case of its own ends here, so it must be one of the page's tools
        // for infoOf to find its row.
        return std::make_unique<PageTool>(map, PageToolType(type));
    }
}

std::optional<QCursor> PageTool::GetCursor() const
{
    return crossCursor(infoOf(GetToolType()).cursor);
}
