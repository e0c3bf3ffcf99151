/*
 * Moves a point feature; edits and conversions both go through SetPoint, which also puts the label
 * back on the point.
 */
#include "mapengine/map/core/geo_point.h"

#include "support/base/bytes.h"

void CGeoPoint::SetPoint(const PointD& point)
{
    position = labelPos = point;
    geometryChanged();
}

std::optional<PointD> CGeoPoint::UpdatePoint(int index, const PointD& point)
{
    // Only index 0 exists; for others nothing moves.
    if (index != 0)
        return std::nullopt;
    const PointD old = position;
    SetPoint(point);
    return old;
}

void CGeoPoint::ConvertPoints(const std::function<PointD(const PointD&)>& convert)
{
    SetPoint(convert(position));
}

void CGeoPoint::readAnchor(ByteReader& reader)
{
    // Still consumed, or the next read would start two doubles early.
    reader.skip(2 * sizeof(double)); // it is the position
}
