#include "mapengine/map/editing/snap_intersector.h"

#include <algorithm>
#include <optional>

#include "mapengine/topology/topo_algorithms.h"
#include "support/geometry/rect.h"

namespace {

std::optional<PointD> crossing(const SnapSegment& s, const SnapSegment& t)
{
    if (!RectB(s.a, s.b).Intersect(RectB(t.a, t.b)))
        return {};
    const int o1 = CTopoAlgorithms::orientationIndex(s.a, s.b, t.a),
              o2 = CTopoAlgorithms::orientationIndex(s.a, s.b, t.b),
              o3 = CTopoAlgorithms::orientationIndex(t.a, t.b, s.a),
              o4 = CTopoAlgorithms::orientationIndex(t.a, t.b, s.b);
    if (o1 * o2 > 0 || o3 * o4 > 0 || (!o1 && !o2 && !o3 && !o4))
        return {};
    if (o1 && o2 && o3 && o4)
        return CTopoAlgorithms::computeSegmentIntersection(s.a, s.b, t.a, t.b);
    if (s.a == t.a || s.a == t.b)
        return s.a;
    if (s.b == t.a || s.b == t.b)
        return s.b;
    return !o1 ? t.a : !o2 ? t.b : !o3 ? s.a : s.b;
}

} // namespace

bool CSNSweepLineIntersector::areRelated(const SnapSegment& one, const SnapSegment& other) const
{
    return (one.IsTracking() && (other.IsTracking() ? one.c == other.c : isSource(one.c, other))) ||
           (other.IsTracking() && isSource(other.c, one));
}

void CSNSweepLineIntersector::Compute(const Found& found)
{
    const auto left = [](const SnapSegment* segment) { return std::min(segment->a.x, segment->b.x); };
    std::stable_sort(segments.begin(), segments.end(),
                     [&](const SnapSegment* s, const SnapSegment* t) { return left(s) < left(t); });
    for (auto s = segments.begin(); s != segments.end(); ++s) {
        const double right = std::max((*s)->a.x, (*s)->b.x);
        for (auto t = s + 1; t != segments.end() && left(*t) <= right; ++t) {
            if (areRelated(**s, **t))
                continue;
            if (const auto point = crossing(**s, **t))
                found(*point, **s, **t);
        }
    }
}
