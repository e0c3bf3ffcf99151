#pragma once

#include "support/records/car_pin.h"

/// What vehicles look like, by their state: one of CarState, or finer by engine and lock. For a vehicle on
/// line 50 to 57, in an alarm 58 to 65, parked too long 66 to 73: engine off, engine on, lock closed, lock
/// open, off and closed, off and open, on and closed, on and open.

/// The state to show: whether the engine runs comes from the position when the state doesn't say.
int ShownCarState(const GIS_CAR_PIN& car);
bool IsOnLine(int state);

/// Number of the state's text; -1 for an unknown state.
int CarStateText(int state);
/// Number of the text for a direction in degrees.
int HeadingText(double heading);

/// Point type of a pin.
uint32_t CarIconId(int state, double heading);
/// Which pins lie above others: 0 off line, 1 on line, 3 parked too long, 4 alarm.
int CarUrgency(int state);
/// Of a vehicle that the operator follows or asked for, unless its state is more urgent.
constexpr int ChosenUrgency = 2;
