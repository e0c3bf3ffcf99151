#pragma once

#include <QDateTime>

#include "demo/central/central.h"
#include "demo/central/depot.h"
#include "demo/past/alarm_types.h"
#include "demo/past/past.h"

namespace demo {

/// The elements that a lock alarm brings along.
QByteArray lockDetails(const Fleet& fleet, int device, int alarmType, const QDateTime& time);

/// Of parking, after which a vehicle raises an alarm.
constexpr int minutesUntilParked = 15;

/// Lets things happen to devices: clients are told, and the log keeps it.
class Alarms
{
public:
    Alarms(Fleet& fleet, Central& central, Past& past, Depot& depot)
        : fleet(fleet), central(central), past(past), depot(depot)
    {
    }

    /// An alarm or change of state by its AlarmType, of the whole device or of a channel by its three
    /// characters. An input whose defense zone is not armed raises none.
    void raise(int device, int alarmType, bool begins, const QByteArray& channel);
    /// Takes a device off line and, once it is up again, back.
    void restart(int device);

private:
    Fleet& fleet;
    Central& central;
    Past& past;
    Depot& depot;
};

} // namespace demo
