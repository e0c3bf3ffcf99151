#pragma once

#include "support/records/gps_info.h"

/// State of a vehicle on the map. The map page tells more of them apart by engine and locks (50 and up).
namespace CarState {
enum : int
{
    OffLine = 0,
    OnLine = 1,
    Alarm = 2,
    ParkedTooLong = 3
};
} // namespace CarState

/// What the platform notes about a vehicle.
struct GIS_CAR_BASE
{
    QString driver;
    QString telephone;
    QString plate;
    QString AreaName;
    QString remark; ///< all of it: lines of a key, a colon and a value
};

/// A vehicle as the map and the lists show it.
struct GIS_CAR_PIN
{
    PuGpsInfo_t gps; ///< the last position
    GIS_CAR_BASE base;
    QString address; ///< of the last position, may lag behind it; null until one was looked up
    QString label;   ///< the vehicle's name
    int state = CarState::OffLine;
};
