#pragma once

#include <array>
#include <optional>

#include <QDateTime>

#include "support/records/device_id.h"

/// One of the twelve places for an electronic lock on a vehicle.
struct LockPosition
{
    int type = 0;  ///< 1 closed, 2 open, 3 fault, 4 not fitted, 0 unknown
    int state = 0; ///< 1 sealed, 2 unsealed, 0 unknown
};

/// What the lock controller of a vehicle reports (ELState).
struct RECORDS_EXPORT ELockState
{
    QString identification;
    int state = 0; ///< of all together: 1 sealed, 2 unsealed, 0 unknown
    std::array<LockPosition, 12> locks;

    /// From its 72 bytes; what is missing at the end stays unknown. Nothing from no bytes at all.
    static std::optional<ELockState> read(QByteArrayView bytes);
};

/// Answer to the question for a vehicle's locks.
struct LockStateRecord
{
    DeviceId GUID;
    QString name; ///< left to the program
    ELockState state;
    QDateTime Time;
    QString CarNumber;
};

/// One lock as the controller is set up to look for it.
struct ELockEntry
{
    int Id = -1;           ///< place of the lock, 0 to 11; -1: the controller told of none
    bool LockFlag = false; ///< the place is in use
    QString LockId;        ///< six characters

    bool operator==(const ELockEntry&) const = default;
};
using ELockSet = std::array<ELockEntry, 12>;
