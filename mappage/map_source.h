#pragma once

#include <chrono>
#include <memory>

#include "mapengine/map/tiles/tile_provider.h"
#include "mappage/tamsel.h"

/// Where the tiles of a map come from, and the levels that it has.
struct MapSource
{
    std::unique_ptr<CTileProvider> tiles;
    std::unique_ptr<CTileProvider> names = nullptr; ///< laid over them; null when the tiles bring their own
    QString home;                                   ///< the service's own address, for opening a tile layer
    int minLevel = 1;
    int maxLevel = 1;
    std::chrono::milliseconds timeOut{15000}; ///< for a tile
};

/// The map that the options choose, as roads or as satellite pictures. It has no tiles for an unknown type,
/// and for the platform's own map while no server is known.
MapSource ChooseMapSource(const GIS_LIB_OPTION& options, bool satellite = false);
/// The road map of overviews: beside the platform's own map the same, which needs no internet, else Google's.
MapSource ChooseOverviewSource(GIS_LIB_OPTION options);
/// The world without a picture.
MapSource BlankMap();
/// Whether a map type has satellite pictures.
bool HasSatellite(int mapType);
