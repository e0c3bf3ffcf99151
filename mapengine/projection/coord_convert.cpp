/*
 * Converts points between two systems in up to five steps, of which PROJ does only the middle one.
 * Create chooses the steps once: web maps and Taiwan's grids of 1967 have formulas of their own,
 * and PROJ works between the systems that stand in for them. Convert runs the chosen steps in a
 * fixed order on a copy, so a refusal at any step leaves the caller's point alone.
 */
#include "mapengine/projection/coord_convert.h"

#include "mapengine/projection/epsg_table.h"
#include "mapengine/projection/proj_transform.h"
#include "mapengine/projection/web_map_projections.h"

namespace {
/// Taiwan's grids of 1967 and 1997, in either zone, by the surveyors' formula; PROJ has no shift for them.
namespace twd67 {
constexpr double east = 807.8, north = -248.6, scale = 1 + 1.549e-5, turn = 6.521e-6;

bool isCode(int code)
{
    return code == 3827 || code == 3828;
}

/// The grid of 1997 in the same zone.
int successor(int code)
{
    // 3827 gives 3825, and 3828 gives 3826.
    return code - 2;
}

// The point 250000, 2650000 becomes about 250828.95, 2649794.08.
PointD toTwd97(const PointD& point)
{
    return {scale * point.x + turn * point.y + east, scale * point.y + turn * point.x + north};
}

// Solves the two equations of toTwd97 exactly instead of using a second set of constants; the
// determinant is close to 1.
PointD fromTwd97(const PointD& point)
{
    const double x = point.x - east, y = point.y - north;
    constexpr double determinant = scale * scale - turn * turn;
    return {(scale * x - turn * y) / determinant, (scale * y - turn * x) / determinant};
}
} // namespace twd67

/// The system that PROJ sees in place of one with formulas of its own.
QString definitionForProj(const CProjection& projection, bool webMap)
{
    if (webMap)
        return epsgDefinition(4326);
    if (twd67::isCode(projection.GetEpsgCode()))
        return epsgDefinition(twd67::successor(projection.GetEpsgCode()));
    return projection.GetDefinition();
}
} // namespace

// Defined here because the header only declares ProjTransform, and unique_ptr needs the complete
// type to delete it.
CCoordConvert::CCoordConvert() = default;
CCoordConvert::~CCoordConvert() = default;

std::unique_ptr<CCoordConvert> CCoordConvert::Create(const CProjection& source, const CProjection& target,
                                                     bool* failed)
{
    if (failed)
        *failed = false;
    if (source.GetDefinition() == target.GetDefinition())
        return nullptr;

    std::unique_ptr<CCoordConvert> convert(new CCoordConvert);
    convert->fromWebMap = createWebMapProjection(source.GetEpsgCode());
    convert->toWebMap = createWebMapProjection(target.GetEpsgCode());
    convert->fromTwd67 = twd67::isCode(source.GetEpsgCode());
    convert->toTwd67 = twd67::isCode(target.GetEpsgCode());

    // Web maps take longitude and latitude of any datum as they are.
    if ((convert->fromWebMap && target.IsLatLong()) || (convert->toWebMap && source.IsLatLong()))
        return convert;
    const QString from = definitionForProj(source, convert->fromWebMap != nullptr);
    const QString to = definitionForProj(target, convert->toWebMap != nullptr);
    // Two web maps both stand as 4326, for example, and need no step by PROJ between their own
    // formulas.
    if (from == to)
        return convert;

    convert->transform = std::make_unique<const ProjTransform>(ProjTransform::between(from, to));
    if (*convert->transform)
        return convert;
    if (failed)
        *failed = true;
    return nullptr;
}

bool CCoordConvert::Convert(PointD& point) const
{
    PointD moved = point;
    if (fromWebMap && !fromWebMap->PJtoBL(moved))
        return false;
    // PROJ was given the grid of 1997 as its source, so this has to come before the transform.
    if (fromTwd67)
        moved = twd67::toTwd97(moved);
    if (transform && !transform->forward(moved))
        return false;
    if (toTwd67)
        moved = twd67::fromTwd97(moved);
    if (toWebMap && !toWebMap->BLtoPJ(moved))
        return false;
    point = moved;
    return true;
}
