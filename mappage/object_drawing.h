#pragma once

#include <span>

#include "mapengine/map/core/geo_map.h"
#include "mappage/map_objects.h"

/// How fences, route lines, fixed points and found places look on a map. Hidden lines and fences are drawn
/// all the same: only their removal takes them from the map.

void DrawFixedPoints(const CGeoMap& map, CGeoRender& render, std::span<const GIS_FIXED_POINT> points);
void DrawPreLine(const CGeoMap& map, CGeoRender& render, const GIS_PRELINE& line);
/// What stands at a point of a line: that it begins there, or how long it is up to there.
QString LengthText(const GIS_PRELINE& line, size_t point);
/// The point type that marks the place of an index.
uint32_t FoundPlaceType(size_t index);
void DrawFoundPlaces(const CGeoMap& map, CGeoRender& render, const std::vector<PlaceResult>& places);
void DrawFence(const CGeoMap& map, CGeoRender& render, const GIS_ENCLOSURE& fence);
