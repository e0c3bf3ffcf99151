#pragma once

#include <cmath>

/// Whether longitude and latitude in degrees can be a place; not so when one of them is no number.
inline bool isOnEarth(double lng, double lat)
{
    return std::abs(lng) <= 180 && std::abs(lat) <= 90;
}
