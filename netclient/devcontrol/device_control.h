#pragma once

#include "netclient/session/session.h"
#include "support/records/device_node.h"

/// What one device is told to do. The calls return when it has answered.

/// Switches an output of a device. Without waiting, Ok only says that the command is on its way.
KESTRILO_EXPORT KestriloResult IoControl(LibInstance& instance, const VideoRequest& output, bool on,
                                         bool wait = true);

/// Has a device show a text. What the purpose means is the device's business.
KESTRILO_EXPORT KestriloResult SetPUMessage(LibInstance& instance, const VideoRequest& device,
                                            const QString& message, int purpose);

KESTRILO_EXPORT KestriloResult PUReboot(LibInstance& instance, const VideoRequest& device);

/// Asks the platform to bring a device on line.
KESTRILO_EXPORT KestriloResult NotifyPUOnline(LibInstance& instance, const VideoRequest& device, int mode);
/// Has a device end its connection to the platform.
KESTRILO_EXPORT KestriloResult NotifyPULogOut(LibInstance& instance, const VideoRequest& device);
