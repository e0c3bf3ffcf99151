/*
 * Draws offset curves for points, lines and rings. Each public drawing method collects places in
 * one open curve, through turns, arcs and end caps, and then closes it into the list of finished
 * curves. Loops at tight inner turns are left in, since the winding of the whole decides what is
 * area.
 */
#include "platform/topology/plane/buffer_curves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/topology/plane/orientation.h"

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

// An arc is divided by angleStep: 8 segments to the quadrant give pi / 16, and no positive number
// gives half a turn.
CBufferCurveBuilder::CBufferCurveBuilder(const CBufferOp& parameters)
    : radius(std::abs(parameters.distance)),
      grows(parameters.distance > 0),
      bufferSide(parameters.bufferSide),
      endCapStyle(parameters.endCapStyle),
      angleStep(parameters.quadrantSegments > 0
                    ? pi / 2 / std::min(parameters.quadrantSegments, mostQuadrantSegments)
                    : pi)
{
}

// Both outlines run clockwise. Any other cap style adds no place, and finish then leaves no curve.
void CBufferCurveBuilder::addPoint(const PointD& centre)
{
    if (!grows)
        return;
    if (endCapStyle == BufferParam::Round) {
        addArc(centre, 0, -2 * pi);
    } else if (endCapStyle == BufferParam::Square) {
        for (const PointD& corner : {PointD(1, 1), PointD(1, -1), PointD(-1, -1), PointD(-1, 1)})
            add(along(centre, corner, radius));
    }
    finish();
}

void CBufferCurveBuilder::addLine(const CCoordSequence& line)
{
    if (!grows)
        return;
    // Equal neighbours would give a segment without length, by which offset cannot divide.
    const CCoordSequence points = line.copyNoRepeatedPoints();
    const int last = points.getSize() - 1;
    if (last == 0) {
        addPoint(points.getStart());
        return;
    }
    // Along the left side to the end, then back along the right side, which is the left one on the way back.
    if (bufferSide & BufferParam::Left) {
        for (int i = 1; i < last; ++i)
            addTurn(points.getAt(i - 1), points.getAt(i), points.getAt(i + 1), Left);
    } else {
        // Without a buffer on this side the curve follows the line itself; the end cap supplies
        // the last point.
        for (int i = 0; i < last; ++i)
            add(points.getAt(i));
    }
    addEndCap(points.getAt(last - 1), points.getAt(last), BufferParam::Left);
    if (bufferSide & BufferParam::Right) {
        for (int i = last - 1; i > 0; --i)
            addTurn(points.getAt(i + 1), points.getAt(i), points.getAt(i - 1), Left);
    } else {
        for (int i = last - 1; i >= 0; --i)
            add(points.getAt(i));
    }
    addEndCap(points.getAt(1), points.getAt(0), BufferParam::Right);
    finish();
}

void CBufferCurveBuilder::addRing(const CCoordSequence& ring, bool isHole)
{
    // What is narrower than the buffer is wide has vanished, or filled up.
    const RectB box = ring.getEnvelope();
    // Concerns holes when growing and exteriors when shrinking: with radius 3, a hole 5 wide is
    // below 6 and gets no curve.
    if (isHole == grows && std::min(box.Width(), box.Height()) < 2 * radius)
        return;
    const int last = ring.getSize() - 1;
    // The last point repeats the first, so the one before corner 0 is at last - 1. With the area
    // on the right, growing draws on the left and shrinking on the right.
    for (int i = 0; i < last; ++i)
        addTurn(ring.getAt(i > 0 ? i - 1 : last - 1), ring.getAt(i), ring.getAt(i + 1), grows ? Left : Right,
                i > 0);
    finish();
}

void CBufferCurveBuilder::add(const PointD& point)
{
    // Places nearer to the previous one than a millionth of the radius are dropped; squares are
    // compared.
    const double spacing = radius * 1e-6;
    if (curve.empty() || point.Distance2(curve.back()) >= spacing * spacing)
        curve.push_back(point);
}

void CBufferCurveBuilder::finish()
{
    if (!curve.empty())
        curves.emplace_back(std::move(curve));
    // A moved-from vector has no specified content, so it is emptied before the next curve.
    curve.clear();
}

