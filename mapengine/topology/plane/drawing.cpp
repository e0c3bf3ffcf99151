/*
 * Turns shapes into numbered sources and their lines into strands. Adding a shape stores pointers
 * to its points, not copies, and the rings of a polygon share one polygon number. strands() then
 * walks the runs, moves points onto the grid, takes short cuts outside the window and closes
 * rings, so the window has to be set before.
 */
#include "mapengine/topology/plane/drawing.h"

#include <algorithm>
#include <cmath>

#include "mapengine/topology/plane/orientation.h"

namespace {
PointD placed(const PointD& point, double grid)
{
    // With a grid of 0.25, 1.1 becomes round(4.4) * 0.25 = 1.
    return reckonable(grid > 0 ? PointD(std::round(point.x / grid) * grid, std::round(point.y / grid) * grid)
                               : point);
}
} // namespace

void Drawing::add(const Parts& parts, int shape)
{
    if (!parts.points.empty()) {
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
    ++polygons;
}

void Drawing::addArea(const CCoordSequence& curve)
{
    addRun(curve, Source::Exterior, 0, polygons++);
}

void Drawing::addRun(const CCoordSequence& points, Source::Kind kind, int shape, uint32_t polygon)
{
    if (points.isEmpty())
        return;
    // sourceCount() is read before the source is added, so it is the number that source will get.
    runs.push_back({points.toArray(), points.getSize(), sourceCount()});
    sources.push_back({kind, uint8_t(shape), polygon});
}

/// The sides of the window beyond which a place lies, as bits.
int Drawing::beyondWindow(const PointD& place) const
{
    // Two places with a common bit lie beyond the same side, and so does the straight line between
    // them.
    return (place.x < window.minX ? 1 : 0) | (place.x > window.maxX ? 2 : 0) |
           (place.y < window.minY ? 4 : 0) | (place.y > window.maxY ? 8 : 0);
}

Strands Drawing::strands(double grid) const
{
    // A run of n points gives at most n strands: n - 1 on the way, and one that closes a ring or
    // stands for a point.
    size_t most = 0;
    for (const Run& run : runs)
        most += size_t(run.count);
    Strands strands(most);
    for (const Run& run : runs) {
        const Source& source = sources[run.source];
        const PointD first = placed(run.points[0], grid);
        PointD last = first;
        int beyond = beyondWindow(first); // as all places since the last strand
        bool isPoint = true;
        for (int i = 1; i < run.count; ++i) {
            const PointD point = placed(run.points[i], grid);
            beyond &= beyondWindow(point);
            // Skips a point when it, the next one and all since the last strand lie beyond one
            // side. With a window from x = 0 to 10, a line through x = -1, -5, -3, 2 leaves out
            // -5. The last point is never skipped, so a line keeps its end.
            if (source.kind != Source::Points && i + 1 < run.count &&
                beyond & beyondWindow(run.points[i + 1]))
                continue;
            beyond = beyondWindow(point);
            if (source.kind == Source::Points) {
                strands.add(point, point, run.source);
            } else if (point != last) {
                strands.add(last, point, run.source);
                isPoint = false;
            }
            last = point;
        }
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
    // For a largest coordinate of 1000 the exponent is 10 and the grid 2^-34. Coordinates then
    // stay below 2^44 steps, which a double holds exactly.
    int exponent = 0;
    std::frexp(largest, &exponent);
    return std::ldexp(1.0, exponent - 44);
}
