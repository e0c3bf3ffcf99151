#include "support/records/drift_filter.h"

#include "support/geometry/sphere.h"

/// No vehicle drives faster than 250 km/h. Where times may run backwards, they tell nothing then.
bool DriftFilter::isReachable(const PuGpsInfo_t& from, const PuGpsInfo_t& to) const
{
    constexpr double fastest = 250 / 3.6 / 1e6; // metres in a microsecond
    const auto place = [](const PuGpsInfo_t& gps) { return PointD(gps.signedLng(), gps.signedLat()); };
    if (to.time < from.time)
        return !recorded;
    return Sphere::Distance(place(from), place(to)) <= double(to.time - from.time) * fastest;
}

bool DriftFilter::Accepts(const PuGpsInfo_t& last, const PuGpsInfo_t& next)
{
    constexpr size_t doubts = 2; // the third is believed
    if (isReachable(last, next)) {
        dropped.clear();
        return true;
    }
    const PuGpsInfo_t before = dropped.empty() ? PuGpsInfo_t() : dropped.back();
    // Told once more, for example with its address, it proves nothing new.
    if (!dropped.empty() && next.time == before.time && next.lng == before.lng && next.lat == before.lat)
        return false;
    if (!dropped.empty() && !isReachable(before, next))
        dropped.clear();
    if (dropped.size() == doubts)
        return true;
    dropped.push_back(next);
    return false;
}
