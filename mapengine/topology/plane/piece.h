#pragma once

#include <cstdint>

#include "mapengine/topology/plane/box_tree.h"

/// A straight piece of a line or ring, from a to the point b after it in x, then y. An isolated point is a
/// piece with both ends equal.
struct Piece
{
    PointD a;
    PointD b;
    float length;
    float margin;   ///< what lies closer than this counts as lying on the piece
    uint32_t owner; ///< the number of what it is a piece of
    bool forward;   ///< its owner runs from a to b

    /// The margin covers what rounding may have moved the ends by; a wider one may be given.
    Piece(const PointD& from, const PointD& to, uint32_t owner, double margin = 0);

    Box box() const;
    /// The box with twice the margin around it: two pieces whose boxes do not meet have nothing to do with
    /// each other, even when both are bent a little.
    Box reach() const;
};

/// How two pieces meet, other than with their own ends.
struct Contact
{
    enum Kind : uint8_t
    {
        FirstAtA = 1, ///< the first piece runs through the second's end a
        FirstAtB = 2,
        SecondAtA = 4,
        SecondAtB = 8,
        Crossing = 16, ///< at a place between all ends, rounded to the nearest numbers
        Ends = 32,     ///< an end of each is as good as the same place, but not quite
    };

    uint8_t kinds = 0;
    PointD place;
    /// So far from the place that they share, they may still get in each other's way when both are bent by up
    /// to their margins. Infinite when they pass each other closely without a place in common.
    float entangled = 0;

    static Contact of(const Piece& first, const Piece& second);
    /// Whether the places are as good as the same, but not quite.
    static bool isSame(const PointD& a, const PointD& b, double margin);
};
