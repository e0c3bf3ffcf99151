#include "platform/topology/geometry_graph.h"

#include "platform/topology/plane/parts.h"

namespace {
constexpr int shortestRing = 4;
}

CGeometryGraph::CGeometryGraph() : parts(std::make_unique<Parts>()) {}
CGeometryGraph::~CGeometryGraph() = default;
CGeometryGraph::CGeometryGraph(CGeometryGraph&&) noexcept = default;
CGeometryGraph& CGeometryGraph::operator=(CGeometryGraph&&) noexcept = default;

void CGeometryGraph::AddPoint(const PointD& point)
{
    parts->points.push_back(point);
}

void CGeometryGraph::AddLineString(const CCoordSequence& line)
{
    parts->lines.push_back(line);
}

void CGeometryGraph::AddExteriorRing(const CCoordSequence& ring)
{
    parts->hasExterior = ring.getSize() >= shortestRing;
    if (parts->hasExterior)
        parts->polygons.push_back({ring, {}});
}

void CGeometryGraph::AddInteriorRing(const CCoordSequence& ring)
{
    if (parts->hasExterior && ring.getSize() >= shortestRing)
        parts->polygons.back().holes.push_back(ring);
}
