#pragma once

#include <map>

#include "support/records/track_frame.h"

/// The way of one vehicle, as it drives or as it was recorded. Times are microseconds since 1970.
struct TrackLine
{
    std::map<qint64, PuGpsInfo_t> positions;
    std::multimap<qint64, TrackAlarm> alarms; ///< by the time of the position before them
    /// Another number for each track, and whenever a position was taken away.
    int revision = nextRevision();

    /// The time of the last position; 0 without one.
    qint64 GetEnd() const { return positions.empty() ? 0 : positions.rbegin()->first; }
    /// Adds a position that has just come. It is the last one also after the vehicle's clock was set back.
    void Append(const PuGpsInfo_t& gps) { positions.emplace(std::max(gps.time, GetEnd() + 1), gps); }

    static int nextRevision()
    {
        static int last = 0;
        return ++last;
    }
};
