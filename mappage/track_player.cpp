/*
 * Plays one vehicle's recorded track while its frames may still be coming in. Input checks
 * positions and gathers them in waiting; takeArrived merges them into line in batches, or earlier
 * when playing or seeking needs them. A timer drives step, Seek and Follow share go, and each way
 * of moving the vehicle ends in show, which emits the signals. A goal beyond what has come is kept
 * in awaited and tried again as more arrives.
 */
#include "mappage/track_player.h"

#include "mappage/tamsel.h"
#include "mappage/tamsel_app.h"

using namespace std::chrono_literals;

namespace {

/// The vehicle goes on by some positions at a time.
struct Pace
{
    std::chrono::milliseconds interval;
    int positions = 1;
};

/// None for modes in which it stands.
std::optional<Pace> paceOf(int mode)
{
    switch (mode) {
    case 2:
    case 3:
    case 48:
        return {};
    case 4:
        return Pace{2s};
    case 5:
        return Pace{4s};
    case 6:
        return Pace{8s};
    case 7:
        return Pace{16s};
    case 16:
        return Pace{500ms};
    case 17:
        // The fast modes take several positions at a time, so the vehicle still moves only about
        // once a second: 4 positions every 1000 ms here, 32 every 992 ms in mode 20.
        return Pace{4 * 250ms, 4};
    case 18:
        return Pace{8 * 125ms, 8};
    case 19:
        return Pace{16 * 62ms, 16};
    case 20:
        return Pace{32 * 31ms, 32};
    default:
        return Pace{1s};
    }
}

} // namespace

TrackPlayer::TrackPlayer()
{
    timer.callOnTimeout(this, &TrackPlayer::step);
}

void TrackPlayer::Open(const GIS_CAR_PIN& car)
{
    Close();
    open = true;
    mode = Stopped;
    vehicle.car = car;
    vehicle.car.state = CarState::OnLine;
}

void TrackPlayer::Close()
{
    open = playing = false;
    runTimer();
    lookup.cancel();
    // A stop source can't be used again once stopped, so the next vehicle gets a new one.
    std::exchange(leaving, {}).request_stop();
    vehicle = {};
    // A fresh TrackLine also takes a new revision, by which TrackDrawing notices that its cache is
    // of another track.
    line = {};
    area = {};
    complete = false;
    awaited.reset();
    waiting.clear();
    last = {};
    drift = DriftFilter(true);
    time = 0;
    emit changed();
}

// Frames

void TrackPlayer::Input(QByteArrayView frame)
{
    constexpr size_t batch = 500;
    if (!open)
        return;
    complete = frame.isEmpty();
    if (complete)
        return takeArrived();
    if (const auto position = ReadTrackPosition(frame)) {
        if (!HasPlace(*position) || (last.isValid() && !takes(*position)))
            return;
        last = *position;
        waiting.emplace(last.time, last);
        if (waiting.size() >= batch)
            takeArrived();
    } else if (const auto alarm = ReadTrackAlarm(frame); alarm && alarm->hasPlace) {
        // Filed under the time of the last position, not its own, because show looks alarms up by
        // the time of the position it shows.
        line.alarms.emplace(last.isValid() ? last.time : alarm->time, *alarm);
    }
}

/// Whether a position belongs to the track. When it shows that others were judged wrongly, they change
/// places.
bool TrackPlayer::takes(const PuGpsInfo_t& position)
{
    constexpr qint64 year = 365 * 86400 * 1'000'000LL;
    if (!drift.Accepts(last, position))
        return false;
    const bool onlyOne = line.positions.empty() && waiting.size() == 1;
    // Only the previous position is taken back: when time runs backwards, or when the very first
    // is followed by a gap of over a year. One at 0 followed by one 400 days later is dropped.
    if (position.time < last.time || (onlyOne && position.time - last.time > year)) {
        waiting.erase(last.time); // its clock was wrong
        if (line.positions.erase(last.time))
            line.revision = TrackLine::nextRevision();
    }
    for (const PuGpsInfo_t& dropped : drift.GetVindicated())
        waiting.emplace(dropped.time, dropped);
    drift = DriftFilter(true);
    return true;
}

void TrackPlayer::takeArrived()
{
    if (!waiting.empty()) {
        const bool first = line.positions.empty();
        for (const auto& [itsTime, gps] : waiting)
            area.UionPoint({gps.signedLng(), gps.signedLat()});
        // merge leaves behind positions whose time the line already has, and clear then drops
        // them, so the first to come is kept.
        line.positions.merge(waiting);
        waiting.clear();
        if (first)
            show(line.positions.begin()->second, false);
        emit changed();
        emit arrived(first);
    }
    if (awaited && !line.positions.empty() && (complete || awaited->time <= line.positions.rbegin()->first))
        go(*awaited);
}

// Playing

