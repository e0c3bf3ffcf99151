#pragma once

#include <QSize>
#include <QString>

class QPainter;

/// A bar of a round length at the bottom of a map, and how long it is on the ground.
struct ScaleBar
{
    bool shown = false;
    int left = 20; ///< pixels at 96 DPI
    QString metres = QStringLiteral("米");
    QString kilometres = QStringLiteral("公里");
};

/// The resolution is metres for a pixel.
void DrawScaleBar(QPainter& painter, const ScaleBar& look, const QSize& window, double resolution);
void DrawVersion(QPainter& painter, const QSize& window);
