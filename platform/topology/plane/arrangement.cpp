/*
 * Builds the plane from cut pieces in four steps, each reading arrays filled by those before, so
 * their order is fixed. Pieces become numbered places and pairs of ways; sorting the ways around
 * every place links each way to the next along its face. Following these links gives closed
 * borders, which a look directly below each separate group joins into faces. Last, a walk across
 * the ways, starting outside, carries the coverage along and notes the shapes of faces, ways and
 * places.
 */
#include "platform/topology/plane/arrangement.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <optional>

#include "platform/topology/plane/box_tree.h"
#include "platform/topology/plane/coverage.h"
#include "platform/topology/plane/orientation.h"
#include "platform/topology/plane/union_find.h"

namespace {
// Marks an empty slot or a missing result, so no place, way or border may have this number.
constexpr uint32_t none = ~0u;

/// Numbers places in the order of their first appearance.
class PlaceNumbers
{
public:
    // With more than twice as many slots as places some stay empty, so a search for a new point
    // ends. The mask needs a power of two: for most = 4, 9 is rounded up to 16 slots and the mask
    // is 15.
    PlaceNumbers(std::vector<PointD>& points, size_t most)
        : points(points), slots(std::bit_ceil(2 * most + 1), none), mask(slots.size() - 1)
    {
    }

    uint32_t operator()(const PointD& point)
    {
        // The hash takes the bits of the coordinates, so a place has to come with the same bits
        // each time; -0.0 and 0.0 differ here.
        size_t slot =
            (std::bit_cast<uint64_t>(point.x) * 0x9E3779B97F4A7C15u ^ std::bit_cast<uint64_t>(point.y)) *
            0xC2B2AE3D27D4EB4Fu;
        // The mask keeps only low bits, so the high ones are mixed in first. A slot taken by
        // another point leads on to the next.
        for (slot ^= slot >> 32;; ++slot) {
            uint32_t& number = slots[slot & mask];
            if (number == none) {
                number = uint32_t(points.size());
                points.push_back(point);
                return number;
            }
            if (points[number] == point)
                return number;
        }
    }

private:
    std::vector<PointD>& points;
    std::vector<uint32_t> slots;
    size_t mask;
};

/// Sorts numbers into groups: those of group g stand from begin[g] to begin[g + 1] of the result.
template <typename GroupOf>
std::vector<uint32_t> grouped(size_t count, size_t groups, std::vector<uint32_t>& begin, GroupOf groupOf)
{
    // Counting one entry further on turns the sums into starts. For items in groups 1, 0, 1 the
    // counts 0, 1, 2 add up to 0, 1, 3, and the result is 1, 0, 2. Within a group the numbers
    // rise.
    begin.assign(groups + 1, 0);
    for (uint32_t i = 0; i < count; ++i)
        ++begin[groupOf(i) + 1];
    std::partial_sum(begin.begin(), begin.end(), begin.begin());
    std::vector<uint32_t> next(begin.begin(), begin.end() - 1), result(count);
    for (uint32_t i = 0; i < count; ++i)
        result[next[groupOf(i)]++] = i;
    return result;
}
} // namespace

/// Finds what lies directly below a place.
class Arrangement::WaysBelow
{
public:
    explicit WaysBelow(const Arrangement& plane) : plane(plane) {}

