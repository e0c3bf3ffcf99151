#pragma once

#include "platform/topology/geometry_graph.h"

/// What a shape consists of.
struct CGeometryGraph::Parts
{
    struct Polygon
    {
        CCoordSequence exterior;
        std::vector<CCoordSequence> holes;
    };

    std::vector<PointD> points;
    std::vector<CCoordSequence> lines;
    std::vector<Polygon> polygons;
    bool hasExterior = false; ///< the last exterior ring was taken, so that holes have a polygon to go to
};
