#include "platform/projection/projection.h"

#include "platform/projection/epsg_table.h"
#include "platform/projection/proj_transform.h"
#include "platform/projection/web_map_projections.h"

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

    /// As wide as the web maps' world. It lies around the origin of grids whose eastings start with the
    /// number of their zone (20 500 000), since these reach far beyond it.
    static RectB extent(const QString& definition, const ProjTransform& transform)
    {
        constexpr double reach = webMercatorHalfWidth;
        RectB extent(-reach, reach, reach, -reach);
        PointD origin(parameter(definition, "+lon_0="_L1), parameter(definition, "+lat_0="_L1));
        if (transform.forward(origin) && !extent.ptInRect(origin))
            extent.Offset(origin.x, origin.y);
        return extent;
    }

    static double parameter(const QString& definition, QLatin1StringView name)
    {
        const qsizetype at = definition.indexOf(name);
        return at < 0 ? 0 : definition.mid(at + name.size()).section(u' ', 0, 0).toDouble();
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
    const QString normal = normalDefinition(definition);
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