    /// The way whose right side faces the place from below; none when there is nothing below.
    uint32_t operator()(uint32_t place)
    {
        // Built at the first question, as a plane with one connected group and no isolated places
        // asks none. Places and ways must be complete by then.
        if (!tree)
            build();
        const PointD& point = plane.points[place];
        uint32_t best = none;
        double lowest = -std::numeric_limits<double>::infinity();
        tree->search(
            [&](const Box& box) {
                // A way above the best one reaches at least as high as the lower end of that one,
                // so boxes wholly beneath it can be passed over.
                return box.minX <= point.x && point.x <= box.maxX && box.minY <= point.y &&
                       box.maxY >= lowest;
            },
            [&](uint32_t index) {
                // Just right of the place, so that of ways which meet below it only those ahead count.
                const PointD &a = start(index), &b = end(index);
                // The half-open range also drops vertical ways, and the strict comparison drops
                // ways through the place itself.
                if (a.x <= point.x && point.x < b.x && orientation(a, b, point) > 0 &&
                    (best == none || isAbove(index, best))) {
                    best = index;
                    lowest = std::min(a.y, b.y);
                }
            });
        // An even way leads to the right with its upper side on the left, so the one that faces up
        // is its odd partner: index 3 gives way 7.
        return best == none ? none : 2 * best + 1;
    }

private:
    const Arrangement& plane;
    std::optional<BoxTree> tree; ///< of the even ways

    const PointD& start(uint32_t index) const { return plane.points[plane.from(2 * index)]; }
    const PointD& end(uint32_t index) const { return plane.points[plane.to(2 * index)]; }

    void build()
    {
        std::vector<Box> boxes;
        boxes.reserve(plane.wayCount() / 2);
        for (uint32_t i = 0; i < plane.wayCount() / 2; ++i)
            boxes.emplace_back(start(i), end(i));
        tree.emplace(boxes);
    }

    /// Of two ways that pass over the same x.
    bool isAbove(uint32_t upper, uint32_t lower) const
    {
        // The comparison is made at the start farther to the right, which lies in the x range of
        // the other way. If it is on that way, the two share their start and the far end decides.
        // This relies on ways that never cross.
        if (start(upper).x < start(lower).x)
            return !isAbove(lower, upper);
        const double side = orientation(start(lower), end(lower), start(upper));
        return (side != 0 ? side : orientation(start(lower), end(lower), end(upper))) > 0;
    }
};

std::optional<Arrangement> Arrangement::make(const Drawing& drawing)
{
    const std::optional<std::vector<Piece>> pieces = drawing.pieces();
    return pieces ? std::optional(Arrangement(drawing, *pieces)) : std::nullopt;
}

Arrangement::Arrangement(const Drawing& drawing, const std::vector<Piece>& pieces)
{
    addWays(pieces);
    sortStars();
    // Shared by both steps below, so that the tree is built at most once.
    WaysBelow below(*this);
    findFaces(below);
    findShapes(drawing, below);
}

void Arrangement::addWays(const std::vector<Piece>& pieces)
{
    PlaceNumbers numbers(points, 2 * pieces.size());
    std::vector<uint32_t> begins, ends;
    begins.reserve(pieces.size());
    ends.reserve(pieces.size());
    for (const Piece& piece : pieces) {
        begins.push_back(numbers(piece.a));
        ends.push_back(numbers(piece.b));
    }

    // Pieces between the same places are one way.
    std::vector<uint32_t> groupBegin;
    // Only equal begins and equal ends are merged, so pieces over the same stretch have to come
    // with their ends in the same order; forward keeps the direction of the source.
    std::vector<uint32_t> order =
        grouped(pieces.size(), points.size(), groupBegin, [&](uint32_t piece) { return begins[piece]; });
    for (uint32_t place = 0; place < points.size(); ++place) {
        const std::span<uint32_t> group(order.data() + groupBegin[place],
                                        order.data() + groupBegin[place + 1]);
        std::sort(group.begin(), group.end(), [&](uint32_t a, uint32_t b) {
            return ends[a] != ends[b] ? ends[a] < ends[b] : pieces[a].source < pieces[b].source;
        });
        // No way ends where it begins, as such pieces are sorted out as points, so the first real
        // piece opens a new way.
        uint32_t last = place;
        for (const uint32_t piece : group) {
            const Use use{pieces[piece].source, pieces[piece].forward};
            if (ends[piece] == place) {
                pointUses.push_back({place, use.source});
                continue;
            }
            if (ends[piece] != last) {
                last = ends[piece];
                // Adds the even way and its way back together, so that to() finds the end at
                // number ^ 1. Pieces 0 to 1 from two sources and 0 to 2 from one give origins 0,
                // 1, 0, 2 and useBegin 0, 2, 3.
                origins.insert(origins.end(), {place, last});
                useBegin.push_back(uint32_t(allUses.size()));
            }
            allUses.push_back(use);
        }
    }
    useBegin.push_back(uint32_t(allUses.size()));
}

