#pragma once

#include <chrono>

#include <QRectF>

/// Whether the map moves by itself: along with a vehicle that drives out of it, or to an alarm, but never
/// against the operator. Where they have moved the map to, it stays until the vehicle leaves the view by
/// itself or is asked for, or the map is left alone. Places are pixels of the map.
class Following
{
public:
    /// The mouse is over the map, and may only be on its way elsewhere.
    void Touch();
    /// The operator has chosen what the map shows: by hand, or in a tree or a list.
    void Choose();
    /// The operator has the map by the mouse, or no more.
    void Hold(bool now) { held = now; }
    bool IsHeld() const { return held; }
    /// The mouse moved: with the map in it, the operator decides what is in view.
    void Drag() { catchUp = catchUp && !held; }
    /// Alarms may move the map, and it may go back to the vehicle it follows: nobody has touched it for a
    /// while, nor chosen what it shows.
    bool IsAtRest() const;

    /// The vehicle is to be in view from its next position on.
    void CatchUp() { catchUp = true; }
    /// The map zooms: a vehicle in view that leaves it by this is not lost.
    void Zoom(const QRectF& view, const QPointF& vehicle) { catchUp |= view.contains(vehicle); }
    /// The vehicle drove. Returns whether the map is to go to it now.
    bool Drive(const QRectF& view, int border, const QPointF& from, const QPointF& to);

private:
    bool catchUp = false; ///< the map is to go to the vehicle
    bool held = false;
    std::chrono::milliseconds lastInput{0};
    std::chrono::milliseconds lastChosen{0};
};
