#pragma once

#include <memory>
#include <vector>

#include <QObject>

#include "netclient/devcontrol/locks.h"
#include "program/state/alarm_linkage.h"

class EventDispatcher;
class VehicleLocks;

/// A driver who holds his card to a lock and waits for the platform to unseal the vehicle.
struct WaitingDriver
{
    AlarmInfo card;         ///< the notice that told of it
    LockSelection sealed{}; ///< the locks that were then; none as long as that isn't known
    bool isSealedKnown = false;
    /// From before an outage: he may have been served meanwhile, and the vehicle sealed again.
    bool isFromBefore = false;
    std::shared_ptr<void> watch{}; ///< the vehicle's locks are to be known
};

/// Whether somebody who waited for these locks was served: one of them is open, or none is sealed any more.
bool isServed(const LockSelection& sealed, const ELockState& now);

/// The drivers who wait, one for each vehicle, in the order in which they came. One leaves when his vehicle's
/// locks say that he was served. What isn't known of them, as during an outage, settles nothing.
class WaitingDrivers : public QObject
{
    Q_OBJECT

public:
    WaitingDrivers(VehicleLocks& locks, const EventDispatcher& events);

    const std::vector<WaitingDriver>& all() const { return drivers; }
    /// Null when nobody waits there.
    const WaitingDriver* find(const DeviceId& vehicle) const;

    /// The user signs out.
    void clear();

signals:
    /// A driver holds his card to a lock, perhaps once more.
    void came(const DeviceId& vehicle);
    /// One came, left, or has waited since before an outage.
    void changed();

private:
    void take(const AlarmInfo& card);
    void look(const DeviceId& vehicle);

    VehicleLocks& locks;
    std::vector<WaitingDriver> drivers;
};
