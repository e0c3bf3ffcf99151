#include "mapengine/map/core/data_sets.h"

static const CGeoFeildList noFeilds;

const CGeoFeildList& IVisitor::GetFeildList() const
{
    return noFeilds;
}

void CGeoDataSets::Rewind()
{
    if (visitor)
        visitor->Rewind();
}

const CGeoFeildList& CGeoDataSets::GetFeildList() const
{
    return visitor ? visitor->GetFeildList() : noFeilds;
}

int CGeoDataSets::Nearest(const PointD& point)
{
    int id = -1;
    double least = std::numeric_limits<double>::infinity();
    while (const CFeature* feature = GetNext()) {
        if (feature->IsPtIn(point))
            return feature->GetGraphID();
        const auto nearest = feature->ClosestPoints(point);
        if (nearest && point.Distance2(nearest->point) < least) {
            least = point.Distance2(nearest->point);
            id = feature->GetGraphID();
        }
    }
    return id;
}