void Arrangement::sortStars()
{
    star = grouped(wayCount(), placeCount(), starBegin, [&](uint32_t way) { return origins[way]; });
    nexts.resize(wayCount());
    for (uint32_t place = 0; place < placeCount(); ++place) {
        const std::span<uint32_t> ways(star.data() + starBegin[place], star.data() + starBegin[place + 1]);
        // Even ways lead to the right (or straight up), odd ones to the left (or straight down).
        std::sort(ways.begin(), ways.end(), [&](uint32_t a, uint32_t b) {
            // Each half spans less than a half turn, so orientation orders it without
            // contradiction; around the full circle it would have no first.
            return a % 2 != b % 2 ? a % 2 == 0 : orientation(points[place], points[to(a)], points[to(b)]) > 0;
        });
        // Who arrives against ways[i] has the face on the right between it and its
        // counter-clockwise neighbour, and so goes on along that one. At a dead end the only way
        // is its own neighbour, and the border turns back.
        for (size_t i = 0; i < ways.size(); ++i)
            nexts[ways[i] ^ 1] = ways[(i + 1) % ways.size()];
    }
}

/// A face has one border for each group of connected ways that touches it.
void Arrangement::findFaces(WaysBelow& below)
{
    std::vector<uint32_t> borders(wayCount(), none);
    uint32_t borderCount = 0;
    for (uint32_t first = 0; first < wayCount(); ++first) {
        if (borders[first] != none)
            continue;
        // Each way follows exactly one other, so the walk closes at its first way.
        for (uint32_t way = first; borders[way] == none; way = nexts[way])
            borders[way] = borderCount;
        ++borderCount;
    }

    // The leftmost place of each connected group, and the places without ways.
    UnionFind connected(borderCount);
    for (uint32_t way = 0; way < wayCount(); way += 2)
        connected.unite(borders[way], borders[way + 1]);
    std::vector<uint32_t> leftmost(borderCount, none);
    for (uint32_t place = 0; place < placeCount(); ++place) {
        if (leaving(place).empty())
            continue;
        // Only the entry at the root of each group is filled; the others stay none and are skipped
        // below.
        uint32_t& best = leftmost[connected.find(borders[leaving(place).front()])];
        if (best == none || points[place].compareTo(points[best]) < 0)
            best = place;
    }

    // Whatever lies directly below such a place belongs to another group, in whose face this one lies.
    const uint32_t outside = borderCount;
    UnionFind joined(borderCount + 1);
    const auto isGroup = [](uint32_t place) { return place != none; };
    const bool isAlone = std::count_if(leftmost.begin(), leftmost.end(), isGroup) == 1;
    for (const uint32_t place : leftmost) {
        if (!isGroup(place))
            continue;
        const uint32_t way = isAlone ? none : below(place);
        // All ways from the leftmost place lead right or straight up, so the first has its group's
        // outer border on its right. Two nested squares have 4 borders: the inner square's outer
        // border joins the inner border of the large one, whose outer border joins the outside,
        // which leaves 3 faces.
        joined.unite(borders[leaving(place).front()], way == none ? outside : borders[way]);
    }

    // The outside is face 0.
    std::vector<uint32_t> numbers(borderCount + 1, none);
    uint32_t faceCount = 0;
    numbers[joined.find(outside)] = faceCount++;
    faces.resize(wayCount());
    for (uint32_t way = 0; way < wayCount(); ++way) {
        uint32_t& number = numbers[joined.find(borders[way])];
        if (number == none)
            number = faceCount++;
        faces[way] = number;
    }
    // From here on faceCount() is valid.
    faceShapes.resize(faceCount);
}

