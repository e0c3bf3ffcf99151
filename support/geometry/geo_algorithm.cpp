/*
 * Measures distances and areas, finds the nearest place on a segment, and tests lines and rings
 * against boxes. Longitudes and latitudes go through the geodesic library on one shared ellipsoid;
 * the rest is plane arithmetic. The ring tests look at the edges first and, when those do not
 * decide, let the centre of the box speak for all of it.
 */
#include "support/geometry/geo_algorithm.h"

#include <algorithm>
#include <cmath>

#include <geodesic.h>

namespace {
const geod_geodesic& ellipsoid()
{
    // Built on first use and only read afterwards; should several threads come first together, one
    // builds it and the others wait.
    static const geod_geodesic wgs84 = [] {
        geod_geodesic geodesic;
        geod_init(&geodesic, 6378137.0, 1 / 298.257223563);
        return geodesic;
    }();
    return wgs84;
}

/// Even-odd rule; points exactly on an edge may fall on either side.
bool ringContains(const PointD* points, int count, const PointD& point)
{
    bool inside = false;
    for (int i = 0, j = count - 1; i < count; j = i++) {
        const PointD &a = points[i], &b = points[j];
        // The ends must lie on different sides of the point's height, which rules out a division
        // by zero and counts a shared corner once. In the square (0,0), (4,0), (4,4), (0,4) the
        // point (2,2) flips only at the edge x = 4, so it is inside.
        if ((a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}

/// Whether part of the segment lies strictly inside the box, not only on its edge.
bool entersBox(const PointD& a, const PointD& b, const RectB& box)
{
    // The part of the segment, in fractions of its length, that is within the box on the axes seen
    // so far. With a box from 0 to 10 each way, (-5,5) to (5,5) keeps 0.5 to 1 and so enters it.
    double from = 0, to = 1;
    const double start[] = {a.x, a.y}, step[] = {b.x - a.x, b.y - a.y};
    const double low[] = {box.minX, box.minY}, high[] = {box.maxX, box.maxY};
    for (int axis = 0; axis < 2; ++axis) {
        if (step[axis] == 0) {
            if (start[axis] <= low[axis] || start[axis] >= high[axis])
                return false;
            continue;
        }
        const double atLow = (low[axis] - start[axis]) / step[axis];
        const double atHigh = (high[axis] - start[axis]) / step[axis];
        from = std::max(from, std::min(atLow, atHigh));
        to = std::min(to, std::max(atLow, atHigh));
    }
    return from < to;
}
} // namespace

double CGeoAlgorithm::distance(double x1, double y1, double x2, double y2)
{
    return std::hypot(x1 - x2, y1 - y2);
}

double CGeoAlgorithm::getDistanceByLonLat(const PointD& a, const PointD& b)
{
    double metres = 0;
    // The library takes latitude before longitude, so y goes first.
    geod_inverse(&ellipsoid(), a.y, a.x, b.y, b.x, &metres, nullptr, nullptr);
    return metres;
}

double CGeoAlgorithm::getAreaByLonLat(const PointD* points, int count)
{
    geod_polygon ring;
    geod_polygon_init(&ring, 0);
    for (int i = 0; i < count; ++i)
        geod_polygon_addpoint(&ellipsoid(), &ring, points[i].y, points[i].x);
    double area = 0;
    // The 1 asks for a signed area: a clockwise ring then gives a negative value instead of the
    // rest of the globe.
    geod_polygon_compute(&ellipsoid(), &ring, 0, 1, &area, nullptr);
    return std::abs(area);
}

double CGeoAlgorithm::GetRingArea(const PointD* points, int count)
{
    // Relative to the first point: rings far from the origin keep their precision.
    double twice = 0;
    for (int i = 2; i < count; ++i) {
        const PointD a = points[i - 1] - points[0], b = points[i] - points[0];
        // Twice the signed area of the triangle from the first point to this edge; the repeated
        // end of a closed ring adds 0.
        twice += a.x * b.y - a.y * b.x;
    }
    return std::abs(twice) / 2;
}

PointD CGeoAlgorithm::closestPoint(const PointD& point, const PointD& a, const PointD& b)
{
    const PointD along = b - a, away = point - a;
    const double length2 = along.x * along.x + along.y * along.y;
    if (length2 == 0)
        return a;
    // For (3,4) and the segment (0,0) to (10,0) this is 30 / 100, which leads to (3,0).
    const double part = (away.x * along.x + away.y * along.y) / length2;
    if (part <= 0)
        return a;
    if (part >= 1)
        return b;
    return {a.x + part * along.x, a.y + part * along.y};
}

std::optional<PointD> CGeoAlgorithm::getPerpendicular(const PointD& point, const PointD& a, const PointD& b)
{
    const PointD along = b - a, away = point - a;
    const double length2 = along.x * along.x + along.y * along.y;
    const double projected = away.x * along.x + away.y * along.y;
    if (length2 == 0 || projected < 0 || projected > length2)
        return std::nullopt;
    return PointD(a.x + projected / length2 * along.x, a.y + projected / length2 * along.y);
}

bool CGeoAlgorithm::LineCrossBox(double x1, double y1, double x2, double y2, const RectB& box)
{
    const PointD a(x1, y1), b(x2, y2);
    if (!box.Intersect(RectB(a, b)))
        return false;
    // The boxes meet, so the segment misses only when all corners lie on one side of its line.
    int left = 0, right = 0;
    for (const PointD& corner : {PointD(box.minX, box.minY), PointD(box.minX, box.maxY),
                                 PointD(box.maxX, box.minY), PointD(box.maxX, box.maxY)}) {
        // A corner on the line counts for neither side, so touching is crossing. For (0,3) to
        // (3,0) and a box from 2 to 3 each way, all four corners lie on the left: no crossing.
        const double side = (b.x - a.x) * (corner.y - a.y) - (b.y - a.y) * (corner.x - a.x);
        left += side > 0;
        right += side < 0;
    }
    return left < 4 && right < 4;
}

bool CGeoAlgorithm::PolyLineCrossBox(const PointD* points, int count, const RectB& box)
{
    if (count == 1)
        return box.ptInRect(points[0]);
    for (int i = 1; i < count; ++i) {
        if (LineCrossBox(points[i - 1].x, points[i - 1].y, points[i].x, points[i].y, box))
            return true;
    }
    return false;
}

bool CGeoAlgorithm::PolygonCrossBox(const PointD* points, int count, const RectB& box)
{
    if (count < 1 || !box.valid)
        return false;
    const PointD &first = points[0], &last = points[count - 1];
    // When no edge touches the box, it lies wholly inside or wholly outside the ring, and its
    // centre tells which.
    return PolyLineCrossBox(points, count, box) || LineCrossBox(last.x, last.y, first.x, first.y, box) ||
           ringContains(points, count, box.GetCenterPoint());
}

bool CGeoAlgorithm::PolygonContainBox(const PointD* points, int count, const RectB& box)
{
    if (count < 3 || !box.valid)
        return false;
    for (int i = 0, j = count - 1; i < count; j = i++) {
        // A box without area has no inside that a ring could enter.
        if (box.IsEmpty() ? LineCrossBox(points[j].x, points[j].y, points[i].x, points[i].y, box)
                          : entersBox(points[j], points[i], box))
            return false;
    }
    return ringContains(points, count, box.GetCenterPoint());
}
