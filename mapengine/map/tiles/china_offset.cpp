/*
 * Converts positions between WGS-84, GCJ-02 and BD-09. WgsToGcj works out a shift in metres from
 * waves around a fixed centre and turns it into degrees. That formula has no direct inverse here,
 * so GcjToWgs searches for the position that it would move to the given one. BD-09 is built upon
 * GCJ-02, so the functions by type chain two steps and undo them in reverse order.
 */
#include "mapengine/map/tiles/china_offset.h"

#include <numbers>

#include "support/geometry/rect.h"

namespace {

using std::abs, std::cos, std::sin, std::sqrt;
using std::numbers::pi;

constexpr double axis = 6378245.0;
constexpr double eccentricity2 = 0.006693421622965943;
constexpr double bdAngle = pi * 3000 / 180;

/// What both axes share.
double shortWaves(double x)
{
    return (20 * sin(6 * pi * x) + 20 * sin(2 * pi * x)) * 2 / 3;
}

// Metres to the north; x and y are degrees from 105 east, 35 north. At that centre all waves are
// zero, which leaves -100 here and 300 in TransformLon: the place moves 300 m east and 100 m
// south.
double TransformLat(double x, double y)
{
    return -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * sqrt(abs(x)) + shortWaves(x) +
           (20 * sin(pi * y) + 40 * sin(pi * y / 3)) * 2 / 3 +
           (160 * sin(pi * y / 12) + 320 * sin(pi * y / 30)) * 2 / 3;
}

double TransformLon(double x, double y)
{
    return 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * sqrt(abs(x)) + shortWaves(x) +
           (20 * sin(pi * x) + 40 * sin(pi * x / 3)) * 2 / 3 +
           (150 * sin(pi * x / 12) + 300 * sin(pi * x / 30)) * 2 / 3;
}

} // namespace

PointD WgsToGcj(const PointD& point)
{
    static const RectB china(72.004, 0.8293, 137.8347, 55.8271);
    if (!china.ptInRect(point))
        return point;
    const double latitude = point.y / 180 * pi;
    const double magic = 1 - eccentricity2 * sin(latitude) * sin(latitude);
    const double x = point.x - 105, y = point.y - 35;
    // The divisor is the length of half a circle at this latitude, so metres times 180 over it
    // gives degrees. Near the equator 500 m east are about 0.0045 degrees.
    return {point.x + TransformLon(x, y) * 180 / (axis / sqrt(magic) * cos(latitude) * pi),
            point.y + TransformLat(x, y) * 180 / (axis * (1 - eccentricity2) / (magic * sqrt(magic)) * pi)};
}

PointD GcjToWgs(const PointD& point, double* residual)
{
    constexpr int mostRounds = 10;
    // Corrects an estimate by as much as its moved position misses the point.
    const auto toward = [&point](const PointD& from, const PointD& moved) {
        return PointD(from.x + point.x - moved.x, from.y + point.y - moved.y);
    };
    PointD estimate = toward(point, WgsToGcj(point));
    PointD moved = WgsToGcj(estimate);
    double distance2 = point.Distance2(moved);
    for (int round = 0; round < mostRounds; ++round) {
        const PointD next = toward(estimate, moved);
        const PointD nextMoved = WgsToGcj(next);
        // Ends as soon as a round brings no gain, and also on NaN, for which the comparison is
        // false. A point outside China is left where it is, so its distance is 0 at once and it
        // comes back unchanged.
        if (!(point.Distance2(nextMoved) < distance2))
            break;
        estimate = next;
        moved = nextMoved;
        distance2 = point.Distance2(moved);
    }
    if (residual)
        *residual = sqrt(distance2);
    return estimate;
}

PointD GcjToBd(const PointD& point)
{
    const double length = std::hypot(point.x, point.y) + 0.00002 * sin(point.y * bdAngle);
    const double angle = std::atan2(point.y, point.x) + 0.000003 * cos(point.x * bdAngle);
    return {length * cos(angle) + 0.0065, length * sin(angle) + 0.006};
}

PointD BdToGcj(const PointD& point)
{
    // The fixed shift was added last, so it goes first. The waves are then taken at this position,
    // not at the one GcjToBd started from, which makes the way back close but not exact.
    const double x = point.x - 0.0065, y = point.y - 0.006;
    const double length = std::hypot(x, y) - 0.00002 * sin(y * bdAngle);
    const double angle = std::atan2(y, x) - 0.000003 * cos(x * bdAngle);
    return {length * cos(angle), length * sin(angle)};
}

PointD WgsToMarsByType(MarsType type, const PointD& point)
{
    switch (type) {
    case MarsType::Gcj02:
        return WgsToGcj(point);
    case MarsType::Bd09:
        return GcjToBd(WgsToGcj(point));
    default:
        return point;
    }
}

PointD MarsToWgsByType(MarsType type, const PointD& point)
{
    switch (type) {
    case MarsType::Gcj02:
        return GcjToWgs(point);
    case MarsType::Bd09:
        return GcjToWgs(BdToGcj(point));
    default:
        return point;
    }
}
