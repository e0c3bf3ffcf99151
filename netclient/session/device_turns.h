#pragma once

#include <deque>
#include <unordered_map>

#include "netclient/session/calls.h"
#include "support/records/device_id.h"

/// Who may ask which device next.
class DeviceTurns
{
private:
    friend class DeviceTurn;
    std::mutex mutex;
    std::unordered_map<DeviceId, std::deque<WakeEvent*>> waiting; ///< the first of them has its turn
};

/// The right to ask a device, as long as this lives: one after the other, in the order in which they came.
class DeviceTurn
{
public:
    /// Waits for those before, or until the end of the call.
    DeviceTurn(DeviceTurns& turns, const DeviceId& device, const Call& call);
    ~DeviceTurn();
    DeviceTurn(const DeviceTurn&) = delete;
    DeviceTurn& operator=(const DeviceTurn&) = delete;

    /// Nobody ended the call before.
    explicit operator bool() const { return came.isSet(); }

private:
    DeviceTurns& turns;
    const DeviceId device;
    WakeEvent came;
};
