#pragma once

#include <QSize>

class QPainter;

/// Draws a bar of a round length and says how long it is on the ground. The resolution is metres for a pixel.
void DrawScaleBar(QPainter& painter, const QSize& window, double resolution);
void DrawVersion(QPainter& painter, const QSize& window);
