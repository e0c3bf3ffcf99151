/*
 * Exports the speed colour lookup and the following of a track.
 */
#pragma once

#include "mappage/tamsel.h"

TAMSEL_EXPORT QRgb SpeedColor(const GIS_TRACK_SEGMENT& colors, double speed);
TAMSEL_EXPORT bool GisFollowTrackLine(CGisMapPage* page, qint64 time);
