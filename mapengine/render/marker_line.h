#pragma once

#include <functional>
#include <span>

#include <QPolygonF>

#include "mapengine/render/symbol_types.h"

/// Lays the drawing of a marker part along a line of pixels: once, or repeated until the line ends. Lines are
/// handed on in bundles, in order with the other shapes that the drawing places; the direction there has the
/// length 1.
void layMarkers(std::span<const QPointF> points, const CGeoLineType::Part& part,
                const std::function<void(const std::vector<QPolygonF>& lines)>& drawLines,
                const std::function<void(const CShape::Placement& shape, const QPointF& at,
                                         const QPointF& direction)>& placeShape);
