#include "tests/mapengine/topology/laws.h"

#include <algorithm>
#include <set>

#include "mapengine/topology/buffer_op.h"
#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/relate_op.h"

namespace {
/// Whether the second lies within the first.
bool contains(const Shape& first, const Shape& second)
{
    const CGeometryGraph a = first.graph(), b = second.graph();
    return CRelateOp(a, b).getResult(CRelateOp::Within).value();
}

/// The shape as one geometry: overlapping parts grown together.
Shape dissolved(const Shape& shape)
{
    return combined(shape, Shape(), COverlayOp::Difference);
}

/// Lines may run either way.
std::string comparable(Shape shape)
{
    const auto isBefore = [](const CCoordSequence& a, const CCoordSequence& b) {
        return std::lexicographical_compare(
            a.begin(), a.end(), b.begin(), b.end(),
            [](const PointD& p, const PointD& q) { return p.compareTo(q) < 0; });
    };
    for (CCoordSequence& line : shape.lines) {
        CCoordSequence back = line;
        back.reverse();
        line = std::min(line, back, isBefore);
    }
    std::sort(shape.lines.begin(), shape.lines.end(), isBefore);
    return shape.text();
}

bool isBetween(const PointD& a, const PointD& b, const PointD& point)
{
    return orientation(a, b, point) == 0 && RectB(a, b).ptInRect(point) && point != a && point != b;
}

double tolerance(const Shape& a, const Shape& b)
{
    double largest = 1;
    for (const Shape* shape : {&a, &b}) {
        for (const Shape::Polygon& polygon : shape->polygons) {
            for (const PointD& point : polygon.exterior)
                largest = std::max({largest, std::abs(point.x), std::abs(point.y)});
        }
    }
    return (a.length() + b.length()) * largest * 1e-12;
}
} // namespace

std::string fault(const Shape& result)
{
    std::vector<std::pair<PointD, PointD>> edges;
    const auto addRing = [&](const CCoordSequence& ring, bool isHole) -> std::string {
        std::set<std::pair<double, double>> places;
        double turn = 0;
        for (int i = 1; i < ring.getSize(); ++i) {
            edges.emplace_back(ring.getAt(i - 1), ring.getAt(i));
            places.emplace(ring.getAt(i).x, ring.getAt(i).y);
            turn += (ring.getAt(i - 1).x - ring.getAt(0).x) * (ring.getAt(i).y - ring.getAt(0).y) -
                    (ring.getAt(i).x - ring.getAt(0).x) * (ring.getAt(i - 1).y - ring.getAt(0).y);
        }
        if (!ring.IsClosed() || ring.getSize() < 4)
            return "a ring is open or too short";
        if (int(places.size()) != ring.getSize() - 1)
            return "a ring touches itself";
        const double smallest = tolerance(result, Shape());
        if (std::abs(turn) > smallest && (turn > 0) != isHole)
            return "a ring runs the wrong way";
        return "";
    };
    for (const Shape::Polygon& polygon : result.polygons) {
        if (const std::string text = addRing(polygon.exterior, false); !text.empty())
            return text;
        for (const CCoordSequence& hole : polygon.holes) {
            if (const std::string text = addRing(hole, true); !text.empty())
                return text;
            if (!polygon.exterior.getEnvelope().ContainRect(hole.getEnvelope()))
                return "a hole lies outside its polygon";
        }
    }
    for (const CCoordSequence& line : result.lines) {
        for (int i = 1; i < line.getSize(); ++i)
            edges.emplace_back(line.getAt(i - 1), line.getAt(i));
    }
    for (size_t i = 0; i < edges.size(); ++i) {
        for (size_t j = 0; j < i; ++j) {
            const auto& [a, b] = edges[i];
            const auto& [c, d] = edges[j];
            const double c1 = orientation(a, b, c), d1 = orientation(a, b, d), a1 = orientation(c, d, a),
                         b1 = orientation(c, d, b);
            const bool cross =
                ((c1 > 0 && d1 < 0) || (c1 < 0 && d1 > 0)) && ((a1 > 0 && b1 < 0) || (a1 < 0 && b1 > 0));
            if (cross || isBetween(a, b, c) || isBetween(a, b, d) || isBetween(c, d, a) ||
                isBetween(c, d, b) || (a == c && b == d) || (a == d && b == c))
                return "edges cross or overlap";
        }
    }
    return "";
}

