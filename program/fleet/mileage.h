#pragma once

#include "support/records/drift_filter.h"

/// How far a vehicle drove, by its recorded positions. What no vehicle could
/// have reached adds nothing.
class Mileage
{
public:
    /// Kilometres since the position before; 0 for one that does not count.
    double add(const PuGpsInfo_t& position);
    double total() const { return km; }

private:
    double km = 0;
    PuGpsInfo_t last; ///< that counted
    DriftFilter drift{true};
};
