#pragma once

#include <optional>

#include "support/geometry/rect.h"

/// Plane and ellipsoid measures, and tests of lines and rings against a box.
class BREVIKA_EXPORT CGeoAlgorithm
{
public:
    static double distance(double x1, double y1, double x2, double y2);
    /// Metres on the WGS 84 ellipsoid between two points in degrees.
    static double getDistanceByLonLat(const PointD& a, const PointD& b);
    /// Square metres on the ellipsoid inside an unclosed ring in degrees, in either direction.
    static double getAreaByLonLat(const PointD* points, int count);
    /// Plane area inside a ring, closed or not, in either direction.
    static double GetRingArea(const PointD* points, int count);

    /// The point of segment a-b nearest to a point.
    static PointD closestPoint(const PointD& point, const PointD& a, const PointD& b);
    /// The foot of the perpendicular from a point onto segment a-b; none when it falls beside the segment.
    static std::optional<PointD> getPerpendicular(const PointD& point, const PointD& a, const PointD& b);

    /// Whether a segment, a line or a filled ring has a point in common with the box; its edge counts.
    static bool LineCrossBox(double x1, double y1, double x2, double y2, const RectB& box);
    static bool PolyLineCrossBox(const PointD* points, int count, const RectB& box);
    static bool PolygonCrossBox(const PointD* points, int count, const RectB& box);
    /// Whether the whole box lies inside the ring.
    static bool PolygonContainBox(const PointD* points, int count, const RectB& box);
};
