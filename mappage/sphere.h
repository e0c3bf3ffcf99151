#pragma once

#include "support/geometry/point.h"

/// Measures on a sphere as large as the equator, in metres; places are signed degrees. Positions of vehicles
/// and fences are measured by it.
namespace Sphere {

double Distance(const PointD& a, const PointD& b);
/// The place at a distance in a direction, which is in degrees clockwise from north.
PointD Destination(const PointD& from, double direction, double distance);

} // namespace Sphere
