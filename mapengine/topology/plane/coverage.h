#pragma once

#include <span>

#include "mapengine/topology/plane/drawing.h"

/// Which shapes cover the place where one stands, kept up to date while one walks about the plane and steps
/// over the lines of a drawing.
class Coverage
{
public:
    explicit Coverage(const Drawing& drawing)
        : drawing(drawing), windings(drawing.sourceCount()), polygons(drawing.polygonCount())
    {
    }

    /// After a step over a line of the source, onto its right side or back onto its left.
    void step(uint32_t source, bool toRight);
    /// The shapes here, as bits.
    int shapes() const { return (covering[0] > 0 ? 1 : 0) | (covering[1] > 0 ? 2 : 0); }
    /// Whether the polygon that the ring belongs to lies here.
    bool isInPolygon(uint32_t ring) const { return polygons[drawing.source(ring).polygon].isHere(); }

private:
    struct Polygon
    {
        bool inExterior = false;
        int inHoles = 0;

        bool isHere() const { return inExterior && inHoles == 0; }
    };

    const Drawing& drawing;
    std::vector<int> windings; ///< of each source round this place, clockwise
    std::vector<Polygon> polygons;
    int covering[2] = {0, 0}; ///< polygons of each shape that lie here
};
