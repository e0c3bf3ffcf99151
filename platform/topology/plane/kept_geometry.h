#pragma once

#include "platform/topology/plane/arrangement.h"
#include "platform/topology/topo_geometry.h"

/// Which places of the plane an operation keeps, by the shapes there.
struct Kept
{
    bool first = false;  ///< where only the first shape lies
    bool second = false; ///< where only the second lies
    bool both = false;

    bool operator()(int shapes) const
    {
        return shapes == 1 ? first : shapes == 2 ? second : shapes == 3 && both;
    }
};

/// The kept places as one geometry: polygons (faces grown together where they share an edge; every ring
/// passes each of its places once), the lines that are no part of them, whole between the places where
/// something else meets them, and the points that are no part of either. Null when nothing is kept. Where a
/// ring runs out and back, that spike matters only when there is nothing else, or when asked for.
std::unique_ptr<CTopoGeometry> keptGeometry(const Arrangement& plane, const Kept& kept,
                                            bool withSpikes = false);

/// The polygons alone.
std::unique_ptr<CTopoGeometry> keptPolygons(const Arrangement& plane, const Kept& kept);

/// The answer of an operation that failed.
TopoResult notComputed();
