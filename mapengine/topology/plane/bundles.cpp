/*
 * Gathers pieces with the same two ends into bundles. Strands gives equal places one number
 * through a hash table and stores each piece with its ends in order. The Bundles constructor takes
 * over the places and sorts the pieces by those numbers, so that equal ones lie side by side.
 */
#include "mapengine/topology/plane/bundles.h"

#include <bit>

#include "mapengine/topology/plane/grouped.h"

namespace {
constexpr uint32_t none = ~0u;
}

// The size is a power of two, so that size - 1 can mask slot numbers.
Strands::Strands(size_t most) : slots(std::bit_ceil(most + 1), none)
{
    strands.reserve(most);
}

void Strands::add(const PointD& from, const PointD& to, uint32_t owner)
{
    const uint32_t start = numberOf(from), end = numberOf(to);
    // A piece from (3, 0) to (1, 0) is stored from (1, 0) with forward false, so both directions
    // meet in one bundle.
    if (from.compareTo(to) <= 0)
        strands.push_back({start, end, owner, true});
    else
        strands.push_back({end, start, owner, false});
}

/// Where the place's number stands, or belongs.
uint32_t& Strands::slotOf(const PointD& place)
{
    const uint64_t x = std::bit_cast<uint64_t>(place.x), y = std::bit_cast<uint64_t>(place.y);
    const uint64_t mixed = (x * 0x9E3779B97F4A7C15u ^ y) * 0xC2B2AE3D27D4EB4Fu;
    // Folds in the upper half, as the mask takes the low bits. The search below ends because
    // numberOf keeps at least half of the slots free.
    size_t slot = mixed ^ mixed >> 32;
    while (slots[slot & (slots.size() - 1)] != none && places[slots[slot & (slots.size() - 1)]] != place)
        ++slot;
    return slots[slot & (slots.size() - 1)];
}

uint32_t Strands::numberOf(const PointD& place)
{
    uint32_t& slot = slotOf(place);
    if (slot != none)
        return slot;
    // Copied, since assigning to slots below can leave the reference dangling.
    const uint32_t number = slot = uint32_t(places.size());
    places.push_back(place);
    // With 8 slots, the fifth place doubles them to 16. Places keep their numbers and just get new
    // slots.
    if (2 * places.size() > slots.size()) {
        slots.assign(2 * slots.size(), none);
        for (uint32_t i = 0; i < places.size(); ++i)
            slotOf(places[i]) = i;
    }
    return number;
}

Bundles::Bundles(Strands drawn, const Bundles* earlier) : places(std::move(drawn.places))
{
    using Strand = Strands::Strand;
    drawn.slots = {};
    const std::vector<Strand>& strands = drawn.strands;
    const auto add = [&](const Strand& strand) {
        // The strands arrive sorted by both ends, so a look at the last bundle is enough.
        if (ends.empty() || ends[ends.size() - 2] != strand.a || ends.back() != strand.b) {
            ends.insert(ends.end(), {strand.a, strand.b});
            useBegin.push_back(uint32_t(allUses.size()));
        }
        if (!earlier) {
            allUses.push_back({strand.owner, strand.forward});
            return;
        }
        // Two reversals cancel out: a source that runs backwards along an earlier bundle, itself
        // backwards here, runs forward.
        for (const Use& use : earlier->uses(strand.owner))
            allUses.push_back({use.source, use.forward == strand.forward});
    };
    Grouped starting(strands.size(), places.size(), [&](uint32_t strand) { return strands[strand].a; });
    std::vector<uint32_t> points;
    for (uint32_t place = 0; place < places.size(); ++place) {
        const std::span<uint32_t> group = starting[place];
        std::sort(group.begin(), group.end(),
                  [&](uint32_t i, uint32_t j) { return strands[i].b < strands[j].b; });
        for (const uint32_t strand : group) {
            if (strands[strand].b == place)
                points.push_back(strand);
            else
                add(strands[strand]);
        }
    }
    lines = uint32_t(useBegin.size());
    for (const uint32_t strand : points)
        add(strands[strand]);
    // An end mark, so that uses() also works for the last bundle.
    useBegin.push_back(uint32_t(allUses.size()));
    for (uint32_t bundle = 0; bundle < count(); ++bundle)
        std::sort(allUses.begin() + useBegin[bundle], allUses.begin() + useBegin[bundle + 1]);
}

std::vector<Piece> Bundles::pieces(double margin) const
{
    std::vector<Piece> pieces;
    pieces.reserve(count());
    for (uint32_t bundle = 0; bundle < count(); ++bundle)
        pieces.emplace_back(places[ends[2 * bundle]], places[ends[2 * bundle + 1]], bundle, margin);
    return pieces;
}
