#include "platform/topology/plane/drawing.h"

#include <algorithm>
#include <cmath>

#include "platform/topology/plane/orientation.h"

namespace {
double storable(double value, double grid)
{
    if (grid > 0)
        value = std::round(value / grid) * grid;
    return std::abs(value) < smallestCoordinate ? 0.0 : value;
}

PointD storable(const PointD& point, double grid)
{
    return {storable(point.x, grid), storable(point.y, grid)};
}
} // namespace

void Drawing::add(const CGeometryGraph::Parts& parts, int shape)
{
    if (!parts.points.empty()) {
        runs.push_back({parts.points.data(), int(parts.points.size()), sourceCount()});
        sources.push_back({Source::Points, uint8_t(shape), 0});
    }
    for (const CCoordSequence& line : parts.lines)
        addRun(line, Source::Line, shape);
    for (const CGeometryGraph::Parts::Polygon& polygon : parts.polygons)
        addPolygon(polygon, shape);
}

void Drawing::addPolygon(const CGeometryGraph::Parts::Polygon& polygon, int shape)
{
    addRun(polygon.exterior, Source::Exterior, shape, polygons);
    for (const CCoordSequence& hole : polygon.holes)
        addRun(hole, Source::Hole, shape, polygons);
    ++polygons;
}

void Drawing::addArea(const std::vector<CCoordSequence>& curves)
{
    for (const CCoordSequence& curve : curves)
        runs.push_back({curve.toArray(), curve.getSize(), sourceCount()});
    sources.push_back({Source::Exterior, 0, polygons++});
}

void Drawing::addRun(const CCoordSequence& points, Source::Kind kind, int shape, uint32_t polygon)
{
    if (points.isEmpty())
        return;
    runs.push_back({points.toArray(), points.getSize(), sourceCount()});
    sources.push_back({kind, uint8_t(shape), polygon});
}

std::vector<Piece> Drawing::draw(double grid) const
{
    const double margin = grid * 0.75; // the half diagonal of its squares, and a little
    std::vector<Piece> pieces;
    for (const Run& run : runs) {
        const Source& source = sources[run.source];
        const PointD first = storable(run.points[0], grid);
        PointD last = first;
        const size_t before = pieces.size();
        for (int i = 1; i < run.count; ++i) {
            const PointD point = storable(run.points[i], grid);
            if (source.kind == Source::Points)
                pieces.emplace_back(point, point, run.source, margin);
            else if (point != last)
                pieces.emplace_back(last, point, run.source, margin);
            last = point;
        }
        if (source.isRing() && last != first)
            pieces.emplace_back(last, first, run.source, margin);
        // The first isolated point, and a line or ring whose points are all equal.
        if (source.kind == Source::Points || pieces.size() == before)
            pieces.emplace_back(first, first, run.source, margin);
    }
    return pieces;
}

std::optional<std::vector<Piece>> Drawing::pieces() const
{
    std::vector<Piece> pieces = draw(0);
    if (nodePieces(pieces))
        return pieces;
    // Crossings may lie so close together that rounding one makes another. On a grid much coarser than the
    // rounding, yet finer than any survey, that comes to rest.
    double largest = 0;
    for (const Piece& piece : pieces)
        largest = std::max(
            {largest, std::abs(piece.a.x), std::abs(piece.a.y), std::abs(piece.b.x), std::abs(piece.b.y)});
    int exponent = 0;
    std::frexp(largest, &exponent);
    const double grid = std::ldexp(1.0, exponent - 44);
    pieces = draw(grid);
    if (nodePieces(pieces, grid))
        return pieces;
    return std::nullopt;
}
