#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QPolygonF>

#include "mapengine/map/export.h"

/// The stretch of a segment that lies in a box, as parts of its length; none outside.
MAP_EXPORT std::optional<std::pair<double, double>> ClipSegmentToBox(const QPointF& from, const QPointF& to,
                                                                     const QRectF& box);

/// The pieces of a line that lie in a box, in order.
MAP_EXPORT std::vector<QPolygonF> ClipLineToBox(std::span<const QPointF> line, const QRectF& box);

/// The part of a closed ring that lies in a box. Where the ring leaves and comes back, it follows the box's
/// edge.
MAP_EXPORT QPolygonF ClipRingToBox(std::span<const QPointF> ring, const QRectF& box);
