#pragma once

#include <array>

#include "support/records/lock_state.h"

/// One of the two vehicles of an alarm row, or where a row happened: unsigned degrees with letters.
struct LogPosition
{
    char Status = 'V'; ///< 'A' valid, 'V' not
    double Latitude = 0;
    double Longitude = 0;
    double LatitudeOffset = 0;
    double LongitudeOffset = 0;
    char LatitudeDir = 'N';
    char LongitudeDir = 'E';
};

/// A row of the centre's alarm log. Which fields are filled depends on AlarmType.
struct AlarmEventLogRow
{
    DeviceId PUID;
    QString AlarmTime; ///< the platform's calendar
    int AlarmType = 0;
    int AlarmSubType = 0; ///< of type 100: 1 log-in, 0 log-out
    int ParkTime = 0;     ///< minutes
    LogPosition position;
    DeviceId GUID;
    QString GUName;

    QString ICID; ///< type 5, driver's card
    QString ICOwnName;
    int AIRuleType = 0; ///< type 6

    // Type 7, electronic locks.
    QString AlarmText;
    QString CarNumber;
    ELockState lock;
    QString ICCardID;
    int ICCardType = 0;
    int errcode = 0;
    QString GasStationID;
    QString GasStationName;
    double MinDistance = 0; ///< km

    // Type 15, intruder alarm system.
    int SubSystemID = 0;
    int IsNewEvent = 0;
    int CodeType = 0;
    QString CID;
    QString UserID;
    QString channel;

    // Type 30, two vehicles.
    struct Vehicle
    {
        DeviceId PUID;
        QString PUName;
        LogPosition position;
    };
    std::array<Vehicle, 2> vehicles;

    QString PUIpAddr; ///< type 100
    QString PUName;
};

/// A row of the centre's action log.
struct ACTION_LOGS
{
    QString ID;
    QString ActionTime;
    int IsRelation = 0; ///< 0 by hand, 1 by the centre
    int ActionType =
        0; ///< 1 recording, 2 alarm output, 4 snapshot, 8 preset, 32 TV wall, 64 text, 256 remote control
    int SubType = 0; ///< of types 1, 2 and 256, from 1
    QString ActionID;
    QString ActionObjectID;
    QString ActionObjectName;
    QString ActionDestID;
    QString ActionDestName;
    QString ActionParm;
    int ActionResult = 0; ///< 0 failed, 1 done
};

/// A row of the centre's login log.
struct LOGIN_LOGS
{
    int ID = 0;
    int ActionType =
        0; ///< 0 log-out, 1 log-in; 3 lock states, 4 alarms, 5 actions, 7 terminal parameters looked at
    QString User;
    QString Time;
    QString UserIP;
};

/// A user of the platform.
struct tag_user_info
{
    int index = 0; ///< place in the answer
    QString User;
    int Reserve1 = 0; ///< 1 signed in
    QString ActiveTime;
    QString ActiveTerm;
};
