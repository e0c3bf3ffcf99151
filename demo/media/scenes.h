#pragma once

class QPainter;

namespace demo {

/// What cameras see. A scene is 640 x 360 units large and repeats without a jump; its lowest 24 units stay
/// free of anything that moves.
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

/// Paints a scene at a moment between 0 and 1.
void paintScene(QPainter& painter, Scene scene, double moment);

} // namespace demo
