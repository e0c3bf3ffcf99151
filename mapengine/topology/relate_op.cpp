/*
 * Judges how two shapes lie to each other. ShapeIndex::position is asked first; where it leaves
 * the question open, both shapes are drawn into one Arrangement of faces, ways and places. Its
 * masks hold 1 for the first shape and 2 for the second, so 3 means both. The two functions at the
 * end turn a std::exception from below into an empty optional.
 */
#include "mapengine/topology/relate_op.h"

#include <algorithm>
#include <exception>

#include "mapengine/topology/plane/arrangement.h"
#include "mapengine/topology/plane/shape_index.h"

namespace {
bool haveCommonPlace(const Arrangement& plane)
{
    for (uint32_t place = 0; place < plane.placeCount(); ++place) {
        if (plane.shapesAtPlace(place) == 3)
            return true;
    }
    return false;
}

/// Whether every place of the first shape belongs to the second too.
bool isCovered(const Arrangement& plane)
{
    // A mask of 1 means the first shape without the second; one such face, way or place settles
    // it.
    for (uint32_t face = 0; face < plane.faceCount(); ++face) {
        if (plane.shapesInFace(face) == 1)
            return false;
    }
    // Ways come in pairs, way and way ^ 1 having the faces on either side, so steps of two visit
    // an edge once.
    for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
        if (plane.shapesOnWay(way) == 1)
            return false;
    }
    for (uint32_t place = 0; place < plane.placeCount(); ++place) {
        if (plane.shapesAtPlace(place) == 1)
            return false;
    }
    return true;
}

/// Tells where the insides of two shapes meet. The inside of a line is all of it but its open ends.
class Insides
{
public:
    Insides(const Drawing& drawing, const Arrangement& plane) : drawing(drawing), plane(plane) {}

    bool meet() const
    {
        for (uint32_t face = 0; face < plane.faceCount(); ++face) {
            if (plane.shapesInFace(face) == 3)
                return true;
        }
        for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
            // A line of the first shape through the second's area gives 2 | 1 = 3. Along that
            // area's edge one side lacks the 2, so the result stays 1.
            if ((areasAround(way) | plane.linesOnWay(way)) == 3)
                return true;
        }
        for (uint32_t place = 0; place < plane.placeCount(); ++place) {
            if (plane.shapesAtPlace(place) == 3 && shapesAround(place) == 3)
                return true;
        }
        return false;
    }

    /// Whether a line of one shape runs along the edge of the other's area from end to end: it lies within
    /// the other then.
    bool hasLineAlongEdge() const
    {
        enum : char
        {
            Unseen,
            Along,
            Leaving
        };
        // Sources that are not lines, or that have no way, stay Unseen and do not count at the
        // end.
        std::vector<char> lines(drawing.sourceCount(), Unseen);
        for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
            // A bit survives the xor when that shape's area lies on just one side: 2 ^ 0 = 2 is an
            // edge of the second, 2 ^ 2 = 0 its inside.
            const int edges = plane.shapesInFace(plane.face(way)) ^ plane.shapesInFace(plane.face(way ^ 1));
            for (const Use& use : plane.uses(way)) {
                const Source& source = drawing.source(use.source);
                const int other = 2 >> source.shape;
                // Leaving is final: one way off the edge outweighs those along it, whatever their
                // order.
                if (source.kind == Source::Line && lines[use.source] != Leaving)
                    lines[use.source] = edges & other ? Along : Leaving;
            }
        }
        return std::find(lines.begin(), lines.end(), Along) != lines.end();
    }

