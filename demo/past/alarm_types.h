#pragma once

#include <vector>

#include <QRandomGenerator>

#include "demo/fleet/fleet.h"

/// The types of alarms and changes of state, as they stand in pushes.
namespace demo::AlarmTypes {

constexpr int onLine = 0;
constexpr int offLine = 1;
constexpr int speeding = 1537;
constexpr int parked = 1555; ///< for too long
constexpr int lockState = 1648;
constexpr int cardPresented = 1664;
constexpr int farFromStation = 1665;
constexpr int lastOfLocks = 1666;
constexpr int driverCard = 1792;
constexpr int lastOfCards = 1796;
constexpr int vehiclesTogether = 1840;

/// Every type that there is; the state of locks is none.
const std::vector<int>& all();
/// What the platform calls it, in both languages; empty when there is no such type.
QString text(int type);
/// Number of a vehicle alarm in the protocol's list; -1 for any other type.
int vehicleAlarmNumber(int type);
/// It comes from one channel, and has an end.
inline bool isOfChannel(int type)
{
    return type > offLine && type < 300;
}
/// Any vehicle that can have it.
int vehicleFor(int type, const Fleet& fleet, QRandomGenerator& random);

} // namespace demo::AlarmTypes
