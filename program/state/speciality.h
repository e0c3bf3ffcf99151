#pragma once

#include <vector>

#include "netclient/services/map_data.h"

/// The platform's fences and route lines.
struct SpecialityList
{
    std::vector<GIS_ENCLOSURE> enclosures;
    std::vector<GIS_PRELINE> preLines;
};

/// Asks for those of every domain and area that the user may see; what the platform does not tell is left
/// out. Blocks for as long as the platform takes.
SpecialityList LoadEnclosuresAndPreLines(LibInstance& library);
