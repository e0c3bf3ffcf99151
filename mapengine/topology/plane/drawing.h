#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

#include "mapengine/topology/plane/bundles.h"
#include "mapengine/topology/plane/parts.h"

/// One line, one ring, or all isolated points of a shape, as drawn into the plane.
struct Source
{
    enum Kind : uint8_t
    {
        Points,
        Line,
        Exterior,
        Hole
    };

    Kind kind;
    uint8_t shape;    ///< 0 or 1
    uint32_t polygon; ///< of a ring, counted through both shapes

    bool isRing() const { return kind == Exterior || kind == Hole; }
};

/// Up to two shapes laid over each other.
class Drawing
{
public:
    /// What lies inside a ring: places that it goes round an odd number of times, or more often clockwise
    /// than counter-clockwise.
    enum Fill
    {
        Odd,
        Clockwise
    };

    explicit Drawing(Fill fill = Odd) : fill(fill) {}

    /// The shape must outlive the drawing.
    void add(const Parts& shape, int index);
    void addPolygon(const Parts::Polygon& polygon, int shape);
    /// A closed curve that may cross itself.
    void addArea(const CCoordSequence& curve);

    /// Only what happens in the window will matter: elsewhere lines take short cuts, without passing it on
    /// another side.
    void setWindow(const Box& box) { window = box; }

    const Source& source(uint32_t index) const { return sources[index]; }
    uint32_t sourceCount() const { return uint32_t(sources.size()); }
    uint32_t polygonCount() const { return polygons; }
    bool isInside(int winding) const { return fill == Odd ? winding % 2 != 0 : winding > 0; }

    /// All segments and points, owned by their sources. With a grid (a power of two) they are moved onto it.
    Strands strands(double grid = 0) const;
    /// Where lines and rings begin, and all isolated points.
    std::vector<PointD> starts() const;
    /// A grid that moves nothing by more than 1e-12 of the largest coordinate, even in many steps.
    double finestGrid() const;

private:
    struct Run
    {
        const PointD* points;
        int count;
        uint32_t source;
    };

    Fill fill;
    Box window = {{-INFINITY, -INFINITY}, {INFINITY, INFINITY}};
    uint32_t polygons = 0;
    std::vector<Source> sources;
    std::vector<Run> runs;

    int beyondWindow(const PointD& place) const;
    void addRun(const CCoordSequence& points, Source::Kind kind, int shape, uint32_t polygon = 0);
};
