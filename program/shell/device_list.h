#pragma once

#include <deque>
#include <optional>
#include <shared_mutex>
#include <unordered_map>
#include <vector>

#include "support/records/device_node.h"

/// Every domain, area, device and channel of the platform, as the device tree found them. Any thread may ask;
/// answers are copies. Where an id is asked for, a channel's id names its device too.
class CManageList
{
public:
    /// Returns the node's position, by which trees name it: above 0, and never given again after RemoveAll.
    int AddNode(DEVICE_NODE node);
    void RemoveAll();

    std::optional<DEVICE_NODE> GetNodeAt(int position) const;
    /// The node of exactly this GUID.
    std::optional<DEVICE_NODE> FindNodeById(const DeviceId& id) const;
    /// The device itself.
    std::optional<DEVICE_NODE> GetDeviceNode(const DeviceId& id) const;
    /// The device and its channels, in the order in which they were added.
    std::vector<DEVICE_NODE> GetDeviceNodes(const DeviceId& id) const;
    /// Every device, or those on line or off line.
    std::vector<VideoRequest> GetVideoRequests(std::optional<bool> onLine = {}) const;
    /// Whether the device has locks on line that the user may seal or unseal.
    bool HasLocks(const DeviceId& id) const;

    /// Marks a device and its channels on line or off line; false when there are none.
    bool SetDeviceState(const DeviceId& id, bool onLine);
    /// Marks everything off line and returns what was on line before.
    std::vector<DEVICE_NODE> TakeOnlineNodes();

private:
    const std::vector<int>& positionsOf(const DeviceId& id) const;
    const DEVICE_NODE& at(int position) const { return nodes[size_t(position - first)]; }
    DEVICE_NODE& at(int position) { return nodes[size_t(position - first)]; }

    mutable std::shared_mutex mutex;
    std::deque<DEVICE_NODE> nodes;
    int first = 1; ///< position of the first node
    std::unordered_map<DeviceId, int> byId;
    std::unordered_map<DeviceId, std::vector<int>> byDevice;
};
