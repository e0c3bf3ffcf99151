/*
 * Reads the result out of an arrangement: the polygons, lines and points whose shapes the kept
 * test accepts. A way and way ^ 1 are the two directions of one line, each with the face on its
 * own side. Kept faces that share a line merge into polygons; a line counts if no kept face lies
 * beside it, and a point if nothing kept touches it, so lower parts do not repeat higher ones.
 */
#include "mapengine/topology/plane/kept_parts.h"

#include <algorithm>

#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/plane/union_find.h"

namespace {
constexpr uint32_t none = ~0u;

/// An order of results that does not depend on how the shapes were given.
bool isBefore(const CCoordSequence& a, const CCoordSequence& b)
{
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [](const PointD& p, const PointD& q) { return p.compareTo(q) < 0; });
}

/// Turns the places of a ring (each named once) into closed points that begin with the leftmost.
std::vector<PointD> ringPoints(const Arrangement& plane, std::span<const uint32_t> places)
{
    std::vector<PointD> ring;
    ring.reserve(places.size() + 1);
    for (const uint32_t place : places)
        ring.push_back(plane.point(place));
    const auto isLess = [](const PointD& p, const PointD& q) { return p.compareTo(q) < 0; };
    // Places 4, 2, 3 with 2 leftmost become 2, 3, 4, and 2 again to close. keptPolygons relies on
    // the leftmost coming first.
    std::rotate(ring.begin(), std::min_element(ring.begin(), ring.end(), isLess), ring.end());
    ring.push_back(ring.front());
    return ring;
}

/// With or without the spikes of rings.
std::vector<CCoordSequence> linesOf(const Arrangement& plane, const Kept& kept, bool withSpikes)
{
    const auto isLine = [&](uint32_t way) {
        return kept(plane.shapesOnWay(way)) && (withSpikes || !plane.isSpike(way)) &&
               !kept(plane.shapesInFace(plane.face(way))) && !kept(plane.shapesInFace(plane.face(way ^ 1)));
    };
    // Where the same lines, and nothing else, go on after a way.
    const auto following = [&](uint32_t way) {
        const std::span<const uint32_t> ways = plane.leaving(plane.to(way));
        const auto isSameSource = [](const Use& a, const Use& b) { return a.source == b.source; };
        // One of the two ways leads back, so the other one goes on: index 1 if ways[0] is the way
        // back, else 0. A fork, a dead end or a change of sources ends the line.
        return ways.size() == 2 && std::ranges::equal(plane.uses(ways[0]), plane.uses(ways[1]), isSameSource)
                   ? ways[ways[0] == (way ^ 1)]
                   : none;
    };

    std::vector<CCoordSequence> lines;
    std::vector<char> walked(plane.wayCount() / 2);
    const auto walk = [&](uint32_t first) {
        // The line takes the direction of its first source, so the points are reversed below if
        // the walk runs against it.
        const bool isBackwards = plane.uses(first).front().forward != (first % 2 == 0);
        std::vector<uint32_t> places{plane.from(first)};
        for (uint32_t way = first; way != none && !walked[way / 2]; way = following(way)) {
            walked[way / 2] = true;
            places.push_back(plane.to(way));
        }
        std::vector<PointD> points;
        // A loop that also goes on at its first place can begin anywhere, so it begins leftmost.
        // One that hangs on a fork keeps the fork as its beginning. The first place is in the list
        // twice, hence the subspan.
        if (places.front() == places.back() && following(first ^ 1) != none) {
            points = ringPoints(plane, std::span(places).subspan(1));
        } else {
            for (const uint32_t place : places)
                points.push_back(plane.point(place));
        }
        if (isBackwards)
            std::reverse(points.begin(), points.end());
        lines.emplace_back(std::move(points));
    };
    // Lines with an end come first and are walked from there, as a start in the middle would cut
    // them in two. What the second pass still finds are loops without an end.
    for (const bool closed : {false, true}) {
        for (uint32_t way = 0; way < plane.wayCount(); ++way) {
            if (!walked[way / 2] && isLine(way) && (closed || following(way ^ 1) == none))
                walk(way);
        }
    }
    std::sort(lines.begin(), lines.end(), isBefore);
    return lines;
}

