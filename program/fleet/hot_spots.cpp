/*
 * Turns log rows into alarms with signed degrees and gathers those of a vehicle around the
 * earliest one in the list that is still free.
 */
#include "program/fleet/hot_spots.h"

#include <cmath>

#include "program/state/helpers.h"

std::optional<HotOilAlarm> hotOilAlarm(const AlarmEventLogRow& row)
{
    constexpr int vehicleAlarm = 4, fuelTheft = 14;
    constexpr double nowhere = 1e-6;
    const LogPosition& place = row.position;
    if (row.AlarmType != vehicleAlarm || row.AlarmSubType != fuelTheft ||
        (std::abs(place.Latitude) <= nowhere && std::abs(place.Longitude) <= nowhere))
        return {};
    // The log has sizes and letters: 10.5 with 'W' becomes -10.5.
    return HotOilAlarm{place, place.LongitudeDir == 'W' ? -place.Longitude : place.Longitude,
                       place.LatitudeDir == 'S' ? -place.Latitude : place.Latitude};
}

std::vector<HotOilSpot> findHotSpots(std::vector<HotOilAlarm> alarms, double metres, int leastCount)
{
    constexpr double degree = 110'000; // metres, and a bit less than the shortest of latitude
    std::vector<HotOilSpot> spots;
    // Written as i + 1 so that an empty list does not wrap around below zero.
    for (size_t i = 0; i + 1 < alarms.size(); ++i) {
        const HotOilAlarm first = alarms[i];
        const auto isNear = [&](const HotOilAlarm& other) {
            // The cheap test comes first: within 100 metres, 0.001 degrees of latitude count as
            // 110 and rule the alarm out.
            return std::abs(other.lat - first.lat) * degree <= metres &&
                   GetDistanceKm(first.lat, first.lng, other.lat, other.lng) * 1000 <= metres;
        };
        const auto rest = std::remove_if(alarms.begin() + long(i) + 1, alarms.end(), isNear);
        const int count = int(alarms.end() - rest);
        // Taken out even if they are too few for a spot, so none is counted again.
        alarms.erase(rest, alarms.end());
        if (count >= leastCount)
            spots.push_back({count, first});
    }
    return spots;
}
