#include "program/state/notification_intake.h"

#include <QDeadlineTimer>

#include "program/state/alarm_family.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {
constexpr auto beat = 200ms; ///< between two events, and between five positions and the next
constexpr auto frame = 16ms;
constexpr auto shareOfFrame = 4ms;
constexpr int positionsPerBeat = 5;

constexpr size_t beatsInFiveSeconds = 5s / beat;
constexpr size_t calmEvents = beatsInFiveSeconds;
constexpr size_t calmPositions = beatsInFiveSeconds * positionsPerBeat;

/// The rest stays in the library, which keeps only each vehicle's newest when there are too many.
constexpr size_t mostPositions = 10'000;
} // namespace

NotificationIntake::NotificationIntake(LibInstance& library, FleetState& fleet, AlarmLinkage& linkage,
                                       EventDispatcher& dispatcher)
    : library(library), fleet(fleet), linkage(linkage), dispatcher(dispatcher)
{
    connect(&library, &LibInstance::alarmsWaiting, this, &NotificationIntake::takeAlarms);
    connect(&library, &LibInstance::positionsWaiting, this, &NotificationIntake::wake);
    connect(&fleet, &FleetState::positionsWaiting, this, &NotificationIntake::wake);
    connect(&library, &LibInstance::upgradesWaiting, this, [this] {
        while (const auto progress = GetUpdateInfo(this->library))
            emit upgradeProgress(*progress);
    });
    connect(&library, &LibInstance::fixedPointsChanged, this, [this] {
        stationsPending = !ready;
        if (ready)
            emit stationsChanged();
    });
    connect(&linkage, &AlarmLinkage::deviceWentOffLine, this, [this](const DeviceId& device) {
        takePositions(SIZE_MAX); // those in the library are out of date too
        this->fleet.PurgeVehicleGps(device);
    });
    connect(&dispatcher, &EventDispatcher::connectionLost, this, [this] {
        isPushing = false;
        takePositions(SIZE_MAX);
        this->fleet.ResetGpsData();
    });
    connect(&dispatcher, &EventDispatcher::connectionRegained, this, &NotificationIntake::subscribe);

    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, &NotificationIntake::tick);
    retry.setSingleShot(true);
    connect(&retry, &QTimer::timeout, this, &NotificationIntake::subscribe);
}

void NotificationIntake::subscribe()
{
    retry.stop();
    subscribesAgain = false;
    const int kinds = NotifyAlarms | NotifyPositions | (upgradesWanted ? NotifyUpgrades : 0);
    subscription.start([&library = library, kinds] { return SubNotifyInfo(library, kinds); },
                       [this](KestriloResult result) {
                           if (subscribesAgain) {
                               subscribe();
                           } else if (result == KestriloResult::Ok) {
                               if (!std::exchange(isPushing, true))
                                   emit resumed();
                               emit subscribed();
                           } else {
                               isPushing = false;
                               retry.start(1s);
                               emit subscriptionFailed(result);
                           }
                       });
}

void NotificationIntake::setUpgradesWanted(bool wanted)
{
    if (std::exchange(upgradesWanted, wanted) == wanted)
        return;
    if (subscription.isRunning())
        subscribesAgain = true; // two requests could overtake each other
    else if (IsLoggedIn(library))
        subscribe();
}

void NotificationIntake::setReady(bool nowReady)
{
    ready = nowReady;
    if (!ready)
        return;
    for (AlarmInfo& alarm : std::exchange(early, {}))
        handle(std::move(alarm));
    if (std::exchange(stationsPending, false))
        emit stationsChanged();
    wake();
}

void NotificationIntake::reset()
{
    ready = false;
    stationsPending = false;
    early.clear();
    dispatcher.clear();
    linkage.reset();
    while (GetAlarmInfo(library)) {
    }
    takePositions(SIZE_MAX);
    fleet.ResetGpsData();
    subscription.cancel();
    isPushing = upgradesWanted = subscribesAgain = false;
    retry.stop();
    timer.stop();
}

void NotificationIntake::takeAlarms()
{
    while (auto alarm = GetAlarmInfo(library)) {
        const AlarmFamily family = familyOf(alarm->kind);
        if (family == AlarmFamily::Connection || family == AlarmFamily::SessionEnd) {
            ready = false;
            if (alarm->kind != AlarmKind::ConnectionRegained) {
                // What came before is out of date.
                early.clear();
                dispatcher.clear();
            }
            handle(std::move(*alarm));
        } else if (ready) {
            handle(std::move(*alarm));
        } else {
            early.push_back(std::move(*alarm));
        }
    }
}

void NotificationIntake::handle(AlarmInfo alarm)
{
    if (auto event = linkage.handle(std::move(alarm))) {
        dispatcher.add(std::move(*event));
        wake();
    }
}

void NotificationIntake::takePositions(size_t most)
{
    while (fleet.waiting() < most) {
        const auto position = GetGpsInfo(library);
        if (!position)
            return;
        fleet.add(*position);
    }
}

void NotificationIntake::wake()
{
    if (!timer.isActive())
        timer.start(0);
}

void NotificationIntake::tick()
{
    if (ready)
        takePositions(mostPositions);
    const auto positionsWaiting = [this] { return ready ? fleet.waiting() : 0; };

    if (Clock::steady() - lastBeat >= beat) {
        lastBeat = Clock::steady();
        dispatcher.DispatchEvents();
        // A vehicle's positions are seen one after the other.
        DeviceId shown;
        for (int count = 0; count < positionsPerBeat && positionsWaiting() && fleet.nextVehicle() != shown;) {
            const DeviceId next = fleet.nextVehicle();
            if (!fleet.showNext())
                continue;
            shown = next;
            ++count;
        }
    }

    hurryEvents = dispatcher.waiting() > (hurryEvents ? 0 : calmEvents);
    hurryPositions = positionsWaiting() > (hurryPositions ? 0 : calmPositions);
    const QDeadlineTimer end(shareOfFrame);
    while ((hurryEvents || hurryPositions) && !end.hasExpired()) {
        if (hurryEvents)
            dispatcher.DispatchEvents();
        if (hurryPositions)
            fleet.showNext();
        hurryEvents = hurryEvents && dispatcher.waiting();
        hurryPositions = hurryPositions && positionsWaiting();
    }

    if (hurryEvents || hurryPositions)
        timer.start(frame);
    else if (dispatcher.waiting() || positionsWaiting())
        timer.start(std::max(0ms, lastBeat + beat - Clock::steady()));
}
