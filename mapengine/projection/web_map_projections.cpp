#include "mapengine/projection/web_map_projections.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace Qt::StringLiterals;

namespace {
constexpr double radians = 0.017453292519943295;
constexpr double degrees = 57.29577951308232;

/// Takes the result over when it is a place.
bool moveTo(PointD& point, double x, double y)
{
    if (!std::isfinite(x) || !std::isfinite(y))
        return false;
    point.Set(x, y);
    return true;
}

RectB boxAroundZero(double halfWidth)
{
    return RectB(-halfWidth, halfWidth, halfWidth, -halfWidth);
}

/// Mercator on a sphere, as most web maps use it.
class CWebMectorProjection : public CProjection
{
public:
    static constexpr int code = 900913;
    static constexpr QLatin1StringView definition = webMercatorDefinition;

    CWebMectorProjection() : CProjection(definition, code, boxAroundZero(webMercatorHalfWidth)) {}

    bool BLtoPJ(PointD& point) const override
    {
        const double latitude = std::clamp(point.y, -maxLatitude, maxLatitude) * radians;
        return moveTo(point, point.x * radians * radius,
                      radius * std::log((1 + std::sin(latitude)) / std::cos(latitude)));
    }

    bool PJtoBL(PointD& point) const override
    {
        return moveTo(point, point.x / radius * degrees,
                      (2 * std::atan(std::exp(point.y / radius)) - 1.5707963267948966) * degrees);
    }

private:
    static constexpr double radius = 6378137;
    static constexpr double maxLatitude = 85.051128779807;
};

/// Baidu's Mercator: a polynomial for each band of latitude.
class CBaiduWebMectorProjection : public CProjection
{
public:
    static constexpr int code = 920001;
    static constexpr QLatin1StringView definition =
        "+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6370996.81 +b=6370996.81 "
        "+towgs84=0,0,0,0,0,0,0 +units=m +no_defs"_L1;

    CBaiduWebMectorProjection() : CProjection(definition, code, boxAroundZero(16777216)) {}

    bool BLtoPJ(PointD& point) const override
    {
        double longitude = point.x;
        if (longitude > 180)
            longitude -= 360 * std::ceil((longitude - 180) / 360);
        else if (longitude < -180)
            longitude += 360 * std::ceil((-180 - longitude) / 360);
        const double latitude = std::clamp(point.y, -74.0, 74.0);
        // Every southern latitude takes the band at the equator; stored coordinates were made that way.
        return convert(point, longitude, latitude, bandOf(latitude, toMetres));
    }

    bool PJtoBL(PointD& point) const override
    {
        return convert(point, point.x, point.y, bandOf(std::abs(point.y), toDegrees));
    }

private:
    struct Band
    {
        double from; ///< lowest |y| of the band
        double x[2]; ///< x is a line, y a polynomial of y / scale
        double y[7];
        double scale;
    };

