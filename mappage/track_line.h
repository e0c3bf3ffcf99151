#pragma once

#include <map>

#include "platform/map/core/geo_map.h"
#include "support/records/gps_info.h"

/// The way of one vehicle on the map: as it drives, or as it was recorded.
class TrackLine
{
public:
    void Add(const PuGpsInfo_t& position) { positions.emplace(position.time, position); }
    void Clear() { positions.clear(); }

private:
    std::map<qint64, PuGpsInfo_t> positions; ///< by time
};
