#pragma once

#include <QImage>
#include <QRectF>

namespace demo {

/// Which of the map's layers a picture shows.
enum MapLayer
{
    GroundLayer = 1,
    RoadLayer = 2,
    NameLayer = 4,
    AllLayers = 7
};

/// Draws the map of a rectangle in metres of the web's projection, or in degrees. Without the ground the
/// picture is transparent. May run on any thread.
QImage drawMap(const QRectF& area, bool inDegrees, QSize size, int layers = AllLayers);

} // namespace demo
