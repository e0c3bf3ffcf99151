#include "mapengine/topology/plane/arrangement.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "mapengine/topology/plane/box_tree.h"
#include "mapengine/topology/plane/coverage.h"
#include "mapengine/topology/plane/noder.h"
#include "mapengine/topology/plane/orientation.h"
#include "mapengine/topology/plane/union_find.h"

namespace {
constexpr uint32_t none = ~0u;

std::optional<Bundles> dividedOnGrid(const Drawing& drawing, double grid)
{
    const Bundles drawn(drawing.strands(grid));
    // The margin is nearly half the diagonal of the grid's squares, and too little to unite neighbouring
    // places.
    std::optional<Strands> strands = nodePieces(drawn.pieces(grid * 0.66), grid);
    return strands ? std::optional(Bundles(std::move(*strands), &drawn)) : std::nullopt;
}

Bundles divided(const Drawing& drawing)
{
    if (std::optional<Bundles> bundles = dividedOnGrid(drawing, 0))
        return std::move(*bundles);
    // Crossings may lie so close together that rounding one makes another. On a grid much coarser than the
    // rounding, yet finer than any survey, that comes to rest.
    if (std::optional<Bundles> bundles = dividedOnGrid(drawing, drawing.finestGrid()))
        return std::move(*bundles);
    throw std::runtime_error("TopoLocation compute failed");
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
        if (!tree)
            tree.emplace(plane.wayCount() / 2,
                         [&](size_t i) { return Box(start(uint32_t(i)), end(uint32_t(i))); });
        const PointD& point = plane.point(place);
        uint32_t best = none;
        double lowest = -std::numeric_limits<double>::infinity();
        tree->search(
            [&](const Box& box) {
                return box.minX <= point.x && point.x <= box.maxX && box.minY <= point.y &&
                       box.maxY >= lowest;
            },
            [&](uint32_t index) {
                // Just right of the place, so that of ways which meet below it only those ahead count.
                const PointD &a = start(index), &b = end(index);
                if (a.x <= point.x && point.x < b.x && orientation(a, b, point) > 0 &&
                    (best == none || isAbove(index, best))) {
                    best = index;
                    lowest = std::min(a.y, b.y);
                }
            });
        return best == none ? none : 2 * best + 1;
    }

private:
    const Arrangement& plane;
    std::optional<BoxTree> tree; ///< of the even ways

    const PointD& start(uint32_t index) const { return plane.point(plane.from(2 * index)); }
    const PointD& end(uint32_t index) const { return plane.point(plane.to(2 * index)); }

    /// Of two ways that pass over the same x.
    bool isAbove(uint32_t upper, uint32_t lower) const
    {
        if (start(upper).x < start(lower).x)
            return !isAbove(lower, upper);
        const double side = orientation(start(lower), end(lower), start(upper));
        return (side != 0 ? side : orientation(start(lower), end(lower), end(upper))) > 0;
    }
};

Arrangement::Arrangement(const Drawing& drawing)
    : bundles(divided(drawing)), stars(wayCount(), placeCount(), [&](uint32_t way) { return from(way); })
{
    sortStars();
    WaysBelow below(*this);
    findFaces(below);
    findShapes(drawing, below);
}

void Arrangement::sortStars()
{
    nexts.resize(wayCount());
    for (uint32_t place = 0; place < placeCount(); ++place) {
        const std::span<uint32_t> ways = stars[place];
        // Even ways lead to the right (or straight up), odd ones to the left (or straight down).
        std::sort(ways.begin(), ways.end(), [&](uint32_t a, uint32_t b) {
            return a % 2 != b % 2 ? a % 2 == 0 : orientation(point(place), point(to(a)), point(to(b))) > 0;
        });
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
        uint32_t& best = leftmost[connected.find(borders[leaving(place).front()])];
        if (best == none || point(place).compareTo(point(best)) < 0)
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
    const Grouped edges(wayCount(), faceCount(), [&](uint32_t way) { return faces[way]; });
    std::vector<char> seen(faceCount()), hasArea(drawing.polygonCount());
    Coverage coverage(drawing);
    std::vector<Step> steps;
    const auto lookAround = [&](uint32_t face) {
        seen[face] = true;
        faceShapes[face] = uint8_t(coverage.shapes());
        for (const uint32_t way : edges[face]) {
            if (!seen[faces[way ^ 1]])
                steps.push_back({way ^ 1, false});
        }
    };
    lookAround(0);
    while (!steps.empty()) {
        const auto [way, back] = steps.back();
        steps.pop_back();
        if (!back && seen[faces[way]])
            continue;
        for (const Use& use : uses(way))
            coverage.step(use.source, (use.forward == (way % 2 == 0)) != back);
        if (back)
            continue;
        for (const Use& use : uses(way)) {
            if (drawing.source(use.source).isRing() && coverage.isInPolygon(use.source))
                hasArea[drawing.source(use.source).polygon] = true;
        }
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
        wayShapes[way / 2] = faceShapes[faces[way]] | faceShapes[faces[way + 1]];
        for (const Use& use : uses(way)) {
            wayShapes[way / 2] |= shapeOf(use.source);
            lineShapes[way / 2] |= isArealess(use.source) ? shapeOf(use.source) : 0;
        }
    }
    pointShapes.resize(placeCount());
    placeShapes.resize(placeCount());
    for (uint32_t bundle = bundles.lineCount(); bundle < bundles.count(); ++bundle) {
        const uint32_t place = bundles.getEnds()[2 * bundle];
        for (const Use& use : bundles.uses(bundle)) {
            placeShapes[place] |= shapeOf(use.source);
            pointShapes[place] |= isArealess(use.source) ? shapeOf(use.source) : 0;
        }
    }
    for (uint32_t place = 0; place < placeCount(); ++place) {
        const uint32_t way = leaving(place).empty() ? below(place) : leaving(place).front();
        placeFaces.push_back(way == none ? 0 : faces[way]);
        placeShapes[place] |= faceShapes[placeFaces[place]];
        for (const uint32_t leavingWay : leaving(place))
            placeShapes[place] |= wayShapes[leavingWay / 2];
    }
}
