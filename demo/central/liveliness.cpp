#include "demo/central/liveliness.h"

namespace demo {

using namespace std::chrono_literals;

namespace {

constexpr int parts = 20; ///< of the fleet, one after the other within a second
constexpr int speedingAlarm = 1537;
constexpr int parkedAlarm = 1549;
constexpr double longestParking = 900;

} // namespace

Liveliness::Liveliness(Fleet& fleet, Traffic& traffic, Central& central, Alarms& alarms, quint32 seed)
    : fleet(fleet), traffic(traffic), central(central), alarms(alarms), random(seed)
{
    connect(&driving, &QTimer::timeout, this, &Liveliness::drive);
    driving.setTimerType(Qt::PreciseTimer);
    driving.start(1000ms / parts);
    connect(&surprises, &QTimer::timeout, this, &Liveliness::surprise);
    surprises.start(7s);
}

void Liveliness::drive()
{
    QByteArray positions;
    for (int i = part; i < fleet.vehicleCount(); i += parts) {
        traffic.move(i, 1);
        if (!fleet.state(i).onLine)
            continue;
        positions += fleet.gpsInfo(i);
        watch(i);
    }
    part = (part + 1) % parts;
    if (!positions.isEmpty())
        central.push("GPSInfoNotify", positions, NotifyPositions);
}

void Liveliness::watch(int vehicle)
{
    const auto follow = [&](QSet<int>& known, bool isSo, int alarmType) {
        if (isSo == known.contains(vehicle))
            return;
        alarms.raise(vehicle, alarmType, isSo, "000");
        if (isSo)
            known.insert(vehicle);
        else
            known.remove(vehicle);
    };
    follow(speeding, traffic.isSpeeding(vehicle), speedingAlarm);
    follow(parkedTooLong, traffic.standing(vehicle) > longestParking, parkedAlarm);
}

/// Something of every kind in turn.
void Liveliness::surprise()
{
    const std::vector<int>& types = allAlarmTypes();
    constexpr size_t step = 29; // a prime: every type has its turn, and neighbours are of different kinds
    nextSurprise = (nextSurprise + step) % types.size();
    int type = types[nextSurprise];
    const int vehicle = vehicleFor(type);
    if (type == 0 || type == 1)
        return alarms.raise(vehicle, fleet.state(vehicle).onLine ? 1 : 0, true, "000");
    if (!fleet.state(vehicle).onLine || type == speedingAlarm || type == parkedAlarm)
        return;

    const bool ofChannel = type < 300;
    if (ofChannel && type != 287) {
        // Behind a gateway they have types of their own.
        const bool isBehindGateway = fleet.domainOf(fleet.devices()[size_t(vehicle)]).type == 1;
        type = type % 16 + (isBehindGateway ? 272 : 256);
    }
    const QByteArray channel = ofChannel ? "001" : "000";
    alarms.raise(vehicle, type, true, channel);
    if (ofChannel)
        QTimer::singleShot(20s, this, [=, this] { alarms.raise(vehicle, type, false, channel); });
}

int Liveliness::vehicleFor(int alarmType)
{
    const bool needsLocks = alarmType > 1648 && alarmType < 1792;
    int vehicle = random.bounded(fleet.vehicleCount());
    for (int i = 0; needsLocks && i < fleet.vehicleCount() && !fleet.devices()[size_t(vehicle)].hasLocks; ++i)
        vehicle = (vehicle + 1) % fleet.vehicleCount();
    return vehicle;
}

} // namespace demo
