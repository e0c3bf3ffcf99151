#pragma once

#include <optional>
#include <vector>

#include "support/records/log_rows.h"

/// An alarm "fuel theft" of the centre's log that tells where it happened.
struct HotOilAlarm
{
    LogPosition position;
    double lng = 0; ///< signed degrees
    double lat = 0;
};
/// Nothing for other alarms, and for those without a position.
std::optional<HotOilAlarm> hotOilAlarm(const AlarmEventLogRow& row);

/// A place where a vehicle had such alarms again and again.
struct HotOilSpot
{
    int count = 0; ///< without the first alarm
    HotOilAlarm first;
};
/// Gathers the alarms of one vehicle that lie within so many metres of the first of them. Each counts once.
std::vector<HotOilSpot> findHotSpots(std::vector<HotOilAlarm> alarms, double metres, int leastCount);
