#pragma once

#include "mapengine/map/core/geo_map.h"
#include "mappage/map_objects.h"

/// How fences, route lines, fixed points and found places look on a map.

void DrawFixedPoints(const CGeoMap& map, CGeoRender& render, const std::vector<GIS_FIXED_POINT>& points);
void DrawPreLines(const CGeoMap& map, CGeoRender& render, const std::map<int, GIS_PRELINE>& lines);
/// What stands at a point of a line: that it begins there, or how long it is up to there.
QString LengthText(const GIS_PRELINE& line, size_t point);
void DrawLineLengths(const CGeoMap& map, QPainter& painter, const std::map<int, GIS_PRELINE>& lines);
/// The point type that marks the place of an index.
uint32_t FoundPlaceType(size_t index);
void DrawFoundPlaces(const CGeoMap& map, CGeoRender& render, const std::vector<PlaceResult>& places);
void DrawFences(const CGeoMap& map, CGeoRender& render, const std::map<int, GIS_ENCLOSURE>& fences);
