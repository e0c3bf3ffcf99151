#pragma once

#include "mapengine/map/export.h"

/// Prepares what every map of the process needs: the log, fonts, the styles of the symbol folder. Call it on
/// the GUI thread before the first map; calling it again changes nothing.
MAP_EXPORT void InitMapContext();
/// Lets go of the styles, when no map is left.
MAP_EXPORT void ReleaseMapCountext();
