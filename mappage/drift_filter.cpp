#include "mappage/drift_filter.h"

#include "mappage/sphere.h"

/// No vehicle drives faster than 250 km/h. Times that run backwards tell nothing.
static bool isReachable(const PuGpsInfo_t& from, const PuGpsInfo_t& to)
{
    constexpr double fastest = 250 / 3.6 / 1e6; // metres in a microsecond
    const auto place = [](const PuGpsInfo_t& gps) { return PointD(gps.signedLng(), gps.signedLat()); };
    return to.time < from.time ||
           Sphere::Distance(place(from), place(to)) <= double(to.time - from.time) * fastest;
}

bool DriftFilter::Accepts(const PuGpsInfo_t& last, const PuGpsInfo_t& next)
{
    constexpr int believed = 3;
    if (isReachable(last, next))
        return true;
    // Told once more, for example with its address, it proves nothing new.
    if (count > 0 && next.time == dropped.time && next.lng == dropped.lng && next.lat == dropped.lat)
        return false;
    count = count > 0 && isReachable(dropped, next) ? count + 1 : 1;
    dropped = next;
    return count >= believed;
}
