#pragma once

#include "mapengine/map/themes/grid_layer.h"

/// A picture that lies on the map: an aerial photo, say.
class MAP_EXPORT CRasterLayer : public CGridLayer
{
public:
    CRasterLayer(CGeoMap& map, const QString& name) : CGridLayer(map, name, LayerType::Raster) {}

    /// Puts the picture where its first two points (pixels) have the places given (Ds), without turning it.
    /// The file stays as it is. False, and nothing changes, when the points are too few or lie in a row.
    bool Rectifier(const std::vector<PointD>& pixels, const std::vector<PointD>& places);

protected:
    Maker maker() const override;
};
