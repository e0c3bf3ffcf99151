#include "mappage/page_tool.h"

#include "mappage/gis_map_tools.h"
#include "mappage/map_button.h"

using namespace Qt::StringLiterals;

namespace {

struct ToolInfo
{
    ToolStyle style;
    const char* cursor;
};

const ToolInfo& infoOf(int type)
{
    static const ToolInfo infos[] = {
        {STYLE_POLYLINE, "CrossDistance.png"},        {STYLE_POLYGON, "CrossArea.png"},
        {STYLE_RECTANGLE, "CrossSearchVehicles.png"}, {STYLE_CIRCLE, "CrossCircle.png"},
        {STYLE_RECTANGLE, "CrossRectangle.png"},      {STYLE_POLYGON, "CrossPolygon.png"},
        {STYLE_POLYLINE, "CrossRoute.png"},           {STYLE_POINT, "CrossZoomOut.png"}};
    return infos[type - DistanceTool];
}

} // namespace

PageTool::PageTool(CGeoMap& map, PageToolType type)
    : CGeoTools(map, ToolType(type), infoOf(type).style, CURSOR_CROSS)
{
}

std::unique_ptr<CGeoTools> PageTool::Create(CGeoMap& map, PageToolType type)
{
    if (type == DistanceTool || type == RouteTool)
        return std::make_unique<CGisMapTools>(map, type);
    return std::make_unique<PageTool>(map, type);
}

std::optional<QCursor> PageTool::GetCursor() const
{
    constexpr int middle = 15;
    return QCursor(LoadMapImage(QLatin1StringView(infoOf(GetToolType()).cursor)), middle, middle);
}
