#pragma once

#include <optional>

#include "support/geometry/point.h"
#include "support/records/gps_info.h"

/// An alarm on a recorded track.
struct TrackAlarm
{
    enum Kind
    {
        Vehicle = 4,
        Lock = 7 ///< an electronic one
    };

    int kind = 0;
    int subType = 0; ///< of a lock 5, 9 to 12; of a vehicle 14, parked too long
    qint64 time = 0; ///< microseconds since 1970
    PointD place;    ///< signed degrees
    QString duration;
    QString cardNumber;
    QString stationCode;
};

/// The frames of a recorded track, little-endian. Each begins with four bytes, of which the last is a letter
/// for its kind, four bytes for the length of what follows the head, and eight bytes for its time. Frames of
/// other kinds, and those that make no sense, give nothing.

/// A 'G' frame: where the vehicle was. The id is left empty.
std::optional<PuGpsInfo_t> ReadTrackPosition(QByteArrayView frame);
/// An 'X' frame: an alarm of a kind that is shown on the map.
std::optional<TrackAlarm> ReadTrackAlarm(QByteArrayView frame);
