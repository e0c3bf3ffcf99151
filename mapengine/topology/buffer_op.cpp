/*
 * Computes the area within a distance of a shape or, for a negative distance, what is left of its
 * polygons when their edges move inwards. The polygons are united first, then Strips draws a band
 * beside every ring and, when growing, around lines and points too. The bands are merged into
 * fewer polygons and laid over the united areas as a second shape in one last arrangement, which
 * adds them when growing and cuts them away when shrinking.
 */
#include "mapengine/topology/buffer_op.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "mapengine/topology/plane/box_tree.h"
#include "mapengine/topology/plane/buffer_curves.h"
#include "mapengine/topology/plane/kept_parts.h"
#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/plane/results.h"

namespace {
using Polygons = std::vector<Parts::Polygon>;
using Line = std::span<const PointD>;

/// What reaches over each other is better united in groups of no more than this: a hundred circles on one
/// spot cross ten thousand times.
constexpr size_t mostOverlaps = 64;

void append(Polygons& all, Polygons more)
{
    std::move(more.begin(), more.end(), std::back_inserter(all));
}

Drawing drawn(const Polygons& polygons)
{
    Drawing drawing;
    for (const Parts::Polygon& polygon : polygons)
        drawing.addPolygon(polygon, 0);
    return drawing;
}

Polygons united(const Polygons& polygons)
{
    // Everything is drawn as shape 0, so keeping the first shape keeps whatever lies in at least
    // one polygon.
    return keptPolygons(Arrangement(drawn(polygons)), {.first = true});
}

/// The same area in fewer polygons that reach over each other.
Polygons thinned(Polygons polygons)
{
    Polygons apart; // those that stay about as many when they are united
    // Each round sends on only the groups that come out at half their size or less, so the number
    // at least halves and the loop ends. A group of 64 that becomes 32 polygons goes round again;
    // one that becomes 33 is set aside.
    while (polygons.size() > mostOverlaps) {
        const BoxTree tree(polygons.size(), [&](size_t i) {
            const PointD& place = polygons[i].exterior.getStart();
            return Box(place, place);
        });
        Polygons fewer, group;
        for (const uint32_t next : tree.order()) {
            group.push_back(std::move(polygons[next]));
            if (group.size() < mostOverlaps && next != tree.order().back())
                continue;
            Polygons whole = united(group);
            Polygons& kind = 2 * whole.size() <= group.size() ? fewer : apart;
            append(kind, std::move(whole));
            group.clear();
        }
        polygons = std::move(fewer);
    }
    append(apart, std::move(polygons));
    return apart;
}

/// Draws what lies within a distance of lines and points.
class Strips
{
public:
    Strips(double distance, int quadrantSegments) : distance(distance), curves(distance, quadrantSegments) {}

    Polygons around(const PointD& point, BufferParam::EndCapStyle style)
    {
        return inside(curves.aroundPoint(point, style));
    }

    Polygons beside(const CCoordSequence& line, BufferParam::BufSide side, BufferParam::EndCapStyle cap)
    {
        // Without repeated points, a line of two or more points has an extent above zero, by which
        // the other beside() divides. A line that comes down to one point is drawn as a point.
        const CCoordSequence points = line.copyNoRepeatedPoints();
        return points.getSize() > 1 ? beside({points.toArray(), size_t(points.getSize())}, side, cap, cap)
                                    : around(points.getStart(), cap);
    }

    /// One side of a closed ring.
    Polygons besideRing(CCoordSequence ring, BufferParam::BufSide side)
    {
        ring.insert(PointD(ring.getAt(1))); // so that the first corner is turned round too
        // The ring now ends on the segment it starts with, so flat ends leave no gap.
        return beside(ring, side, BufferParam::Flat);
    }

private:
    const double distance;
    CBufferCurveBuilder curves;

    static Polygons inside(const CCoordSequence& curve)
    {
        if (curve.isEmpty())
            return {};
        Drawing drawing(Drawing::Clockwise);
        drawing.addArea(curve);
        return keptPolygons(Arrangement(drawing), {.first = true});
    }

    Polygons beside(Line line, BufferParam::BufSide side, BufferParam::EndCapStyle startCap,
                    BufferParam::EndCapStyle endCap)
    {
        Box box(line[0], line[0]);
        for (const PointD& point : line)
            box.grow(Box(point, point));
        const double extent = std::max(box.maxX - box.minX, box.maxY - box.minY);
        // Estimates how many points crowd within reach of each other, and halves the line if they
        // are too many. 1000 points with an extent of 100 and a distance of 5 give 1000 * 0.1 =
        // 100, more than 64, so they become 502 and 500 points that share points 500 and 501. The
        // factor is at most 1, so 64 points or fewer are never divided, which ends the recursion.
        if (double(line.size()) * std::min(1.0, 2 * distance / extent) <= double(mostOverlaps))
            return inside(curves.besideLine(line, side, startCap, endCap));
        // The halves have a segment in common, and so both of its corners are turned round.
        const size_t middle = line.size() / 2;
        Polygons halves = beside(line.first(middle + 2), side, startCap, BufferParam::Flat);
        append(halves, beside(line.subspan(middle), side, BufferParam::Flat, endCap));
        return united(halves);
    }
};

Polygons buffer(const Parts& shape, const CBufferOp& parameters)
{
    // Polygons without area are the lines and points that they look like.
    const Parts areas = keptParts(Arrangement(drawn(shape.polygons)), {.first = true}, true);
    const bool grows = parameters.distance > 0;
    if (parameters.distance == 0)
        return areas.polygons;

    Strips strips(std::abs(parameters.distance), parameters.quadrantSegments);
    Polygons edges;
    for (const Parts::Polygon& polygon : areas.polygons) {
        // Every ring has the area on its right.
        const BufferParam::BufSide side = grows ? BufferParam::Left : BufferParam::Right;
        append(edges, strips.besideRing(polygon.exterior, side));
        for (const CCoordSequence& hole : polygon.holes)
            append(edges, strips.besideRing(hole, side));
    }
    if (grows) {
        // These remains of polygons get both sides and round ends whatever the parameters say; the
        // shape's own lines follow bufferSide and endCapStyle.
        for (const CCoordSequence& line : areas.lines)
            append(edges, strips.beside(line, BufferParam::Both, BufferParam::Round));
        for (const CCoordSequence& line : shape.lines)
            append(edges, strips.beside(line, parameters.bufferSide, parameters.endCapStyle));
        for (const std::vector<PointD>* points : {&areas.points, &shape.points}) {
            for (const PointD& point : *points)
                append(edges, strips.around(point, parameters.endCapStyle));
        }
    }

    Drawing drawing = drawn(areas.polygons);
    edges = thinned(std::move(edges));
    for (const Parts::Polygon& edge : edges)
        drawing.addPolygon(edge, 1);
    // Growing keeps areas, bands and their overlap; shrinking keeps only the area that no band
    // covers.
    return keptPolygons(Arrangement(drawing), {.first = true, .second = grows, .both = grows});
}
} // namespace

TopoResult CBufferOp::Buffer(const CGeometryGraph& graph) const
{
    return resultOf([&]() -> TopoResult {
        // Negated so that NaN, for which <= is false, is refused as well.
        if (!(std::abs(distance) <= reckonableCoordinate))
            throw std::runtime_error("The buffer distance is not a finite number");
        return {.geometry = geometryOf({.polygons = buffer(graph.getContent().getParts(), *this)})};
    });
}
