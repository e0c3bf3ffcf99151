#pragma once

#include "mapengine/map/editing/geo_tools.h"

/// The tools of a map page, beside the map's own.
enum PageToolType : int
{
    DistanceTool = 1001,
    AreaTool = 1002,
    SearchTool = 1003, ///< vehicles in a rectangle
    CircleTool = 1004,
    RectangleTool = 1005,
    PolygonTool = 1006,
    RouteTool = 1007,
    ZoomOutTool = 1008,
    EndOfTools ///< behind the last one
};

/// A tool of the page: its cursor tells what it does.
class PageTool : public CGeoTools
{
public:
    /// One of these, or the map's own TOOL_PAN or TOOL_ZOOM_IN with a cursor that tells what it does, too.
    static std::unique_ptr<CGeoTools> Create(CGeoMap& map, int type);

    PageTool(CGeoMap& map, PageToolType type);

    /// The operator is in the middle of it.
    virtual bool IsBegun() const { return !GetPoints().empty(); }

protected:
    std::optional<QCursor> GetCursor() const override;
};
