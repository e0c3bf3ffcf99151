/*
 * Narrows the rows of another cursor to those that lie near a feature or in a given relation to
 * it. Each GetNext steps the inner cursor until a row passes. The base class sends FetchNext
 * through GetNext and answers the rest from the inner cursor, which then stands on the accepted
 * row.
 */
#include "mapengine/map/core/wrapping_visitors.h"

#include "support/geometry/geo_algorithm.h"

CDistanceVisitor::CDistanceVisitor(CGeoDataSets candidates, const CFeature& reference, double distance,
                                   bool degrees)
    : CWrappingVisitor(std::move(candidates)),
      reference(reference.Clone()),
      distance(distance),
      degrees(degrees)
{
}

const CFeature* CDistanceVisitor::GetNext()
{
    while (const CFeature* candidate = inner.GetNext()) {
        const auto closest = reference->ClosestPoints(*candidate);
        if (!closest)
            return candidate; // they meet
        const double apart = degrees ? CGeoAlgorithm::getDistanceByLonLat(closest->first, closest->second)
                                     : closest->first.Distance(closest->second);
        if (apart <= distance)
            return candidate;
    }
    return nullptr;
}

CSpatialFilter::CSpatialFilter(const CFeature& shape, SearchTypeConstants relation)
    : shape(shape.Clone()), relation(relation)
{
}

const CFeature* CSpatialVisitor::GetNext()
{
    const CFeature* candidate = inner.GetNext();
    while (candidate && !filter.Matches(*candidate))
        candidate = inner.GetNext();
    return candidate;
}

bool CSpatialFilter::Matches(const CFeature& candidate) const
{
    // Most candidates are decided by their envelopes.
    const RectB &asked = shape->GetEnvelope(), &found = candidate.GetEnvelope();
    if (!asked.Intersect(found))
        return relation == CRelateOp::Disjoint;
    // Spares the exact test where it must fail: an envelope from 5 to 15 cannot lie within one
    // from 0 to 10.
    if ((relation == CRelateOp::Within && !asked.ContainRect(found)) ||
        (relation == CRelateOp::Contains && !found.ContainRect(asked)))
        return false;
    // A relation that gives no result counts as no match.
    return CRelateOp(shape->ToGeom(), candidate.ToGeom()).getResult(relation).value_or(false);
}
