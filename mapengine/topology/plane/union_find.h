#pragma once

#include <cstdint>
#include <numeric>
#include <vector>

/// Numbers that are joined into groups, step by step.
class UnionFind
{
public:
    explicit UnionFind(uint32_t count) : parents(count) { std::iota(parents.begin(), parents.end(), 0u); }

    /// The same for all members of a group.
    uint32_t find(uint32_t member)
    {
        while (parents[member] != member)
            member = parents[member] = parents[parents[member]];
        return member;
    }
    void unite(uint32_t a, uint32_t b) { parents[find(a)] = find(b); }

private:
    std::vector<uint32_t> parents;
};
