#pragma once

#include <algorithm>
#include <chrono>

#include <QtGlobal>

/// Decides when a live frame is shown, so that frames that arrive unevenly still follow each other as they
/// were taken: at most the cushion's length after it arrived. Times are those of Clock::steady().
class Cushion
{
public:
    using milliseconds = std::chrono::milliseconds;

    void setLength(milliseconds wanted)
    {
        length = wanted;
        started = false;
    }

    /// For a frame that arrives now and was taken at this time (microseconds).
    milliseconds due(qint64 taken, milliseconds now)
    {
        const milliseconds time(taken / 1000);
        milliseconds wait = offset + time - now;
        // So far off is no late frame: the stream begins, or its clock was set.
        if (!started || wait < milliseconds(-2000) || wait > length + milliseconds(2000))
            wait = length;
        // Late frames use the cushion up; playing one hundredth slower fills it again unnoticed.
        if (const milliseconds since = now - filled; since.count() >= 100) {
            wait += since / 100;
            filled = now;
        }
        wait = std::clamp(wait, milliseconds(0), length);
        started = true;
        offset = now + wait - time;
        return now + wait;
    }

private:
    milliseconds length{0};
    milliseconds offset{0}; ///< from the camera's time to ours
    milliseconds filled{0};
    bool started = false;
};
