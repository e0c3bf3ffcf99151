#include "platform/topology/geometry_graph.h"

#include <algorithm>
#include <stdexcept>

#include "platform/topology/plane/orientation.h"
#include "platform/topology/plane/parts.h"
#include "platform/topology/plane/shape_index.h"

namespace {
constexpr int shortestRing = 4;
} // namespace

const Parts& CGeometryGraph::Content::getParts() const
{
    if (!isFinite)
        throw std::runtime_error("A coordinate is not a finite number");
    return parts;
}

const ShapeIndex& CGeometryGraph::Content::getIndex() const
{
    if (!index)
        index = std::make_unique<ShapeIndex>(getParts());
    return *index;
}

void CGeometryGraph::Content::check(const PointD* points, int count)
{
    index.reset();
    isFinite =
        isFinite && std::all_of(points, points + count, [](const PointD& point) {
            return std::abs(point.x) <= reckonableCoordinate && std::abs(point.y) <= reckonableCoordinate;
        });
}

CGeometryGraph::CGeometryGraph() : content(std::make_unique<Content>()) {}
CGeometryGraph::~CGeometryGraph() = default;
CGeometryGraph::CGeometryGraph(CGeometryGraph&&) noexcept = default;
CGeometryGraph& CGeometryGraph::operator=(CGeometryGraph&&) noexcept = default;

void CGeometryGraph::AddPoint(const PointD& point)
{
    content->parts.points.push_back(point);
    content->check(&point, 1);
}

void CGeometryGraph::AddLineString(const CCoordSequence& line)
{
    if (line.isEmpty())
        return;
    content->parts.lines.push_back(line);
    content->check(line.toArray(), line.getSize());
}

void CGeometryGraph::AddExteriorRing(const CCoordSequence& ring)
{
    content->hasExterior = ring.getSize() >= shortestRing;
    if (!content->hasExterior)
        return;
    content->parts.polygons.push_back({ring, {}});
    content->check(ring.toArray(), ring.getSize());
}

void CGeometryGraph::AddInteriorRing(const CCoordSequence& ring)
{
    if (!content->hasExterior || ring.getSize() < shortestRing)
        return;
    content->parts.polygons.back().holes.push_back(ring);
    content->check(ring.toArray(), ring.getSize());
}