CBufferCurveBuilder::Segment CBufferCurveBuilder::offset(const PointD& start, const PointD& end,
                                                         double side) const
{
    const PointD way = end - start;
    // The way is turned a quarter to the left and scaled to the radius: way (4, 0) with radius 2
    // gives (0, 2) on the left and (0, -2) on the right. The ends must differ.
    const double part = side * radius / std::hypot(way.x, way.y);
    const PointD aside(-way.y * part, way.x * part);
    return {along(start, aside, 1), along(end, aside, 1)};
}

/// From one angle to the other, without the place at its end; clockwise when the angle falls.
void CBufferCurveBuilder::addArc(const PointD& centre, double from, double to)
{
    // Rounded to the nearest count, which may be 0 for a small arc; callers add the end place
    // themselves.
    const int steps = int(std::abs(to - from) / angleStep + 0.5);
    for (int i = 0; i < steps; ++i) {
        const double angle = from + (to - from) * i / steps;
        add(along(centre, PointD(std::cos(angle), std::sin(angle)), radius));
    }
}

void CBufferCurveBuilder::addTurn(const PointD& before, const PointD& corner, const PointD& after,
                                  double side, bool isShort)
{
    // Above 0 the way bends towards the side of the curve, below 0 away from it. Straight on needs
    // no place, but a reversal also has bend 0 and must go on to the arc.
    const double bend = orientation(before, corner, after) * side;
    const PointD in = corner - before, out = after - corner;
    if (bend == 0 && in.x * out.x + in.y * out.y > 0)
        return;
    const Segment first = offset(before, corner, side), second = offset(corner, after, side);
    if (bend > 0) {
        const PointD u = first.end - first.start, v = second.end - second.start,
                     gap = second.start - first.start;
        // Where the two offset segments cross, as parts of each. For (0, 0), (4, 0), (4, 4) with
        // radius 1 on the left, s is 0.75 and t 0.25, which gives (3, 1).
        const double whole = cross(u, v), s = cross(gap, v) / whole, t = cross(gap, u) / whole;
        if (isShort && s > 0 && s < 1 && t > 0 && t < 1) {
            add(along(first.start, u, s));
        } else {
            // Without a crossing inside both segments the curve goes through the corner, so that
            // each segment keeps its whole rectangle.
            add(first.end);
            add(corner);
            add(second.start);
        }
        return;
    }
    add(first.end);
    if (first.end.Distance(second.start) < radius * 1e-3)
        return;
    double from = angleOf(first.end - corner);
    const double to = angleOf(second.start - corner);
    // Arcs on the left must fall and those on the right must rise, but atan2 jumps at pi. From
    // -3/4 pi to 3/4 pi on the left, the start becomes 5/4 pi and the arc a quarter turn.
    if (side == Left && from <= to)
        from += 2 * pi;
    if (side == Right && from >= to)
        from -= 2 * pi;
    addArc(corner, from, to);
    add(second.start);
}

/// The pass is the side of the line that the curve has just followed; its end cap leads over to the other.
void CBufferCurveBuilder::addEndCap(const PointD& before, const PointD& end, int pass)
{
    // Left and right are meant in the direction of before to end, so on the way back the line's
    // right side is the left here. A side without buffer shrinks to the end of the line.
    const bool hasLeft = bufferSide == BufferParam::Both || bufferSide == pass;
    const bool hasRight = bufferSide == BufferParam::Both || bufferSide != pass;
    const PointD left = hasLeft ? offset(before, end, Left).end : end;
    const PointD right = hasRight ? offset(before, end, Right).end : end;
    const double angle = angleOf(end - before);
    const PointD ahead(radius * std::cos(angle), radius * std::sin(angle));
    switch (endCapStyle) {
    case BufferParam::Round:
        add(left);
        addArc(end, hasLeft ? angle + pi / 2 : angle, hasRight ? angle - pi / 2 : angle);
        // The arc leaves out its last place. With both sides that is right, but with only the left
        // it is the tip straight ahead.
        if (!hasRight)
            add(along(end, ahead, 1));
        add(right);
        break;
    case BufferParam::Flat:
        add(left);
        add(right);
        break;
    case BufferParam::Square:
        add(along(left, ahead, 1));
        add(along(right, ahead, 1));
        break;
    }
}
