#pragma once

#include "support/base/time.h"

/// The days of the platform's calendar.
namespace PlatformDay {

inline QDate today()
{
    return PlatformTime::fromUtc(Clock::now()).date();
}

/// A moment of the day.
inline QDateTime at(QDate day, QTime time = {0, 0})
{
    QDateTime moment = PlatformTime::fromMicroseconds(0);
    moment.setDate(day);
    moment.setTime(time);
    return moment;
}

} // namespace PlatformDay
