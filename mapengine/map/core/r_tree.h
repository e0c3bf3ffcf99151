#pragma once

#include <array>
#include <deque>
#include <vector>

#include "mapengine/map/export.h"
#include "support/geometry/rect.h"

/// Boxes with ids, found by place: Guttman's dynamic R-tree with the quadratic split.
class MAP_EXPORT CRTree
{
public:
    CRTree() = default;
    CRTree(const CRTree&) = delete;
    CRTree& operator=(const CRTree&) = delete;

    /// The box must be valid. An id may have several boxes.
    void RTreeInsertRect(const RectB& box, int id);
    /// False when the id is not there under a box that meets the given one.
    bool RTreeDeleteRect(const RectB& box, int id);
    void RTreeRemoveAll();

    /// Ids of the boxes that meet a box; touching counts.
    std::vector<int> Query(const RectB& box) const;
    /// Not valid while the tree is empty.
    RectB GetBound() const;

private:
    struct Box
    {
        double minX, minY, maxX, maxY;

        double area() const { return (maxX - minX) * (maxY - minY); }
        bool meets(const Box& other) const
        {
            return minX <= other.maxX && other.minX <= maxX && minY <= other.maxY && other.minY <= maxY;
        }
        Box with(const Box& other) const
        {
            return {std::min(minX, other.minX), std::min(minY, other.minY), std::max(maxX, other.maxX),
                    std::max(maxY, other.maxY)};
        }
    };
    struct Node;
    struct Entry
    {
        Box box;
        union {
            Node* child;
            int id; ///< in a leaf
        };
    };
    static const int capacity = 10;
    static const int minimumFill = capacity / 2;
    struct Node
    {
        int level = 0; ///< above the leaves
        int count = 0;
        std::array<Entry, capacity> entries;

        Box bound() const;
        void add(const Entry& entry) { entries[size_t(count++)] = entry; }
        void remove(Entry& entry) { entry = entries[size_t(--count)]; }
        Entry* begin() { return entries.data(); }
        Entry* end() { return begin() + count; }
        const Entry* begin() const { return entries.data(); }
        const Entry* end() const { return begin() + count; }
    };

    static void collect(const Node& node, const Box& box, std::vector<int>& ids);
    Node* makeNode(int level);
    void insertAtLevel(const Entry& entry, int level);
    Node* insertBelow(Node& node, const Entry& entry, int level);
    Node* addTo(Node& node, const Entry& entry);
    Node* split(Node& node, const Entry& entry);
    bool removeBelow(Node& node, const Box& box, int id, std::vector<Node*>& underfull);

    std::deque<Node> nodes = std::deque<Node>(1); ///< a place to live; unused ones are taken again
    std::vector<Node*> unused;
    Node* root = &nodes.front();
};
