#pragma once

#include "mapengine/map/editing/geo_tools.h"

class CFeature;

/// Adds a point, line or area to the map's current layer, in the map's present styles.
class MAP_EXPORT CGeoCreate : public CGeoTools
{
public:
    /// TOOL_CREATE_POINT, TOOL_CREATE_POLYLINE or TOOL_CREATE_POLYGON.
    CGeoCreate(CGeoMap& map, ToolType kind);

    void Do() override;

private:
    /// Null while points are missing.
    std::unique_ptr<CFeature> drawn() const;
};