std::vector<PointD> pointsOf(const Arrangement& plane, const Kept& kept)
{
    std::vector<PointD> points;
    for (uint32_t place = 0; place < plane.placeCount(); ++place) {
        const std::span<const uint32_t> ways = plane.leaving(place);
        // For a place that no way leaves, the face around it decides alone.
        const bool isCovered =
            kept(plane.shapesInFace(plane.faceAround(place))) ||
            std::any_of(ways.begin(), ways.end(), [&](uint32_t way) {
                return kept(plane.shapesOnWay(way)) || kept(plane.shapesInFace(plane.face(way)));
            });
        if (kept(plane.shapesAtPlace(place)) && !isCovered)
            points.push_back(plane.point(place));
    }
    std::sort(points.begin(), points.end(),
              [](const PointD& p, const PointD& q) { return p.compareTo(q) < 0; });
    return points;
}
} // namespace

std::vector<Parts::Polygon> keptPolygons(const Arrangement& plane, const Kept& kept)
{
    const auto isKept = [&](uint32_t way) { return kept(plane.shapesInFace(plane.face(way))); };
    // Kept faces on both sides of a line become one region, so no ring runs along that line.
    UnionFind regions(plane.faceCount());
    for (uint32_t way = 0; way < plane.wayCount(); way += 2) {
        if (isKept(way) && isKept(way ^ 1))
            regions.unite(plane.face(way), plane.face(way ^ 1));
    }

    // Every region has one ring around it, clockwise; its other rings are holes.
    std::vector<Parts::Polygon> polygons;
    std::vector<uint32_t> polygonOf(plane.faceCount(), none);
    const auto addRing = [&](uint32_t face, std::span<const uint32_t> places) {
        // find gives the same face for the whole region, so its rings reach one polygon whether
        // the outer ring or a hole is found first.
        uint32_t& number = polygonOf[regions.find(face)];
        if (number == none) {
            number = uint32_t(polygons.size());
            polygons.emplace_back();
        }
        std::vector<PointD> ring = ringPoints(plane, places);
        // A ring cannot bend inwards at its leftmost place, so the turn there gives the direction
        // of the whole ring. The place before it is at size - 2, as the last one repeats the
        // first.
        if (orientation(ring[ring.size() - 2], ring[0], ring[1]) < 0)
            polygons[number].exterior = CCoordSequence(std::move(ring));
        else
            polygons[number].holes.emplace_back(std::move(ring));
    };

    std::vector<char> walked(plane.wayCount());
    // position tells where a place stands in the path, or none if it is not on it.
    std::vector<uint32_t> path, position(plane.placeCount(), none);
    // Takes the end of the path, from a position on, as a ring.
    const auto close = [&](uint32_t face, size_t from) {
        addRing(face, std::span(path).subspan(from));
        for (size_t i = from; i < path.size(); ++i)
            position[path[i]] = none;
        path.resize(from);
    };
    for (uint32_t first = 0; first < plane.wayCount(); ++first) {
        // Starts on a border: kept on this side, not kept on the other.
        if (walked[first] || !isKept(first) || isKept(first ^ 1))
            continue;
        const uint32_t face = plane.face(first);
        uint32_t way = first;
        do {
            walked[way] = true;
            const uint32_t place = plane.from(way);
            // Back at a place already on the path, what came since is a ring of its own. With the
            // path 5, 7, 9, 8 and place 7 again, the ring 7, 9, 8 is cut off, and 7 is then added
            // after 5 once more. So no ring passes a place twice.
            if (position[place] != none)
                close(face, position[place]);
            position[place] = uint32_t(path.size());
            path.push_back(place);
            way = plane.next(way);
            // A way with both sides kept lies within the region. The walk crosses it and takes the
            // next way of the face beyond, turning about the same place until it is on a border
            // again.
            while (isKept(way ^ 1))
                way = plane.next(way ^ 1);
        } while (way != first);
        // Takes the rest as the last ring and leaves path and position empty for the next walk.
        close(face, 0);
    }

    for (Parts::Polygon& polygon : polygons)
        std::sort(polygon.holes.begin(), polygon.holes.end(), isBefore);
    std::sort(polygons.begin(), polygons.end(), [](const Parts::Polygon& a, const Parts::Polygon& b) {
        return isBefore(a.exterior, b.exterior);
    });
    return polygons;
}

Parts keptParts(const Arrangement& plane, const Kept& kept, bool withSpikes)
{
    Parts parts{pointsOf(plane, kept), linesOf(plane, kept, withSpikes), keptPolygons(plane, kept)};
    // Leaving out spikes can leave nothing, as when a polygon has collapsed to a line. Its spikes
    // are then given as lines instead of an empty result.
    if (parts.isEmpty())
        parts.lines = linesOf(plane, kept, true);
    return parts;
}
