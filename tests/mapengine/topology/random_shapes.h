#pragma once

#include <random>

#include "tests/mapengine/topology/shapes.h"

/// Makes shapes that overlay finds hard: on few different coordinates, so that corners, edges and whole rings
/// meet; with repeated points, spikes, crossed rings and islands in holes; then moved to metres or degrees.
class RandomShapes
{
public:
    explicit RandomShapes(unsigned seed) : random(seed) {}

    /// Two shapes in one coordinate system.
    std::pair<Shape, Shape> pair();
    /// Two polygons, of which a long edge of the second crosses one of the first that is 1e-7 to 1e-11 as
    /// long.
    std::pair<Shape, Shape> pairAcrossShortEdge();
    /// Places in and around a shape.
    std::vector<PointD> placesAround(const Shape& shape, int count);
    /// A shape with its rings and lines the other way round and its parts in another order.
    Shape rearranged(Shape shape);

private:
    std::mt19937 random;

    int below(int limit) { return int(random() % unsigned(limit)); }
    PointD place() { return {double(below(9)), double(below(9))}; }
    CCoordSequence star();
    CCoordSequence walk(int count);
    Shape shape();
};
