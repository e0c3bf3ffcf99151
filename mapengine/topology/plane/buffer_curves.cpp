/*
 * Computes the outline of everything within a distance of a point or a line. A line is walked
 * along its left side to the end, capped, walked back along its other side and capped again.
 * Corners and caps append their places to the one shared curve, which is closed and handed over at
 * the end, leaving the builder empty for the next call.
 */
#include "mapengine/topology/plane/buffer_curves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "mapengine/topology/plane/orientation.h"

using std::numbers::pi;

namespace {
constexpr int mostQuadrantSegments = 1000;

double cross(const PointD& a, const PointD& b)
{
    return a.x * b.y - a.y * b.x;
}

PointD along(const PointD& from, const PointD& way, double part)
{
    return {from.x + way.x * part, from.y + way.y * part};
}

double angleOf(const PointD& way)
{
    return std::atan2(way.y, way.x);
}
} // namespace

// With 8 quadrant segments the step is pi / 16. A count of 0 or less gives pi, which turns a round
// cap into one straight edge.
CBufferCurveBuilder::CBufferCurveBuilder(double distance, int quadrantSegments)
    : distance(distance),
      angleStep(quadrantSegments > 0 ? pi / 2 / std::min(quadrantSegments, mostQuadrantSegments) : pi)
{
}

CCoordSequence CBufferCurveBuilder::aroundPoint(const PointD& centre, BufferParam::EndCapStyle style)
{
    if (style == BufferParam::Round) {
        addArc(centre, 0, -2 * pi);
    } else if (style == BufferParam::Square) {
        // Clockwise, like the circle: centre (5, 5) and distance 2 give (7, 7), (7, 3), (3, 3),
        // (3, 7).
        for (const PointD& corner : {PointD(1, 1), PointD(1, -1), PointD(-1, -1), PointD(-1, 1)})
            add(along(centre, corner, distance));
    }
    return finished();
}

CCoordSequence CBufferCurveBuilder::besideLine(std::span<const PointD> line, BufferParam::BufSide side,
                                               BufferParam::EndCapStyle startCap,
                                               BufferParam::EndCapStyle endCap)
{
    // A side that is not wanted is replaced by the line itself, so a one-sided curve goes out
    // beside the line and back along it.
    const bool hasLeft = side & BufferParam::Left, hasRight = side & BufferParam::Right;
    const size_t last = line.size() - 1;
    // Along the left side to the end, and back along the right side, which is the left one on the way back.
    for (size_t i = 1; i < last; ++i)
        hasLeft ? addTurn(line[i - 1], line[i], line[i + 1]) : add(line[i]);
    addEndCap(line[last - 1], line[last], endCap, hasLeft, hasRight);
    for (size_t i = last - 1; i > 0; --i)
        hasRight ? addTurn(line[i + 1], line[i], line[i - 1]) : add(line[i]);
    // On the way back the right side lies on the left, so the two flags change places too.
    addEndCap(line[1], line[0], startCap, hasRight, hasLeft);
    return finished();
}

void CBufferCurveBuilder::add(const PointD& point)
{
    // Leaves out places that all but repeat the last one, so arcs may begin where the curve
    // already is.
    const double spacing = distance * 1e-6;
    if (curve.empty() || point.Distance2(curve.back()) >= spacing * spacing)
        curve.push_back(point);
}

CCoordSequence CBufferCurveBuilder::finished()
{
    CCoordSequence result(std::move(curve));
    // A moved-from vector has no guaranteed content, so it is emptied before the next curve.
    curve.clear();
    result.Close();
    return result;
}

CBufferCurveBuilder::Segment CBufferCurveBuilder::offset(const PointD& start, const PointD& end,
                                                         double distance)
{
    const PointD way = end - start;
    // From (0, 0) to (10, 0) with distance 2, part is 0.2 and aside is (0, 2). Equal ends would
    // divide by 0.
    const double part = distance / std::hypot(way.x, way.y);
    const PointD aside(-way.y * part, way.x * part);
    return {along(start, aside, 1), along(end, aside, 1)};
}

/// From one angle to the other, without the place at its end; clockwise when the angle falls.
void CBufferCurveBuilder::addArc(const PointD& centre, double from, double to)
{
    // Rounded to the nearest count, so an arc of less than half a step adds nothing.
    const int steps = int(std::abs(to - from) / angleStep + 0.5);
    for (int i = 0; i < steps; ++i) {
        const double angle = from + (to - from) * i / steps;
        add(along(centre, PointD(std::cos(angle), std::sin(angle)), distance));
    }
}

/// On the left side of the corner.
void CBufferCurveBuilder::addTurn(const PointD& before, const PointD& corner, const PointD& after)
{
    const double bend = orientation(before, corner, after);
    const PointD in = corner - before, out = after - corner;
    // Straight on needs no place. Turning straight back has a bend of 0 too, but goes on below as
    // an outside turn of half a circle.
    if (bend == 0 && in.x * out.x + in.y * out.y > 0)
        return;
    const Segment first = offset(before, corner, distance), second = offset(corner, after, distance);
    if (bend > 0) {
        // The two rectangles overlap. Where their outer sides cross, the curve takes the short way.
        const PointD u = first.end - first.start, v = second.end - second.start,
                     gap = second.start - first.start;
        // s and t tell how far along u and v the sides cross. For (0, 0), (10, 0), (10, 10) and
        // distance 2, whole is 100, s is 0.8 and t is 0.2, so they cross at (8, 2). If whole is 0,
        // s and t are infinite or NaN and fail the test.
        const double whole = cross(u, v), s = cross(gap, v) / whole, t = cross(gap, u) / whole;
        if (s > 0 && s < 1 && t > 0 && t < 1) {
            add(along(first.start, u, s));
        } else {
            // A segment is too short for the sides to cross. Going through the corner keeps both
            // rectangles whole.
            add(first.end);
            add(corner);
            add(second.start);
        }
        return;
    }
    add(first.end);
    // For places this close, rounding could put from at or below to, and the arc would go round
    // almost a full circle.
    if (first.end.Distance(second.start) < distance * 1e-3)
        return;
    const double to = angleOf(second.start - corner);
    double from = angleOf(first.end - corner);
    // The angle has to fall for a clockwise arc: -pi / 2 to pi becomes 3 * pi / 2 to pi, a quarter
    // circle.
    if (from <= to)
        from += 2 * pi;
    addArc(corner, from, to);
    add(second.start);
}

/// From the left side of the line's end to the right, or from the line itself where a side is missing.
void CBufferCurveBuilder::addEndCap(const PointD& before, const PointD& end, BufferParam::EndCapStyle style,
                                    bool hasLeft, bool hasRight)
{
    const PointD left = hasLeft ? offset(before, end, distance).end : end;
    const PointD right = hasRight ? offset(before, end, -distance).end : end;
    const PointD way = end - before;
    const PointD tip = along(end, way, distance / std::hypot(way.x, way.y));
    switch (style) {
    case BufferParam::Round: {
        const double angle = angleOf(way);
        add(left);
        addArc(end, hasLeft ? angle + pi / 2 : angle, hasRight ? angle - pi / 2 : angle);
        // The arc leaves out its end, which is the tip here and not the right place.
        if (!hasRight)
            add(tip);
        add(right);
        break;
    }
    case BufferParam::Flat:
        add(left);
        add(right);
        break;
    case BufferParam::Square:
        add(along(left, tip - end, 1));
        add(along(right, tip - end, 1));
        break;
    }
}
