#pragma once

#include <optional>

#include <QCursor>
#include <QRect>

#include "program/state/camera_control.h"

/// A live picture as a pad for its camera: where it is pressed says which way the camera turns, and how fast.
struct ScreenMove
{
    CameraControl::Movement movement;
    int speed; ///< 0 to 100
};
/// Nothing in the middle of the picture and beside it.
std::optional<ScreenMove> screenMove(const QRect& picture, QPoint point);
/// The mouse over such a place.
QCursor screenCursor(CameraControl::Movement movement);
