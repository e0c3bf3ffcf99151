#include "mapengine/map/core/data_layer.h"

#include "mapengine/map/core/data_stores.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/editing/snap_manager.h"

using namespace Qt::StringLiterals;

CGeoDataLayer::~CGeoDataLayer() = default;

bool CGeoDataLayer::Open(const QString& source, const QString& dataset)
{
    const QString name = source.endsWith(u".db"_s, Qt::CaseInsensitive) ? u"maindata"_s : dataset;
    SetDataProvider(nullptr, source, name);
    if (source.isEmpty())
        return false;
    struct Opened
    {
        std::shared_ptr<CGeoDataProvider> provider;
        QString error;
    };
    opening.start(
        [source, name, flag = int(inMemory), dataset = history.Now()] {
            Opened result;
            result.provider =
                OpenWhile([&dataset] { return !dataset.expired(); }, source, name, flag, result.error);
            return result;
        },
        [this, source, name](const Opened& result) {
            if (result.provider) // else the bound stays that is expected
                SetDataProvider(result.provider, source, name);
            opened(result.error);
        });
    return true;
}

void CGeoDataLayer::SetDataProvider(std::shared_ptr<CGeoDataProvider> newProvider, const QString& source,
                                    const QString& dataset)
{
    opening.cancel();
    GetGeoMap().RestartDrawing();
    provider = std::move(newProvider);
    selection.clear();
    history.End();
    setSource(source, dataset);
    MakeBound();
    MapProjUpdate();
}

void CGeoDataLayer::MakeBound()
{
    bound = provider ? provider->GetBound() : RectB();
}

const CProjection* CGeoDataLayer::GetSpatialRef() const
{
    return provider ? provider->GetSpatialRef() : nullptr;
}

bool CGeoDataLayer::SetSpatialRef(const QString& definition)
{
    if (!provider || !provider->SetSpatialRef(definition))
        return false;
    MapProjUpdate();
    return true;
}

void CGeoDataLayer::SelectFeature(int id)
{
    if (id == -1) // of a table that can't tell its rows apart
        return;
    selection.insert(id);
    GetGeoMap().OnFeatureSelect(id, *this);
}

CGeoDataSets CGeoDataLayer::GetSelectFeatures() const
{
    return provider ? provider->GetFeatureById({selection.begin(), selection.end()}) : CGeoDataSets();
}

int CGeoDataLayer::findAt(const QPoint& pixel, double symbol, const QStringList& fields,
                          const ShownTest& shown) const
{
    if (!provider)
        return -1;
    const RectB near = around(pixel, pickTolerance()), symbolArea = around(pixel, symbol);
    const PointD place = Dev2Ds(QPointF(pixel));
    // The pixel of a corner that the mouse has caught may lie outside of the areas which have it.
    const CGeoMap& map = GetGeoMap();
    const PointD caught = pixel == map.GetMouse().point
                              ? map.GetSnapManager().PlaceIn(*this, map.GetCoordProvider().GetCoord())
                              : place;
    CGeoDataSets rows = provider->QueryDataByBound(around(pixel, std::max(pickTolerance(), symbol)), fields);
    int hit = -1, beside = -1;
    while (const CFeature* feature = rows.GetNext()) {
        const FeatureType type = feature->GetType();
        const bool isArea = type == FeatureType::Polygon || type == FeatureType::MultiPolygon;
        const bool isHit = isArea ? feature->IsPtIn(place)
                                  : feature->RectCross(type == FeatureType::Point ? symbolArea : near);
        if ((isHit || (isArea && feature->IsPtIn(caught))) && (!shown || shown(rows)))
            (isHit ? hit : beside) = feature->GetGraphID();
    }
    return hit >= 0 ? hit : beside;
}

void CGeoDataLayer::selectIn(const CGeoPolygon& area, const ShownTest& shown)
{
    if (!provider)
        return;
    CGeoPolygon own = area;
    own.ConvertPoints([this](const PointD& point) { return PJ2Ds(point); });
    CGeoDataSets rows = provider->QueryByFeature(own, SearchTypeConstants::Intersects);
    while (const CFeature* feature = rows.GetNext()) {
        if (!shown || shown(rows))
            SelectFeature(feature->GetGraphID());
    }
    TellError(rows.GetError());
}

RectB CGeoDataLayer::around(const QPointF& pixel, double distance) const
{
    return Dev2Ds(SquareAround(pixel, distance * CRenderManager::m_RenderContex.Zoom()));
}
