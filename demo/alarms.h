#pragma once

#include "demo/fleet.h"

namespace demo {

/// The content of an AlarmInfoNotify: the words and what else its type brings along. The channel is named by
/// its three characters.
QByteArray alarmInfo(const Fleet& fleet, int device, int alarmType, bool begins, const QByteArray& channel);

/// What the platform calls an alarm of this type; empty when there is no such type.
QString alarmText(int alarmType);

} // namespace demo
