/*
 * Numbers boxes by where their middles lie, and builds the upper levels of the tree from below,
 * one box around up to fan boxes, until a level has no more than one.
 */
#include "mapengine/topology/plane/box_tree.h"

namespace {
/// Spreads the lower 16 bits to the even places.
uint32_t spread(uint32_t bits)
{
    bits = (bits | bits << 8) & 0x00FF00FF;
    bits = (bits | bits << 4) & 0x0F0F0F0F;
    bits = (bits | bits << 2) & 0x33333333;
    return (bits | bits << 1) & 0x55555555;
}
} // namespace

/// The bits of x and y take turns.
uint32_t BoxTree::placeNumber(const Box& box, const Box& all)
{
    const auto bits = [](double min, double max, double allMin, double allMax) {
        // Halving before adding keeps the sum from overflowing. Without any extent there is
        // nothing to divide by, and the number is 0.
        return allMax > allMin ? spread(uint32_t((min / 2 + max / 2 - allMin) / (allMax - allMin) * 0xFFFF))
                               : 0;
    };
    return bits(box.minX, box.maxX, all.minX, all.maxX) | bits(box.minY, box.maxY, all.minY, all.maxY) << 1;
}

void BoxTree::addLevels()
{
    while (levels.back().size() > 1) {
        const std::vector<Box>& below = levels.back();
        std::vector<Box> level((below.size() + fan - 1) / fan);
        for (size_t i = 0; i < below.size(); ++i)
            level[i / fan].grow(below[i]);
        // May move the levels in memory, so below must not be used after this.
        levels.push_back(std::move(level));
    }
}
