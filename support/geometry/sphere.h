#pragma once

#include "support/geometry/export.h"
#include "support/geometry/point.h"

/// Measures on a sphere as large as the equator, in metres; places are signed degrees. Positions of vehicles
/// and fences are measured by it.
namespace Sphere {

BREVIKA_EXPORT double Distance(const PointD& a, const PointD& b);
/// The place at a distance in a direction, which is in degrees clockwise from north.
BREVIKA_EXPORT PointD Destination(const PointD& from, double direction, double distance);

} // namespace Sphere
