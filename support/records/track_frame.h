#pragma once

#include <optional>

#include "support/records/gps_info.h"
#include "support/records/lock_state.h"

/// An alarm on a recorded track.
struct TrackAlarm
{
    enum Kind
    {
        Vehicle = 4,
        Lock = 7 ///< an electronic one
    };

    int kind = 0;
    int subType = 0; ///< of a vehicle 14, parked too long; of a lock 1 to 13
    qint64 time = 0; ///< microseconds since 1970
    QString duration;
    QString cardNumber;
    QString stationCode;

    /// Only these stand on the map: a vehicle's 14, a lock's 5 and 9 to 12.
    bool hasPlace = false;
    double lng = 0; ///< signed degrees
    double lat = 0;
};

/// The electronic locks at a moment of a recorded track.
struct TrackLocks
{
    qint64 time = 0; ///< microseconds since 1970
    ELockState state;
};

/// The records of a track: what the frames of a position channel, and the 'G', 'X' and 'L' frames of a
/// camera, hold after their VxFrameHeader (docs/protocol.md). Those of other kinds, and those that make no
/// sense, give nothing.

/// A 'G' record. The id is left empty; without a valid fix there may be no position.
RECORDS_EXPORT std::optional<PuGpsInfo_t> ReadTrackPosition(QByteArrayView record);
/// An 'X' record.
RECORDS_EXPORT std::optional<TrackAlarm> ReadTrackAlarm(QByteArrayView record);
/// An 'L' record.
RECORDS_EXPORT std::optional<TrackLocks> ReadTrackLocks(QByteArrayView record);
