/*
 * Collects shapes as runs of points, each with a source that tells its kind, shape and polygon,
 * and turns them into strands, on a grid if wanted. Runs only point to the coordinates, and refer
 * to their source by number.
 */
#include "platform/topology/plane/drawing.h"

#include <algorithm>
#include <cmath>

#include "platform/topology/plane/orientation.h"

namespace {
double storable(double value, double grid)
{
    if (grid > 0)
        value = std::round(value / grid) * grid;
    // Tiny values become 0.0, and so does -0.0, which gives zero a single form.
    return std::abs(value) < smallestCoordinate ? 0.0 : value;
}

PointD storable(const PointD& point, double grid)
{
    return {storable(point.x, grid), storable(point.y, grid)};
}
} // namespace

void Drawing::add(const Parts& parts, int shape)
{
    if (!parts.points.empty()) {
        // The count is taken before the source is added, and so is its number.
        runs.push_back({parts.points.data(), int(parts.points.size()), sourceCount()});
        sources.push_back({Source::Points, uint8_t(shape), 0});
    }
    for (const CCoordSequence& line : parts.lines)
        addRun(line, Source::Line, shape);
    for (const Parts::Polygon& polygon : parts.polygons)
        addPolygon(polygon, shape);
}

void Drawing::addPolygon(const Parts::Polygon& polygon, int shape)
{
    addRun(polygon.exterior, Source::Exterior, shape, polygons);
    for (const CCoordSequence& hole : polygon.holes)
        addRun(hole, Source::Hole, shape, polygons);
    // Counted up only now, so that the exterior and its holes share one number.
    ++polygons;
}

void Drawing::addArea(const CCoordSequence& curve)
{
    addRun(curve, Source::Exterior, 0, polygons++);
}

void Drawing::addRun(const CCoordSequence& points, Source::Kind kind, int shape, uint32_t polygon)
{
    // Every run thus has a first point, which strands reads without asking.
    if (points.isEmpty())
        return;
    runs.push_back({points.toArray(), points.getSize(), sourceCount()});
    sources.push_back({kind, uint8_t(shape), polygon});
}

Strands Drawing::strands(double grid) const
{
    // A run of n points gives at most n strands: n - 1 between neighbours, and one that closes a
    // ring or stands for a point.
    size_t most = 0;
    for (const Run& run : runs)
        most += size_t(run.count);
    Strands strands(most);
    for (const Run& run : runs) {
        const Source& source = sources[run.source];
        const PointD first = storable(run.points[0], grid);
        PointD last = first;
        bool isPoint = true;
        for (int i = 1; i < run.count; ++i) {
            const PointD point = storable(run.points[i], grid);
            if (source.kind == Source::Points) {
                strands.add(point, point, run.source);
            } else if (point != last) {
                strands.add(last, point, run.source);
                isPoint = false;
            }
            last = point;
        }
        // Closes a ring whose last point does not repeat the first.
        if (source.isRing() && last != first)
            strands.add(last, first, run.source);
        // The first isolated point, and a line or ring whose points are all equal.
        if (isPoint)
            strands.add(first, first, run.source);
    }
    return strands;
}

std::vector<PointD> Drawing::starts() const
{
    std::vector<PointD> starts;
    // Isolated points are all starts, while a line or ring has one.
    for (const Run& run : runs)
        starts.insert(starts.end(), run.points,
                      run.points + (sources[run.source].kind == Source::Points ? run.count : 1));
    return starts;
}

double Drawing::finestGrid() const
{
    double largest = 0;
    for (const Run& run : runs) {
        for (int i = 0; i < run.count; ++i)
            largest = std::max({largest, std::abs(run.points[i].x), std::abs(run.points[i].y)});
    }
    int exponent = 0;
    std::frexp(largest, &exponent);
    // A power of two, with every coordinate below 2^44 steps, so multiples of it are exact in a
    // double. For 1000 the exponent is 10 and the grid 2^-34.
    return std::ldexp(1.0, exponent - 44);
}
