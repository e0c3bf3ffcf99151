#pragma once

#include "platform/topology/geometry_graph.h"

class ShapeIndex;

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
    bool isFinite = true;     ///< false when a coordinate is no number, or too large to reckon with
    bool hasExterior = false; ///< the last exterior ring was taken, so that holes have a polygon to go to

    bool isEmpty() const { return points.empty() && lines.empty() && polygons.empty(); }
    /// Made at the first question.
    const ShapeIndex& getIndex() const;
    /// After every addition.
    void added(bool isReckonable);

private:
    mutable std::unique_ptr<ShapeIndex> index;
};
