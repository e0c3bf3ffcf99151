#pragma once

#include <cmath>

#include "support/geometry/point.h"

/// Coordinates beyond these limits are refused (large) or taken as 0 (small), so that the products below
/// neither overflow nor vanish.
constexpr double reckonableCoordinate = 1e30;
constexpr double smallestCoordinate = 1e-30;

/// The place with 0 for what is too small, and for -0.
inline PointD reckonable(const PointD& place)
{
    const auto clear = [](double value) { return std::abs(value) < smallestCoordinate ? 0.0 : value; };
    return {clear(place.x), clear(place.y)};
}

double exactOrientation(const PointD& a, const PointD& b, const PointD& c);

/// Twice the area of the triangle a, b, c: above 0 when c lies to the left of the way from a to b, below 0 to
/// the right. Only the sign is always exact, and so 0 means on the line; of an area that is small beside its
/// sides, the size may be a rounding error.
inline double orientation(const PointD& a, const PointD& b, const PointD& c)
{
    const double left = (a.x - c.x) * (b.y - c.y);
    const double right = (a.y - c.y) * (b.x - c.x);
    const double area = left - right;
    // What the five roundings above can add up to.
    constexpr double roundings = 0x1.8p-52 + 0x1p-100;
    if (std::abs(area) >= roundings * (std::abs(left) + std::abs(right)))
        return area;
    return exactOrientation(a, b, c);
}
