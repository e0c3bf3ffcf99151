#pragma once

#include "mapengine/topology/plane/arrangement.h"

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

/// The kept faces, grown together where they share an edge. Exteriors run clockwise, holes counter-clockwise,
/// and every ring passes each of its places once.
std::vector<Parts::Polygon> keptPolygons(const Arrangement& plane, const Kept& kept);

/// Everything kept: the polygons, the lines that are no part of them, whole between the places where
/// something else meets them, and the points that are no part of either. Where a ring runs out and back, that
/// spike matters only when there is nothing else, or when asked for.
Parts keptParts(const Arrangement& plane, const Kept& kept, bool withSpikes = false);
