/*
 * Answers whether two shapes are disjoint, intersect, touch, or lie one within the other. relate()
 * first asks the shapes' indexes, which settles many cases without further work. Otherwise both
 * shapes go into one drawing, as shape 0 and shape 1, and the arrangement made from it is searched
 * for faces, ways and places. What belongs to which shape is a bit mask throughout: 1 for shape 0,
 * 2 for shape 1, 3 for both.
 */
#include "platform/topology/relate_op.h"

#include <algorithm>
#include <exception>

#include "platform/topology/plane/arrangement.h"
#include "platform/topology/plane/shape_index.h"

namespace {
bool haveCommonPlace(const Arrangement& plane)
{
    for (uint32_t place = 0; place < plane.placeCount(); ++place) {
        if (plane.shapesAtPlace(place) == 3)
            return true;
    }
    return false;
}

/// Whether every place of the inner shape (0 or 1) belongs to the other.
bool liesWithin(const Arrangement& plane, int inner)
{
    // For inner = 1 this is 2: a mask of 2 belongs to the inner shape alone and refutes it, while
    // 0, 1 and 3 do not.
    const int alone = 1 << inner;
    for (uint32_t face = 0; face < plane.faceCount(); ++face) {
        if (plane.shapesInFace(face) == alone)
            return false;
    }
    // Ways come in pairs, way and way ^ 1, one for each side, so a step of 2 visits each pair
    // once.
    for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
        if (plane.shapesOnWay(way) == alone)
            return false;
    }
    for (uint32_t place = 0; place < plane.placeCount(); ++place) {
        if (plane.shapesAtPlace(place) == alone)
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
            // An area counts here only when it lies on both sides of the way. With shape 0 on both
            // sides (1) and a line of shape 1 on the way (2), the masks join to 3.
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
        std::vector<char> lines(drawing.sourceCount(), Unseen);
        for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
            // The exclusive or keeps the shapes with area on just one side, which means that the
            // way is part of their edge.
            const int edges = plane.shapesInFace(plane.face(way)) ^ plane.shapesInFace(plane.face(way ^ 1));
            for (const Use& use : plane.uses(way)) {
                const Source& source = drawing.source(use.source);
                // The mask of the other shape: 2 for a source of shape 0, 1 for a source of shape
                // 1.
                const int other = 2 >> source.shape;
                // Leaving is final: a single way off the edge rules the line out, whatever its
                // other ways do.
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

    // The shapes that have this place in their inside. An area must fill the face around the place
    // and both sides of every way leaving it; isolated points count as they are.
    int shapesAround(uint32_t place) const
    {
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
        for (auto end = ends.begin(); (end = std::adjacent_find(end, ends.end())) != ends.end(); ++end)
            lines |= 1 << drawing.source(*end).shape;
        return areas | lines | plane.pointsAtPlace(place);
    }
};

// Mind the direction: Within asks whether the second shape lies in the first, Contains whether the
// first lies in the second. An empty inner shape counts as lying within. A relation not listed
// here gives false.
bool relate(const CGeometryGraph::Content& first, const CGeometryGraph::Content& second, int relation)
{
    const ShapeIndex::Position position = ShapeIndex::position(first.getIndex(), second.getIndex());
    switch (relation) {
    case CRelateOp::Disjoint:
        return !relate(first, second, CRelateOp::Intersects);
    case CRelateOp::Intersects:
        if (position != ShapeIndex::Close)
            return position != ShapeIndex::Apart;
        break;
    case CRelateOp::Touches:
        if (position <= ShapeIndex::Mixed)
            return false;
        break;
    case CRelateOp::Within:
        if (position < ShapeIndex::Mixed)
            return position == ShapeIndex::FirstAroundSecond || second.getParts().isEmpty();
        break;
    case CRelateOp::Contains:
        if (position < ShapeIndex::Mixed)
            return position == ShapeIndex::SecondAroundFirst || first.getParts().isEmpty();
        break;
    default:
        return false;
    }

    Drawing drawing;
    drawing.add(first.getParts(), 0);
    drawing.add(second.getParts(), 1);
    // Only the surroundings of the inner shape can refute Within or Contains, so its bounds are
    // window enough. For Intersects and Touches the window is narrowed by both bounds.
    Box window = relation == CRelateOp::Within ? second.getIndex().bounds() : first.getIndex().bounds();
    if (relation == CRelateOp::Intersects || relation == CRelateOp::Touches)
        window.limit(second.getIndex().bounds());
    drawing.setWindow(window);
    const Arrangement plane(drawing);
    if (relation == CRelateOp::Intersects)
        return haveCommonPlace(plane);
    if (relation == CRelateOp::Touches) {
        const Insides insides(drawing, plane);
        // Touching needs a common place but no common inside. A line that runs wholly along the
        // other's edge is excluded separately, since meet() does not report it.
        return haveCommonPlace(plane) && !insides.meet() && !insides.hasLineAlongEdge();
    }
    return liesWithin(plane, relation == CRelateOp::Within ? 1 : 0);
}
} // namespace

// No value means that the reckoning failed with an exception, which callers must tell apart from
// false.
std::optional<bool> CRelateOp::getResult(int relation) const
{
    try {
        return relate(first.getContent(), second.getContent(), relation);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

// Gives nothing when the shapes intersect, when either has no pieces, or when the reckoning fails.
// The intersection test has to come first, because closest() looks only at ends and would miss a
// crossing.
std::optional<ClosestPoints> getGeomClosetPoints(const CGeometryGraph& first, const CGeometryGraph& second)
{
    try {
        const CGeometryGraph::Content &a = first.getContent(), &b = second.getContent();
        return relate(a, b, CRelateOp::Intersects) ? std::nullopt
                                                   : ShapeIndex::closest(a.getIndex(), b.getIndex());
    } catch (const std::exception&) {
        return std::nullopt;
    }
}