void TrackPlayer::Play()
{
    playing = true;
    awaited.reset();
    SetMode(Normal);
    if (!line.positions.empty())
        show(line.positions.begin()->second, true);
}

void TrackPlayer::Stop()
{
    playing = false;
    awaited.reset();
    if (!line.positions.empty())
        time = line.positions.begin()->first;
    SetMode(Stopped);
}

void TrackPlayer::SetMode(int newMode)
{
    mode = newMode;
    runTimer();
    emit changed();
}

void TrackPlayer::runTimer()
{
    const std::optional<Pace> pace = paceOf(mode);
    if (playing && pace)
        timer.start(pace->interval);
    else
        timer.stop();
}

void TrackPlayer::step()
{
    if (line.positions.empty())
        return;
    if (awaited)
        return takeArrived();
    // Fewer positions than a batch may be waiting, so they are fetched before the track counts as
    // used up.
    if (time == line.positions.rbegin()->first)
        takeArrived();
    auto next = line.positions.upper_bound(time);
    if (next == line.positions.end()) {
        if (complete)
            end();
        return;
    }
    // The timer runs only in modes with a pace, so paceOf has a value here. In mode 18 the vehicle
    // goes to the eighth position after the present one, or to the last if fewer are left.
    for (int i = paceOf(mode)->positions; i > 1 && std::next(next) != line.positions.end(); --i)
        ++next;
    show(next->second, false);
}

void TrackPlayer::end()
{
    Stop();
    emit ended();
}

/// Positions count by their seconds, as lists and time lines show them.
bool TrackPlayer::go(Goal goal)
{
    constexpr qint64 second = 1'000'000;
    // Must come before takeArrived below, which would otherwise call go again for the old goal.
    // The goal is a copy, so it survives this even when it came from awaited.
    awaited.reset();
    const qint64 begin = goal.time / second * second;
    const auto isAfter = [begin](const auto& positions) {
        return positions.empty() || begin > positions.rbegin()->first;
    };
    if (isAfter(line.positions) && !isAfter(waiting))
        takeArrived();
    const bool isAfterAll = isAfter(line.positions);
    if (open && !complete && isAfterAll) {
        awaited = goal;
        return false;
    }
    // Worked out before playing is set below, as that would make ShowsVehicle true.
    const bool mayStay = goal.mayEnd || ShowsVehicle(); // who begins to follow something else is to be seen
    if (line.positions.empty() || (goal.time == time && mayStay))
        return false;
    if (isAfterAll && goal.mayEnd) {
        end();
        return true;
    }
    // Looks for the last position in or before the wanted second: for 10.2 s and positions at 9.0,
    // 10.7 and 12.0 s it is 10.7. If even the first one is later, that one is shown, but playing
    // is not set.
    auto found = line.positions.lower_bound(begin + second);
    if (found != line.positions.begin()) {
        --found;
        playing = true;
        runTimer();
    }
    if (found->first == time && !goal.mayEnd && mayStay)
        return false;
    show(found->second, goal.isWanted);
    return true;
}

/// When what it follows jumps, the operator chose another moment.
bool TrackPlayer::Follow(qint64 moment)
{
    constexpr qint64 longestStep = 10'000'000;
    // From 60 s to 65 s is ordinary following; a jump to 75 s, or back to 45 s, counts as wanted.
    const bool isWanted = std::abs(moment - std::exchange(followed, moment)) > longestStep;
    return go({moment, false, isWanted});
}

void TrackPlayer::show(const PuGpsInfo_t& position, bool wanted)
{
    const PointD from = vehicle.Place();
    const DeviceId id = vehicle.car.gps.PUID;
    vehicle.car.gps = position;
    // Positions from frames have no id, so the vehicle's own is put back.
    vehicle.car.gps.PUID = id;
    time = position.time;
    vehicle.car.state = line.alarms.contains(time) ? CarState::Alarm : CarState::OnLine;
    findAddress();
    emit changed();
    emit moved(from, wanted);
}

/// One request at a time, however fast the vehicle goes.
void TrackPlayer::findAddress()
{
    const GIS_LIB_OPTION options = CTamselApp::GetInstance().GetOptions();
    if (options.addressMode == GIS_LIB_OPTION::coordinatesOnly || lookup.isRunning())
        return;
    const PointD place = vehicle.Place();
    // The first function works on copies and leaves the player alone; its token belongs to the
    // present vehicle, so Close can ask it to stop. If the vehicle has gone on meanwhile, the
    // second function asks again for the new place.
    lookup.start(
        [place, service = options.addressService, stop = leaving.get_token()] {
            constexpr int limit = 3000;
            const auto parse = GisCreateAddressParse(service, limit, limit, limit, stop);
            GisOpenParseURL(parse.get(), place.x, place.y);
            return GisGetParseAddress(parse.get());
        },
        [this, place](const QString& address) {
            vehicle.car.address = address;
            emit changed();
            if (vehicle.Place().compareTo(place) != 0)
                findAddress();
        });
}
