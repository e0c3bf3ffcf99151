#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QPolygonF>

#include "mapengine/map/export.h"

/// The stretch of a segment that lies in a box, as parts of its length; none outside.
MAP_EXPORT std::optional<std::pair<double, double>> ClipSegmentToBox(const QPointF& from, const QPointF& to,
                                                                     const QRectF& box);

struct LinePiece
{
    double start = 0; ///< so far from the start of the line it begins
    QPolygonF points;

    bool operator==(const LinePiece&) const = default;
};
/// The pieces of a line that lie in a box, in order.
MAP_EXPORT std::vector<LinePiece> ClipLineToBox(std::span<const QPointF> line, const QRectF& box);

/// The part of a closed ring that lies in a box. Where the ring leaves and comes back, it follows the box's
/// edge.
MAP_EXPORT QPolygonF ClipRingToBox(std::span<const QPointF> ring, const QRectF& box);
