#pragma once

#include "program/state/dunmarrow_app.h"

/// The cameras on line, in the order of the device tree.
inline std::vector<VideoRequest> camerasOnLine(const CDunmarrowApp& app)
{
    std::vector<VideoRequest> cameras;
    for (const DeviceTree::Node& place : app.deviceTree.nodes()) {
        const VideoRequest device = app.devices.GetNodeAt(place.position)->device;
        if (device.GUType == ChannelType::Video && device.State)
            cameras.push_back(device);
    }
    return cameras;
}
