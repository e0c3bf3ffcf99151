#include "platform/topology/merge.h"

#include <algorithm>
#include <span>

#include "platform/topology/plane/guarded.h"
#include "platform/topology/plane/kept_geometry.h"
#include "platform/topology/plane/orientation.h"
#include "platform/topology/plane/parts.h"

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
        if (isUpward() != other.isUpward())
            return isUpward();
        return orientation(place, next, other.next) > 0;
    }
    bool isUpward() const { return next.y > place.y || (next.y == place.y && next.x > place.x); }
};

/// The lines joined through every place where exactly two of them end. Lines that are marked as merged start
/// no result, but may continue one.
std::vector<CCoordSequence> joined(const std::vector<CCoordSequence>& lines, std::vector<char>& merged)
{
    std::vector<LineEnd> ends;
    for (size_t i = 0; i < lines.size(); ++i) {
        const int last = lines[i].getSize() - 1;
        ends.push_back({lines[i].getAt(0), lines[i].getAt(1), 2 * i});
        ends.push_back({lines[i].getAt(last), lines[i].getAt(last - 1), 2 * i + 1});
    }
    std::sort(ends.begin(), ends.end());

    using Junction = std::span<const LineEnd>;
    std::vector<Junction> junctions, junctionOf(ends.size());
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
    isFinite = isFinite && graph.getParts().isFinite;
    for (const CCoordSequence& line : graph.getParts().lines) {
        lines.push_back(line.copyNoRepeatedPoints());
        if (lines.back().getSize() < 2)
            lines.pop_back();
    }
    merged.resize(lines.size());
}

TopoResult CHugeLineMerge::getResult()
{
    if (!isFinite)
        return notComputed();
    return guarded(notComputed(), [&]() -> TopoResult {
        auto collection = std::make_unique<CTopoCollection>(CTopoGeometry::MultiLineString);
        for (CCoordSequence& line : joined(lines, merged))
            collection->members.push_back(std::make_unique<CTopoLineString>(std::move(line)));
        if (collection->members.empty())
            return {};
        if (collection->members.size() == 1)
            return {.geometry = std::move(collection->members.front())};
        return {.geometry = std::move(collection)};
    });
}

void CHugePolygonMerge::AddGeometry(const CGeometryGraph& graph)
{
    for (const CGeometryGraph::Parts::Polygon& polygon : graph.getParts().polygons) {
        all.AddExteriorRing(polygon.exterior);
        for (const CCoordSequence& hole : polygon.holes)
            all.AddInteriorRing(hole);
    }
}

TopoResult CHugePolygonMerge::getResult() const
{
    if (!all.getParts().isFinite)
        return notComputed();
    return guarded(notComputed(), [&]() -> TopoResult {
        Drawing drawing;
        drawing.add(all.getParts(), 0);
        const std::optional<Arrangement> plane = Arrangement::make(drawing);
        return plane ? TopoResult{.geometry = keptPolygons(*plane, {.first = true})} : notComputed();
    });
}
