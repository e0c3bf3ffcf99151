#pragma once

#include <optional>

#include "program/state/device_list.h"

class QMimeData;

/// A node of a device tree on its way into a window: a channel that is to be shown, or a vehicle.
QMimeData* dragNode(const DeviceId& node);
/// The node as the device list knows it now; nothing when something else is dragged.
std::optional<VideoRequest> draggedNode(const QMimeData* data, const CManageList& devices);
