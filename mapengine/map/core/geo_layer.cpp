#include "mapengine/map/core/geo_layer.h"

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/projection/converted_box.h"

using namespace Qt::StringLiterals;

CGeoLayer::CGeoLayer(CGeoMap& map, const QString& name, LayerType type) : map(map), type(type), name(name) {}

CGeoLayer::~CGeoLayer() = default;

std::unique_ptr<CGeoCommand> CGeoLayer::AddDrawn(std::unique_ptr<CFeature>)
{
    return nullptr;
}

std::unique_ptr<CGeoCommand> CGeoLayer::MoveVertex(int, int, const PointD&, const PointD&)
{
    return nullptr;
}

void CGeoLayer::setSource(const QString& newSource, const QString& newDataset)
{
    source = newSource;
    dataset = newDataset;
    expectedSystem.reset();
}

bool CGeoLayer::Open(const QString& newSource, const QString& newDataset)
{
    setSource(newSource, newDataset);
    return false;
}

void CGeoLayer::ExpectBound(const RectB& extent, std::unique_ptr<const CProjection> system)
{
    bound = extent;
    expectedSystem = std::move(system);
    MapProjUpdate();
}

const RectB& CGeoLayer::GetMapBound() const
{
    if (bound != converted.own)
        converted = {bound, bound.valid ? Ds2PJ(bound) : bound};
    return converted.onMap;
}

void CGeoLayer::opened(const QString& error)
{
    TellError(error.isEmpty() ? error
                              : u"%1-%2 open failed: %3"_s.arg(CDataInstanceMgr::WithoutPassword(source),
                                                               dataset, error));
    if (error.isEmpty())
        map.GetGeoLayerList()->LayerOpened(*this);
    map.OnLayerOpen(*this, error);
}

void CGeoLayer::TellError(const QString& error) const
{
    if (std::exchange(toldError, error) != error && !error.isEmpty())
        CLogCenter::GetInstance().WriteLog(name + u": "_s + error);
}

bool CGeoLayer::InSight() const
{
    return inSight(minLevel, maxLevel);
}

bool CGeoLayer::LableInSight() const
{
    return inSight(minLabelLevel, maxLabelLevel);
}

bool CGeoLayer::inSight(int largest, int smallest) const
{
    const double scale = std::trunc(map.GetPrintScale());
    return !(largest && largest < scale) && !(smallest && smallest > scale);
}

void CGeoLayer::MapProjUpdate()
{
    for (CGeoLayer* part : GetParts())
        part->MapProjUpdate();
    toMap.reset();
    fromMap.reset();
    converted = {};
    const CProjection *own = GetBoundSystem(), *shown = map.GetSpatialRef();
    if (!own || !shown)
        return;
    toMap = CCoordConvert::Create(*own, *shown);
    fromMap = CCoordConvert::Create(*shown, *own);
    validBound = own->GetBound();
}

PointD CGeoLayer::Ds2PJ(PointD point) const
{
    if (toMap) {
        if (validBound.valid) {
            point.x = std::clamp(point.x, validBound.minX, validBound.maxX);
            point.y = std::clamp(point.y, validBound.minY, validBound.maxY);
        }
        if (!toMap->Convert(point))
            point.Init();
    }
    return point;
}

PointD CGeoLayer::PJ2Ds(PointD point) const
{
    if (fromMap)
        fromMap->Convert(point);
    return point;
}

RectB CGeoLayer::Ds2PJ(const RectB& box) const
{
    if (!toMap)
        return box;
    return ConvertBox(box, GetBoundSystem(), [this](PointD& point) {
        point = Ds2PJ(point);
        return !point.IsNull();
    });
}

RectB CGeoLayer::PJ2Ds(const RectB& box) const
{
    if (!fromMap)
        return box;
    bool whole = false;
    const RectB converted = ConvertBox(
        box, map.GetSpatialRef(), [this](PointD& point) { return fromMap->Convert(point); }, &whole);
    // Beyond what the layer's system knows, the map may show any part of it.
    return whole || !validBound.valid ? converted : validBound;
}

QPointF CGeoLayer::Ds2Dev(const PointD& point) const
{
    return map.PJtoDev(Ds2PJ(point));
}

QRectF CGeoLayer::Ds2Dev(const RectB& box) const
{
    return map.PJtoDev(Ds2PJ(box));
}

PointD CGeoLayer::Dev2Ds(const QPointF& pixel) const
{
    return PJ2Ds(map.DevtoPJ(pixel));
}

RectB CGeoLayer::Dev2Ds(const QRectF& pixels) const
{
    return PJ2Ds(map.DevtoPJ(pixels));
}

void CGeoLayer::UpdateRender(FeatureType kind, const SYMBOL_STYLE& wanted, CGeoRender& render, int scale)
{
    SYMBOL_STYLE style = wanted;
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    style.PointWidth = qRound(wanted.PointWidth * zoom);
    style.PointHeight = qRound(wanted.PointHeight * zoom);
    style.LineWidth = float(wanted.LineWidth * zoom);
    style.BoundWidth = float(wanted.BoundWidth * zoom);
    const bool isLine = kind == FeatureType::PolyLine || kind == FeatureType::MultiPolyline;
    const bool isArea = kind == FeatureType::Polygon || kind == FeatureType::MultiPolygon;
    if (!isLine && !isArea)
        render.UpdatePointStyle(style, scale);
    if (kind == FeatureType::Point || kind == FeatureType::MultiPoint)
        return;
    render.UpdateLineStyle(style, scale);
    if (!isLine)
        render.UpdateFillStyle(style, scale);
}
