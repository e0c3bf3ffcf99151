#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "support/records/station_node.h"

/// A domain, area or petrol station, and what it lies in.
struct StationItem
{
    StationNode node;
    int parent = -1; ///< index among all; -1 at the top
};
/// Parents stand before what lies in them.
using StationItems = std::vector<StationItem>;

/// Every domain, area and petrol station of the platform, as StationTree loaded them. GUI thread.
class CManageStationList
{
public:
    void Replace(StationItems items);
    void RemoveAll() { Replace({}); }
    const StationItems& items() const { return all; }

    /// A station by its code.
    std::optional<GIS_FIXED_POINT> FindStation(const QString& identifier) const;
    /// Name of the station to which a lock card belongs; empty when there is none.
    QString GetStationName(const QString& lockCard) const;
    /// The first that is in use.
    std::optional<GIS_FIXED_POINT> GetFirstStation() const;

private:
    StationItems all;
    std::unordered_map<QString, size_t> byCode;
    std::unordered_map<QString, size_t> byCard;
};
