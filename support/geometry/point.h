#pragma once

#include <cmath>
#include <limits>

/// A point in the plane, or longitude (x) and latitude (y) in degrees.
struct PointD
{
    double x = 0;
    double y = 0;

    PointD() = default;
    PointD(double x, double y) : x(x), y(y) {}

    void Set(double newX, double newY) { *this = PointD(newX, newY); }

    /// Makes this the null point, which is no place at all.
    void Init() { x = y = std::numeric_limits<double>::quiet_NaN(); }
    bool IsNull() const { return std::isnan(x) || std::isnan(y); }

    double Distance2(const PointD& other) const
    {
        const double dx = x - other.x, dy = y - other.y;
        return dx * dx + dy * dy;
    }
    double Distance(const PointD& other) const { return std::hypot(x - other.x, y - other.y); }

    /// Scales to length 1; the zero vector stays.
    void Normarize()
    {
        const double length = std::hypot(x, y);
        if (length > 0)
            Set(x / length, y / length);
    }

    /// Orders by x, then y: negative, 0 for equal points, positive.
    int compareTo(const PointD& other) const
    {
        if (x != other.x)
            return x < other.x ? -1 : 1;
        if (y != other.y)
            return y < other.y ? -1 : 1;
        return 0;
    }

    bool operator==(const PointD&) const = default;
    PointD operator-(const PointD& other) const { return {x - other.x, y - other.y}; }
};

/// A pixel position.
struct PointL
{
    int x = 0;
    int y = 0;

    bool operator==(const PointL&) const = default;
};
