/*
 * Sorts the numbers from 0 to count - 1 by group without comparing them: one pass counts the
 * groups' sizes, a second puts the numbers in place.
 */
#pragma once

#include <cstdint>
#include <numeric>
#include <span>
#include <vector>

/// Numbers sorted into groups, each in ascending order.
class Grouped
{
public:
    template <typename GroupOf>
    Grouped(size_t count, size_t groups, GroupOf groupOf) : begin(groups + 1), members(count)
    {
        for (uint32_t i = 0; i < count; ++i)
            ++begin[groupOf(i) + 1];
        // Sizes stand one place late, so their sums are beginnings: groups 1, 0, 1 give 0, 1, 2
        // and then 0, 1, 3.
        std::partial_sum(begin.begin(), begin.end(), begin.begin());
        std::vector<uint32_t> next(begin.begin(), begin.end() - 1);
        for (uint32_t i = 0; i < count; ++i)
            members[next[groupOf(i)]++] = i;
    }

    std::span<uint32_t> operator[](size_t group)
    {
        return {members.data() + begin[group], members.data() + begin[group + 1]};
    }
    std::span<const uint32_t> operator[](size_t group) const
    {
        return {members.data() + begin[group], members.data() + begin[group + 1]};
    }

private:
    std::vector<uint32_t> begin;
    std::vector<uint32_t> members;
};
