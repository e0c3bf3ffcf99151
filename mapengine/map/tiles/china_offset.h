#pragma once

#include "mapengine/map/export.h"
#include "support/geometry/point.h"

/// Chinese web maps show places a few hundred metres away from where they are. GCJ-02 moves a true (WGS-84)
/// position by a formula; BD-09 moves that one again.
enum class MarsType
{
    None = 0,
    Gcj02 = 1,
    Bd09 = 2
};

// Points are longitude (x) and latitude (y) in degrees.

/// Outside of China the point stays.
MAP_EXPORT PointD WgsToGcj(const PointD& point);
/// Searches the true position; residual is what remains of the way, in degrees.
MAP_EXPORT PointD GcjToWgs(const PointD& point, double* residual = nullptr);
MAP_EXPORT PointD GcjToBd(const PointD& point);
MAP_EXPORT PointD BdToGcj(const PointD& point);

MAP_EXPORT PointD WgsToMarsByType(MarsType type, const PointD& point);
MAP_EXPORT PointD MarsToWgsByType(MarsType type, const PointD& point);
