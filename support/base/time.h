#pragma once

#include <chrono>

#include <QDateTime>

#include "support/base/export.h"

/// The one clock of the program. Tests move it forward instead of waiting.
namespace Clock {

/// Wall-clock time, in UTC.
BASE_EXPORT QDateTime now();

/// Time that never runs backwards, for pauses and time-outs.
BASE_EXPORT std::chrono::milliseconds steady();

/// How long a thread that has this long to wait may sleep before it looks at steady() again: all of it,
/// unless a test moves the clock.
BASE_EXPORT std::chrono::milliseconds nap(std::chrono::milliseconds remaining);

/// For tests: both times jump ahead, and naps are short from now on.
BASE_EXPORT void advance(std::chrono::milliseconds step);

} // namespace Clock

/// The platform's calendar is UTC+8, wherever the operator sits. These keep that in one place.
namespace PlatformTime {

/// A moment as the calendar time the platform writes.
BASE_EXPORT QDateTime fromUtc(const QDateTime& moment);
/// A calendar time that the platform wrote, without a zone of its own ("yyyy-MM-dd HH:mm:ss"); invalid if it
/// is no time.
BASE_EXPORT QDateTime parse(const QString& text);
BASE_EXPORT QString format(const QDateTime& moment);

/// Microseconds since 1970, the form in which positions and frames carry their time.
BASE_EXPORT QDateTime fromMicroseconds(qint64 microseconds);
BASE_EXPORT qint64 toMicroseconds(const QDateTime& moment);

} // namespace PlatformTime
