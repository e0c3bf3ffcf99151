#include "mappage/page_tool.h"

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

PageTool::PageTool(CGeoMap& map, PageToolType type, ToolStyle style)
    : CGeoTools(map, ToolType(type), style, CURSOR_CROSS)
{
}

std::unique_ptr<CGeoTools> PageTool::Create(CGeoMap& map, PageToolType type)
{
    return std::unique_ptr<CGeoTools>(new PageTool(map, type, infoOf(type).style));
}

std::optional<QCursor> PageTool::GetCursor() const
{
    constexpr int middle = 15;
    return QCursor(LoadMapImage(QLatin1StringView(infoOf(GetToolType()).cursor)), middle, middle);
}
