#pragma once

#include "support/base/bytes.h"
#include "support/geometry/point.h"
#include "support/records/gps_info.h"

/// Frames of a recorded track as a storage server sends them, and a drive to fill them with.

constexpr qint64 driveBegin = 1773806400'000000; ///< 2026-03-18 12:00 on the platform

inline QByteArray positionFrame(const PuGpsInfo_t& gps)
{
    ByteWriter frame;
    frame.write(QByteArray("\0\0\0G", 4));
    frame.write(quint32(64));
    frame.write(gps.time);
    frame.write(gps.lng);
    frame.write(gps.lat);
    frame.write(gps.speed);
    frame.write(0);
    frame.write(gps.heading);
    frame.write(0);
    frame.write(gps.mileage);
    frame.write(0);
    for (const char letter : {gps.latDir, gps.lngDir, '\0', gps.status, gps.acc})
        frame.write(letter);
    frame.write(QByteArray(19, '\0'));
    return frame.bytes();
}

inline QByteArray block(quint32 type, const QByteArray& content)
{
    ByteWriter block;
    block.write(quint32(content.size()));
    block.write(type);
    block.write(content);
    return block.bytes();
}

inline QByteArray alarmFrame(qint64 time, const QByteArray& blocks)
{
    ByteWriter frame;
    frame.write(QByteArray("\0\0\0X", 4));
    frame.write(quint32(blocks.size()));
    frame.write(time);
    frame.write(blocks);
    return frame.bytes();
}

/// The vehicle has parked too long at a position.
inline QByteArray parkedFrame(const PuGpsInfo_t& gps)
{
    const QByteArray place = QByteArray::number(gps.lng, 'f', 8) + ',' + QByteArray::number(gps.lat, 'f', 8);
    const QByteArray text = "kind=4&type=14&minutes=35&place=" + place + ",0,0,N,E,A,0";
    return alarmFrame(gps.time, block(103, text.toBase64()));
}

/// One position a second along a line, as fast as given in km/h.
struct Leg
{
    PointD to;
    float speed;
};
inline std::vector<PuGpsInfo_t> drive(PointD from, std::initializer_list<Leg> legs)
{
    constexpr double degree = 111319.5;
    std::vector<PuGpsInfo_t> way;
    for (const auto& [to, speed] : legs) {
        const double east = (to.x - from.x) * std::cos(from.y * 0.01745329) * degree;
        const double north = (to.y - from.y) * degree;
        const int seconds = qMax(1, qRound(std::hypot(east, north) / (speed / 3.6)));
        for (int i = 0; i < seconds; ++i) {
            PuGpsInfo_t gps;
            gps.time = driveBegin + qint64(way.size()) * 1'000'000;
            gps.lng = from.x + (to.x - from.x) * i / seconds;
            gps.lat = from.y + (to.y - from.y) * i / seconds;
            gps.speed = speed;
            gps.heading = float(std::fmod(std::atan2(east, north) * 57.29578 + 360, 360));
            gps.status = 'A';
            gps.acc = '1';
            way.push_back(gps);
        }
        from = to;
    }
    return way;
}
