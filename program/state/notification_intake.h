#pragma once

#include <chrono>
#include <deque>

#include <QTimer>

#include "netclient/session/session.h"
#include "program/state/event_dispatcher.h"
#include "program/state/fleet_state.h"

/// Brings what the platform pushes from the client library to the windows:
///
///     alarms     AlarmLinkage -> EventDispatcher -> windows
///     positions  FleetState -> windows
///
/// One event and five positions are shown every 200 ms, so that an operator can follow. When more than five
/// seconds' worth waits, as many as fit into 4 ms of each frame. Lives on the GUI thread.
class NotificationIntake : public QObject
{
    Q_OBJECT

public:
    NotificationIntake(LibInstance& library, FleetState& fleet, AlarmLinkage& linkage,
                       EventDispatcher& dispatcher);

    /// Asks the platform for its pushes, again and again until it agrees; after a regained connection this
    /// happens by itself.
    void subscribe();
    /// Whether the progress of firmware upgrades is pushed too.
    void setUpgradesWanted(bool wanted);

    /// Whether the device list is complete. Until then alarms and positions wait; notices about the
    /// connection do not. A regained connection clears it: the devices are loaded anew, then it is to be set
    /// again.
    void setReady(bool ready);
    bool isReady() const { return ready; }

    /// The user signed out: forgets everything that waits.
    void reset();

signals:
    /// The platform refuses to push, or does not answer; it is asked again. Then that it agreed.
    void subscriptionFailed(KestriloResult result);
    void subscribed();
    /// It agreed for the first time, or after pushes may have got lost: nobody told what happened before.
    void resumed();

    void upgradeProgress(const PuUpgradeInfo_t& progress);
    /// The platform's petrol stations changed.
    void stationsChanged();

private:
    void takeAlarms();
    void takePositions(size_t most);
    void handle(AlarmInfo alarm);
    void wake();
    void tick();

    LibInstance& library;
    FleetState& fleet;
    AlarmLinkage& linkage;
    EventDispatcher& dispatcher;

    bool ready = false;
    bool stationsPending = false;
    std::deque<AlarmInfo> early; ///< alarms that wait for the device list

    QTimer timer; ///< runs while something waits to be shown
    std::chrono::milliseconds lastBeat{0};
    bool hurryEvents = false; ///< until nothing waits any more
    bool hurryPositions = false;

    BackgroundRequest subscription;
    bool isPushing = false; ///< since the platform agreed, as far as we know
    bool upgradesWanted = false;
    bool subscribesAgain = false; ///< the wish changed while the platform was asked
    QTimer retry;
};
