#pragma once

#include <atomic>
#include <vector>

#include <QRectF>

#include "mapengine/map/themes/point_theme.h"

/// Points that lie near each other, as one. Places are pixels from the map's origin, so that they stay when
/// the map moves.
struct PointCluster
{
    QPointF center;
    double weight = 0;
};

/// Puts points, which come by x, together until all are at least a distance apart, or nearly so. Scale is
/// pixels for a map unit; clusters that don't lie in the area may be missing.
MAP_EXPORT std::vector<PointCluster> ClusterPoints(const std::vector<WeightedPoint>& points,
                                                   const QPointF& scale, const QRectF& area, double distance,
                                                   const std::atomic<bool>& unwanted);
