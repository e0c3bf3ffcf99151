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

/// Something of every kind in turn, to any vehicle.
void Liveliness::surprise()
{
    const std::vector<int>& types = allAlarmTypes();
    // 29 has no common factor with the number of types that matters: neighbours are of different kinds.
    nextSurprise = (nextSurprise + 29) % types.size();
    const int type = types[nextSurprise];
    const int vehicle = random.bounded(fleet.vehicleCount());
    if (type == 0 || type == 1) {
        const bool isOnLine = fleet.state(vehicle).onLine;
        return alarms.raise(vehicle, isOnLine ? 1 : 0, true, "000");
    }
    if (!fleet.state(vehicle).onLine || type == speedingAlarm || type == parkedAlarm)
        return;
    const bool ofCamera = type < 300;
    const QByteArray channel = ofCamera ? "001" : "000";
    alarms.raise(vehicle, type, true, channel);
    if (ofCamera)
        QTimer::singleShot(20s, this, [=, this] { alarms.raise(vehicle, type, false, channel); });
}

} // namespace demo
