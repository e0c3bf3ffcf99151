#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

#include "support/geometry/point.h"

/// A box without the validity of RectB, small and inline for the inner loops.
struct Box
{
    double minX = std::numeric_limits<double>::infinity();
    double minY = std::numeric_limits<double>::infinity();
    double maxX = -std::numeric_limits<double>::infinity();
    double maxY = -std::numeric_limits<double>::infinity();

    Box() = default;
    Box(const PointD& a, const PointD& b)
        : minX(std::min(a.x, b.x)),
          minY(std::min(a.y, b.y)),
          maxX(std::max(a.x, b.x)),
          maxY(std::max(a.y, b.y))
    {
    }

    void grow(const Box& other)
    {
        minX = std::min(minX, other.minX);
        minY = std::min(minY, other.minY);
        maxX = std::max(maxX, other.maxX);
        maxY = std::max(maxY, other.maxY);
    }
    /// Shrinks to the common part.
    void limit(const Box& other)
    {
        minX = std::max(minX, other.minX);
        minY = std::max(minY, other.minY);
        maxX = std::min(maxX, other.maxX);
        maxY = std::min(maxY, other.maxY);
    }
    void widen(double margin)
    {
        minX -= margin;
        minY -= margin;
        maxX += margin;
        maxY += margin;
    }
    /// Touching counts.
    bool meets(const Box& other) const
    {
        return minX <= other.maxX && other.minX <= maxX && minY <= other.maxY && other.minY <= maxY;
    }
    double distance2(const Box& other) const
    {
        const double dx = std::max({0.0, other.minX - maxX, minX - other.maxX});
        const double dy = std::max({0.0, other.minY - maxY, minY - other.maxY});
        return dx * dx + dy * dy;
    }
};

/// Finds items by the boxes around them, alone and in pairs.
class BoxTree
{
public:
    /// Items are numbered from 0.
    template <typename BoxOf>
    BoxTree(size_t count, BoxOf boxOf)
    {
        if (count == 0)
            return;
        Box all;
        for (size_t i = 0; i < count; ++i)
            all.grow(boxOf(i));
        const std::vector<uint64_t> order = sorted(count, all, boxOf);
        items.reserve(count);
        levels.emplace_back().reserve(count);
        for (const uint64_t entry : order) {
            items.push_back(uint32_t(entry));
            levels[0].push_back(boxOf(items.back()));
        }
        addLevels();
    }

    bool isEmpty() const { return items.empty(); }
    /// Around everything.
    const Box& bounds() const { return levels.back().front(); }
    /// The items in an order in which neighbours are mostly neighbours in the plane.
    const std::vector<uint32_t>& order() const { return items; }

    /// Visits every item whose box, and the boxes around it, enter(box) lets pass.
    template <typename Enter, typename Visit>
    void search(Enter enter, Visit visit) const
    {
        if (!isEmpty())
            search(int(levels.size()) - 1, 0, enter, visit);
    }

    /// Visits every pair of different items whose boxes meet, once.
    template <typename Visit>
    void meetingPairs(Visit visit) const
    {
        if (!isEmpty())
            pairsWithin(int(levels.size()) - 1, 0, visit);
    }

    /// Visits pairs of an item of this tree and one of the other, as far as enter(box, other box) lets pass.
    template <typename Enter, typename Visit>
    void pairsWith(const BoxTree& other, Enter enter, Visit visit) const
    {
        if (!isEmpty() && !other.isEmpty())
            pairsWith(int(levels.size()) - 1, 0, other, int(other.levels.size()) - 1, 0, enter, visit);
    }

private:
    static constexpr size_t fan = 8;

    /// levels[0] holds the items' boxes, each higher level one box around fan boxes of the level below.
    std::vector<std::vector<Box>> levels;
    std::vector<uint32_t> items; ///< of levels[0]

    /// The items in the lower half of each number.
    template <typename BoxOf>
    static std::vector<uint64_t> sorted(size_t count, const Box& all, BoxOf boxOf)
    {
        std::vector<uint64_t> order;
        order.reserve(count);
        for (size_t i = 0; i < count; ++i)
            order.push_back(uint64_t(placeNumber(boxOf(i), all)) << 32 | i);
        std::sort(order.begin(), order.end());
        return order;
    }
    static uint32_t placeNumber(const Box& box, const Box& all);
    void addLevels();

    size_t end(int level, size_t node) const { return std::min(levels[level - 1].size(), (node + 1) * fan); }

    template <typename Enter, typename Visit>
    void search(int level, size_t node, Enter& enter, Visit& visit) const
    {
        if (!enter(levels[level][node]))
            return;
        if (level == 0) {
            visit(items[node]);
            return;
        }
        // From the last, which is mostly the uppermost, as a search for what lies below something likes it.
        for (size_t i = end(level, node); i-- > node * fan;)
            search(level - 1, i, enter, visit);
    }

    template <typename Visit>
    void pairsWithin(int level, size_t node, Visit& visit) const
    {
        if (level == 0)
            return;
        for (size_t i = node * fan; i < end(level, node); ++i) {
            pairsWithin(level - 1, i, visit);
            for (size_t j = i + 1; j < end(level, node); ++j)
                pairsBetween(level - 1, i, j, visit);
        }
    }

    template <typename Visit>
    void pairsBetween(int level, size_t a, size_t b, Visit& visit) const
    {
        if (!levels[level][a].meets(levels[level][b]))
            return;
        if (level == 0) {
            visit(items[a], items[b]);
            return;
        }
        for (size_t i = a * fan; i < end(level, a); ++i) {
            if (!levels[level - 1][i].meets(levels[level][b]))
                continue;
            for (size_t j = b * fan; j < end(level, b); ++j)
                pairsBetween(level - 1, i, j, visit);
        }
    }

    template <typename Enter, typename Visit>
    void pairsWith(int level, size_t node, const BoxTree& other, int otherLevel, size_t otherNode,
                   Enter& enter, Visit& visit) const
    {
        if (!enter(levels[level][node], other.levels[otherLevel][otherNode]))
            return;
        if (level == 0 && otherLevel == 0) {
            visit(items[node], other.items[otherNode]);
        } else if (level >= otherLevel) {
            for (size_t i = node * fan; i < end(level, node); ++i)
                pairsWith(level - 1, i, other, otherLevel, otherNode, enter, visit);
        } else {
            for (size_t i = otherNode * fan; i < other.end(otherLevel, otherNode); ++i)
                pairsWith(level, node, other, otherLevel - 1, i, enter, visit);
        }
    }
};
