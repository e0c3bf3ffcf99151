#pragma once

#include "mapengine/topology/geometry_graph.h"
#include "mapengine/topology/topo_geometry.h"

/// Combines two shapes. Both graphs stay the caller's and must outlive the operation.
class QUILLON_EXPORT COverlayOp
{
public:
    enum OpCode
    {
        Intersection = 1,
        Union = 2,
        Difference = 3, ///< the first without the second
        SymmetricDifference = 4,
    };

    COverlayOp(const CGeometryGraph& first, const CGeometryGraph& second) : first(first), second(second) {}

    /// Intersection and union give no geometry but a disposition when the shapes do not cross: the caller has
    /// the answer already.
    TopoResult getOpResult(OpCode op) const;

private:
    const CGeometryGraph& first;
    const CGeometryGraph& second;
};
