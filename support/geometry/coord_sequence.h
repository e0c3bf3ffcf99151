#pragma once

#include <vector>

#include "support/geometry/rect.h"

/// The points of a line or a ring, in order. Copies are deep.
class BREVIKA_EXPORT CCoordSequence
{
public:
    CCoordSequence() = default;
    explicit CCoordSequence(std::vector<PointD> points) : points(std::move(points)) {}

    int getSize() const { return int(points.size()); }
    bool isEmpty() const { return points.empty(); }
    const PointD& getAt(int index) const { return points[size_t(index)]; }
    const PointD& getStart() const { return points.front(); }
    const PointD& getEnd() const { return points.back(); }
    /// The points as one array.
    const PointD* toArray() const { return points.data(); }
    auto begin() const { return points.begin(); }
    auto end() const { return points.end(); }

    void setAt(const PointD& point, int index) { points[size_t(index)] = point; }
    /// Inserts before the point at index; -1 appends.
    void insert(const PointD& point, int index = -1);
    void insert(double x, double y, int index = -1) { insert(PointD(x, y), index); }
    void append(const CCoordSequence& other);
    void removeAll() { points.clear(); }
    /// Makes room for count points without adding any.
    void setSize(int count) { points.reserve(size_t(count)); }
    void reverse();
    void offset(double dx, double dy);

    bool IsClosed() const { return !points.empty() && points.front() == points.back(); }
    /// Repeats the first point at the end, unless it already stands there.
    void Close();

    RectB getEnvelope() const;
    CCoordSequence copyNoRepeatedPoints() const;

    /// The nearest place on the line, and the segment it lies on. False for an empty sequence.
    bool getNearestPoint(const PointD& point, int& segment, PointD& nearest) const;
    /// One Douglas-Peucker pass: clears keep[i] for every point between first and last that lies within the
    /// tolerance (squared) of the simpler line. keep holds one entry for each point.
    void simplifySection(int first, int last, std::vector<char>& keep, double tolerance2) const;

    /// Without the points that lie within a tolerance of the line that remains. The ends stay.
    CCoordSequence Simplify(double tolerance) const;

    /// 1 or -1; a sequence and its reverse give opposite values, unless they are equal.
    static int increasingDirection(const CCoordSequence& sequence);

    bool operator==(const CCoordSequence&) const = default;

private:
    std::vector<PointD> points;
};
