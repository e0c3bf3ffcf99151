/*
 * Joins lines end to end and unites polygons, each gathered from any number of graphs into one.
 * The polygon merge works out its union anew from everything at each call. The line merge keeps a
 * mark for each line, by its index, so that later calls start only from lines that no result has
 * yet, though they may run on through marked ones.
 */
#include "mapengine/topology/merge.h"

#include <algorithm>
#include <span>

#include "mapengine/topology/plane/kept_parts.h"
#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/plane/results.h"

namespace {
/// One end of a line: its start has the number 2 * line, its other end 2 * line + 1.
struct LineEnd
{
    PointD place;
    PointD next; ///< on the line
    size_t number;

    /// By place, and counter-clockwise from the positive x axis.
    bool operator<(const LineEnd& other) const
    {
        if (const int order = place.compareTo(other.place); order != 0)
            return order < 0;
        // Orientation can order directions only within half a turn, so the two halves are told
        // apart first. From one place, ends towards (1, 0) and (0, 1) count as upward and are
        // ordered by orientation; one towards (-1, 0) does not and comes after both.
        if (isUpward() != other.isUpward())
            return isUpward();
        return orientation(place, next, other.next) > 0;
    }
    bool isUpward() const { return next.y > place.y || (next.y == place.y && next.x > place.x); }
};

/// The lines joined through every place where exactly two of them end. Lines that are marked as merged start
/// no result, but may continue one.
std::vector<CCoordSequence> joined(const std::vector<CCoordSequence>& added, std::vector<char>& merged)
{
    std::vector<CCoordSequence> lines;
    std::vector<LineEnd> ends;
    for (const CCoordSequence& line : added) {
        const size_t number = lines.size();
        lines.push_back(line.copyNoRepeatedPoints());
        const CCoordSequence& points = lines.back();
        const int last = points.getSize() - 1;
        // It gets no ends and so never reaches a result, but it stays in lines to keep the numbers
        // in step with merged.
        if (last == 0) // no more than a point
            continue;
        ends.push_back({points.getAt(0), points.getAt(1), 2 * number});
        ends.push_back({points.getAt(last), points.getAt(last - 1), 2 * number + 1});
    }
    std::sort(ends.begin(), ends.end());

    using Junction = std::span<const LineEnd>;
    // Both hold views into ends, which must not change from here on.
    std::vector<Junction> junctions, junctionOf(2 * lines.size());
    for (auto begin = ends.begin(); begin != ends.end();) {
        const auto end =
            std::find_if(begin, ends.end(), [&](const LineEnd& e) { return e.place != begin->place; });
        junctions.emplace_back(begin, end);
        for (; begin != end; ++begin)
            junctionOf[begin->number] = junctions.back();
    }

    std::vector<CCoordSequence> result;
    const auto follow = [&](size_t first) {
        CCoordSequence points;
        size_t start = first;
        do {
            merged[start / 2] = true;
            CCoordSequence line = lines[start / 2];
            if (start % 2 != 0)
                line.reverse();
            points.append(line);
            const size_t end = start ^ 1;
            const Junction junction = junctionOf[end];
            if (junction.size() != 2)
                break;
            start = junction[junction[0].number == end].number;
        } while (start != first);
        result.push_back(points.copyNoRepeatedPoints());
    };
    // What is left after the first pass are loops without a beginning.
    for (const bool isLoop : {false, true}) {
        // Open chains go first, from places where one end or more than two meet; started in the
        // middle, a chain would lose the part behind its start. The marks that follow() sets keep
        // a chain from being taken again from its far end.
        for (const Junction& junction : junctions) {
            for (const LineEnd& end : junction) {
                if ((junction.size() == 2) == isLoop && !merged[end.number / 2])
                    follow(end.number);
            }
        }
    }
    return result;
}
} // namespace

void CHugeLineMerge::AddGeometry(const CGeometryGraph& graph)
{
    for (const CCoordSequence& line : graph.getContent().getUncheckedParts().lines)
        all.AddLineString(line);
}

TopoResult CHugeLineMerge::getResult()
{
    return resultOf([&]() -> TopoResult {
        const std::vector<CCoordSequence>& lines = all.getContent().getParts().lines;
        // Lines are only ever appended, so old marks stay with their lines and new lines begin
        // unmarked.
        merged.resize(lines.size());
        return {.geometry = geometryOf({.lines = joined(lines, merged)})};
    });
}

void CHugePolygonMerge::AddGeometry(const CGeometryGraph& graph)
{
    for (const Parts::Polygon& polygon : graph.getContent().getUncheckedParts().polygons) {
        // The exterior has to come first, since holes go to the polygon begun last.
        all.AddExteriorRing(polygon.exterior);
        for (const CCoordSequence& hole : polygon.holes)
            all.AddInteriorRing(hole);
    }
}

TopoResult CHugePolygonMerge::getResult() const
{
    return resultOf([&]() -> TopoResult {
        Drawing drawing;
        drawing.add(all.getContent().getParts(), 0);
        return {.geometry = geometryOf({.polygons = keptPolygons(Arrangement(drawing), {.first = true})})};
    });
}
