#pragma once

#include "mapengine/map/core/geo_map.h"
#include "mappage/tamsel.h"
#include "mappage/track_line.h"

QRgb SpeedColor(const GIS_TRACK_SEGMENT& colors, double speed);

/// How far a track is shown.
struct TrackExtent
{
    qint64 until = std::numeric_limits<qint64>::max();
    bool end = false; ///< the vehicle goes no further: marks the place
};
/// Draws a track, its start and the alarms on it.
void DrawTrack(const CGeoMap& map, CGeoRender& render, const TrackLine& line, const GIS_TRACK_SEGMENT& colors,
               const TrackExtent& extent = {});
