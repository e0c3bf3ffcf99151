#pragma once

#include <chrono>

#include <QCoreApplication>

#include "mapengine/mapwindow/map_widget.h"

using SteadyClock = std::chrono::steady_clock;

inline double milliseconds(SteadyClock::duration time)
{
    return std::chrono::duration<double, std::milli>(time).count();
}

/// How long it takes until all layers of a map are drawn anew, in milliseconds.
inline double drawingTime(MapWidget& window)
{
    const auto start = SteadyClock::now();
    window.RedrawMap();
    window.FinishDrawing();
    return milliseconds(SteadyClock::now() - start);
}

/// How long the window handles one event at most while the map is drawn, in milliseconds.
inline double longestWait(MapWidget& window)
{
    double longest = 0;
    window.RedrawMap();
    const auto start = SteadyClock::now();
    for (auto now = start; now - start < std::chrono::milliseconds(600);) {
        QCoreApplication::processEvents();
        longest = std::max(longest, milliseconds(SteadyClock::now() - now));
        now = SteadyClock::now();
    }
    return longest;
}
