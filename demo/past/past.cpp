#include "demo/past/past.h"

#include <algorithm>

#include <QDateTime>
#include <QRandomGenerator>

#include "demo/demo_platform.h"
#include "demo/past/alarm_types.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 daySeconds = 86400;
constexpr qint64 platformZone = 8 * 3600;

/// Number of the platform's calendar day.
qint64 dayOf(qint64 second)
{
    return (second + platformZone) / daySeconds;
}
qint64 startOf(qint64 day)
{
    return day * daySeconds - platformZone;
}

qint64 now()
{
    return QDateTime::currentMSecsSinceEpoch() / 1000;
}

/// The same number for the same things.
quint32 mixed(quint32 seed, qint64 a, qint64 b)
{
    quint64 x = seed + quint64(a) * 0x9e3779b97f4a7c15u + quint64(b) * 0xc2b2ae3d27d4eb4fu;
    x = (x ^ (x >> 31)) * 0xbf58476d1ce4e5b9u;
    return quint32(x >> 32);
}

template <typename Event>
const std::deque<Event>& withPast(std::deque<Event>& events, bool& hasPast, auto make)
{
    if (!std::exchange(hasPast, true)) {
        const std::vector<Event> past = make();
        events.insert(events.begin(), past.begin(), past.end());
    }
    return events;
}

template <typename Event>
void sortByTime(std::vector<Event>& events)
{
    std::stable_sort(events.begin(), events.end(),
                     [](const Event& a, const Event& b) { return a.time < b.time; });
}

} // namespace

Past::Past(const Fleet& fleet, Drives& drives, const DemoOptions& options)
    : fleet(fleet),
      drives(drives),
      seed(options.seed),
      isLively(options.lively),
      alarmsADay(options.alarmsADay),
      snapshotSeconds(options.snapshotSeconds),
      started(now()),
      first(startOf(dayOf(started - length)))
{
}

Whereabouts Past::whereabouts(int vehicle, qint64 second)
{
    if (vehicle >= fleet.vehicleCount()) {
        Whereabouts nowhere;
        nowhere.hasFix = false;
        return nowhere;
    }
    if (second >= started && !isLively) {
        const std::map<qint64, DeviceState>& before = moved[vehicle];
        const auto then = before.upper_bound(second);
        const DeviceState& state = then == before.end() ? fleet.state(vehicle) : then->second;
        Whereabouts there;
        there.place = {state.lng, state.lat};
        there.speed = state.speed;
        there.heading = state.heading;
        there.mileage = state.mileage;
        there.engine = state.engine;
        return there;
    }

    Whereabouts there = drives.at(vehicle, second);
    if (second >= started || alarmsADay == 0)
        return there;
    // In some half hours there is a tunnel, in some a satellite is misunderstood.
    constexpr qint64 halfHour = 1800;
    const quint32 chance = mixed(seed, vehicle, second / halfHour);
    const qint64 begins = chance / 64 % (halfHour - 300);
    const qint64 since = second % halfHour - begins;
    if (chance % 16 == 0)
        there.hasFix = since < 0 || since > 40 + chance % 200;
    else if (chance % 16 == 1 && since == 0)
        there.place += QPointF(0.21, -0.17);
    return there;
}

void Past::vehicleMoved(int vehicle, const DeviceState& before)
{
    moved[vehicle].try_emplace(now(), before);
}

bool Past::isRecorded(Keeper keeper, int device, const Channel& channel) const
{
    if (channel.GUType == 91)
        return hasPositions(device);
    if (!channel.isVideo() || keeper == Keeper::Recorder)
        return channel.isVideo();
    // Of the vehicles with two streams only the smaller one is sent to the storage server.
    const std::vector<Channel>& all = fleet.devices()[size_t(device)].channels;
    const bool hasSmaller =
        device < fleet.vehicleCount() &&
        std::any_of(all.begin(), all.end(), [](const Channel& c) { return c.GUType == 6; });
    return channel.GUType == (hasSmaller ? 6 : 1);
}

