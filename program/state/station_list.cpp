#include "program/state/station_list.h"

namespace {
bool inUse(const StationNode& node)
{
    return node.kind == StationNodeKind::Station && node.station.FixedType == 0;
}
} // namespace

int CManageStationList::AddStation(StationNode node)
{
    std::lock_guard lock(mutex);
    // The first of a code or card stays.
    byArea[node.AreaID].emplace(node.station.Identifier, nodes.size());
    byCard.emplace(node.station.LockCard, nodes.size());
    nodes.push_back(std::move(node));
    return first + int(nodes.size()) - 1;
}

void CManageStationList::RemoveAll()
{
    std::lock_guard lock(mutex);
    first += int(nodes.size());
    nodes.clear();
    byArea.clear();
    byCard.clear();
}

std::optional<StationNode> CManageStationList::GetStationAt(int position) const
{
    std::lock_guard lock(mutex);
    if (position < first || position - first >= int(nodes.size()))
        return {};
    return nodes[size_t(position - first)];
}

std::optional<StationNode> CManageStationList::FindStation(const QString& identifier) const
{
    if (identifier.isEmpty())
        return {};
    std::lock_guard lock(mutex);
    for (const auto& [area, stations] : byArea) {
        if (const auto found = stations.find(identifier); found != stations.end())
            return nodes[found->second];
    }
    return {};
}

QString CManageStationList::GetStationName(const QString& lockCard) const
{
    if (lockCard.isEmpty())
        return {};
    std::lock_guard lock(mutex);
    const auto found = byCard.find(lockCard);
    return found == byCard.end() ? QString() : nodes[found->second].station.SpecialityName;
}

std::optional<std::vector<StationNode>> CManageStationList::GetStationsOfArea(const QString& areaId) const
{
    std::lock_guard lock(mutex);
    const auto area = byArea.find(areaId);
    if (area == byArea.end())
        return {};
    std::vector<StationNode> found;
    for (const auto& [code, index] : area->second) {
        if (inUse(nodes[index]))
            found.push_back(nodes[index]);
    }
    return found;
}

std::optional<StationNode> CManageStationList::GetFirstStation() const
{
    std::lock_guard lock(mutex);
    for (const auto& [area, stations] : byArea) {
        for (const auto& [code, index] : stations) {
            if (inUse(nodes[index]))
                return nodes[index];
        }
    }
    return {};
}
