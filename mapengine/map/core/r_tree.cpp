#include "mapengine/map/core/r_tree.h"

#include <algorithm>
#include <cmath>
#include <numeric>

CRTree::Box CRTree::Node::bound() const
{
    return std::accumulate(entries.begin() + 1, entries.begin() + count, entries[0].box,
                           [](const Box& all, const Entry& entry) { return all.with(entry.box); });
}

void CRTree::RTreeInsertRect(const RectB& box, int id)
{
    insertAtLevel({{box.minX, box.minY, box.maxX, box.maxY}, {.id = id}}, 0);
}

bool CRTree::RTreeDeleteRect(const RectB& box, int id)
{
    std::vector<Node*> underfull; // the lowest first
    if (!removeBelow(*root, {box.minX, box.minY, box.maxX, box.maxY}, id, underfull))
        return false;
    for (auto node = underfull.rbegin(); node != underfull.rend(); ++node) {
        Node taken = **node;
        unused.push_back(*node);
        for (const Entry& entry : taken)
            insertAtLevel(entry, taken.level);
    }
    if (root->level > 0 && root->count == 1) {
        unused.push_back(root);
        root = root->entries[0].child;
    }
    return true;
}

void CRTree::RTreeRemoveAll()
{
    unused.clear();
    nodes.clear();
    root = &nodes.emplace_back();
}

std::vector<int> CRTree::Query(const RectB& box) const
{
    std::vector<int> ids;
    if (box.valid)
        collect(*root, {box.minX, box.minY, box.maxX, box.maxY}, ids);
    return ids;
}

void CRTree::collect(const Node& node, const Box& box, std::vector<int>& ids)
{
    for (const Entry& entry : node) {
        if (!entry.box.meets(box))
            continue;
        if (node.level == 0)
            ids.push_back(entry.id);
        else
            collect(*entry.child, box, ids);
    }
}

RectB CRTree::GetBound() const
{
    if (root->count == 0)
        return {};
    const Box bound = root->bound();
    return {bound.minX, bound.minY, bound.maxX, bound.maxY};
}

CRTree::Node* CRTree::makeNode(int level)
{
    Node* node;
    if (unused.empty()) {
        node = &nodes.emplace_back();
    } else {
        node = unused.back();
        unused.pop_back();
    }
    node->level = level;
    node->count = 0;
    return node;
}

/// Adds an entry to some node of that level; a root that splits gets a new one above it.
void CRTree::insertAtLevel(const Entry& entry, int level)
{
    Node* const sibling = insertBelow(*root, entry, level);
    if (!sibling)
        return;
    Node* const top = makeNode(root->level + 1);
    top->add({root->bound(), {.child = root}});
    top->add({sibling->bound(), {.child = sibling}});
    root = top;
}

/// Gives the new sibling when the node had to split.
CRTree::Node* CRTree::insertBelow(Node& node, const Entry& entry, int level)
{
    if (node.level == level)
        return addTo(node, entry);

    // Into the child that grows least, the smaller one of equals.
    Entry* best = nullptr;
    double leastGrowth = 0, bestArea = 0;
    for (Entry& candidate : node) {
        const double area = candidate.box.area(), growth = candidate.box.with(entry.box).area() - area;
        if (!best || growth < leastGrowth || (growth == leastGrowth && area < bestArea)) {
            best = &candidate;
            leastGrowth = growth;
            bestArea = area;
        }
    }
    Node* const sibling = insertBelow(*best->child, entry, level);
    if (!sibling) {
        best->box = best->box.with(entry.box);
        return nullptr;
    }
    best->box = best->child->bound();
    return addTo(node, {sibling->bound(), {.child = sibling}});
}

CRTree::Node* CRTree::addTo(Node& node, const Entry& entry)
{
    if (node.count == capacity)
        return split(node, entry);
    node.add(entry);
    return nullptr;
}

/// Shares the entries of a full node, and one more, between it and a new one.
CRTree::Node* CRTree::split(Node& node, const Entry& entry)
{
    // The two boxes that would waste most area together begin a group each.
    std::array<Entry, capacity + 1> waiting;
    std::copy(node.begin(), node.end(), waiting.begin());
    waiting.back() = entry;
    std::array<double, capacity + 1> areas;
    std::transform(waiting.begin(), waiting.end(), areas.begin(),
                   [](const Entry& e) { return e.box.area(); });
    size_t seeds[2] = {0, 1};
    double mostWaste = -std::numeric_limits<double>::infinity();
    for (size_t i = 0; i < waiting.size(); ++i) {
        for (size_t j = i + 1; j < waiting.size(); ++j) {
            const double waste = waiting[i].box.with(waiting[j].box).area() - areas[i] - areas[j];
            if (waste > mostWaste) {
                mostWaste = waste;
                seeds[0] = i;
                seeds[1] = j;
            }
        }
    }

    Node* const groups[2] = {&node, makeNode(node.level)};
    Box covers[2] = {waiting[seeds[0]].box, waiting[seeds[1]].box};
    node.count = 0;
    size_t left = waiting.size();
    const auto assign = [&](size_t index, int group) {
        covers[group] = covers[group].with(waiting[index].box);
        groups[group]->add(waiting[index]);
        waiting[index] = waiting[--left];
    };
    assign(seeds[1], 1); // the later one first, so that the other stays in its place
    assign(seeds[0], 0);

    // Then always the box that prefers one group most, until the other must have the rest.
    const int most = capacity + 1 - minimumFill;
    while (left > 0 && groups[0]->count < most && groups[1]->count < most) {
        const double covered[2] = {covers[0].area(), covers[1].area()};
        size_t chosen = 0;
        int preferred = 0;
        double strongest = -1;
        for (size_t i = 0; i < left; ++i) {
            const double difference = (covers[1].with(waiting[i].box).area() - covered[1]) -
                                      (covers[0].with(waiting[i].box).area() - covered[0]);
            const int group = difference >= 0 ? 0 : 1;
            const double strength = std::abs(difference);
            if (strength > strongest ||
                (strength == strongest && groups[group]->count < groups[preferred]->count)) {
                chosen = i;
                preferred = group;
                strongest = strength;
            }
        }
        assign(chosen, preferred);
    }
    while (left > 0)
        assign(0, groups[0]->count == most ? 1 : 0);
    return groups[1];
}

/// On the way back, nodes left with too few entries are taken out, for their entries to be inserted anew.
bool CRTree::removeBelow(Node& node, const Box& box, int id, std::vector<Node*>& underfull)
{
    for (Entry& entry : node) {
        if (!entry.box.meets(box))
            continue;
        if (node.level == 0) {
            if (entry.id != id)
                continue;
            node.remove(entry);
            return true;
        }
        if (!removeBelow(*entry.child, box, id, underfull))
            continue;
        if (entry.child->count < minimumFill) {
            underfull.push_back(entry.child);
            node.remove(entry);
        } else {
            entry.box = entry.child->bound();
        }
        return true;
    }
    return false;
}
