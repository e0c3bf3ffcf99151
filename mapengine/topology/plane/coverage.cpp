/*
 * Carries a step over a ring's line from the ring's winding number to its polygon, and from there
 * to the count of polygons covering each shape.
 */
#include "mapengine/topology/plane/coverage.h"

void Coverage::step(uint32_t index, bool toRight)
{
    const Source& source = drawing.source(index);
    if (!source.isRing())
        return;
    const bool wasInside = drawing.isInside(windings[index]);
    windings[index] += toRight ? 1 : -1;
    const bool isInside = drawing.isInside(windings[index]);
    if (isInside == wasInside)
        return;
    Polygon& polygon = polygons[source.polygon];
    const bool wasHere = polygon.isHere();
    if (source.kind == Source::Exterior)
        polygon.inExterior = isInside;
    else
        polygon.inHoles += isInside ? 1 : -1;
    // Stepping from a polygon into its hole gives 0 - 1.
    covering[source.shape] += int(polygon.isHere()) - int(wasHere);
}
