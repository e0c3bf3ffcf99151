/*
 * Tells how two shapes lie to each other, and where they are closest, from their segments alone.
 * Each shape is drawn, its strands are bundled, and a tree over one piece per bundle finds the
 * pairs worth a look. Bounds are compared first, then edges; only edges that keep clear of each
 * other leave the question of what lies inside.
 */
#include "mapengine/topology/plane/shape_index.h"

#include "mapengine/topology/plane/coverage.h"
#include "mapengine/topology/plane/orientation.h"
#include "support/geometry/geo_algorithm.h"

namespace {
Drawing drawn(const Parts& shape)
{
    Drawing drawing;
    drawing.add(shape, 0);
    return drawing;
}

bool doTouch(const Piece& s, const Piece& t)
{
    // Strictly on one side: an end on the line gives 0 and still touches. Pieces on one common
    // line give only zeros, and there the boxes decide.
    const auto isBeside = [](const Piece& piece, const Piece& line) {
        const double a = orientation(line.a, line.b, piece.a), b = orientation(line.a, line.b, piece.b);
        return (a > 0 && b > 0) || (a < 0 && b < 0);
    };
    return s.box().meets(t.box()) && !isBeside(s, t) && !isBeside(t, s);
}
} // namespace

ShapeIndex::ShapeIndex(const Parts& shape)
    : drawing(drawn(shape)),
      bundles(drawing.strands()),
      pieces(bundles.pieces()),
      tree(pieces.size(), [&](size_t i) { return pieces[i].reach(); })
{
}

ShapeIndex::Position ShapeIndex::edgePosition(const ShapeIndex& other) const
{
    Position found = Apart;
    // After a touch no more pairs are let through, but Close goes on, since a later pair may still
    // touch.
    tree.pairsWith(
        other.tree, [&](const Box& a, const Box& b) { return found != Touching && a.meets(b); },
        [&](uint32_t i, uint32_t j) {
            const Piece &s = pieces[i], &t = other.pieces[j];
            if (doTouch(s, t))
                found = Touching;
            else if (found == Apart && Contact::of(s, t).kinds != 0)
                found = Close;
        });
    return found;
}

ShapeIndex::Share ShapeIndex::insidePolygons(const ShapeIndex& other) const
{
    Coverage coverage(drawing);
    std::vector<uint32_t> above;
    bool some = false, all = true;
    // A line or ring that touches nothing lies where it begins.
    for (const PointD& start : other.drawing.starts()) {
        above.clear();
        tree.search(
            [&](const Box& box) { return box.minX <= start.x && start.x <= box.maxX && box.maxY >= start.y; },
            [&](uint32_t index) {
                const Piece& edge = pieces[index];
                // Counts edges straight above the start. Leaving out b.x counts a corner shared by
                // two edges once and upright edges not at all: for a start at x = 2, an edge from
                // 0 to 2 is passed over and one from 2 to 4 counts.
                if (edge.a.x <= start.x && start.x < edge.b.x && orientation(edge.a, edge.b, start) < 0) {
                    for (const Use& use : bundles.uses(index))
                        above.push_back(use.source);
                }
            });
        for (const uint32_t source : above)
            coverage.step(source, true);
        (coverage.shapes() ? some : all) = coverage.shapes() != 0;
        // One coverage serves all starts, so the same steps are taken back before the next.
        for (const uint32_t source : above)
            coverage.step(source, false);
    }
    return !some ? None : all ? All : Some;
}

ShapeIndex::Position ShapeIndex::position(const ShapeIndex& first, const ShapeIndex& second)
{
    if (first.tree.isEmpty() || second.tree.isEmpty() || !first.tree.bounds().meets(second.tree.bounds()))
        return Apart;
    if (const Position edges = first.edgePosition(second); edges != Apart)
        return edges;
    // Asked only now, because a single start can speak for its whole line or ring only while no
    // edges meet.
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
    // Pieces that do not touch are closest at an end of one of them, so four offers suffice. Each
    // better offer shrinks distance2 and rules out more boxes.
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
