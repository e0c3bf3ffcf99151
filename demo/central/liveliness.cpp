/*
 * Keeps the fleet moving and raises its alarms, driven by two timers. A tick of the first updates
 * one part of the vehicles, pushes the positions of those on line in a single message and hands
 * each of these to watch(), which gives speeding and long parking a beginning and an end. The
 * second timer brings up the other types of alarm in turn. What is still going on is remembered
 * from tick to tick in sets and a table of vehicles.
 */
#include "demo/central/liveliness.h"

namespace demo {

using namespace std::chrono_literals;

namespace {

constexpr int parts = 20; ///< of the fleet, one after the other within a second

} // namespace

Liveliness::Liveliness(Fleet& fleet, const DeviceSettings& settings, Drives& drives, Central& central,
                       Alarms& alarms, int alarmPace, quint32 seed)
    : fleet(fleet), settings(settings), drives(drives), central(central), alarms(alarms), random(seed)
{
    connect(&driving, &QTimer::timeout, this, &Liveliness::drive);
    driving.setTimerType(Qt::PreciseTimer);
    // With 20 parts this is a tick every 50 ms, so a vehicle has its turn again after one second.
    driving.start(1000ms / parts);
    connect(&surprises, &QTimer::timeout, this, &Liveliness::surprise);
    // A pace of 1 brings a surprise every 7 seconds, a pace of 7 one every second. It must not be
    // 0.
    surprises.start(7000ms / alarmPace);
}

void Liveliness::drive()
{
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    QByteArray positions;
    for (int i = part; i < fleet.vehicleCount(); i += parts) {
        const Whereabouts there = drives.at(i, now / 1000);
        DeviceState& state = fleet.state(i);
        state.lng = there.place.x();
        state.lat = there.place.y();
        state.speed = there.speed;
        state.heading = there.heading;
        state.mileage = there.mileage;
        state.engine = there.engine;
        // Vehicles off line keep moving in their state, but aren't reported or watched. An alarm
        // that watch() began for them stays open until they are back.
        if (!state.onLine)
            continue;
        positions += fleet.gpsInfo(i, now);
        watch(i, there);
    }
    part = (part + 1) % parts;
    if (!positions.isEmpty())
        central.push("GPSInfoNotify", positions, NotifyPositions);
}

void Liveliness::watch(int vehicle, const Whereabouts& there)
{
    // Raises an alarm only when the condition differs from what the set remembers, so that a
    // stretch of speeding gives one beginning and one end instead of an alarm every second.
    const auto follow = [&](QSet<int>& known, bool isSo, int alarmType) {
        if (isSo == known.contains(vehicle))
            return;
        alarms.raise(vehicle, alarmType, isSo, "000");
        if (isSo)
            known.insert(vehicle);
        else
            known.remove(vehicle);
    };
    follow(speeding, there.isSpeeding || isTooFast(vehicle, there.speed), AlarmTypes::speeding);
    follow(parkedTooLong, there.parksTooLong, AlarmTypes::parked);
}

bool Liveliness::isTooFast(int vehicle, double speed)
{
    static const Family& family = Family::of("CarFunSet");
    // No road allows the speed that terminals have as their first limit.
    const StoredSettings* terminal = settings.find(vehicle, family);
    const double limit = terminal ? terminal->ofDevice["MaxSpeed"].toDouble() : 0;
    // The limit is also 0 when nothing is stored, so terminal is not null after this point.
    // Dropping to the limit itself is enough to start the wait anew.
    if (limit == 0 || speed <= limit) {
        aboveLimit.remove(vehicle);
        return false;
    }
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    if (!aboveLimit.contains(vehicle))
        aboveLimit.insert(vehicle, now);
    // With MaxSpeedSecond at 10 and the first excess at second 100, this becomes true at second
    // 110.
    return now - aboveLimit[vehicle] >= terminal->ofDevice["MaxSpeedSecond"].toInt();
}

/// Something of every kind in turn.
void Liveliness::surprise()
{
    const std::vector<int>& types = AlarmTypes::all();
    constexpr size_t step = 29; // a prime: every type has its turn, and neighbours are of different kinds
    // Every type is reached as long as their number is no multiple of 29.
    nextSurprise = (nextSurprise + step) % types.size();
    int type = types[nextSurprise];
    const int vehicle = AlarmTypes::vehicleFor(type, fleet, random);
    if (fleet.state(vehicle).loggedOut)
        return;
    // Whichever of the two was drawn, a vehicle on line logs out and one off line logs in.
    if (type == 0 || type == 1)
        return alarms.raise(vehicle, fleet.state(vehicle).onLine ? 1 : 0, true, "000");
    // Speeding and parking are left to watch(), which can only end alarms that its sets know.
    if (!fleet.state(vehicle).onLine || type == AlarmTypes::speeding || type == AlarmTypes::parked)
        return;

    const bool ofChannel = AlarmTypes::isOfChannel(type);
    // 287 keeps its number, since its remainder of 15 would turn it into 271 here. Others keep
    // theirs: 258 has remainder 2 and becomes 258 or, behind a gateway, 274.
    if (ofChannel && type != 287) {
        // Behind a gateway they have types of their own.
        const bool isBehindGateway = fleet.domainOf(fleet.devices()[size_t(vehicle)]).type == 1;
        type = type % 16 + (isBehindGateway ? 272 : 256);
    }
    const QByteArray channel = ofChannel ? "001" : "000";
    alarms.raise(vehicle, type, true, channel);
    // The end must carry the same type and channel as the beginning, hence the copies. With this
    // as context, the call is dropped if the object is gone by then.
    if (ofChannel)
        QTimer::singleShot(20s, this, [=, this] { alarms.raise(vehicle, type, false, channel); });
}

} // namespace demo
