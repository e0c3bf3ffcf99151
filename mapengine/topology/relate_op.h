#pragma once

#include <optional>

#include "mapengine/topology/geometry_graph.h"

/// Tells what the second shape is to the first. Both graphs stay the caller's and must outlive the operation.
class QUILLON_EXPORT CRelateOp
{
public:
    enum Relation
    {
        Disjoint = 2,
        Touches = 3, ///< they meet, but their insides do not, and no line runs along the other's edge from
                     ///< end to end
        Within = 4,  ///< the second lies within the first; its edge may run along the first's
        Intersects = 7,
        Contains = 8, ///< the second contains the first
    };

    CRelateOp(const CGeometryGraph& first, const CGeometryGraph& second) : first(first), second(second) {}

    /// False for every other code. None when a shape cannot be judged: a coordinate is no finite number.
    std::optional<bool> getResult(int relation) const;

private:
    const CGeometryGraph& first;
    const CGeometryGraph& second;
};

struct ClosestPoints
{
    PointD first;
    PointD second;
};

/// The point of each shape that lies nearest to the other; none when they share one, or when a shape is empty
/// or has a coordinate that is no finite number.
QUILLON_EXPORT std::optional<ClosestPoints> getGeomClosetPoints(const CGeometryGraph& first,
                                                                const CGeometryGraph& second);
