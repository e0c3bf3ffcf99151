#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "support/records/station_node.h"

/// Every domain, area and petrol station of the platform, as their tree found them. Any thread may ask;
/// answers are copies. Only stations in use are given, except by position and by FindStation.
class CManageStationList
{
public:
    /// Returns the node's position, by which trees name it: above 0, and never given again after RemoveAll.
    int AddStation(StationNode node);
    void RemoveAll();

    std::optional<StationNode> GetStationAt(int position) const;
    /// A station by its code.
    std::optional<StationNode> FindStation(const QString& identifier) const;
    /// Name of the station to which a lock card belongs; empty when there is none.
    QString GetStationName(const QString& lockCard) const;
    /// By their codes; nothing when the area is unknown.
    std::optional<std::vector<StationNode>> GetStationsOfArea(const QString& areaId) const;
    /// The first by area and code.
    std::optional<StationNode> GetFirstStation() const;

private:
    mutable std::mutex mutex;
    std::vector<StationNode> nodes;
    int first = 1;                                       ///< position of the first node
    std::map<QString, std::map<QString, size_t>> byArea; ///< area id, code: index of the node
    std::unordered_map<QString, size_t> byCard;
};
