#pragma once

#include <algorithm>
#include <deque>

#include "demo/fleet/drives.h"

struct DemoOptions;

namespace demo {

enum RecordType
{
    BySchedule = 1,
    ByHand = 2,
    ByAlarm = 4,
    AllRecords = 7
};

/// Who holds a recording.
enum class Keeper
{
    Recorder, ///< in the vehicle
    Storage
};

/// A piece of a recording, in seconds since 1970; the next one may begin at its end.
struct Recording
{
    qint64 start = 0;
    qint64 end = 0;
    int type = BySchedule;
};

struct Snapshot
{
    qint64 time = 0; ///< seconds since 1970
    int number = 1;  ///< among those of the camera in this second
    auto operator<=>(const Snapshot&) const = default;
};

struct AlarmEvent
{
    qint64 time = 0;
    int device = 0;
    int alarmType = 0; ///< as in pushes
    bool begins = true;
    QByteArray channel; ///< its three characters
    int minutes = 0;    ///< of parking
};

/// The first event at or after a time.
template <typename Event>
auto firstAt(const std::deque<Event>& events, qint64 time)
{
    return std::lower_bound(events.begin(), events.end(), time,
                            [](const Event& event, qint64 at) { return event.time < at; });
}

struct ActionEvent
{
    qint64 time = 0;
    QString user;   ///< who ordered it; empty: the centre did it by itself
    int device = 0; ///< whose alarm it was, and on which it was done
    QByteArray channel;
    int type = 0; ///< as in the log
    int subtype = 0;
    QString parameter;
    bool isDone = true;
};

struct LoginEvent
{
    qint64 time = 0;
    QString user;
    QString address;
    bool isLogin = true;
};

/// All that the platform remembers: the two weeks before it started, made up the same way whenever it is
/// started, and what has happened since. File lists, recorded media, positions and the centre's logs come
/// from here, so that they tell of the same things.
///
/// Cameras are recorded by schedule from 6 to 22 o'clock in files of an hour, and for two minutes around
/// every alarm at any time. The first vehicle is recorded every day, the others missed one now and then
/// until some days ago, and all miss some stretches. Positions are recorded day and night.
class Past
{
public:
    /// On a lively platform vehicles go on driving as they did; else they stand where they are.
    Past(const Fleet& fleet, Drives& drives, const DemoOptions& options);

    static constexpr qint64 length = 14 * 86400;
    qint64 beginning() const { return first; }

    // --- Where vehicles were ---

    /// With the faults that positions have: without a fix, or far away for a second. Without a fix too for a
    /// device that is no vehicle.
    Whereabouts whereabouts(int device, qint64 second);
    /// Some recorders keep no positions.
    static bool hasPositions(int vehicle) { return vehicle % 12 != 8; }
    /// A test has moved it.
    void vehicleMoved(int vehicle, const DeviceState& before);

    // --- What is recorded ---

    /// The pieces that touch a stretch of time, in order, of a channel or, with "000", of any of the
    /// device's.
    std::vector<Recording> recordings(Keeper keeper, const QString& GUID, qint64 from, qint64 to,
                                      int types = AllRecords);
    /// Each camera takes one now and then by schedule, and three at every alarm.
    std::vector<Snapshot> snapshots(const QString& GUID, qint64 from, qint64 to);
    /// One that was ordered; its time.
    qint64 addSnapshot(const QString& GUID);
    /// The vehicle's recorder has a fault and refuses everything.
    static bool isRecorderBroken(int device) { return device % 12 == 10; }

    // --- What happened: in order, and an event keeps its place in the list ---

    const std::deque<AlarmEvent>& alarms();
    const std::deque<ActionEvent>& actions();
    const std::deque<LoginEvent>& logins();
    void add(AlarmEvent event) { alarmEvents.push_back(std::move(event)); }
    void add(ActionEvent event) { actionEvents.push_back(std::move(event)); }
    void add(LoginEvent event) { loginEvents.push_back(std::move(event)); }

private:
    using Minutes = std::array<quint8, 1440>; ///< of a day: the type of recording, or 0
    Minutes recordedMinutes(Keeper keeper, int device, const Channel& channel, qint64 day);
    bool isRecorded(Keeper keeper, int device, const Channel& channel) const;
    std::vector<AlarmEvent> pastAlarms();
    std::vector<ActionEvent> pastActions() const;
    std::vector<LoginEvent> pastLogins() const;

    const Fleet& fleet;
    Drives& drives;
    quint32 seed;
    bool isLively;
    int alarmsADay;
    int snapshotSeconds;
    qint64 started;
    qint64 first;

    bool hasPastAlarms = false, hasPastActions = false, hasPastLogins = false; ///< made when first asked for
    std::deque<AlarmEvent> alarmEvents;
    std::deque<ActionEvent> actionEvents;
    std::deque<LoginEvent> loginEvents;
    std::map<int, std::map<qint64, DeviceState>> moved;      ///< by vehicle: how it was until then
    std::map<QString, std::vector<qint64>> orderedSnapshots; ///< when they were taken
};

} // namespace demo