Past::Minutes Past::recordedMinutes(Keeper keeper, int device, const Channel& channel, qint64 day)
{
    Minutes minutes{};
    const auto mark = [&minutes](int from, int to, int type) {
        std::fill(minutes.begin() + std::clamp(from, 0, 1440), minutes.begin() + std::clamp(to, 0, 1440),
                  quint8(type));
    };
    const bool isFirst = device == 0;
    // Whoever looks at the last days finds something of each, whatever the date is.
    constexpr int complete = 5;
    const bool isMissed = !isFirst && day < dayOf(started) - complete && (day + device) % 9 == 4;
    if (!isRecorded(keeper, device, channel) || isMissed)
        return minutes;
    if (channel.GUType == 91) {
        mark(0, 1440, BySchedule);
        return minutes;
    }

    constexpr int hour = 60;
    mark(6 * hour, 22 * hour, BySchedule);
    mark(12 * hour + 40, 13 * hour, 0);
    if (!isFirst && (day + device) % 3 == 0)
        mark(15 * hour + 20, 16 * hour + 10, 0);
    if (!isFirst && keeper == Keeper::Storage)
        mark(9 * hour + 30, 9 * hour + 50, 0);
    if ((day + device) % 2 == 0 && channel.GUID.endsWith(u'1'))
        mark(17 * hour + 5, 17 * hour + 15, ByHand);

    const std::deque<AlarmEvent>& events = alarms();
    const qint64 start = startOf(day);
    for (auto event = firstAt(events, start); event != events.end() && event->time < start + daySeconds;
         ++event) {
        const int minute = int(event->time - start) / 60;
        if (event->device == device && event->begins && event->alarmType > AlarmTypes::offLine)
            mark(minute, minute + 2, ByAlarm);
    }
    return minutes;
}

std::vector<Recording> Past::recordings(Keeper keeper, const QString& GUID, qint64 from, qint64 to, int types)
{
    std::vector<Recording> found;
    const int device = fleet.find(GUID);
    if (device < 0)
        return found;
    const bool ofAny = GUID.endsWith(u"000"_s) || GUID.size() <= 28;
    const qint64 until = std::min(to, now());
    for (qint64 day = dayOf(std::max(from, first)); startOf(day) < until; ++day) {
        Minutes minutes{};
        for (const Channel& channel : fleet.devices()[size_t(device)].channels) {
            if (ofAny ? !channel.isVideo() : channel.GUID != GUID)
                continue;
            const Minutes its = recordedMinutes(keeper, device, channel, day);
            std::transform(minutes.begin(), minutes.end(), its.begin(), minutes.begin(),
                           [](quint8 a, quint8 b) { return std::max(a, b); });
        }
        for (int i = 0; i < 1440; ++i) {
            const int type = minutes[size_t(i)];
            const qint64 start = startOf(day) + i * 60;
            if (!(type & types) || start >= until)
                continue;
            // A new piece with every hour and every type.
            if (i % 60 != 0 && !found.empty() && found.back().end == start && found.back().type == type)
                found.back().end += 60;
            else
                found.push_back({start, start + 60, type});
        }
    }
    if (!found.empty())
        found.back().end = std::min(found.back().end, now());
    std::erase_if(found, [&](const Recording& piece) { return piece.end <= from || piece.start >= to; });
    return found;
}

std::vector<Snapshot> Past::snapshots(const QString& GUID, qint64 from, qint64 to)
{
    const int device = fleet.find(GUID);
    const Channel* channel = fleet.findChannel(GUID);
    if (!channel || !channel->isVideo())
        return {};
    const qint64 until = std::min(to, now());
    std::vector<qint64> times;
    const auto isWorkingTime = [](qint64 time) {
        const qint64 hour = (time + platformZone) % daySeconds / 3600;
        return hour >= 6 && hour < 22;
    };
    for (qint64 time = (std::max(from, first) + snapshotSeconds - 1) / snapshotSeconds * snapshotSeconds;
         time <= until; time += snapshotSeconds) {
        if (isWorkingTime(time))
            times.push_back(time);
    }
    const std::deque<AlarmEvent>& events = alarms();
    for (auto event = firstAt(events, from); event != events.end() && event->time <= until; ++event) {
        if (event->device == device && event->begins && event->alarmType > AlarmTypes::offLine)
            times.insert(times.end(), 3, event->time);
    }
    for (const qint64 time : orderedSnapshots[GUID]) {
        if (time >= from && time <= until)
            times.push_back(time);
    }

    std::sort(times.begin(), times.end());
    std::vector<Snapshot> found;
    found.reserve(times.size());
    for (const qint64 time : times)
        found.push_back({time, !found.empty() && found.back().time == time ? found.back().number + 1 : 1});
    return found;
}

