#pragma once

#include <span>

#include "mapengine/topology/plane/piece.h"

/// Pieces as they come, by the numbers of their ends: equal places have one number.
class Strands
{
public:
    explicit Strands(size_t most);

    /// The owner runs from one place to the other.
    void add(const PointD& from, const PointD& to, uint32_t owner);

private:
    friend class Bundles;
    struct Strand
    {
        uint32_t a; ///< the end that comes first in x, then y
        uint32_t b;
        uint32_t owner;
        bool forward; ///< the owner runs from a to b
    };

    std::vector<Strand> strands;
    std::vector<PointD> places;
    std::vector<uint32_t> slots; ///< finds places by their coordinates

    uint32_t& slotOf(const PointD& place);
    uint32_t numberOf(const PointD& place);
};

/// A source that runs along a piece.
struct Use
{
    uint32_t source;
    bool forward; ///< from the piece's end a to b

    auto operator<=>(const Use&) const = default;
};

/// Pieces between the same two places, each bundle with everything that runs along it. Isolated points are
/// bundles too and come last.
class Bundles
{
public:
    /// The owners are numbers of sources, or of earlier bundles.
    explicit Bundles(Strands strands, const Bundles* earlier = nullptr);

    uint32_t count() const { return uint32_t(useBegin.size()) - 1; }
    uint32_t lineCount() const { return lines; }
    std::span<const Use> uses(uint32_t bundle) const
    {
        return {allUses.data() + useBegin[bundle], allUses.data() + useBegin[bundle + 1]};
    }
    /// The places where each bundle begins (2 * bundle) and ends (2 * bundle + 1).
    const std::vector<uint32_t>& getEnds() const { return ends; }
    const std::vector<PointD>& getPlaces() const { return places; }
    /// One piece for each bundle, which owns it.
    std::vector<Piece> pieces(double margin = 0) const;

private:
    uint32_t lines = 0; ///< that are no points
    std::vector<PointD> places;
    std::vector<uint32_t> ends;
    std::vector<Use> allUses;
    std::vector<uint32_t> useBegin;
};
