/*
 * Loads the points of a theme in the background and keeps them as one sorted list that isn't
 * changed afterwards. A new colour field or map projection makes load drop the list and start a
 * Reading, which works on copies and doesn't touch the layer. The finished list replaces the old
 * one and the map is redrawn.
 */
#include "mapengine/map/themes/point_theme.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_point.h"

using namespace Qt::StringLiterals;

namespace {

/// Reads the points of a dataset into map coordinates, on a thread of its own.
struct Reading
{
    CopySource source;
    QString field;
    double (*weightOf)(double value);
    QString from; ///< coordinate systems; empty: nothing to convert
    QString to;
    // Expires when the layer lets go of its flag, which ends a reading that is under way.
    std::weak_ptr<const bool> wanted;

    struct Result
    {
        std::vector<WeightedPoint> points;
        QString error;
    };
    Result run() const
    {
        Result result;
        CGeoDataSets rows = source(result.error);
        std::unique_ptr<CCoordConvert> convert;
        if (!from.isEmpty() && !to.isEmpty())
            convert = CCoordConvert::Create(*CProjection::CreateProjection(from),
                                            *CProjection::CreateProjection(to));
        const int column = rows.GetFeildIndex(field);
        while (const CFeature* feature = rows.GetNext()) {
            if (wanted.expired())
                return {};
            const auto* point = dynamic_cast<const CGeoPoint*>(feature);
            if (!point)
                continue;
            PointD place = point->GetPosition();
            if (convert && !convert->Convert(place))
                continue;
            // Without a field each point weighs 1. The cap turns an infinite weight into 1e15, and
            // a NaN place would upset the sorting below.
            if (std::isfinite(place.x) && std::isfinite(place.y))
                result.points.push_back(
                    {place, column < 0 ? 1 : std::min(weightOf(rows.GetFeildDouble(column)), 1e15)});
        }
        // ClusterPoints and the heat map find columns by binary search and so depend on this
        // order.
        std::ranges::sort(result.points, {}, [](const WeightedPoint& point) { return point.place.x; });
        if (result.error.isEmpty())
            result.error = rows.GetError();
        return result;
    }
};

} // namespace

CGeoPointThemeLayer::~CGeoPointThemeLayer() = default;

void CGeoPointThemeLayer::SetColorFeild(const QString& newField)
{
    // Must come first, because load asks for the field that is set here.
    CGeoThemeLayer::SetColorFeild(newField);
    load();
}

void CGeoPointThemeLayer::MapProjUpdate()
{
    CGeoThemeLayer::MapProjUpdate();
    // The points are stored in map coordinates, so a new projection means reading them again.
    load();
}

void CGeoPointThemeLayer::load()
{
    loading.cancel();
    // Passes that share the old list keep it alive until they are done.
    points.reset();
    // Replacing the flag tells an earlier reading to stop; only its lifetime matters there, not
    // its value.
    wanted = std::make_shared<bool>();
    const CopySource source = provider ? provider->copySource(QStringList{GetColorFeild()}) : CopySource();
    if (!source)
        return;
    const Reading reading{source,
                          GetColorFeild(),
                          weightOf(),
                          DefinitionOf(GetSpatialRef()),
                          DefinitionOf(GetGeoMap().GetSpatialRef()),
                          wanted};
    loading.start([reading] { return reading.run(); },
                  [this](Reading::Result&& read) {
                      TellError(read.error);
                      points = std::make_shared<const std::vector<WeightedPoint>>(std::move(read.points));
                      GetGeoMap().RedrawMap();
                  });
}
