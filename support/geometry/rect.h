#pragma once

#include "support/geometry/export.h"
#include "support/geometry/point.h"

/// A box in map coordinates. Until it has been given corners it is not valid and holds nothing.
struct BREVIKA_EXPORT RectB
{
    double minX = std::numeric_limits<double>::quiet_NaN();
    double minY = std::numeric_limits<double>::quiet_NaN();
    double maxX = std::numeric_limits<double>::quiet_NaN();
    double maxY = std::numeric_limits<double>::quiet_NaN();
    bool valid = false;

    RectB() = default;
    /// Two opposite corners, in any order.
    RectB(const PointD& a, const PointD& b);
    RectB(double x1, double y1, double x2, double y2) : RectB(PointD(x1, y1), PointD(x2, y2)) {}

    double Width() const { return maxX - minX; }
    double Height() const { return maxY - minY; }
    PointD GetCenterPoint() const { return {minX + Width() / 2, minY + Height() / 2}; }
    PointD GetLeftTop() const { return {minX, maxY}; }
    PointD GetRightBottom() const { return {maxX, minY}; }
    /// Without area, as the box of a point or of an upright line is.
    bool IsEmpty() const { return !valid || !(Width() > 0 && Height() > 0); }

    /// Touching counts; a box that is not valid meets nothing.
    bool Intersect(const RectB& other) const;
    bool ContainRect(const RectB& other) const;
    bool ptInRect(const PointD& point) const;

    /// Grow to cover; a box that is not valid becomes what it is given.
    void UionBox(const RectB& other);
    void UionPoint(const PointD& point);
    /// Shrinks to the common part; not valid when there is none.
    void IntersectWith(const RectB& other);
    void Inflate(double dx, double dy);
    void Offset(double dx, double dy);

    /// Squared distance, 0 inside or touching.
    double distance2(const PointD& point) const;
    double distance2(const RectB& other) const;

    bool operator==(const RectB& other) const;
};

/// A pixel rectangle; right and bottom lie just outside.
struct BREVIKA_EXPORT RectL
{
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    void SetRect(int newLeft, int newTop, int newRight, int newBottom);
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    PointL CenterPoint() const { return {left + Width() / 2, top + Height() / 2}; }
    bool IsEmpty() const { return right <= left || bottom <= top; }
    bool PtInRect(const PointL& point) const;

    void InflateRect(int dx, int dy);
    void DeflateRect(int dx, int dy) { InflateRect(-dx, -dy); }
    void OffsetRect(int dx, int dy);
    /// Becomes the common part of both; all zero, and false, when there is none.
    bool IntersectRect(const RectL& a, const RectL& b);

    bool operator==(const RectL&) const = default;
};
