#pragma once

#include <vector>

#include "netclient/result.h"
#include "support/records/device_node.h"

/// Reads the answer to "DeviceListReq" while it is parsed: a whole fleet fits in one answer, a document in
/// memory would take many times its room.
Answer<std::vector<DEVICE_NODE>> readDeviceList(const QByteArray& document);
