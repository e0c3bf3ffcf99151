#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/topology/plane/noder.h"
#include "platform/topology/plane/parts.h"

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
    void add(const CGeometryGraph::Parts& shape, int index);
    void addPolygon(const CGeometryGraph::Parts::Polygon& polygon, int shape);
    /// Curves that bound one area together.
    void addArea(const std::vector<CCoordSequence>& curves);

    const Source& source(uint32_t index) const { return sources[index]; }
    uint32_t sourceCount() const { return uint32_t(sources.size()); }
    uint32_t polygonCount() const { return polygons; }
    bool isInside(int winding) const { return fill == Odd ? winding % 2 != 0 : winding > 0; }

    /// Everything cut into pieces that have only ends in common; none when a coordinate is no finite number,
    /// or when the cutting does not come to an end.
    std::optional<std::vector<Piece>> pieces() const;
    /// The same before the cutting.
    std::vector<Piece> uncutPieces() const { return draw(0); }

private:
    struct Run
    {
        const PointD* points;
        int count;
        uint32_t source;
    };

    Fill fill;
    uint32_t polygons = 0;
    std::vector<Source> sources;
    std::vector<Run> runs;

    std::vector<Piece> draw(double grid) const;
    void addRun(const CCoordSequence& points, Source::Kind kind, int shape, uint32_t polygon = 0);
};
