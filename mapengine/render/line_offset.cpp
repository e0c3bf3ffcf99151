/*
 * Computes a line parallel to another one by moving each segment sideways and joining neighbours
 * at the corners. offsetLine walks the points and remembers the segment before; appendCorner
 * decides from the turn between the two whether they cross, are joined by a detour or get a cut
 * tip, with meet finding the crossing.
 */
#include "mapengine/render/line_offset.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double straight = 2.220446e-16; ///< cross products within are none
constexpr double same = 1e-10;            ///< squared distance

double cross(const QPointF& a, const QPointF& b)
{
    return a.x() * b.y() - a.y() * b.x();
}

double distance2(const QPointF& a, const QPointF& b)
{
    return QPointF::dotProduct(a - b, a - b);
}

/// A segment moved to the side.
struct Side
{
    QPointF from, to;
    QPointF direction; ///< of length 1
};

/// How far along each of two segments their lines meet, 0 to 1 within them.
struct Meeting
{
    QPointF point;
    double onFirst, onSecond;
};

// Solves for the point common to both lines by cross products. Parallel sides would divide by 0,
// so appendCorner sorts them out first.
Meeting meet(const Side& a, const Side& b)
{
    const QPointF alongA = a.to - a.from, alongB = b.to - b.from;
    const double turn = cross(alongA, alongB);
    const double onA = cross(b.from - a.from, alongB) / turn;
    return {a.from + alongA * onA, onA, cross(b.from - a.from, alongA) / turn};
}

void appendCorner(QPolygonF& line, const QPointF& corner, const Side& before, const Side& after,
                  double distance)
{
    const double turn = cross(before.direction, after.direction);
    if (std::abs(turn) <= straight) {
        if (QPointF::dotProduct(before.direction, after.direction) < 0) // the line turns back on itself
            line << before.to << after.from;
        return;
    }
    if (distance2(before.to, after.from) < same) {
        line << before.to;
        return;
    }
    const Meeting meeting = meet(before, after);
    if (turn > 0) { // inside the bend
        const auto within = [](double position) { return position >= 0 && position <= 1; };
        // Where a segment is too short for the offset, the sides do not cross and the line takes a
        // detour towards the corner.
        if (within(meeting.onFirst) && within(meeting.onSecond))
            line << meeting.point;
        else
            line << before.to << (before.to + corner) / 2 << (after.from + corner) / 2 << after.from;
        return;
    }
    const double reach = std::sqrt(distance2(meeting.point, corner));
    if (reach <= distance) {
        line << meeting.point;
        return;
    }
    // The tip is cut off.
    const QPointF mean = (before.direction + after.direction) / 2;
    const double length = std::hypot(mean.x(), mean.y());
    // 0 joins the two ends directly, 1 keeps the full tip. A right angle at distance 10 has a
    // reach of 14.14 and a length of 0.71, which keeps 0.69 of the tip.
    const double kept = reach > length ? std::clamp((distance - length) / (reach - length), 0.0, 1.0) : 1;
    line << before.to + kept * (meeting.point - before.to)
         << after.from + kept * (meeting.point - after.from);
}

} // namespace

QPolygonF offsetLine(std::span<const QPointF> points, double offset)
{
    QPolygonF distinct;
    // Repeated points would give a segment of length 0 and a division by it below.
    for (const QPointF& point : points) {
        if (distinct.isEmpty() || distinct.last() != point)
            distinct << point;
    }
    if (distinct.size() < 2 || std::abs(offset) <= 1e-10)
        return {};
    // Walked backwards, the left side is the right one, so the rest handles only positive
    // distances.
    if (offset < 0)
        std::reverse(distinct.begin(), distinct.end());
    const double distance = std::abs(offset);

    QPolygonF line;
    Side before;
    for (qsizetype i = 1; i < distinct.size(); ++i) {
        const QPointF& from = distinct[i - 1];
        const QPointF& to = distinct[i];
        const QPointF direction = (to - from) / std::sqrt(distance2(from, to));
        // A direction of (1, 0) at distance 2 moves the segment by (0, 2), down in pixels and thus
        // to the right.
        const QPointF aside = distance * QPointF(-direction.y(), direction.x());
        const Side side{from + aside, to + aside, direction};
        if (i == 1)
            line << side.from;
        else
            appendCorner(line, from, before, side, distance);
        before = side;
    }
    line << before.to;
    return line;
}
