#include "program/state/device_list.h"

#include <mutex>

void DeviceNodes::add(DEVICE_NODE node)
{
    if (const DeviceId& id = node.device.GUID; !id.isEmpty()) {
        const int index = int(all.size());
        byId.emplace(id, index); // the first of an id stays
        byDevice[id.device()].push_back(index);
    }
    all.push_back(std::move(node));
}

int CManageList::AddNode(DEVICE_NODE node)
{
    std::lock_guard lock(mutex);
    nodes.add(std::move(node));
    return first + int(nodes.all.size()) - 1;
}

void CManageList::BeginReplace()
{
    std::lock_guard lock(mutex);
    news.emplace();
}

int CManageList::Replace(DeviceNodes& next)
{
    std::lock_guard lock(mutex);
    first += int(nodes.all.size());
    std::swap(nodes, next);
    if (news) {
        for (const auto& [device, onLine] : *news)
            setState(device, onLine);
        news.reset();
    }
    return first;
}

void CManageList::RemoveAll()
{
    DeviceNodes none;
    Replace(none);
}

std::optional<DEVICE_NODE> CManageList::GetNodeAt(int position) const
{
    std::shared_lock lock(mutex);
    const int index = position - first;
    if (index < 0 || index >= int(nodes.all.size()))
        return {};
    return at(index);
}

std::optional<DEVICE_NODE> CManageList::FindNodeById(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    const auto found = nodes.byId.find(id);
    if (found == nodes.byId.end())
        return {};
    return at(found->second);
}

const std::vector<int>& CManageList::indexesOf(const DeviceId& id) const
{
    static const std::vector<int> none;
    const auto found = nodes.byDevice.find(id.device());
    return found == nodes.byDevice.end() ? none : found->second;
}

std::optional<DEVICE_NODE> CManageList::GetDeviceNode(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    for (const int index : indexesOf(id)) {
        if (at(index).kind == DeviceNodeKind::Device)
            return at(index);
    }
    return {};
}

std::vector<DEVICE_NODE> CManageList::GetDeviceNodes(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    std::vector<DEVICE_NODE> found;
    for (const int index : indexesOf(id))
        found.push_back(at(index));
    return found;
}

std::vector<VideoRequest> CManageList::GetVideoRequests(std::optional<bool> onLine) const
{
    std::shared_lock lock(mutex);
    std::vector<VideoRequest> found;
    for (const DEVICE_NODE& node : nodes.all) {
        if (node.kind == DeviceNodeKind::Device && (!onLine || node.device.State == *onLine))
            found.push_back(node.device);
    }
    return found;
}

bool CManageList::HasLocks(const DeviceId& id) const
{
    std::shared_lock lock(mutex);
    for (const int index : indexesOf(id)) {
        const VideoRequest& channel = at(index).device;
        if (channel.GUType == ChannelType::Locks && channel.State &&
            (channel.may(DeviceRight::Seal) || channel.may(DeviceRight::Unseal)))
            return true;
    }
    return false;
}

bool CManageList::SetDeviceState(const DeviceId& id, bool onLine)
{
    std::lock_guard lock(mutex);
    if (news)
        news->insert_or_assign(id.device(), onLine);
    return setState(id, onLine);
}

bool CManageList::setState(const DeviceId& id, bool onLine)
{
    const std::vector<int>& indexes = indexesOf(id);
    for (const int index : indexes)
        at(index).device.State = onLine;
    return !indexes.empty();
}

std::vector<DEVICE_NODE> CManageList::TakeOnlineNodes()
{
    std::lock_guard lock(mutex);
    std::vector<DEVICE_NODE> taken;
    taken.reserve(nodes.all.size()); // growing would move 100,000 large records again and again
    for (DEVICE_NODE& node : nodes.all) {
        if (!std::exchange(node.device.State, false))
            continue;
        taken.push_back(node);
    }
    return taken;
}
