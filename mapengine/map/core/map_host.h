#pragma once

#include <chrono>

#include <QPoint>

#include "mapengine/map/export.h"

class QCursor;
class QRect;

/// The timers of a map. Tools use other ids.
enum MapTimer
{
    PanTimer = 1200,
    ScrollTimer = 1201,
    AnimationTimer = 1300,
    SelectTimer = 1400,
    ZoomTimer = 1500,
    DrawingTimer = 1600
};

/// What a map needs of the window that shows it. Everything happens on the GUI thread, and pixels are those
/// of the screen, not of a scaled window.
class MAP_EXPORT IMapHost
{
public:
    using Clock = std::chrono::steady_clock;

    virtual ~IMapHost() = default;

    /// Soon calls CGeoMap::OnPaint for that part of the window.
    virtual void RepaintMap(const QRect& area) = 0;
    /// Calls CGeoMap::OnTimer with the id again and again; every 0 milliseconds means whenever nothing else
    /// is waiting. A second start changes the time.
    virtual void StartMapTimer(int id, int milliseconds) = 0;
    virtual void StopMapTimer(int id) = 0;
    virtual void SetMapCursor(const QCursor& cursor) = 0;
    /// While on, the map hears of the mouse wherever it is.
    virtual void CaptureMouse(bool on) = 0;
    /// Puts the mouse pointer on a pixel, or beside it where pixels are finer than its steps. False where
    /// programs cannot move it.
    virtual bool MovePointer(const QPoint& /*pixel*/) { return false; }
    /// Has everything drawn and measured for the screen of this map from now on: another one may have used
    /// the resolution of its own.
    virtual void UseResolution() {}
    /// What movements and the time for drawing are measured by.
    virtual Clock::time_point Now() const { return Clock::now(); }
};
