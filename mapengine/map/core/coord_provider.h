#pragma once

#include "mapengine/map/export.h"
#include "support/geometry/point.h"

class CFeature;
class CGeoLayer;

/// Tells tools which place the mouse means: the one under it, or a place nearby that it snaps to.
class MAP_EXPORT ICoordProvider
{
public:
    virtual ~ICoordProvider() = default;

    /// In map coordinates.
    virtual PointD GetCoord() const = 0;
    /// Hears of each feature that a redraw shows; null at its beginning.
    virtual void AddFeature(const CGeoLayer* /*layer*/, const CFeature* /*feature*/) {}
    /// All are shown now, but for those of stores that are late; the earlier ones are gone.
    virtual void RedrawDone() {}
};
