#include "support/geometry/coord_sequence.h"

#include <algorithm>
#include <utility>

#include "support/geometry/geo_algorithm.h"

void CCoordSequence::insert(const PointD& point, int index)
{
    points.insert(index < 0 ? points.end() : points.begin() + index, point);
}

void CCoordSequence::append(const CCoordSequence& other)
{
    // By index: the other sequence may be this one.
    const size_t count = other.points.size();
    points.reserve(points.size() + count);
    for (size_t i = 0; i < count; ++i)
        points.push_back(other.points[i]);
}

void CCoordSequence::reverse()
{
    std::reverse(points.begin(), points.end());
}

void CCoordSequence::offset(double dx, double dy)
{
    for (PointD& point : points)
        point.Set(point.x + dx, point.y + dy);
}

void CCoordSequence::Close()
{
    if (!points.empty() && !IsClosed())
        points.push_back(PointD(points.front()));
}

RectB CCoordSequence::getEnvelope() const
{
    RectB box;
    for (const PointD& point : points)
        box.UionPoint(point);
    return box;
}

CCoordSequence CCoordSequence::copyNoRepeatedPoints() const
{
    CCoordSequence copy;
    std::unique_copy(points.begin(), points.end(), std::back_inserter(copy.points));
    return copy;
}

bool CCoordSequence::getNearestPoint(const PointD& point, int& segment, PointD& nearest) const
{
    if (points.empty())
        return false;
    segment = 0;
    nearest = points.front();
    double best = point.Distance2(nearest);
    for (size_t i = 1; i < points.size(); ++i) {
        const PointD candidate = CGeoAlgorithm::closestPoint(point, points[i - 1], points[i]);
        const double distance = point.Distance2(candidate);
        if (distance < best) {
            best = distance;
            nearest = candidate;
            segment = int(i) - 1;
        }
    }
    return true;
}
