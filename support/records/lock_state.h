#pragma once

#include <array>
#include <optional>

#include <QDateTime>

#include "support/records/device_id.h"

/// One of the twelve places for an electronic lock on a vehicle.
struct LockPosition
{
    int type = 0;  ///< 1 closed, 2 open, 3 fault, 4 not fitted, 0 unknown
    int state = 0; ///< LockSeal

    bool isFitted() const { return type != 0 && type != 4; }
    bool operator==(const LockPosition&) const = default;
};

/// Whether locks are sealed: each for itself, and all together.
enum LockSeal : int
{
    UnknownSeal = 0,
    Sealed = 1,
    Unsealed = 2
};

/// What the lock controller of a vehicle reports (ELState).
struct RECORDS_EXPORT ELockState
{
    QString identification;
    int state = 0; ///< LockSeal of all together
    std::array<LockPosition, 12> locks;

    /// False when the controller said nothing, or nothing that could be read.
    bool isKnown() const;
    /// LockSeal of one lock. A vehicle that is sealed as a whole needn't tell it of each.
    int seal(size_t position) const;
    bool operator==(const ELockState&) const = default;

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
