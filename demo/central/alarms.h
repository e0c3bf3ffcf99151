#pragma once

#include "demo/central/central.h"
#include "demo/central/history.h"

namespace demo {

/// What the platform calls an alarm of this type; empty when there is no such type.
QString alarmText(int alarmType);

/// Every type that there is, changes of state included.
const std::vector<int>& allAlarmTypes();

/// The elements that a lock alarm brings along.
QByteArray lockDetails(const Fleet& fleet, int device, int alarmType);

/// Lets things happen to devices: clients are told, and the log keeps it.
class Alarms
{
public:
    Alarms(Fleet& fleet, Central& central, History& history)
        : fleet(fleet), central(central), history(history)
    {
    }

    /// An alarm or change of state by its AlarmType, of the whole device or of a channel by its three
    /// characters.
    void raise(int device, int alarmType, bool begins, const QByteArray& channel);

private:
    Fleet& fleet;
    Central& central;
    History& history;
};

} // namespace demo
