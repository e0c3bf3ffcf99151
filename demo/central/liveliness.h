#pragma once

#include <QTimer>

#include "demo/central/alarms.h"
#include "demo/fleet/drives.h"
#include "demo/settings/device_settings.h"

namespace demo {

/// An ordinary day: the fleet drives, every vehicle on line tells its position once a second, and now and
/// then something happens.
class Liveliness : public QObject
{
public:
    Liveliness(Fleet& fleet, const DeviceSettings& settings, Drives& drives, Central& central, Alarms& alarms,
               int alarmPace, quint32 seed);

private:
    void drive();
    void watch(int vehicle, const Whereabouts& there);
    /// Than the limit that the terminal was told, and for as long as it was told to wait.
    bool isTooFast(int vehicle, double speed);
    void surprise();

    Fleet& fleet;
    const DeviceSettings& settings;
    Drives& drives;
    Central& central;
    Alarms& alarms;
    QRandomGenerator random;
    QTimer driving;
    QTimer surprises;
    int part = 0; ///< of the fleet, whose turn it is
    size_t nextSurprise = 0;
    QHash<int, qint64> aboveLimit; ///< since when, in seconds: vehicles faster than they were told
    QSet<int> speeding;            ///< vehicles with an alarm that has not ended
    QSet<int> parkedTooLong;
};

} // namespace demo
