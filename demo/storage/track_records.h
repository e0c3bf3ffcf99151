#pragma once

#include "demo/past/past.h"

namespace demo {

/// What recordings tell of a vehicle besides pictures and sound, each a record with a head of its own.

QByteArray positionRecord(const Whereabouts& there, qint64 microseconds);
/// Nothing when alarms of this type are not written into recordings.
QByteArray alarmRecord(const Device& device, const AlarmEvent& alarm, const Whereabouts& there,
                       qint64 microseconds);
QByteArray lockRecord(const Fleet& fleet, int device, const Whereabouts& there, qint64 microseconds);

} // namespace demo
