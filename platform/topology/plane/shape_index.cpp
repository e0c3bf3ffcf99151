/*
 * Prepares one shape for quick questions about how it lies to another: whether they touch, which
 * lies around which, and where they come closest. The constructor breaks the shape into straight
 * pieces and puts their boxes in a tree, where a box has the same index as its piece. position()
 * compares the bounds, then looks for contact, and tests single points against polygons only when
 * there is none. closest() walks the same trees and needs shapes that do not meet.
 */
#include "platform/topology/plane/shape_index.h"

#include "platform/topology/plane/coverage.h"
#include "platform/topology/plane/orientation.h"
#include "support/geometry/geo_algorithm.h"

namespace {
std::vector<Box> boxesOf(const std::vector<Piece>& pieces)
{
    std::vector<Box> boxes;
    boxes.reserve(pieces.size());
    for (const Piece& piece : pieces)
        boxes.push_back(piece.reach());
    return boxes;
}

Drawing drawn(const CGeometryGraph::Parts& shape)
{
    Drawing drawing;
    drawing.add(shape, 0);
    return drawing;
}

// Contact::of leaves out meetings of the pieces' own ends, so equal ends are compared first.
bool doTouch(const Piece& s, const Piece& t)
{
    return s.a == t.a || s.a == t.b || s.b == t.a || s.b == t.b || Contact::of(s, t).kinds != 0;
}
} // namespace

// Each member is built from the one before, so the class must declare them in this order.
ShapeIndex::ShapeIndex(const CGeometryGraph::Parts& shape)
    : drawing(drawn(shape)), pieces(drawing.uncutPieces()), tree(boxesOf(pieces))
{
}

bool ShapeIndex::touches(const ShapeIndex& other) const
{
    bool found = false;
    // Once a contact is found the box test refuses every further pair, which cuts the walk short.
    tree.pairsWith(
        other.tree, [&](const Box& a, const Box& b) { return !found && a.meets(b); },
        [&](uint32_t i, uint32_t j) { found = found || doTouch(pieces[i], other.pieces[j]); });
    return found;
}

// Valid only after touches() has said no: then one point can speak for a whole line or ring. From
// that point it looks upwards and counts the polygon edges above.
ShapeIndex::Share ShapeIndex::insidePolygons(const ShapeIndex& other) const
{
    Coverage coverage(drawing);
    std::vector<uint32_t> above;
    bool some = false, all = true;
    uint32_t last = ~0u;
    for (const Piece& piece : other.pieces) {
        // A line or ring that touches nothing lies where it begins.
        if (piece.source == last && other.drawing.source(last).kind != Source::Points)
            continue;
        last = piece.source;
        const PointD& point = piece.a;
        above.clear();
        tree.search(
            [&](const Box& box) { return box.minX <= point.x && point.x <= box.maxX && box.maxY >= point.y; },
            [&](uint32_t index) {
                // The range in x is half open, so a corner counts once: with edges from 0 to 5 and
                // from 5 to 10, a point at x = 5 counts only the second. Upright edges never
                // count.
                const Piece& edge = pieces[index];
                if (edge.a.x <= point.x && point.x < edge.b.x && orientation(edge.a, edge.b, point) < 0)
                    above.push_back(edge.source);
            });
        for (const uint32_t source : above)
            coverage.step(source, true);
        (coverage.shapes() ? some : all) = coverage.shapes() != 0;
        // Takes the steps back, so that the next point starts with the same coverage.
        for (const uint32_t source : above)
            coverage.step(source, false);
    }
    return !some ? None : all ? All : Some;
}

ShapeIndex::Position ShapeIndex::position(const ShapeIndex& first, const ShapeIndex& second)
{
    if (first.tree.isEmpty() || second.tree.isEmpty() || !first.tree.bounds().meets(second.tree.bounds()))
        return Apart;
    if (first.touches(second))
        return Touching;
    const Share inFirst = first.insidePolygons(second), inSecond = second.insidePolygons(first);
    if (inFirst == None && inSecond == None)
        return Apart;
    if (inFirst == All && inSecond == None)
        return FirstAroundSecond;
    if (inFirst == None && inSecond == All)
        return SecondAroundFirst;
    return Mixed;
}

std::optional<ClosestPoints> ShapeIndex::closest(const ShapeIndex& first, const ShapeIndex& second)
{
    std::optional<ClosestPoints> best;
    double distance2 = std::numeric_limits<double>::infinity();
    const auto offer = [&](const PointD& a, const PointD& b) {
        if (a.Distance2(b) < distance2) {
            distance2 = a.Distance2(b);
            best = {a, b};
        }
    };
    // Pieces that do not cross are closest at an end of one of them, so four tries per pair are
    // enough. Each better pair lowers distance2, and with it the number of boxes still worth
    // opening.
    first.tree.pairsWith(
        second.tree, [&](const Box& a, const Box& b) { return a.distance2(b) < distance2; },
        [&](uint32_t i, uint32_t j) {
            const Piece &s = first.pieces[i], &t = second.pieces[j];
            offer(s.a, CGeoAlgorithm::closestPoint(s.a, t.a, t.b));
            offer(s.b, CGeoAlgorithm::closestPoint(s.b, t.a, t.b));
            offer(CGeoAlgorithm::closestPoint(t.a, s.a, s.b), t.a);
            offer(CGeoAlgorithm::closestPoint(t.b, s.a, s.b), t.b);
        });
    return best;
}
