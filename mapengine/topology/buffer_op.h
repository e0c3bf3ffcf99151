#pragma once

#include "mapengine/topology/geometry_graph.h"
#include "mapengine/topology/topo_geometry.h"

struct BufferParam
{
    enum EndCapStyle
    {
        Round = 1,
        Flat = 2,
        Square = 3
    };
    enum BufSide
    {
        Left = 1,
        Right = 2,
        Both = 3
    };
};

/// The area within a distance of a shape.
struct QUILLON_EXPORT CBufferOp
{
    double distance =
        10.0; ///< in the shape's own units; below 0 polygons shrink, and lines and points vanish
    int quadrantSegments = 30;                                 ///< of each quarter of a circle
    BufferParam::BufSide bufferSide = BufferParam::Both;       ///< of lines, seen along them
    BufferParam::EndCapStyle endCapStyle = BufferParam::Round; ///< of lines and points; flat points vanish

    TopoResult Buffer(const CGeometryGraph& graph) const;
};
