#pragma once

#include <QPolygonF>

/// Adds the points of an arc to a line, after its start and up to its end. The bulge is the tangent of a
/// quarter of the arc's angle; a positive one runs counter-clockwise where y points upwards.
void appendArc(QPolygonF& line, const QPointF& start, const QPointF& end, double bulge);
