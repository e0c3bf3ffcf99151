/*
 * Edits, measures and thins the points of a line or ring, all held in one vector. The search for
 * the nearest place and the simplification both rest on CGeoAlgorithm::closestPoint, so they
 * measure to segments, not to endless lines. Simplify lets simplifySection clear marks in a keep
 * array, then copies the points still marked and leaves the sequence itself as it was.
 */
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
    // A single point is its own first and last, so it counts as closed and is not doubled.
    if (!points.empty() && !IsClosed())
        points.push_back(PointD(points.front()));
}

RectB CCoordSequence::getEnvelope() const
{
    // Stays not valid when there are no points, or only null ones.
    RectB box;
    for (const PointD& point : points)
        box.UionPoint(point);
    return box;
}

CCoordSequence CCoordSequence::copyNoRepeatedPoints() const
{
    CCoordSequence copy;
    // Only neighbours are compared: A A B A becomes A B A, so a closed ring stays closed.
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
        // Strictly less, so a place on a corner shared by two segments is reported with the
        // earlier one.
        if (distance < best) {
            best = distance;
            nearest = candidate;
            segment = int(i) - 1;
        }
    }
    return true;
}

void CCoordSequence::simplifySection(int first, int last, std::vector<char>& keep, double tolerance2) const
{
    // A list of open sections instead of recursion: lines of a million points are no danger to the stack.
    std::vector<std::pair<int, int>> sections{{first, last}};
    while (!sections.empty()) {
        const auto [begin, end] = sections.back();
        sections.pop_back();
        // Below any squared tolerance, so a section without inner points is never split.
        double farthest = -1;
        int split = begin;
        for (int i = begin + 1; i < end; ++i) {
            const double distance =
                getAt(i).Distance2(CGeoAlgorithm::closestPoint(getAt(i), getAt(begin), getAt(end)));
            if (distance > farthest) {
                farthest = distance;
                split = i;
            }
        }
        if (farthest > tolerance2) {
            // split lies strictly between begin and end, so both parts are shorter and the loop
            // comes to an end.
            sections.emplace_back(begin, split);
            sections.emplace_back(split, end);
        } else {
            for (int i = begin + 1; i < end; ++i)
                keep[size_t(i)] = 0;
        }
    }
}

CCoordSequence CCoordSequence::Simplify(double tolerance) const
{
    if (getSize() < 3)
        return *this;
    std::vector<char> keep(points.size(), 1);
    simplifySection(0, getSize() - 1, keep, tolerance * tolerance);
    CCoordSequence simpler;
    for (size_t i = 0; i < points.size(); ++i) {
        if (keep[i])
            simpler.points.push_back(points[i]);
    }
    return simpler;
}

int CCoordSequence::increasingDirection(const CCoordSequence& sequence)
{
    // The first unequal pair, taken from both ends inwards, decides: (0,0), (5,0) gives -1 and its
    // reverse 1.
    for (int i = 0, j = sequence.getSize() - 1; i < j; ++i, --j) {
        if (const int order = sequence.getAt(i).compareTo(sequence.getAt(j)); order != 0)
            return order;
    }
    return 1;
}
