#pragma once

#include "tests/mapengine/topology/shapes.h"

/// What is wrong with a result in itself: rings that touch themselves or run the wrong way, edges that cross.
/// Empty for a good one.
std::string fault(const Shape& result);
/// Checks what holds for the overlays and relations of any two shapes, and for single places. Returns the law
/// that they break, empty when there is none.
std::string brokenLaw(const Shape& a, const Shape& b, const std::vector<PointD>& places);
/// Whether two pairs of shapes, the second in the other order, have the same overlays to the last bit.
bool areSameOverlays(const Shape& a, const Shape& b, const Shape& otherA, const Shape& otherB);
/// The same for the buffer of a shape: it has the places within its distance, and no others.
std::string brokenBufferLaw(const Shape& shape, double distance, const std::vector<PointD>& places);
