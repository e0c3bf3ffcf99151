#include "program/state/waiting_drivers.h"

#include "program/state/event_dispatcher.h"
#include "program/state/vehicle_locks.h"

namespace {
LockSelection sealedOf(const ELockState& state)
{
    LockSelection sealed{};
    for (size_t i = 0; i < sealed.size(); ++i)
        sealed[i] = state.seal(i) == Sealed;
    return sealed;
}

auto isOf(const DeviceId& vehicle)
{
    return [id = vehicle.device()](const WaitingDriver& driver) { return driver.card.PUID.device() == id; };
}
} // namespace

bool isServed(const LockSelection& sealed, const ELockState& now)
{
    for (size_t i = 0; i < sealed.size(); ++i) {
        if (sealed[i] && now.seal(i) == Unsealed)
            return true;
    }
    return now.state == Unsealed && sealedOf(now) == LockSelection();
}

WaitingDrivers::WaitingDrivers(VehicleLocks& locks, const EventDispatcher& events) : locks(locks)
{
    connect(&events, &EventDispatcher::lockControl, this,
            [this](const AlarmEvent& event) { take(event.alarm); });
    connect(&locks, &VehicleLocks::changed, this, &WaitingDrivers::look);
}

const WaitingDriver* WaitingDrivers::find(const DeviceId& vehicle) const
{
    const auto driver = std::ranges::find_if(drivers, isOf(vehicle));
    return driver == drivers.end() ? nullptr : &*driver;
}

void WaitingDrivers::clear()
{
    drivers.clear();
    emit changed();
}

void WaitingDrivers::take(const AlarmInfo& card)
{
    const LockReport* known = locks.find(card.PUID);
    const ELockState& now = card.lock.isKnown() || !known ? card.lock : known->state;
    WaitingDriver driver{card, sealedOf(now), now.isKnown()};
    if (isServed(driver.sealed, now)) { // he needs nobody
        if (std::erase_if(drivers, isOf(card.PUID)))
            emit changed();
        return;
    }
    driver.watch = locks.watch(card.PUID);

    const auto listed = std::ranges::find_if(drivers, isOf(card.PUID));
    if (listed == drivers.end())
        drivers.push_back(driver);
    else
        *listed = driver;
    emit changed();
    emit came(card.PUID.device());
}

void WaitingDrivers::look(const DeviceId& vehicle)
{
    const auto driver = std::ranges::find_if(drivers, isOf(vehicle));
    if (driver == drivers.end())
        return;
    const LockReport* known = locks.find(vehicle);
    if (!known) {
        if (std::exchange(driver->isFromBefore, true))
            return;
    } else if (isServed(driver->sealed, known->state)) {
        drivers.erase(driver);
    } else {
        if (!driver->isSealedKnown) {
            driver->isSealedKnown = known->state.isKnown();
            driver->sealed = sealedOf(known->state);
        }
        return;
    }
    emit changed();
}
