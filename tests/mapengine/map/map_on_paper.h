#pragma once

#include <QPainter>

#include "mapengine/map/core/geo_map.h"

/// A map without a window, on a clock that only tests move. While the clock stands still, everything is drawn
/// in one slice.
class MapOnPaper : public IMapHost, public CGeoMap
{
public:
    explicit MapOnPaper(const QSize& size) { CreateMapObject(*this, {QPoint(), size}); }

    void RepaintMap(const QRect&) override { ++repaints; }
    void StartMapTimer(int id, int milliseconds) override { timers[id] = {milliseconds, time}; }
    void StopMapTimer(int id) override { timers.erase(id); }
    void SetMapCursor(const QCursor&) override {}
    void CaptureMouse(bool on) override { captured = on; }
    Clock::time_point Now() const override { return Clock::time_point(time); }

    /// Lets time pass, and the timers ring.
    void Pass(int milliseconds)
    {
        const std::chrono::nanoseconds end = time + std::chrono::milliseconds(milliseconds);
        while (true) {
            auto next = timers.end();
            for (auto timer = timers.begin(); timer != timers.end(); ++timer) {
                if (timer->second.due() <= end &&
                    (next == timers.end() || timer->second.due() < next->second.due()))
                    next = timer;
            }
            if (next == timers.end())
                break;
            time = std::max(time, next->second.due());
            next->second.last = time;
            OnTimer(next->first);
        }
        time = std::max(time, end);
    }

    /// What the window would show.
    QImage Paint()
    {
        QImage window(GetClientBound().size(), QImage::Format_RGB32);
        QPainter painter(&window);
        OnPaint(painter);
        return window;
    }

    struct Timer
    {
        int interval;
        std::chrono::nanoseconds last;

        std::chrono::nanoseconds due() const { return last + std::chrono::milliseconds(interval); }
    };
    std::map<int, Timer> timers;
    std::chrono::nanoseconds time{std::chrono::hours(1)};
    int repaints = 0;
    bool captured = false;
};
