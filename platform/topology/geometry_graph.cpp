#include "platform/topology/geometry_graph.h"

#include <algorithm>

#include "platform/topology/plane/orientation.h"
#include "platform/topology/plane/parts.h"
#include "platform/topology/plane/shape_index.h"

namespace {
constexpr int shortestRing = 4;

bool isReckonable(const PointD& point)
{
    return std::abs(point.x) <= reckonableCoordinate && std::abs(point.y) <= reckonableCoordinate;
}
} // namespace

const ShapeIndex& CGeometryGraph::Parts::getIndex() const
{
    if (!index)
        index = std::make_unique<ShapeIndex>(*this);
    return *index;
}

void CGeometryGraph::Parts::added(bool isReckonable)
{
    isFinite = isFinite && isReckonable;
    index.reset();
}

CGeometryGraph::CGeometryGraph() : parts(std::make_unique<Parts>()) {}
CGeometryGraph::~CGeometryGraph() = default;
CGeometryGraph::CGeometryGraph(CGeometryGraph&&) noexcept = default;
CGeometryGraph& CGeometryGraph::operator=(CGeometryGraph&&) noexcept = default;

void CGeometryGraph::AddPoint(const PointD& point)
{
    parts->points.push_back(point);
    parts->added(isReckonable(point));
}

void CGeometryGraph::AddLineString(const CCoordSequence& line)
{
    if (line.isEmpty())
        return;
    parts->lines.push_back(line);
    parts->added(std::all_of(line.begin(), line.end(), isReckonable));
}

void CGeometryGraph::AddExteriorRing(const CCoordSequence& ring)
{
    parts->hasExterior = ring.getSize() >= shortestRing;
    if (!parts->hasExterior)
        return;
    parts->polygons.push_back({ring, {}});
    parts->added(std::all_of(ring.begin(), ring.end(), isReckonable));
}

void CGeometryGraph::AddInteriorRing(const CCoordSequence& ring)
{
    if (!parts->hasExterior || ring.getSize() < shortestRing)
        return;
    parts->polygons.back().holes.push_back(ring);
    parts->added(std::all_of(ring.begin(), ring.end(), isReckonable));
}
