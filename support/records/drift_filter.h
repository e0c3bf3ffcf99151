#pragma once

#include <cmath>
#include <vector>

#include "support/records/export.h"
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
class RECORDS_EXPORT DriftFilter
{
public:
    DriftFilter() = default;
    /// In a recorded track a step back in time is false, too. Positions that are pushed may come late.
    explicit DriftFilter(bool recorded) : recorded(recorded) {}

    bool Accepts(const PuGpsInfo_t& last, const PuGpsInfo_t& next);
    /// Those dropped that were true after all, once the position that fits them has been accepted.
    const std::vector<PuGpsInfo_t>& GetVindicated() const { return dropped; }

private:
    bool isReachable(const PuGpsInfo_t& from, const PuGpsInfo_t& to) const;

    std::vector<PuGpsInfo_t> dropped; ///< in a row that fit each other
    bool recorded = false;
};
