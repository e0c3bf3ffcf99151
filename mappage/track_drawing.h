#pragma once

#include <functional>

#include "mapengine/map/core/geo_map.h"
#include "mappage/tamsel.h"
#include "mappage/track_line.h"

/// How far a track is shown.
struct TrackExtent
{
    qint64 until = std::numeric_limits<qint64>::max();
    bool end = false; ///< the vehicle goes no further: marks the place
};

/// Draws a track, its start and the alarms on it, anew with each step of its vehicle. As a day has 86,400
/// positions, each is projected only once, and those that lie too close together to be told apart are left
/// out once for each scale.
class TrackDrawing
{
public:
    /// Parts to be drawn one after the other, while the track, the map and this live.
    std::vector<std::function<void()>> GetParts(const CGeoMap& map, CGeoRender& render, const TrackLine& line,
                                                const GIS_TRACK_SEGMENT& colors,
                                                const TrackExtent& extent = {});

private:
    struct Position
    {
        PointD place; ///< in map coordinates
        qint64 time;
        float speed;
    };
    void project(const CGeoMap& map, const TrackLine& line);
    void thin(const CGeoMap& map);
    std::vector<Position> shownUntil(qint64 time) const;

    int revision = 0; ///< of the track
    std::vector<Position> positions;
    std::vector<Position> thinned;
    size_t seen = 0; ///< positions that thinned was made from
    QPointF scale;   ///< pixels of a unit of the map
};
