/*
 * Adds up the way between positions that the drift filter accepts.
 */
#include "program/fleet/mileage.h"

#include "program/state/helpers.h"

namespace {
double distance(const PuGpsInfo_t& from, const PuGpsInfo_t& to)
{
    return GetDistanceKm(from.signedLat(), from.signedLng(), to.signedLat(), to.signedLng());
}
} // namespace

double Mileage::add(const PuGpsInfo_t& position)
{
    if (!HasPlace(position))
        return 0;
    double step = 0;
    if (last.isValid()) {
        // A doubted position leaves last as it is, so the next one is still measured from there.
        if (!drift.Accepts(last, position))
            return 0;
        // Positions that were doubted and proved true: the one before them was the
        // false one.
        const std::vector<PuGpsInfo_t>& vindicated = drift.GetVindicated();
        // Without a start, the jump to the first vindicated position is left out: after A, with B
        // and C vindicated by D, B–C and C–D are added.
        const PuGpsInfo_t* before = vindicated.empty() ? &last : nullptr;
        for (const PuGpsInfo_t& doubted : vindicated) {
            step += before ? distance(*before, doubted) : 0;
            before = &doubted;
        }
        step += distance(*before, position);
        drift = DriftFilter(true);
    }
    last = position;
    km += step;
    return step;
}
