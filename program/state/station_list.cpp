#include "program/state/station_list.h"

void CManageStationList::Replace(StationItems items)
{
    all = std::move(items);
    byCode.clear();
    byCard.clear();
    for (size_t i = 0; i < all.size(); ++i) {
        const GIS_FIXED_POINT& station = all[i].node.station;
        // The first of a code or card counts. Domains and areas have none.
        if (!station.Identifier.isEmpty())
            byCode.emplace(station.Identifier, i);
        if (!station.LockCard.isEmpty())
            byCard.emplace(station.LockCard, i);
    }
}

std::optional<GIS_FIXED_POINT> CManageStationList::FindStation(const QString& identifier) const
{
    const auto found = byCode.find(identifier);
    return found == byCode.end() ? std::nullopt : std::optional(all[found->second].node.station);
}

QString CManageStationList::GetStationName(const QString& lockCard) const
{
    const auto found = byCard.find(lockCard);
    return found == byCard.end() ? QString() : all[found->second].node.station.SpecialityName;
}

std::optional<GIS_FIXED_POINT> CManageStationList::GetFirstStation() const
{
    for (const StationItem& item : all) {
        if (item.node.kind == StationNodeKind::Station && item.node.station.FixedType == 0)
            return item.node.station;
    }
    return {};
}
