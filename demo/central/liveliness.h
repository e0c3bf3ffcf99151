#pragma once

#include <QTimer>

#include "demo/central/alarms.h"
#include "demo/fleet/drives.h"

namespace demo {

/// An ordinary day: the fleet drives, every vehicle on line tells its position once a second, and now and
/// then something happens.
class Liveliness : public QObject
{
public:
    Liveliness(Fleet& fleet, Drives& drives, Central& central, Alarms& alarms, quint32 seed);

private:
    void drive();
    void watch(int vehicle, const Whereabouts& there);
    void surprise();

    Fleet& fleet;
    Drives& drives;
    Central& central;
    Alarms& alarms;
    QRandomGenerator random;
    QTimer driving;
    QTimer surprises;
    int part = 0; ///< of the fleet, whose turn it is
    size_t nextSurprise = 0;
    QSet<int> speeding; ///< vehicles with an alarm that has not ended
    QSet<int> parkedTooLong;
};

} // namespace demo
