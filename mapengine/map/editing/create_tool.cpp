/*
 * Turns the points drawn with a tool into a point, line or polygon feature and adds it to the
 * map's current layer, as a step for the undo manager.
 */
#include "mapengine/map/editing/create_tool.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/editing/edit_commands.h"

CGeoCreate::CGeoCreate(CGeoMap& map, ToolType kind)
    : CGeoTools(map, kind,
                kind == TOOL_CREATE_POINT      ? STYLE_POINT
                : kind == TOOL_CREATE_POLYLINE ? STYLE_POLYLINE
                                               : STYLE_POLYGON,
                CURSOR_CROSS)
{
}

// Null while there are too few points: a point needs one, a line two, a polygon three.
std::unique_ptr<CFeature> CGeoCreate::drawn() const
{
    const std::vector<PointD>& points = GetPoints();
    if (style == STYLE_POINT)
        return points.empty() ? nullptr : std::make_unique<CGeoPoint>(points.front());
    CCoordSequence line;
    for (const PointD& point : points)
        line.insert(point);
    if (style == STYLE_POLYLINE)
        return points.size() < 2 ? nullptr : std::make_unique<CGeoPolyLine>(line);
    if (points.size() < 3)
        return nullptr;
    // Closes the ring: A, B, C becomes A, B, C, A.
    line.insert(PointD(points.front()));
    return std::make_unique<CGeoPolygon>(line);
}

void CGeoCreate::Do()
{
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    CGeoLayer* layer = layers.GetLayerByID(layers.GetCurLayerId());
    std::unique_ptr<CFeature> feature = drawn();
    // Without a finished shape or an editable current layer nothing changes, and the base class's
    // Do isn't reached.
    if (!feature || !layer || !layer->editable)
        return;
    // Styles are set before the feature is moved into the layer.
    feature->symbolStyle = map.symbolStyle;
    feature->labelInfo = map.labelStyle;
    if (auto step = layer->AddDrawn(std::move(feature)))
        map.GetUnReManager().AddCmd(std::move(step));
    map.RedrawMap();
    CGeoTools::Do();
}
