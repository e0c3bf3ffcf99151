#pragma once

#include "mapengine/topology/geometry_graph.h"

/// What a shape consists of, and what an operation leaves of shapes.
struct Parts
{
    struct Polygon
    {
        CCoordSequence exterior;
        std::vector<CCoordSequence> holes = {};
    };

    std::vector<PointD> points = {};
    std::vector<CCoordSequence> lines = {};
    std::vector<Polygon> polygons = {};

    bool isEmpty() const { return points.empty() && lines.empty() && polygons.empty(); }
};

class ShapeIndex;

/// A shape and what speeds up the questions about it.
class CGeometryGraph::Content
{
public:
    /// Throws when a coordinate is no number, or too large to reckon with.
    const Parts& getParts() const;
    const Parts& getUncheckedParts() const { return parts; }
    const ShapeIndex& getIndex() const;

private:
    friend class CGeometryGraph;

    Parts parts;
    bool isFinite = true;
    bool hasExterior = false; ///< the last exterior ring was taken, so that holes have a polygon to go to
    mutable std::unique_ptr<ShapeIndex> index;

    /// An addition, ready for reckoning.
    CCoordSequence taken(const CCoordSequence& points);
};
