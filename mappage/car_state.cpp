/*
 * Turns a vehicle's state and heading into text numbers, icon ids and a rank for stacking. The
 * functions keep no data between calls and share the state ranges below, so a new fine state has
 * to fit the ranges and the icon table alike.
 */
#include "mappage/car_state.h"

#include <cmath>

namespace {

// The icon table is indexed by state - 50 and needs its 24 entries in this order.
constexpr int firstFine = 50, lastOnLine = 57, firstAlarm = 58, firstParked = 66, lastFine = 73;

/// Point types of the fine states.
constexpr uint32_t fineIcons[] = {
    9901201, 9901601, 9901101, 9901501, 9901301, 9901401, 9901701, 9901801, // on line
    9900201, 9900601, 9900101, 9900501, 9900301, 9900401, 9900701, 9900812, // alarm
    9903201, 9903601, 9903101, 9903501, 9903301, 9903401, 9903701, 9403812, // parked too long
};

uint32_t stateIcon(int state)
{
    switch (state) {
    case CarState::OffLine:
        return 9902001;
    case CarState::Alarm:
        return 9900001;
    case CarState::ParkedTooLong:
        return 9903001;
    default:
        // OnLine itself and unknown states get the last icon.
        return state >= firstFine && state <= lastFine ? fineIcons[state - firstFine] : 9901001;
    }
}

} // namespace

int ShownCarState(const GIS_CAR_PIN& car)
{
    constexpr int engineOff = firstFine, engineOn = firstFine + 1;
    if (car.state != CarState::OnLine)
        return car.state;
    // Anything but '0' counts as running.
    return car.gps.acc == '0' ? engineOff : engineOn;
}

bool IsOnLine(int state)
{
    return state == CarState::OnLine || (state >= firstFine && state <= lastOnLine);
}

int CarStateText(int state)
{
    constexpr int offLine = 49, engineOff = 53;
    if (state >= CarState::OffLine && state <= CarState::ParkedTooLong)
        return offLine + state;
    return state >= firstFine && state <= lastFine ? engineOff + state - firstFine : -1;
}

int HeadingText(double heading)
{
    constexpr int north = 37;
    // Eight sectors of 45 degrees, centred on their directions: 90 gives 2.5, cut to 2, while 350
    // gives 8, which is north again. NaN fails the range test and reads as north.
    const int sector = heading >= 0 && heading <= 360 ? int((heading / 22.5 + 1) / 2) : 0;
    return north + (sector > 0 && sector < 8 ? sector : 0);
}

uint32_t CarIconId(int state, double heading)
{
    const uint32_t icon = stateIcon(state);
    // Twelve sectors of 30 degrees: 20 gives 1, and 350 gives 12, which wraps to 0.
    const int sector = heading >= 0 && heading <= 360 ? int(std::floor((heading + 15) / 30)) : 0;
    return icon + (sector < 12 ? uint32_t(sector) : 0);
}

int CarUrgency(int state)
{
    if (state == CarState::Alarm || (state >= firstAlarm && state < firstParked))
        return 4;
    if (state == CarState::ParkedTooLong || (state >= firstParked && state <= lastFine))
        return 3;
    return state == CarState::OffLine ? 0 : 1;
}
