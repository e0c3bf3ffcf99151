#pragma once

#include <vector>

#include "netclient/session/session.h"
#include "support/records/device_node.h"

/// The children of a domain or area, a device directly before its channels. Without an id: the root of the
/// tree, followed by its children.
KESTRILO_EXPORT Answer<std::vector<DEVICE_NODE>>
GetDeviceList(LibInstance& instance, const QString& parentId = {},
              DeviceNodeKind parent = DeviceNodeKind::Domain);

/// The last known position of each of these devices that has one, in any number.
KESTRILO_EXPORT Answer<std::vector<PuGpsInfo_t>> GetEndGpsInfo(LibInstance& instance,
                                                               const std::vector<DeviceId>& devices);

/// What the platform notes about a vehicle: lines of a key, a colon and a value, each ended by CR LF.
KESTRILO_EXPORT Answer<QString> QueryGuidRemark(LibInstance& instance, const VideoRequest& device);

/// Address of the platform server at which a device is registered, from which it fetches firmware.
KESTRILO_EXPORT Answer<QString> GetFtpIP(LibInstance& instance, const VideoRequest& device);
