#pragma once

#include <span>

#include "platform/topology/plane/drawing.h"

/// The plane as a drawing divides it: places, ways between them, and faces, each with the shapes that it
/// belongs to. Every way has a number and the way back its number ^ 1; both follow the edge of the face on
/// their right. Sets of shapes are bits: 1 for the first, 2 for the second.
class Arrangement
{
public:
    /// A source that runs along a way.
    struct Use
    {
        uint32_t source;
        bool forward; ///< along the way with the even number

        bool operator==(const Use&) const = default;
    };

    /// None when the drawing cannot be cut into pieces.
    static std::optional<Arrangement> make(const Drawing& drawing);

    uint32_t placeCount() const { return uint32_t(points.size()); }
    uint32_t wayCount() const { return uint32_t(origins.size()); }
    uint32_t faceCount() const { return uint32_t(faceShapes.size()); }

    const PointD& point(uint32_t place) const { return points[place]; }
    uint32_t from(uint32_t way) const { return origins[way]; }
    uint32_t to(uint32_t way) const { return origins[way ^ 1]; }
    /// The way that goes on along the edge of the same face.
    uint32_t next(uint32_t way) const { return nexts[way]; }
    /// The face on the right.
    uint32_t face(uint32_t way) const { return faces[way]; }
    /// The ways that leave a place, counter-clockwise.
    std::span<const uint32_t> leaving(uint32_t place) const { return group(star, starBegin, place); }
    std::span<const Use> uses(uint32_t way) const { return group(allUses, useBegin, way / 2); }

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
    struct PointUse
    {
        uint32_t place;
        uint32_t source;
    };

    std::vector<PointD> points;
    std::vector<uint32_t> placeFaces;
    std::vector<uint32_t> origins, nexts, faces; ///< of each way
    std::vector<uint32_t> star, starBegin;       ///< ways by place
    std::vector<Use> allUses;
    std::vector<uint32_t> useBegin;  ///< by half the way's number
    std::vector<PointUse> pointUses; ///< isolated points, and lines and rings that are no longer than a point
    std::vector<uint8_t> faceShapes, wayShapes, lineShapes, placeShapes, pointShapes;

    Arrangement(const Drawing& drawing, const std::vector<Piece>& pieces);
    void addWays(const std::vector<Piece>& pieces);
    void sortStars();
    void findFaces(WaysBelow& below);
    void findShapes(const Drawing& drawing, WaysBelow& below);

    template <typename T>
    static std::span<const T> group(const std::vector<T>& all, const std::vector<uint32_t>& begin,
                                    uint32_t index)
    {
        return {all.data() + begin[index], all.data() + begin[index + 1]};
    }
};
