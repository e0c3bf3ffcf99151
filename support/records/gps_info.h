#pragma once

#include "support/records/device_id.h"

/// One position of a vehicle.
struct PuGpsInfo_t
{
    DeviceId PUID;
    qint64 time = 0;       ///< microseconds since 1970
    double lng = 0;        ///< degrees, without sign
    double lat = 0;        ///< degrees, without sign
    float speed = 0;       ///< km/h
    float heading = 0;     ///< degrees clockwise from north
    float temperature = 0; ///< degrees Celsius
    quint32 mileage = 0;   ///< metres
    char lngDir = 'E';     ///< 'E' or 'W'
    char latDir = 'N';     ///< 'N' or 'S'
    char status = 'V';     ///< 'A' for a valid fix
    char acc = '0';        ///< '0' with the engine off

    bool isValid() const { return status == 'A'; }
    double signedLng() const { return lngDir == 'W' ? -lng : lng; }
    double signedLat() const { return latDir == 'S' ? -lat : lat; }
};
