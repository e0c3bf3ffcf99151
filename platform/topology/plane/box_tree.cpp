/*
 * Builds a tree of boxes from the bottom up: boxes are sorted so that near ones stand together,
 * then each run of them gets a common parent until one box is left. Entries of items and of the
 * lowest level match by position.
 */
#include "platform/topology/plane/box_tree.h"

namespace {
/// Spreads the lower 16 bits to the even places.
uint32_t spread(uint32_t bits)
{
    // Each step halves the groups of bits and moves them apart: 3 becomes 5.
    bits = (bits | bits << 8) & 0x00FF00FF;
    bits = (bits | bits << 4) & 0x0F0F0F0F;
    bits = (bits | bits << 2) & 0x33333333;
    return (bits | bits << 1) & 0x55555555;
}
} // namespace

BoxTree::BoxTree(const std::vector<Box>& boxes)
{
    if (boxes.empty())
        return;
    Box all;
    for (const Box& box : boxes)
        all.grow(box);

    // Neighbours in this order are mostly neighbours in the plane: the bits of x and y take turns.
    const double scaleX = all.maxX > all.minX ? 32767 / (all.maxX - all.minX) : 0;
    // Centres map to 0 through 32767, within the bits that spread takes; a zero extent avoids the
    // division.
    const double scaleY = all.maxY > all.minY ? 32767 / (all.maxY - all.minY) : 0;
    std::vector<uint64_t> order(boxes.size());
    for (size_t i = 0; i < boxes.size(); ++i) {
        const uint32_t x = uint32_t((boxes[i].minX / 2 + boxes[i].maxX / 2 - all.minX) * scaleX);
        const uint32_t y = uint32_t((boxes[i].minY / 2 + boxes[i].maxY / 2 - all.minY) * scaleY);
        order[i] = uint64_t(spread(x) | spread(y) << 1) << 32 | i;
    }
    std::sort(order.begin(), order.end());

    items.reserve(boxes.size());
    levels.emplace_back().reserve(boxes.size());
    for (const uint64_t entry : order) {
        items.push_back(uint32_t(entry));
        levels[0].push_back(boxes[uint32_t(entry)]);
    }
    while (levels.back().size() > 1) {
        const std::vector<Box>& below = levels.back();
        // Rounded up, so the last parent may have fewer children.
        std::vector<Box> level((below.size() + fan - 1) / fan);
        for (size_t i = 0; i < below.size(); ++i)
            level[i / fan].grow(below[i]);
        levels.push_back(std::move(level));
    }
}
