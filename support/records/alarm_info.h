#pragma once

#include "support/records/lock_state.h"

/// What an AlarmInfo tells. Vehicle alarm n (0 to 29) is VehicleAlarm + 16 x (n / 10) + n % 10.
namespace AlarmKind {
enum : int
{
    DeviceOnLine = 0,
    DeviceOffLine = 1,
    ConnectionLost = 2,     ///< noticed by the client itself
    ConnectionRegained = 3, ///< noticed by the client itself
    SessionEnded = 7,       ///< for good: by the server, or because signing in again failed
    AlarmInput = 256,       ///< this and the next three: 16 more from behind a gateway
    Motion = 257,
    VideoLoss = 258,
    DiskFault = 260,
    CameraCovered = 287,
    VehicleAlarm = 1536,
    EnteredFence = 1573, ///< to 1576 fences, 1577 route line: SpecialityID is shown on the map
    LeftRoute = 1577,
    LockState = 1648, ///< no alarm
    LockAlarm = 1649, ///< to 1666
    LockSilent = 1651,
    LockFault = 1654,
    LockSealingFailed = 1655,
    LockCardUsed = 1664,
    LockFaultOutside = 1665,
    LockNotFitted = 1666,
    DriverCard = 1792, ///< to 1796
    VehiclesClose = 1840,
    VehiclesParked = 1841
};
} // namespace AlarmKind

/// An alarm, or a notice that something changed state.
struct AlarmInfo
{
    int kind = 0; ///< AlarmKind
    DeviceId PUID;
    DeviceId GUID; ///< the channel, or the device's own node
    QString sourceName;
    QString alarmText;
    QDateTime time;
    bool begins = true;
    int SpecialityID = 0; ///< fence or route line of a vehicle alarm

    // Electronic locks.
    QString CarNumber;
    QString lockTime;
    ELockState lock;
    QString ICCardID;   ///< its last digit is the number of the lock
    int ICCardType = 0; ///< 1: the platform is asked to unseal
    int errcode = 0;    ///< 0 card read, 1 not authorised, 2 not at a station, 3 no answer from the lock
    QString GasStationID;
    QString GasStationName;
    double MinDistance = 0; ///< km to the nearest station

    // Why the client could not sign in again, when a session ended without words of the platform.
    quint32 loginStatus = 0; ///< the refusal
    QString otherClient;     ///< or where the same user is signed in now

    QString ICOwnName; ///< driver's card
    QString PUName1;   ///< two vehicles
    QString PUName2;
};