void Arrangement::findShapes(const Drawing& drawing, WaysBelow& below)
{
    // Walk through all faces, from neighbour to neighbour and back again.
    struct Step
    {
        uint32_t way; ///< onto its right side
        bool back;    ///< off it again
    };
    std::vector<uint32_t> edgeBegin;
    const std::vector<uint32_t> edges =
        grouped(wayCount(), faceCount(), edgeBegin, [&](uint32_t way) { return faces[way]; });
    std::vector<char> seen(faceCount()), hasArea(drawing.polygonCount());
    Coverage coverage(drawing);
    std::vector<Step> steps;
    // Coverage must stand in this face when it is called, since its present shapes are written
    // down as those of the face.
    const auto lookAround = [&](uint32_t face) {
        seen[face] = true;
        faceShapes[face] = uint8_t(coverage.shapes());
        for (const uint32_t way : group(edges, edgeBegin, face)) {
            if (!seen[faces[way ^ 1]])
                steps.push_back({way ^ 1, false});
        }
    };
    // The fresh coverage counts nothing yet, which fits only the outside.
    lookAround(0);
    while (!steps.empty()) {
        const auto [way, back] = steps.back();
        steps.pop_back();
        // Another step may have reached the face since this one was pushed. Steps back must run
        // regardless, or the coverage would stay changed.
        if (!back && seen[faces[way]])
            continue;
        // The flag is true when the step leads onto the right side of the source, whichever way
        // the source runs; going back turns it round.
        for (const Use& use : uses(way))
            coverage.step(use.source, (use.forward == (way % 2 == 0)) != back);
        if (back)
            continue;
        // The first face inside a polygon is entered across one of its own rings, so the sources
        // just crossed are enough to find every polygon with area.
        for (const Use& use : uses(way)) {
            if (drawing.source(use.source).isRing() && coverage.isInPolygon(use.source))
                hasArea[drawing.source(use.source).polygon] = true;
        }
        // Pushed before the steps of the new face and so taken after them, when the coverage is
        // again that of this face.
        steps.push_back({way, true});
        lookAround(faces[way]);
    }

    // A polygon without area counts as the line, or the point, that it looks like.
    const auto shapeOf = [&](uint32_t source) { return uint8_t(1 << drawing.source(source).shape); };
    const auto isArealess = [&](uint32_t source) {
        return !drawing.source(source).isRing() || !hasArea[drawing.source(source).polygon];
    };
    wayShapes.resize(wayCount() / 2);
    lineShapes.resize(wayCount() / 2);
    for (uint32_t way = 0; way < wayCount(); way += 2) {
        // A way at the edge of a face belongs to it, so both sides count. The sources are added
        // because a line or a spike may have no face of its own.
        wayShapes[way / 2] = faceShapes[faces[way]] | faceShapes[faces[way + 1]];
        for (const Use& use : uses(way)) {
            wayShapes[way / 2] |= shapeOf(use.source);
            lineShapes[way / 2] |= isArealess(use.source) ? shapeOf(use.source) : 0;
        }
    }
    pointShapes.resize(placeCount());
    placeShapes.resize(placeCount());
    for (const auto& [place, source] : pointUses) {
        placeShapes[place] |= shapeOf(source);
        pointShapes[place] |= isArealess(source) ? shapeOf(source) : 0;
    }
    for (uint32_t place = 0; place < placeCount(); ++place) {
        // An isolated place lies in the face above the way below it, or outside when there is
        // none.
        const uint32_t way = leaving(place).empty() ? below(place) : leaving(place).front();
        placeFaces.push_back(way == none ? 0 : faces[way]);
        placeShapes[place] |= faceShapes[placeFaces[place]];
        for (const uint32_t leavingWay : leaving(place))
            placeShapes[place] |= wayShapes[leavingWay / 2];
    }
}
