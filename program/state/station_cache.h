#pragma once

#include "program/state/station_list.h"

/// The petrol stations as the platform told them, kept so that the next start need not ask for them again.
struct StationCache
{
    QString ModifyTime; ///< of the platform's stations; empty: not known
    QString UserIP;     ///< who was told, and by which server
    StationItems items;
};

/// The file that older versions of the client wrote, too. Nothing when it is missing or damaged.
std::optional<StationCache> ReadStationCache();
/// On failure the old file stays, and error says why.
bool WriteStationCache(const StationCache& cache, QString* error = nullptr);
