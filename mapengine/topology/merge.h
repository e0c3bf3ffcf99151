#pragma once

#include "mapengine/topology/geometry_graph.h"
#include "mapengine/topology/topo_geometry.h"

/// Joins lines that meet end to end, through every place where exactly two ends meet.
class QUILLON_EXPORT CHugeLineMerge
{
public:
    /// Takes the lines of the shape.
    void AddGeometry(const CGeometryGraph& graph);
    /// Merges the lines added since the last call, each with those merged before that it runs into.
    TopoResult getResult();

private:
    CGeometryGraph all;
    std::vector<char> merged; ///< of each line, whether a result has it already
};

/// The union of any number of polygons in one pass.
class QUILLON_EXPORT CHugePolygonMerge
{
public:
    /// Takes the polygons of the shape.
    void AddGeometry(const CGeometryGraph& graph);
    TopoResult getResult() const;

private:
    CGeometryGraph all;
};
