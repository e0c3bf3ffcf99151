#pragma once

#include "mapengine/topology/plane/box_tree.h"
#include "mapengine/topology/plane/drawing.h"
#include "mapengine/topology/relate_op.h"

/// Finds the segments of one shape by place.
class ShapeIndex
{
public:
    /// The shape must outlive the index.
    explicit ShapeIndex(const Parts& shape);

    /// Around a shape that is not empty, and a little more.
    const Box& bounds() const { return tree.bounds(); }

    /// How two shapes lie to each other as far as that shows without dividing the plane.
    enum Position
    {
        Apart,
        FirstAroundSecond,
        SecondAroundFirst,
        Mixed, ///< their edges do not touch, but each has something inside the other or only some of it
        Close, ///< so close that only the divided plane tells whether they touch
        Touching,
    };
    static Position position(const ShapeIndex& first, const ShapeIndex& second);

    /// The closest places of two shapes that do not touch; none when one is empty.
    static std::optional<ClosestPoints> closest(const ShapeIndex& first, const ShapeIndex& second);

private:
    Drawing drawing;
    Bundles bundles;
    std::vector<Piece> pieces; ///< one for each bundle
    BoxTree tree;              ///< of the pieces

    enum Share
    {
        None,
        Some,
        All
    };

    /// Apart (then one may still lie inside the other), Close or Touching.
    Position edgePosition(const ShapeIndex& other) const;
    /// How much of the other, which does not touch this shape, lies inside its polygons.
    Share insidePolygons(const ShapeIndex& other) const;
};
