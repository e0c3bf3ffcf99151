/*
 * Collects points, lines and rings as the parts of one shape. Every coordinate added goes through
 * taken(), which drops the index made so far and notes whether a value is out of range. Adding
 * does not report that; getParts() throws later, and so does getIndex() when it has to build the
 * index.
 */
#include "mapengine/topology/geometry_graph.h"

#include <algorithm>
#include <stdexcept>

#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/plane/parts.h"
#include "mapengine/topology/plane/shape_index.h"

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

CCoordSequence CGeometryGraph::Content::taken(const CCoordSequence& points)
{
    index.reset();
    isFinite =
        isFinite && std::all_of(points.begin(), points.end(), [](const PointD& point) {
            // NaN fails these comparisons too, so it is caught together with infinities and values
            // that are too large.
            return std::abs(point.x) <= reckonableCoordinate && std::abs(point.y) <= reckonableCoordinate;
        });
    std::vector<PointD> result(points.begin(), points.end());
    std::transform(result.begin(), result.end(), result.begin(), reckonable);
    return CCoordSequence(std::move(result));
}

CGeometryGraph::CGeometryGraph() : content(std::make_unique<Content>()) {}
// Defined here because unique_ptr needs the complete Content to delete it, and the header only
// declares that class.
CGeometryGraph::~CGeometryGraph() = default;
CGeometryGraph::CGeometryGraph(CGeometryGraph&&) noexcept = default;
CGeometryGraph& CGeometryGraph::operator=(CGeometryGraph&&) noexcept = default;

void CGeometryGraph::AddPoint(const PointD& point)
{
    content->parts.points.push_back(content->taken(CCoordSequence({point})).getStart());
}

void CGeometryGraph::AddLineString(const CCoordSequence& line)
{
    if (!line.isEmpty())
        content->parts.lines.push_back(content->taken(line));
}

void CGeometryGraph::AddExteriorRing(const CCoordSequence& ring)
{
    // Remembered for the holes that follow: those of an ignored ring must be ignored too, or they
    // would end up in the polygon before it.
    content->hasExterior = ring.getSize() >= shortestRing;
    if (content->hasExterior)
        content->parts.polygons.push_back({content->taken(ring), {}});
}

void CGeometryGraph::AddInteriorRing(const CCoordSequence& ring)
{
    if (content->hasExterior && ring.getSize() >= shortestRing)
        content->parts.polygons.back().holes.push_back(content->taken(ring));
}