std::string brokenLaw(const Shape& a, const Shape& b, const std::vector<PointD>& places)
{
    const Shape both = dissolved(combined(a, b, COverlayOp::Intersection)),
                either = dissolved(combined(a, b, COverlayOp::Union)),
                onlyA = combined(a, b, COverlayOp::Difference),
                onlyB = combined(b, a, COverlayOp::Difference),
                oneOf = combined(a, b, COverlayOp::SymmetricDifference);
    for (const Shape* result : {&both, &either, &onlyA, &onlyB, &oneOf}) {
        if (const std::string text = fault(*result); !text.empty())
            return text;
    }
    for (const PointD& place : places) {
        const bool inA = a.covers(place), inB = b.covers(place);
        if (both.covers(place) != (inA && inB) || either.covers(place) != (inA || inB) ||
            onlyA.covers(place) != (inA && !inB) || onlyB.covers(place) != (inB && !inA) ||
            oneOf.covers(place) != (inA != inB))
            return "a place belongs to the result as it belongs to the shapes";
    }

    const double margin = tolerance(a, b);
    const auto differ = [&](double x, double y) { return std::abs(x - y) > margin; };
    const Shape wholeA = dissolved(a);
    if (differ(both.area() + either.area(), wholeA.area() + dissolved(b).area()))
        return "area(A and B) + area(A or B) = area(A) + area(B)";
    if (differ(oneOf.area(), either.area() - both.area()))
        return "symmetric difference = union minus intersection";
    if (combined(combined(onlyA, both, COverlayOp::Union), wholeA, COverlayOp::SymmetricDifference).area() >
        margin)
        return "(A minus B) or (A and B) = A";

    const CGeometryGraph graphA = a.graph(), graphB = b.graph();
    const auto relates = [](const CGeometryGraph& first, const CGeometryGraph& second,
                            CRelateOp::Relation relation) {
        return CRelateOp(first, second).getResult(relation).value();
    };
    const bool meet = relates(graphA, graphB, CRelateOp::Intersects),
               touch = relates(graphA, graphB, CRelateOp::Touches);
    if (meet != !both.isEmpty() || relates(graphA, graphB, CRelateOp::Disjoint) == meet)
        return "they intersect when the intersection is not empty";
    if (relates(graphA, graphB, CRelateOp::Contains) != onlyA.isEmpty())
        return "the second contains the first when first minus second is empty";
    if (relates(graphA, graphB, CRelateOp::Within) != onlyB.isEmpty())
        return "the second lies within the first when second minus first is empty";
    if (touch && (!meet || both.area() > margin))
        return "what touches meets, but not inside";
    if (touch != relates(graphB, graphA, CRelateOp::Touches) ||
        meet != relates(graphB, graphA, CRelateOp::Intersects))
        return "relations hold both ways";
    return "";
}

bool areSameOverlays(const Shape& a, const Shape& b, const Shape& otherA, const Shape& otherB)
{
    for (const auto op : {COverlayOp::Intersection, COverlayOp::Union, COverlayOp::SymmetricDifference}) {
        if (comparable(dissolved(combined(a, b, op))) != comparable(dissolved(combined(otherB, otherA, op))))
            return false;
    }
    return true;
}

std::string brokenBufferLaw(const Shape& shape, double distance, const std::vector<PointD>& places)
{
    const auto buffered = [&](BufferParam::BufSide side, BufferParam::EndCapStyle cap) {
        const TopoResult result = CBufferOp{distance, 30, side, cap}.Buffer(shape.graph());
        if (!result.error.empty())
            throw std::runtime_error(result.error);
        return Shape(result.geometry.get());
    };
    const Shape buffer = buffered(BufferParam::Both, BufferParam::Round);
    if (const std::string text = fault(buffer); !text.empty())
        return text;
    if (distance > 0 && !contains(buffer, shape))
        return "a buffer contains its shape";
    if (distance < 0 && !contains(dissolved(shape), buffer))
        return "a shape contains its shrunk buffer";

    // Shrinking is measured from the edge of the polygons.
    Shape edge = shape;
    if (distance < 0) {
        edge = Shape();
        for (const Shape::Polygon& polygon : dissolved(shape).polygons) {
            edge.lines.push_back(polygon.exterior);
            edge.lines.insert(edge.lines.end(), polygon.holes.begin(), polygon.holes.end());
        }
    }
    const CGeometryGraph edgeGraph = edge.graph(), bufferGraph = buffer.graph(), shapeGraph = shape.graph();
    for (const PointD& place : places) {
        CGeometryGraph point;
        point.AddPoint(place);
        const std::optional<ClosestPoints> closest = getGeomClosetPoints(edgeGraph, point);
        const double away = closest ? closest->first.Distance(closest->second) : 0;
        const bool isInside = CRelateOp(bufferGraph, point).getResult(CRelateOp::Intersects).value();
        // Arcs are drawn with straight segments, and small turns without arcs.
        if (std::abs(away - std::abs(distance)) < std::abs(distance) * 3e-3)
            continue;
        const bool belongs =
            distance > 0
                ? away < distance
                : away > -distance && CRelateOp(shapeGraph, point).getResult(CRelateOp::Intersects).value();
        if (belongs != isInside)
            return "the buffer has the places within its distance, and no others: " +
                   std::to_string(place.x) + " " + std::to_string(place.y) +
                   (belongs ? " missing" : " too much");
    }

    if (distance > 0 && shape.polygons.empty()) {
        for (const auto cap : {BufferParam::Round, BufferParam::Flat, BufferParam::Square}) {
            const Shape left = buffered(BufferParam::Left, cap), right = buffered(BufferParam::Right, cap),
                        both = buffered(BufferParam::Both, cap),
                        sides = combined(left, right, COverlayOp::Union);
            if (combined(sides, both, COverlayOp::SymmetricDifference).area() > both.area() * 1e-5)
                return "left and right side make the whole";
        }
    }
    return "";
}
