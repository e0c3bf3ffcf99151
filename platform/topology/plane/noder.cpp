#include "platform/topology/plane/noder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace {
constexpr int mostRounds = 24;

/// Each round cuts the pieces where they meet. Only those that a cut has bent can meet others anew: the next
/// round looks at them alone.
class Noder
{
public:
    Noder(std::vector<Piece>& pieces, double grid) : pieces(pieces), grid(grid) {}

    bool run()
    {
        for (int round = 0; round < mostRounds; ++round) {
            findCuts();
            if (cuts.empty() && crossings.empty())
                return true;
            cut();
        }
        return false;
    }

private:
    struct Cut
    {
        uint32_t piece;
        PointD place;
    };
    struct Crossing
    {
        uint32_t first;
        uint32_t second;
        PointD place;
    };

    std::vector<Piece>& pieces;
    const double grid;
    size_t settled = 0;    ///< so many pieces at the front do not meet each other
    std::vector<Cut> cuts; ///< at ends of other pieces
    std::vector<Crossing> crossings;

    void findCuts();
    void meet(uint32_t first, uint32_t second);
    void cut();
    PointD onGrid(const PointD& place) const;
};

void Noder::findCuts()
{
    cuts.clear();
    crossings.clear();
    std::vector<Box> boxes;
    boxes.reserve(pieces.size() - settled);
    for (size_t i = settled; i < pieces.size(); ++i)
        boxes.push_back(pieces[i].reach());
    const BoxTree tree(boxes);
    tree.meetingPairs([&](uint32_t i, uint32_t j) { meet(uint32_t(settled) + i, uint32_t(settled) + j); });
    for (uint32_t i = 0; i < settled; ++i) {
        const Box box = pieces[i].reach();
        tree.search([&](const Box& other) { return box.meets(other); },
                    [&](uint32_t j) { meet(i, uint32_t(settled) + j); });
    }
}

void Noder::meet(uint32_t first, uint32_t second)
{
    const Piece &s = pieces[first], &t = pieces[second];
    const Contact contact = Contact::of(s, t);
    if (contact.kinds == 0)
        return;
    if (contact.kinds & Contact::FirstAtA)
        cuts.push_back({first, t.a});
    if (contact.kinds & Contact::FirstAtB)
        cuts.push_back({first, t.b});
    if (contact.kinds & Contact::SecondAtA)
        cuts.push_back({second, s.a});
    if (contact.kinds & Contact::SecondAtB)
        cuts.push_back({second, s.b});
    if (contact.kinds & Contact::Crossing)
        crossings.push_back({first, second, onGrid(contact.place)});
}

PointD Noder::onGrid(const PointD& place) const
{
    return grid > 0 ? PointD(std::round(place.x / grid) * grid + 0.0, std::round(place.y / grid) * grid + 0.0)
                    : place;
}

void Noder::cut()
{
    // A piece cut at an end keeps its crossings for the next round: whatever runs along the same line has the
    // same ends by then, and so gets the same crossings.
    std::vector<char> atEnd(pieces.size()), bent(pieces.size());
    for (const Cut& c : cuts) {
        atEnd[c.piece] = true;
        bent[c.piece] = true;
    }
    for (const Crossing& c : crossings) {
        bent[c.first] = bent[c.second] = true;
        if (atEnd[c.first] || atEnd[c.second])
            continue;
        cuts.push_back({c.first, c.place});
        cuts.push_back({c.second, c.place});
    }

    // The places of each piece's cuts, piece after piece.
    std::vector<uint32_t> begin(pieces.size() + 1);
    for (const Cut& c : cuts)
        ++begin[c.piece + 1];
    std::partial_sum(begin.begin(), begin.end(), begin.begin());
    std::vector<PointD> places(cuts.size());
    std::vector<uint32_t> next(begin.begin(), begin.end() - 1);
    for (const Cut& c : cuts)
        places[next[c.piece]++] = c.place;

    std::vector<Piece> still, moving;
    still.reserve(pieces.size() + cuts.size());
    for (size_t i = 0; i < pieces.size(); ++i) {
        Piece piece = pieces[i];
        std::vector<Piece>& target = bent[i] ? moving : still;
        const std::span<PointD> along(places.data() + begin[i], places.data() + begin[i + 1]);
        // By the longer direction, in which rounding does not change the order.
        const double dx = piece.b.x - piece.a.x, dy = piece.b.y - piece.a.y;
        std::sort(along.begin(), along.end(), [&](const PointD& p, const PointD& q) {
            const bool farther = dy < 0 ? p.y > q.y : p.y < q.y;
            return dx >= std::abs(dy) ? p.x < q.x || (p.x == q.x && farther)
                                      : farther || (p.y == q.y && p.x < q.x);
        });
        PointD from = piece.a;
        const auto add = [&](const PointD& to) {
            if (from == to)
                return;
            Piece& part = target.emplace_back(from, to, piece.source, piece.margin);
            part.forward = part.forward == piece.forward;
            from = to;
        };
        std::for_each(along.begin(), along.end(), add);
        add(piece.b);
        if (piece.a == piece.b)
            target.push_back(piece);
    }
    settled = still.size();
    still.insert(still.end(), moving.begin(), moving.end());
    pieces = std::move(still);
}
} // namespace

bool nodePieces(std::vector<Piece>& pieces, double grid)
{
    return Noder(pieces, grid).run();
}
