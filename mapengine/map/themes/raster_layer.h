#pragma once

#include "mapengine/map/core/geo_layer.h"

/// A picture that lies on the map: an aerial photo, say.
class MAP_EXPORT CRasterLayer : public CGeoLayer
{
public:
    CRasterLayer(CGeoMap& map, const QString& name) : CGeoLayer(map, name, LayerType::Raster) {}
};
