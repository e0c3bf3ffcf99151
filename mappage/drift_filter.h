#pragma once

#include <cmath>

#include "support/records/gps_info.h"

/// Whether a position tells where its vehicle is.
inline bool HasPlace(const PuGpsInfo_t& gps)
{
    constexpr double nowhere = 1e-6;
    return gps.isValid() && (std::abs(gps.lng) > nowhere || std::abs(gps.lat) > nowhere);
}

/// Finds positions of a vehicle that it could not have reached. The one before them may have been false
/// instead: the third in a row that fits those dropped is accepted. Begin with a new filter after each
/// position taken.
class DriftFilter
{
public:
    bool Accepts(const PuGpsInfo_t& last, const PuGpsInfo_t& next);

private:
    PuGpsInfo_t dropped; ///< the last one
    int count = 0;       ///< dropped in a row that fit each other
};
