#pragma once

#include <span>

#include <QPolygonF>

/// The line that runs beside another one. In pixels, y downwards, a positive offset lies to the right of who
/// walks along the line; a negative one gives the left side, walked back.
QPolygonF offsetLine(std::span<const QPointF> points, double offset);
