#pragma once

#include <deque>
#include <optional>
#include <shared_mutex>
#include <unordered_map>
#include <vector>

#include "support/records/device_node.h"

/// Nodes and the ways to find them.
struct DeviceNodes
{
    std::deque<DEVICE_NODE> all;
    std::unordered_map<DeviceId, int> byId; ///< index in all
    std::unordered_map<DeviceId, std::vector<int>> byDevice;

    void add(DEVICE_NODE node);
};

/// Every domain, area, device and channel of the platform, as the device tree found them. Any thread may ask;
/// answers are copies. Where an id is asked for, a channel's id names its device too.
class CManageList
{
public:
    /// Returns the node's position, by which trees name it: above 0, and never given again.
    int AddNode(DEVICE_NODE node);
    /// From now on remembers which states are told: the nodes that Replace() will bring may be older.
    void BeginReplace();
    /// Exchanges all nodes for these, at once. Their positions follow that of the first, which is returned.
    int Replace(DeviceNodes& next);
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
    const std::vector<int>& indexesOf(const DeviceId& id) const;
    bool setState(const DeviceId& id, bool onLine);
    const DEVICE_NODE& at(int index) const { return nodes.all[size_t(index)]; }
    DEVICE_NODE& at(int index) { return nodes.all[size_t(index)]; }

    mutable std::shared_mutex mutex;
    DeviceNodes nodes;
    int first = 1; ///< position of the first node
    /// States told since BeginReplace().
    std::optional<std::unordered_map<DeviceId, bool>> news;
};