qint64 Past::addSnapshot(const QString& GUID)
{
    return orderedSnapshots[GUID].emplace_back(now());
}

const std::deque<AlarmEvent>& Past::alarms()
{
    return withPast(alarmEvents, hasPastAlarms, [this] { return pastAlarms(); });
}

const std::deque<ActionEvent>& Past::actions()
{
    return withPast(actionEvents, hasPastActions, [this] { return pastActions(); });
}

const std::deque<LoginEvent>& Past::logins()
{
    return withPast(loginEvents, hasPastLogins, [this] { return pastLogins(); });
}

std::vector<AlarmEvent> Past::pastAlarms()
{
    constexpr qint64 channelAlarm = 20, offLine = 300; ///< how long they last
    std::vector<AlarmEvent> past;
    if (alarmsADay == 0)
        return past;
    for (int vehicle = 0; vehicle < fleet.vehicleCount(); ++vehicle) {
        for (const Drives::Event& event : drives.events(vehicle, first, started)) {
            past.push_back({event.start, vehicle,
                            event.isSpeeding ? AlarmTypes::speeding : AlarmTypes::parked, true, "000",
                            event.isSpeeding ? 0 : int(event.end - event.start) / 60 + 15});
        }
    }
    for (qint64 day = dayOf(first); day <= dayOf(started); ++day) {
        QRandomGenerator random(mixed(seed, day, 1));
        for (int i = 0; i < alarmsADay; ++i) {
            const int type = AlarmTypes::all()[size_t(random.bounded(int(AlarmTypes::all().size())))];
            const qint64 time = startOf(day) + random.bounded(int(daySeconds));
            const int vehicle = AlarmTypes::vehicleFor(type, fleet, random);
            if (type == AlarmTypes::speeding || type == AlarmTypes::parked)
                continue;
            const bool isOfChannel = AlarmTypes::isOfChannel(type);
            past.push_back({time, vehicle, type == 0 ? 1 : type, true, isOfChannel ? "001" : "000"});
            if (isOfChannel)
                past.push_back({time + channelAlarm, vehicle, type, false, "001"});
            else if (type <= 1)
                past.push_back({time + offLine, vehicle, 0, true, "000"});
        }
    }
    std::erase_if(past, [this](const AlarmEvent& event) { return event.time >= started; });
    sortByTime(past);
    return past;
}

std::vector<ActionEvent> Past::pastActions() const
{
    constexpr int types[] = {1, 2, 4, 8, 32, 64, 256};
    constexpr int actionsADay = 600;
    std::vector<ActionEvent> past;
    for (qint64 day = dayOf(first); day <= dayOf(started); ++day) {
        QRandomGenerator random(mixed(seed, day, 2));
        for (int i = 0; i < actionsADay; ++i) {
            ActionEvent event;
            event.time = startOf(day) + random.bounded(int(daySeconds));
            event.device = random.bounded(fleet.vehicleCount());
            event.channel = "001";
            event.type = types[random.bounded(int(std::size(types)))];
            event.subtype = event.type == 2                        ? 1 + random.bounded(2)
                            : event.type == 1 || event.type == 256 ? 1 + random.bounded(3)
                                                                   : 0;
            // Nobody restarts a device because of an alarm.
            if (event.type == 256 || random.bounded(3) != 0)
                event.user = random.bounded(4) == 0 ? u"admin"_s : u"operator"_s;
            event.isDone = random.bounded(12) != 0;
            if (event.time < started)
                past.push_back(event);
        }
    }
    sortByTime(past);
    return past;
}

/// Everybody worked from half past seven to five.
std::vector<LoginEvent> Past::pastLogins() const
{
    std::vector<LoginEvent> past;
    const QStringList users{u"admin"_s, u"operator"_s, u"guest"_s};
    for (qint64 day = dayOf(first); day <= dayOf(started); ++day) {
        for (int i = 0; i < users.size(); ++i) {
            const qint64 arrival = startOf(day) + 27000 + mixed(seed, day, i) % 900;
            for (const bool isLogin : {true, false}) {
                const qint64 time = arrival + (isLogin ? 0 : 34200);
                if (time < started)
                    past.push_back({time, users[i], u"10.20.1.%1"_s.arg(15 + i), isLogin});
            }
        }
    }
    sortByTime(past);
    return past;
}

} // namespace demo
