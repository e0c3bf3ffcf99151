#pragma once

#include "mapengine/topology/plane/bundles.h"
#include "mapengine/topology/plane/drawing.h"
#include "mapengine/topology/plane/grouped.h"

/// The plane as a drawing divides it: places, ways between them, and faces, each with the shapes that it
/// belongs to. Every way has a number and the way back its number ^ 1; both follow the edge of the face on
/// their right. Sets of shapes are bits: 1 for the first, 2 for the second.
class Arrangement
{
public:
    /// Throws when the drawing cannot be cut into pieces.
    explicit Arrangement(const Drawing& drawing);

    uint32_t placeCount() const { return uint32_t(bundles.getPlaces().size()); }
    uint32_t wayCount() const { return 2 * bundles.lineCount(); }
    uint32_t faceCount() const { return uint32_t(faceShapes.size()); }

    const PointD& point(uint32_t place) const { return bundles.getPlaces()[place]; }
    uint32_t from(uint32_t way) const { return bundles.getEnds()[way]; }
    uint32_t to(uint32_t way) const { return bundles.getEnds()[way ^ 1]; }
    /// The way that goes on along the edge of the same face.
    uint32_t next(uint32_t way) const { return nexts[way]; }
    /// The face on the right.
    uint32_t face(uint32_t way) const { return faces[way]; }
    /// The ways that leave a place, counter-clockwise.
    std::span<const uint32_t> leaving(uint32_t place) const { return stars[place]; }
    std::span<const Use> uses(uint32_t way) const { return bundles.uses(way / 2); }

    int shapesInFace(uint32_t face) const { return faceShapes[face]; }
    /// The shapes with the way inside or at their edge.
    int shapesOnWay(uint32_t way) const { return wayShapes[way / 2]; }
    /// Those with the way as a line: their own, or a polygon without area.
    int linesOnWay(uint32_t way) const { return lineShapes[way / 2]; }
    /// No more than where a ring runs out and back: no line, and no area on either side.
    bool isSpike(uint32_t way) const
    {
        return !(lineShapes[way / 2] | faceShapes[faces[way]] | faceShapes[faces[way ^ 1]]);
    }
    int shapesAtPlace(uint32_t place) const { return placeShapes[place]; }
    /// Those with the place as a point: their own, or a line or polygon that is no longer than a point.
    int pointsAtPlace(uint32_t place) const { return pointShapes[place]; }
    /// The face around an isolated place, one of several around others.
    uint32_t faceAround(uint32_t place) const { return placeFaces[place]; }

private:
    class WaysBelow;

    Bundles bundles;
    Grouped stars;                      ///< ways by place
    std::vector<uint32_t> nexts, faces; ///< of each way
    std::vector<uint32_t> placeFaces;
    std::vector<uint8_t> faceShapes, wayShapes, lineShapes, placeShapes, pointShapes;

    void sortStars();
    void findFaces(WaysBelow& below);
    void findShapes(const Drawing& drawing, WaysBelow& below);
};
