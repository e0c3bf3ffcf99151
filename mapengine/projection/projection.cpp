#include "mapengine/projection/projection.h"

#include <cmath>

#include "mapengine/projection/epsg_table.h"
#include "mapengine/projection/proj_transform.h"
#include "mapengine/projection/web_map_projections.h"

using namespace Qt::StringLiterals;

namespace {
/// Any system that PROJ knows.
class COGRProjection : public CProjection
{
public:
    /// Null when PROJ cannot use the definition, which must be in its normal form.
    static std::unique_ptr<CProjection> create(const QString& definition, int code)
    {
        ProjTransform transform = ProjTransform::fromLongitudeLatitude(definition);
        if (!transform)
            return nullptr;
        const bool latLong = definition.startsWith("+proj=longlat"_L1);
        const RectB bound = latLong ? RectB(-180, 90, 180, -90) : extent(definition, transform);
        return std::unique_ptr<CProjection>(
            new COGRProjection(definition, code, bound, latLong, std::move(transform)));
    }

    bool PJtoBL(PointD& point) const override { return IsLatLong() || transform.inverse(point); }
    bool BLtoPJ(PointD& point) const override { return IsLatLong() || transform.forward(point); }

private:
    COGRProjection(const QString& definition, int code, const RectB& bound, bool latLong,
                   ProjTransform transform)
        : CProjection(definition, code, bound, latLong), transform(std::move(transform))
    {
    }

    /// As wide as the web maps' world. Eastings that start with the number of their zone (20 500 000) reach
    /// beyond it, so there it lies around the middle of the zone.
    static RectB extent(const QString& definition, const ProjTransform& transform)
    {
        constexpr double reach = webMercatorHalfWidth;
        RectB extent(-reach, reach, reach, -reach);
        bool hasMeridian = false;
        const QString meridian = definition.section(u"+lon_0="_s, 1).section(u' ', 0, 0);
        PointD middle(meridian.toDouble(&hasMeridian), 0);
        if (hasMeridian && transform.forward(middle) && std::abs(middle.x) > reach)
            extent.Offset(middle.x, 0);
        return extent;
    }

    ProjTransform transform;
};
} // namespace

std::unique_ptr<CProjection> CProjection::CreateProjection(const QString& text)
{
    const QString definition = text.trimmed();
    if (definition.isEmpty())
        return nullptr;
    if (auto webMap = createWebMapProjection(definition))
        return webMap;
    const QString normal = ProjTransform::normalDefinition(definition);
    if (normal.isEmpty() || normal.startsWith("+proj=geocent"_L1)) // metres from the earth's centre: no map
        return nullptr;
    return COGRProjection::create(normal, epsgCode(normal));
}

std::unique_ptr<CProjection> CProjection::CreateProjection(int code)
{
    if (auto webMap = createWebMapProjection(code))
        return webMap;
    const QLatin1StringView definition = epsgDefinition(code);
    return definition.isNull() ? nullptr : COGRProjection::create(definition, code);
}
