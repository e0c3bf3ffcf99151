/*
 * Joins, cuts, moves and compares map boxes (RectB) and pixel rectangles (RectL). The tests and
 * unions of map boxes look at the valid flag as well as the corners, which start out as NaN. Pixel
 * rectangles have no flag: they are empty when right or bottom does not pass left or top.
 */
#include "support/geometry/rect.h"

#include <algorithm>

namespace {
/// Distance between two spans of one axis, 0 where they meet.
double gap(double minA, double maxA, double minB, double maxB)
{
    // For ordered spans at most one difference is positive: 0 to 2 and 5 to 7 give 3.
    return std::max({0.0, minB - maxA, minA - maxB});
}
} // namespace

RectB::RectB(const PointD& a, const PointD& b)
    : minX(std::min(a.x, b.x)),
      minY(std::min(a.y, b.y)),
      maxX(std::max(a.x, b.x)),
      maxY(std::max(a.y, b.y)),
      valid(!a.IsNull() && !b.IsNull())
{
}

bool RectB::Intersect(const RectB& other) const
{
    return valid && other.valid && minX <= other.maxX && other.minX <= maxX && minY <= other.maxY &&
           other.minY <= maxY;
}

bool RectB::ContainRect(const RectB& other) const
{
    return valid && other.valid && minX <= other.minX && other.maxX <= maxX && minY <= other.minY &&
           other.maxY <= maxY;
}

bool RectB::ptInRect(const PointD& point) const
{
    return valid && minX <= point.x && point.x <= maxX && minY <= point.y && point.y <= maxY;
}

void RectB::UionBox(const RectB& other)
{
    if (!other.valid)
        return;
    // NaN corners would survive std::min and std::max, so the first box is taken over whole.
    if (!valid) {
        *this = other;
        return;
    }
    minX = std::min(minX, other.minX);
    minY = std::min(minY, other.minY);
    maxX = std::max(maxX, other.maxX);
    maxY = std::max(maxY, other.maxY);
}

void RectB::UionPoint(const PointD& point)
{
    // A null point makes a box that is not valid, which UionBox passes over.
    UionBox(RectB(point, point));
}

void RectB::IntersectWith(const RectB& other)
{
    if (!Intersect(other)) {
        *this = RectB();
        return;
    }
    minX = std::max(minX, other.minX);
    minY = std::max(minY, other.minY);
    maxX = std::min(maxX, other.maxX);
    maxY = std::min(maxY, other.maxY);
}

void RectB::Inflate(double dx, double dy)
{
    // A null second corner can leave finite numbers in a box that is not valid; rebuilding from
    // them would make it valid.
    if (valid)
        *this = RectB(minX - dx, minY - dy, maxX + dx, maxY + dy);
}

void RectB::Offset(double dx, double dy)
{
    minX += dx;
    maxX += dx;
    minY += dy;
    maxY += dy;
}

double RectB::distance2(const PointD& point) const
{
    return distance2(RectB(point, point));
}

double RectB::distance2(const RectB& other) const
{
    // A box from 0 to 2 each way and the point (5,6) have gaps of 3 and 4, so the result is 25.
    const double dx = gap(minX, maxX, other.minX, other.maxX);
    const double dy = gap(minY, maxY, other.minY, other.maxY);
    return dx * dx + dy * dy;
}

bool RectB::operator==(const RectB& other) const
{
    if (valid != other.valid)
        return false;
    // NaN differs even from itself, so two boxes that are not valid are equal without a look at
    // their corners.
    return !valid || (minX == other.minX && minY == other.minY && maxX == other.maxX && maxY == other.maxY);
}

void RectL::SetRect(int newLeft, int newTop, int newRight, int newBottom)
{
    *this = {newLeft, newTop, newRight, newBottom};
}

bool RectL::PtInRect(const PointL& point) const
{
    // A span from 0 to 10 holds 0 to 9, so neighbours share no pixel.
    return left <= point.x && point.x < right && top <= point.y && point.y < bottom;
}

void RectL::InflateRect(int dx, int dy)
{
    *this = {left - dx, top - dy, right + dx, bottom + dy};
}

void RectL::OffsetRect(int dx, int dy)
{
    *this = {left + dx, top + dy, right + dx, bottom + dy};
}

bool RectL::IntersectRect(const RectL& a, const RectL& b)
{
    *this = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
             std::min(a.bottom, b.bottom)};
    // Unlike with RectB, edges that only touch are no common part.
    if (!IsEmpty())
        return true;
    *this = {};
    return false;
}
