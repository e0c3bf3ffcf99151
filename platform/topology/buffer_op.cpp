#include "platform/topology/buffer_op.h"

#include "platform/topology/plane/buffer_curves.h"
#include "platform/topology/plane/guarded.h"
#include "platform/topology/plane/kept_geometry.h"
#include "platform/topology/plane/orientation.h"
#include "platform/topology/plane/parts.h"

namespace {
/// The union of the polygons. Those without area are the lines and points that they look like.
TopoResult dissolved(const std::vector<CGeometryGraph::Parts::Polygon>& polygons)
{
    Drawing drawing;
    for (const CGeometryGraph::Parts::Polygon& polygon : polygons)
        drawing.addPolygon(polygon, 0);
    const std::optional<Arrangement> plane = Arrangement::make(drawing);
    return plane ? TopoResult{.geometry = keptGeometry(*plane, {.first = true}, true)} : notComputed();
}

void addPolygons(CBufferCurveBuilder& builder, const CTopoGeometry& geometry)
{
    if (geometry.getGeoType() == CTopoGeometry::Point) {
        builder.addPoint(static_cast<const CTopoPoint&>(geometry).point);
    } else if (geometry.getGeoType() == CTopoGeometry::LineString) {
        // As a ring it runs out and back.
        CCoordSequence ring = static_cast<const CTopoLineString&>(geometry).points;
        CCoordSequence back = ring;
        back.reverse();
        ring.append(back);
        builder.addRing(ring.copyNoRepeatedPoints(), false);
    } else if (geometry.getGeoType() == CTopoGeometry::Polygon) {
        const auto& polygon = static_cast<const CTopoPolygon&>(geometry);
        builder.addRing(polygon.exterior, false);
        for (const CCoordSequence& hole : polygon.holes)
            builder.addRing(hole, true);
    } else {
        for (const auto& member : static_cast<const CTopoCollection&>(geometry).members)
            addPolygons(builder, *member);
    }
}

TopoResult buffer(const CGeometryGraph::Parts& parts, const CBufferOp& parameters)
{
    TopoResult polygons = dissolved(parts.polygons);
    if (!polygons.error.empty())
        return polygons;
    CBufferCurveBuilder builder(parameters);
    if (polygons.geometry)
        addPolygons(builder, *polygons.geometry);
    for (const CCoordSequence& line : parts.lines)
        builder.addLine(line);
    for (const PointD& point : parts.points)
        builder.addPoint(point);

    Drawing drawing(Drawing::Clockwise);
    drawing.addArea(builder.getCurves());
    const std::optional<Arrangement> plane = Arrangement::make(drawing);
    return plane ? TopoResult{.geometry = keptPolygons(*plane, {.first = true})} : notComputed();
}
} // namespace

TopoResult CBufferOp::Buffer(const CGeometryGraph& graph) const
{
    if (!graph.getParts().isFinite || !(std::abs(distance) <= reckonableCoordinate))
        return notComputed();
    return guarded(notComputed(), [&] { return buffer(graph.getParts(), *this); });
}
