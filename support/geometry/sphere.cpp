/*
 * Finds the distance between two places by the haversine formula and, the other way round, the
 * place at a given distance and direction. Both work in radians inside and keep no state.
 */
#include "support/geometry/sphere.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr double radius = 6378137;
constexpr double degree = std::numbers::pi / 180;
} // namespace

double Sphere::Distance(const PointD& a, const PointD& b)
{
    const double north = std::sin((b.y - a.y) * degree / 2);
    const double east = std::sin((b.x - a.x) * degree / 2);
    const double chord = north * north + std::cos(a.y * degree) * std::cos(b.y * degree) * east * east;
    // For opposite places rounding may lift the root just above 1, where asin would give NaN.
    return 2 * radius * std::asin(std::min(std::sqrt(chord), 1.0));
}

PointD Sphere::Destination(const PointD& from, double direction, double distance)
{
    const double latitude = from.y * degree, angle = distance / radius, bearing = direction * degree;
    // From (0,0), direction 90 and 111319.49 metres make an angle of 1 degree and lead to (1,0).
    const double sine =
        std::sin(latitude) * std::cos(angle) + std::cos(latitude) * std::sin(angle) * std::cos(bearing);
    const double east = std::atan2(std::sin(bearing) * std::sin(angle) * std::cos(latitude),
                                   std::cos(angle) - std::sin(latitude) * sine);
    return {from.x + east / degree, std::asin(sine) / degree};
}