private:
    const Drawing& drawing;
    const Arrangement& plane;

    int areasAround(uint32_t way) const
    {
        return plane.shapesInFace(plane.face(way)) & plane.shapesInFace(plane.face(way ^ 1));
    }

    int shapesAround(uint32_t place) const
    {
        // This alone decides about areas at a place that no way leaves; otherwise each way takes
        // out the areas missing on one of its sides.
        int areas = plane.shapesInFace(plane.faceAround(place)), lines = 0;
        std::vector<uint32_t> ends;
        for (const uint32_t way : plane.leaving(place)) {
            areas &= areasAround(way);
            for (const Use& use : plane.uses(way)) {
                if (plane.linesOnWay(way) & 1 << drawing.source(use.source).shape)
                    ends.push_back(use.source);
            }
        }
        // A line that passes through has two ends here.
        std::sort(ends.begin(), ends.end());
        // With sources 4, 7, 7 the pair of sevens marks the shape of 7, while 4 merely ends here.
        for (auto end = ends.begin(); (end = std::adjacent_find(end, ends.end())) != ends.end(); ++end)
            lines |= 1 << drawing.source(*end).shape;
        return areas | lines | plane.pointsAtPlace(place);
    }
};

using Content = CGeometryGraph::Content;

Drawing drawn(const Content& first, const Content& second, const Box& window)
{
    Drawing drawing;
    drawing.add(first.getParts(), 0);
    drawing.add(second.getParts(), 1);
    drawing.setWindow(window);
    return drawing;
}

Box commonBounds(const Content& first, const Content& second)
{
    Box common = first.getIndex().bounds();
    common.limit(second.getIndex().bounds());
    return common;
}

bool intersect(const Content& first, const Content& second)
{
    const ShapeIndex::Position position = ShapeIndex::position(first.getIndex(), second.getIndex());
    // Close is the one answer that needs the drawing; of the others, Apart alone means no common
    // point.
    if (position != ShapeIndex::Close)
        return position != ShapeIndex::Apart;
    return haveCommonPlace(Arrangement(drawn(first, second, commonBounds(first, second))));
}

bool touch(const Content& first, const Content& second)
{
    // Relies on the order of the Position values, as liesWithin does with Mixed.
    if (ShapeIndex::position(first.getIndex(), second.getIndex()) < ShapeIndex::Close)
        return false;
    const Drawing drawing = drawn(first, second, commonBounds(first, second));
    const Arrangement plane(drawing);
    const Insides insides(drawing, plane);
    return haveCommonPlace(plane) && !insides.meet() && !insides.hasLineAlongEdge();
}

bool liesWithin(const Content& inner, const Content& outer)
{
    const ShapeIndex::Position position = ShapeIndex::position(inner.getIndex(), outer.getIndex());
    // An empty shape lies within anything, even another empty one.
    if (inner.getParts().isEmpty())
        return true;
    if (position < ShapeIndex::Mixed)
        return position == ShapeIndex::SecondAroundFirst;
    const Box &box = inner.getIndex().bounds(), &room = outer.getIndex().bounds();
    // The max is the largest magnitude in the box: with x from -50 to 120 and y from 0 to 40 it is
    // 120, and the slack 1.2e-10.
    const double slack =
        1e-12 * std::max({-box.minX, -box.minY, box.maxX, box.maxY}); // more than rounding moves
    if (box.minX < room.minX - slack || box.minY < room.minY - slack || box.maxX > room.maxX + slack ||
        box.maxY > room.maxY + slack)
        return false;
    // The window is the whole box of inner, not the common one, since parts of inner outside outer
    // must count against it.
    return isCovered(Arrangement(drawn(inner, outer, box)));
}

bool relate(const Content& first, const Content& second, int relation)
{
    switch (relation) {
    case CRelateOp::Disjoint:
        return !intersect(first, second);
    case CRelateOp::Touches:
        return touch(first, second);
    case CRelateOp::Within:
        // The relation tells what the second is to the first, so Within swaps the arguments.
        return liesWithin(second, first);
    case CRelateOp::Intersects:
        return intersect(first, second);
    case CRelateOp::Contains:
        return liesWithin(first, second);
    default:
        return false;
    }
}
} // namespace

std::optional<bool> CRelateOp::getResult(int relation) const
{
    try {
        return relate(first.getContent(), second.getContent(), relation);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

std::optional<ClosestPoints> getGeomClosetPoints(const CGeometryGraph& first, const CGeometryGraph& second)
{
    try {
        const Content &a = first.getContent(), &b = second.getContent();
        return intersect(a, b) ? std::nullopt : ShapeIndex::closest(a.getIndex(), b.getIndex());
    } catch (const std::exception&) {
        return std::nullopt;
    }
}
