#pragma once

#include <QRectF>

class QPainter;

namespace demo {

/// What cameras see. A picture shows 640 x 360 units of its scene, which repeats without a jump. The scenes
/// of cameras that can be moved go on around that.
enum class Scene
{
    RoadByDay,
    RoadAtDusk,
    RoadAtNight,
    Cabin,
    RightSide,
    LeftSide,
    Cargo,
    Gate,           ///< opens for a lorry by itself
    EntranceClosed, ///< the barrier that the depot's door commands move
    EntranceOpen
};
constexpr int sceneSeconds = 8;

/// How far the scenes of cameras that can be moved go.
constexpr QRectF sceneArea(-320, -90, 1280, 540);

/// Paints a scene at a moment between 0 and 1.
void paintScene(QPainter& painter, Scene scene, double moment);
/// Paints the bar under the caption: the lowest 26 units of a picture, in which nothing moves.
void paintCaptionBar(QPainter& painter);

} // namespace demo
