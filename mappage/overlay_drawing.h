#pragma once

#include <span>

#include "mapengine/map/core/geo_map.h"

/// Shapes of operators and vehicles on a map, whose corners are signed degrees. Parts that are not seen cost
/// little, however far they reach.

QPolygonF ToPixels(const CGeoMap& map, std::span<const PointD> corners);
/// A line of pixels in the style that the renderer has.
void DrawWay(const CGeoMap& map, CGeoRender& render, const QPolygonF& line);
/// White arrows along a line, every 50 pixels.
void DrawArrows(const CGeoMap& map, CGeoRender& render, const QPolygonF& line);
/// A filled ring with its outline, in the styles that the renderer has.
void DrawArea(const CGeoMap& map, CGeoRender& render, std::span<const PointD> ring);
