/*
 * Answers questions about points, segments and rings straight from their coordinates, with no
 * drawing in between. orientationIndex is the base: both location tests call it to tell whether a
 * point lies on a slanted segment, and pointLocInRing also takes the side from it. One absolute
 * tolerance serves throughout.
 */
#include "mapengine/topology/topo_algorithms.h"

#include <algorithm>
#include <cmath>

#include "support/geometry/rect.h"

namespace {
/// Stored shapes and clicks on the map were always compared with this one.
constexpr double tolerance = 0x1p-52;
} // namespace

int CTopoAlgorithms::orientationIndex(const PointD& p, const PointD& q, const PointD& r)
{
    // Twice the signed area of the triangle p, q, r, and it is this product that the tolerance
    // bounds. For (0,0), (2,0), (1,1) it is 2, so r lies left.
    const double determinant = (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
    if (std::abs(determinant) < tolerance)
        return 0;
    return determinant > 0 ? 1 : -1;
}

std::optional<PointD> CTopoAlgorithms::computeSegmentIntersection(const PointD& p1, const PointD& p2,
                                                                  const PointD& q1, const PointD& q2)
{
    const PointD u = p2 - p1, v = q2 - q1;
    // Upright and level lines keep their own coordinate exactly.
    if (u.x == 0 || v.x == 0) {
        // One of the two is 0 here, so equal means that both lines are upright.
        if (u.x == v.x)
            return std::nullopt;
        return u.x == 0 ? PointD(p1.x, q1.y + v.y * (p1.x - q1.x) / v.x)
                        : PointD(q1.x, p1.y + (q1.x - p1.x) * u.y / u.x);
    }
    if (u.y == 0 || v.y == 0) {
        if (u.y == v.y)
            return std::nullopt;
        return u.y == 0 ? PointD(q1.x + (p1.y - q1.y) * v.x / v.y, p1.y)
                        : PointD(p1.x + (q1.y - p1.y) * u.x / u.y, q1.y);
    }
    const double determinant = u.x * v.y - u.y * v.x;
    if (std::abs(determinant) < tolerance)
        return std::nullopt;
    // The share of the way from p1 to p2. It may be below 0 or above 1, as the lines are endless.
    const double t = ((q1.x - p1.x) * v.y - (q1.y - p1.y) * v.x) / determinant;
    return PointD(p1.x + t * u.x, p1.y + t * u.y);
}

CTopoAlgorithms::Location CTopoAlgorithms::pointLocInRing(const PointD& point, const CCoordSequence& ring)
{
    if (ring.getSize() < 3)
        return Exterior;
    // An upward ray from the point leaves the ring as often as it enters it.
    bool inside = false;
    for (int i = 1; i < ring.getSize(); ++i) {
        const PointD &a = ring.getAt(i - 1), &b = ring.getAt(i);
        if (point.y > a.y && point.y > b.y)
            continue;
        if (point == a || point == b)
            return Boundary;
        // An upright edge runs along the ray and is no crossing; it can just hold the point
        // itself.
        if (a.x == b.x) {
            if (std::abs(point.x - a.x) < tolerance && std::min(a.y, b.y) <= point.y &&
                point.y <= std::max(a.y, b.y))
                return Boundary;
        } else if ((a.x > point.x) != (b.x > point.x)) {
            // An end exactly above the point counts as left of the ray, so a corner there is not
            // counted twice when the ring passes through.
            const int side = orientationIndex(a, b, point);
            if (side == 0)
                return Boundary;
            // Turned to read as if the edge ran rightwards: negative then means that the point is
            // below it.
            if ((a.x > b.x ? -side : side) < 0)
                inside = !inside;
        }
    }
    return inside ? Interior : Exterior;
}

CTopoAlgorithms::Location CTopoAlgorithms::pointLocInLineString(const PointD& point,
                                                                const CCoordSequence& line)
{
    if (line.getSize() < 2)
        return Exterior;
    if (!line.IsClosed() && (point == line.getStart() || point == line.getEnd()))
        return Boundary;
    for (int i = 1; i < line.getSize(); ++i) {
        const PointD &a = line.getAt(i - 1), &b = line.getAt(i);
        // The rectangle keeps out points on the segment's continuation, which orientationIndex
        // alone would accept.
        if (RectB(a, b).ptInRect(point) && orientationIndex(a, b, point) == 0)
            return Interior;
    }
    return Exterior;
}
