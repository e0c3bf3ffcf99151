#pragma once

#include <cstdint>

#include "platform/topology/plane/box_tree.h"

/// A straight piece of a source line or ring, from a to the point b after it in x, then y. An isolated point
/// is a piece with both ends equal.
struct Piece
{
    PointD a;
    PointD b;
    float length;
    float margin; ///< an end as close to the piece as that counts as lying on it
    uint32_t source;
    bool forward; ///< its source runs from a to b

    /// The margin covers what rounding may have moved the ends by; a wider one may be given.
    Piece(const PointD& from, const PointD& to, uint32_t source, double margin = 0);

    Box box() const;
    /// The box with the margin around it.
    Box reach() const;
};

/// How two pieces meet other than with their own ends.
struct Contact
{
    enum Kind : uint8_t
    {
        FirstAtA = 1, ///< the first piece runs through the second's end a
        FirstAtB = 2,
        SecondAtA = 4,
        SecondAtB = 8,
        Crossing = 16, ///< at a place between all ends, rounded to the nearest numbers
    };
    uint8_t kinds = 0;
    PointD place;

    static Contact of(const Piece& first, const Piece& second);
};
