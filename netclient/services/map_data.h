#pragma once

#include <vector>

#include "netclient/session/session.h"
#include "support/records/changes.h"
#include "support/records/device_node.h"
#include "support/records/station_node.h"

enum class SpecialityKind
{
    Enclosures = 0,
    PreLines = 1
};

/// The fences or route lines of one domain or area.
struct SpecialityInfo
{
    std::vector<QString> areas; ///< below it, to be asked for in turn
    std::vector<GIS_ENCLOSURE> enclosures;
    std::vector<GIS_PRELINE> preLines;
};
/// Without an id: those of the user's own domain and area.
KESTRILO_EXPORT Answer<SpecialityInfo> QueryGPSSpecialityInfo(LibInstance& instance, SpecialityKind kind,
                                                              const QString& id = {}, bool idIsArea = false);

/// The petrol stations, areas and domains directly below a domain or area. Without an id: the user's own
/// domain, followed by what is below it.
KESTRILO_EXPORT Answer<std::vector<StationNode>>
GetGasStationList(LibInstance& instance, const QString& id = {},
                  StationNodeKind parent = StationNodeKind::Domain);

/// When the platform's stations were last changed.
KESTRILO_EXPORT Answer<QString> QueryGasStationTime(LibInstance& instance);

enum class UnsealMode
{
    ByPlatform = 1,
    ByOperator = 2,
    AtStations = 3 ///< by the device itself, at the stations given to it
};

/// Where and how the locks of a vehicle are unsealed.
struct StationAssignment
{
    UnsealMode mode = UnsealMode::ByPlatform;
    std::vector<QString> stations; ///< their Identifier

    bool operator==(const StationAssignment&) const = default;
};
/// Only the mode AtStations has stations. They have no order of their own: they stand in that of their codes.
inline Merge applyChanges(StationAssignment& now, const StationAssignment& before,
                          const StationAssignment& wanted)
{
    if (wanted.mode != before.mode)
        now.mode = wanted.mode;
    if (now.mode != UnsealMode::AtStations) {
        now.stations.clear();
        return wanted.mode == UnsealMode::AtStations && !(wanted == before) ? Merge::Clash : Merge::Whole;
    }
    applyChanges(now.stations, before.stations, wanted.stations);
    std::ranges::sort(now.stations);
    return Merge::Whole;
}
KESTRILO_EXPORT Answer<StationAssignment> GetPuMapGasStation(LibInstance& instance,
                                                             const VideoRequest& vehicle);
KESTRILO_EXPORT KestriloResult SetPuMapGasStation(LibInstance& instance, const VideoRequest& vehicle,
                                                  const StationAssignment& assignment);
