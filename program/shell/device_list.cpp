#include "program/shell/device_list.h"

#include <mutex>

int CManageList::AddNode(DEVICE_NODE node)
{
    std::lock_guard lock(mutex);
    const int position = first + int(nodes.size());
    if (const DeviceId& id = node.device.GUID; !id.isEmpty()) {
        byId.emplace(id, position); // the first of an id stays
        byDevice[id.device()].push_back(position);
    }
    nodes.push_back(std::move(node));
    return position;
}

void CManageList::RemoveAll()
{
    std::lock_guard lock(mutex);
    first += int(nodes.size());
    nodes.clear();
    byId.clear();
    byDevice.clear();
}

std::optional<DEVICE_NODE> CManageList::GetNodeAt(int position) const
{
    std::shared_lock lock(mutex);
    if (position < first || position - first >= int(nodes.size()))
        return {};
    return at(position);
}

std::optional<DEVICE_NODE> CManageList::FindNodeById(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    const auto found = byId.find(id);
    if (found == byId.end())
        return {};
    return at(found->second);
}

const std::vector<int>& CManageList::positionsOf(const DeviceId& id) const
{
    static const std::vector<int> none;
    const auto found = byDevice.find(id.device());
    return found == byDevice.end() ? none : found->second;
}

std::optional<DEVICE_NODE> CManageList::GetDeviceNode(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    for (const int position : positionsOf(id)) {
        if (at(position).kind == DeviceNodeKind::Device)
            return at(position);
    }
    return {};
}

std::vector<DEVICE_NODE> CManageList::GetDeviceNodes(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    std::vector<DEVICE_NODE> found;
    for (const int position : positionsOf(id))
        found.push_back(at(position));
    return found;
}

std::vector<VideoRequest> CManageList::GetVideoRequests(std::optional<bool> onLine) const
{
    std::shared_lock lock(mutex);
    std::vector<VideoRequest> found;
    for (const DEVICE_NODE& node : nodes) {
        if (node.kind == DeviceNodeKind::Device && (!onLine || node.device.State == *onLine))
            found.push_back(node.device);
    }
    return found;
}

bool CManageList::HasLocks(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    for (const int position : positionsOf(id)) {
        const VideoRequest& channel = at(position).device;
        if (channel.GUType == ChannelType::Locks && channel.State &&
            (channel.may(DeviceRight::Seal) || channel.may(DeviceRight::Unseal)))
            return true;
    }
    return false;
}

bool CManageList::SetDeviceState(const DeviceId& id, bool onLine)
{
    std::lock_guard lock(mutex);
    const std::vector<int>& positions = positionsOf(id);
    for (const int position : positions)
        at(position).device.State = onLine;
    return !positions.empty();
}

std::vector<DEVICE_NODE> CManageList::TakeOnlineNodes()
{
    std::lock_guard lock(mutex);
    std::vector<DEVICE_NODE> taken;
    for (DEVICE_NODE& node : nodes) {
        if (!std::exchange(node.device.State, false))
            continue;
        taken.push_back(node);
    }
    return taken;
}
