#pragma once

#include "tests/platform/topology/shapes.h"

/// Checks what holds for any two shapes. Returns the law that they break, empty when there is none.
std::string brokenLaw(const Shape& a, const Shape& b, const Shape& rearrangedA, const Shape& rearrangedB);
/// The same for a single result: rings that cross or touch themselves, holes outside, polygons that overlap.
std::string fault(const Shape& result);

/// Tries places around the shape: those within the distance, and no others, belong to its buffer.
std::string brokenBufferLaw(const Shape& shape, double distance, const std::vector<PointD>& places);