    static constexpr Band toDegrees[] = {
        {12890594.86,
         {1.410526172116255E-08, 8.98305509648872E-06},
         {-1.9939833816331, 200.9824383106796, -187.2403703815547, 91.6087516669843, -23.38765649603339,
          2.57121317296198, -0.03801003308653},
         17337981.2},
        {8362377.87,
         {-7.435856389565537E-09, 8.983055097726239E-06},
         {-0.78625201886289, 96.32687599759846, -1.85204757529826, -59.36935905485877, 47.40033549296737,
          -16.50741931063887, 2.28786674699375},
         10260144.86},
        {5591021,
         {-3.030883460898826E-08, 8.98305509983578E-06},
         {0.30071316287616, 59.74293618442277, 7.357984074871, -25.38371002664745, 13.45380521110908,
          -3.29883767235584, 0.32710905363475},
         6856817.37},
        {3481989.83,
         {-1.981981304930552E-08, 8.983055099779535E-06},
         {0.03278182852591, 40.31678527705744, 0.65659298677277, -4.44255534477492, 0.85341911805263,
          0.12923347998204, -0.04625736007561},
         4482777.06},
        {1678043.12,
         {3.09191371068437E-09, 8.983055096812155E-06},
         {6.995724062E-05, 23.10934304144901, -0.00023663490511, -0.6321817810242, -0.00663494467273,
          0.03430082397953, -0.00466043876332},
         2555164.4},
        {0,
         {2.890871144776878E-09, 8.983055095805407E-06},
         {-3.068298E-08, 7.47137025468032, -3.53937994E-06, -0.02145144861037, -1.234426596E-05,
          0.00010322952773, -3.23890364E-06},
         826088.5}};
    static constexpr Band toMetres[] = {
        {60,
         {0.0008277824516172526, 111320.7020463578},
         {647795574.6671607, -4082003173.641316, 10774905663.51142, -15171875531.51559, 12053065338.62167,
          -5124939663.577472, 913311935.9512032},
         67.5},
        {45,
         {0.00337398766765, 111320.7020202162},
         {4481351.045890365, -23393751.19931662, 79682215.47186455, -115964993.2797253, 97236711.15602145,
          -43661946.33752821, 8477230.501135234},
         52.5},
        {30,
         {0.00220636496208, 111320.7020209128},
         {51751.86112841131, 3796837.749470245, 992013.7397791013, -1221952.21711287, 1340652.697009075,
          -620943.6990984312, 144416.9293806241},
         37.5},
        {15,
         {-0.0003441963504368392, 111320.7020576856},
         {278.2353980772752, 2485758.690035394, 6070.750963243378, 54821.18345352118, 9540.606633304236,
          -2710.55326746645, 1405.483844121726},
         22.5},
        {0,
         {-0.0003218135878613132, 111320.7020701615},
         {0.00369383431289, 823725.6402795718, 0.46104986909093, 2351.343141331292, 1.58060784298199,
          8.77738589078284, 0.37238884252424},
         7.45}};

    static const Band& bandOf(double y, std::span<const Band> bands)
    {
        const auto band = std::ranges::find_if(bands, [y](const Band& band) { return y >= band.from; });
        return band != bands.end() ? *band : bands.back();
    }

    static double sign(double value) { return value < 0 ? -1 : 1; }

    static bool convert(PointD& point, double x, double y, const Band& band)
    {
        const double t = std::abs(y) / band.scale;
        double result = 0;
        for (int power = 6; power >= 0; --power)
            result = result * t + band.y[power];
        return moveTo(point, sign(x) * (band.x[0] + band.x[1] * std::abs(x)), sign(y) * result);
    }
};

/// Mapbar's grid: degrees with a stretched latitude.
class CMapbarProjection : public CProjection
{
public:
    static constexpr int code = 920002;
    static constexpr QLatin1StringView definition =
        "+proj=longlat +ellps=MAPBAR +datum=MAPBAR +no_defs +towgs84=0,0,0"_L1;

    CMapbarProjection() : CProjection(definition, code, boxAroundZero(1000)) {}

    bool BLtoPJ(PointD& point) const override { return moveTo(point, point.x, point.y * 1.25); }
    bool PJtoBL(PointD& point) const override { return moveTo(point, point.x, point.y * 0.8); }
};

/// Stored texts may differ at their end.
template <typename Projection>
bool isNamedBy(const QString& definition)
{
    constexpr qsizetype compared = 100;
    return definition.left(compared) == Projection::definition.left(compared);
}
} // namespace

std::unique_ptr<CProjection> createWebMapProjection(int code)
{
    switch (code) {
    case CWebMectorProjection::code:
        return std::make_unique<CWebMectorProjection>();
    case CBaiduWebMectorProjection::code:
        return std::make_unique<CBaiduWebMectorProjection>();
    case CMapbarProjection::code:
        return std::make_unique<CMapbarProjection>();
    default:
        return nullptr;
    }
}

std::unique_ptr<CProjection> createWebMapProjection(const QString& definition)
{
    if (isNamedBy<CWebMectorProjection>(definition))
        return std::make_unique<CWebMectorProjection>();
    if (isNamedBy<CBaiduWebMectorProjection>(definition))
        return std::make_unique<CBaiduWebMectorProjection>();
    if (isNamedBy<CMapbarProjection>(definition))
        return std::make_unique<CMapbarProjection>();
    return nullptr;
}
