#pragma once

#include <span>
#include <vector>

#include <QPolygonF>

#include "platform/map/export.h"

/// The pieces of a line that lie in a box, in order.
MAP_EXPORT std::vector<QPolygonF> ClipLineToBox(std::span<const QPointF> line, const QRectF& box);

/// The part of a closed ring that lies in a box. Where the ring leaves and comes back, it follows the box's
/// edge.
MAP_EXPORT QPolygonF ClipRingToBox(std::span<const QPointF> ring, const QRectF& box);
