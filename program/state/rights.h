#pragma once

#include "program/state/dunmarrow_app.h"

/// What the user may do, beyond what VideoRequest::may() tells of one device or channel.

/// Write to vehicles, and switch alarm outputs.
inline bool mayActOnDevices(const CDunmarrowApp& app)
{
    constexpr int guest = 3;
    return app.login.userRight != guest;
}
/// Seal or unseal a vehicle, whether it is on line or not.
inline bool mayUseLocks(const CDunmarrowApp& app, const DeviceId& vehicle, DeviceRight right)
{
    const auto locks = app.devices.FindNodeById(vehicle.device().channel(DeviceId::Locks));
    return locks && locks->device.may(right);
}
