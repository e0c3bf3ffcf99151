#include "mapengine/map/core/feature.h"

#include "support/base/bytes.h"

const RectB& CFeature::GetEnvelope() const
{
    if (!envelope.valid)
        envelope = makeEnvelope();
    return envelope;
}

void CFeature::ConvertPoints(const std::function<PointD(const PointD&)>& convert)
{
    if (labelPos != PointD()) // else it has yet to be found
        labelPos = convert(labelPos);
    geometryChanged();
}

void CFeature::Move(const PointD& from, const PointD& to)
{
    const PointD step = to - from;
    // A corner that is put on another place lies there exactly.
    ConvertPoints(
        [&](const PointD& point) { return point == from ? to : PointD(point.x + step.x, point.y + step.y); });
}

void CFeature::geometryChanged()
{
    envelope = RectB();
    own.graph.reset();
}
