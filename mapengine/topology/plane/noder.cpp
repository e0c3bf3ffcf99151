#include "mapengine/topology/plane/noder.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <set>

namespace {
constexpr int mostRounds = 10;

/// Each round cuts the pieces where they meet. A cut bends a piece a little, and so it may meet others anew;
/// but only where it runs very close to them, and the next round looks at no other pieces.
class Noder
{
public:
    Noder(std::vector<Piece> pieces, double grid) : pieces(std::move(pieces)), grid(grid) {}

    std::optional<Strands> run()
    {
        for (int round = 0; round < mostRounds; ++round) {
            findCuts();
            if (!sameEnds.empty()) {
                uniteEnds();
                continue;
            }
            sortPlaces();
            if (std::find(open.begin(), open.end(), true) == open.end())
                return strands();
            cut();
        }
        return std::nullopt;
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

    struct Earlier
    {
        bool operator()(const PointD& p, const PointD& q) const { return p.compareTo(q) < 0; }
        bool operator()(const std::pair<PointD, PointD>& p, const std::pair<PointD, PointD>& q) const
        {
            const int order = p.first.compareTo(q.first);
            return order != 0 ? order < 0 : p.second.compareTo(q.second) < 0;
        }
    };

    std::vector<Piece> pieces;
    const double grid;
    size_t settled = 0;    ///< so many pieces at the front do not meet each other
    std::vector<Cut> cuts; ///< at ends of other pieces
    std::vector<Crossing> crossings;
    std::set<std::pair<PointD, PointD>, Earlier> sameEnds; ///< an end, and an earlier one as good as the same
    std::vector<float> entangled; ///< of each piece, the farthest that it is with any other
    std::vector<PointD> places;   ///< of the cuts, piece after piece and along each
    std::vector<uint32_t> begin;  ///< of each piece's places
    std::vector<char> open;       ///< pieces that need another round

    void findCuts();
    void meet(uint32_t first, uint32_t second);
    PointD onGrid(const PointD& place) const;
    void uniteEnds();
    void sortPlaces();
    void cut();
    Strands strands() const;

    /// Visits the parts of a piece, from a to b.
    template <typename Visit>
    void forEachPart(size_t piece, Visit visit) const
    {
        PointD from = pieces[piece].a;
        const auto go = [&](const PointD& to) {
            if (to != from)
                visit(from, to);
            from = to;
        };
        std::for_each(places.begin() + begin[piece], places.begin() + begin[piece + 1], go);
        go(pieces[piece].b);
    }
};

void Noder::findCuts()
{
    cuts.clear();
    crossings.clear();
    entangled.assign(pieces.size(), 0);
    const BoxTree tree(pieces.size() - settled, [&](size_t i) { return pieces[settled + i].reach(); });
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
    if (contact.kinds & Contact::Ends) {
        for (const PointD& p : {s.a, s.b}) {
            for (const PointD& q : {t.a, t.b}) {
                if (!Contact::isSame(p, q, std::max(s.margin, t.margin)))
                    continue;
                sameEnds.emplace(std::max(p, q, Earlier()), std::min(p, q, Earlier()));
            }
        }
    }
    entangled[first] = std::max(entangled[first], contact.entangled);
    entangled[second] = std::max(entangled[second], contact.entangled);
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

/// The cuts found so far wait for the next round.
void Noder::uniteEnds()
{
    open.assign(pieces.size(), false);
    for (const Cut& c : cuts)
        open[c.piece] = true;
    for (const Crossing& c : crossings)
        open[c.first] = open[c.second] = true;
    // An end that gives way takes no other's place: nothing moves farther than to a place as good as the
    // same.
    std::map<PointD, PointD, Earlier> substitutes;
    for (const auto& [end, earlier] : sameEnds) {
        if (!substitutes.contains(earlier))
            substitutes.try_emplace(end, earlier);
    }
    const auto united = [&](const PointD& place) {
        const auto substitute = substitutes.find(place);
        return substitute != substitutes.end() ? substitute->second : place;
    };
    for (size_t i = 0; i < pieces.size(); ++i) {
        Piece& piece = pieces[i];
        const PointD a = united(piece.a), b = united(piece.b);
        if (a == piece.a && b == piece.b)
            continue;
        open[i] = true;
        const bool wasForward = piece.forward;
        piece = Piece(a, b, piece.owner, piece.margin);
        piece.forward = piece.forward == wasForward;
    }
    sameEnds.clear();
    places.clear();
    begin.assign(pieces.size() + 1, 0);
    cut();
}

void Noder::sortPlaces()
{
    // A piece cut at an end keeps its crossings for the next round: whatever runs along the same line has the
    // same ends by then, and so gets the same crossings.
    std::vector<char> cutAtEnd(pieces.size());
    open.assign(pieces.size(), false);
    for (const Cut& c : cuts)
        cutAtEnd[c.piece] = true;
    std::erase_if(crossings, [&](const Crossing& c) {
        const bool isEarly = cutAtEnd[c.first] || cutAtEnd[c.second];
        if (isEarly)
            open[c.first] = open[c.second] = true;
        return isEarly;
    });

    const auto forEachCut = [&](auto visit) {
        for (const Cut& c : cuts)
            visit(c.piece, c.place);
        for (const Crossing& c : crossings) {
            visit(c.first, c.place);
            visit(c.second, c.place);
        }
    };
    begin.assign(pieces.size() + 1, 0);
    forEachCut([&](uint32_t piece, const PointD&) { ++begin[piece + 1]; });
    std::partial_sum(begin.begin(), begin.end(), begin.begin());
    places.resize(begin.back());
    std::vector<uint32_t> next(begin.begin(), begin.end() - 1);
    forEachCut([&](uint32_t piece, const PointD& place) { places[next[piece]++] = place; });

    for (size_t i = 0; i < pieces.size(); ++i) {
        if (begin[i] == begin[i + 1])
            continue;
        // By the longer direction, in which rounding does not change the order.
        const double dx = pieces[i].b.x - pieces[i].a.x, dy = pieces[i].b.y - pieces[i].a.y;
        std::sort(places.begin() + begin[i], places.begin() + begin[i + 1],
                  [&](const PointD& p, const PointD& q) {
                      const bool isFarther = dy < 0 ? p.y > q.y : p.y < q.y;
                      return dx >= std::abs(dy) ? p.x < q.x || (p.x == q.x && isFarther)
                                                : isFarther || (p.y == q.y && p.x < q.x);
                  });
        const double closest2 = double(entangled[i]) * entangled[i];
        forEachPart(i,
                    [&](const PointD& from, const PointD& to) { open[i] |= from.Distance2(to) <= closest2; });
    }
}

void Noder::cut()
{
    std::vector<Piece> parts, openParts;
    for (size_t i = 0; i < pieces.size(); ++i) {
        const Piece& piece = pieces[i];
        std::vector<Piece>& target = open[i] ? openParts : parts;
        if (piece.a == piece.b)
            target.push_back(piece);
        forEachPart(i, [&](const PointD& from, const PointD& to) {
            Piece& part = target.emplace_back(from, to, piece.owner, piece.margin);
            part.forward = part.forward == piece.forward;
        });
    }
    settled = parts.size();
    parts.insert(parts.end(), openParts.begin(), openParts.end());
    pieces = std::move(parts);
}

Strands Noder::strands() const
{
    Strands strands(pieces.size() + places.size());
    for (size_t i = 0; i < pieces.size(); ++i) {
        const Piece& piece = pieces[i];
        if (piece.a == piece.b)
            strands.add(piece.a, piece.b, piece.owner);
        forEachPart(i, [&](const PointD& from, const PointD& to) {
            piece.forward ? strands.add(from, to, piece.owner) : strands.add(to, from, piece.owner);
        });
    }
    return strands;
}
} // namespace

std::optional<Strands> nodePieces(std::vector<Piece> pieces, double grid)
{
    return Noder(std::move(pieces), grid).run();
}
