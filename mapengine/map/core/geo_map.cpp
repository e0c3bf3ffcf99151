#include "mapengine/map/core/geo_map.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageWriter>
#include <QPainter>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/map_decorations.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/editing/snap_manager.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

CGeoMap::CGeoMap() : snapping(std::make_unique<CSnapManager>(*this))
{
    layers.AddLayer(CGeoVectLayer::CreateMemLayer(*this, u"装饰图层"_s));
    CGeoMap::OnMapToolReset();
}

CGeoMap::~CGeoMap() = default;

// The window

void CGeoMap::CreateMapObject(IMapHost& newHost, const QRect& area)
{
    host = &newHost;
    SetClientBound(area);
    tool.Get()->UpdateCursor();
}

void CGeoMap::SetClientBound(const QRect& area)
{
    corner = area.topLeft();
    if (area.size() == view.size)
        return;
    motion.EndZoom();
    const QPoint before = view.GetCenter();
    view.size = area.size();
    view.place.originX += view.GetCenter().x() - before.x();
    view.place.originY += view.GetCenter().y() - before.y();
    labels->SetLabelBound(view.size);
    drawing.SetSize(view.size);
    if (wantsLevels)
        MakeLevelByMapBound();
    if (view.size.isEmpty() || !wantedBound.valid)
        return RedrawMap();
    ShowBound(std::exchange(wantedBound, RectB()));
}

void CGeoMap::OnPaint(QPainter& painter)
{
    useResolution();
    painter.save();
    painter.translate(corner);
    painter.setClipRect(GetClientBound(), Qt::IntersectClip);
    if (motion.IsZooming()) {
        drawing.PaintGround(painter, GetClientBound());
        motion.PaintZoom(painter, drawing.GetPicture());
    } else {
        painter.drawImage(0, 0, drawing.GetPicture());
        for (const auto& [id, animation] : animations)
            animation->Draw(*this, painter);
        tool.Get()->Draw(painter);
        snapping->Draw(painter);
        OnDrawTools(painter);
    }
    painter.restore();
}

void CGeoMap::OnTimer(int id)
{
    useResolution();
    if (motion.OnTimer(id))
        return;
    switch (id) {
    case DrawingTimer:
        drawing.DrawSlice();
        break;
    case AnimationTimer:
        std::erase_if(animations, [this](const auto& entry) { return !entry.second->Next(*this); });
        if (animations.empty())
            host->StopMapTimer(AnimationTimer);
        FreshToolsDraw();
        break;
    default:
        tool.Call([id](CGeoTools& current) { current.OnTimer(id); });
    }
}

/// Notes where the mouse is, and counts from the map's corner.
MapMouse CGeoMap::hear(const MapMouse& mouse)
{
    useResolution();
    MapMouse heard = mouse;
    heard.point -= corner;
    lastMouse = heard;
    return heard;
}

void CGeoMap::OnMouseMove(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    if (!heard.buttons && !dragged.isNull())
        BreakDrag(); // a dialog that opened in the middle of the drag has had its release
    if (motion.IsZooming())
        return;
    snapping->OnMouseMove(heard);
    tool.Call([&](CGeoTools& current) { current.OnMouseMove(heard); });
}

void CGeoMap::OnLButtonDown(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    if (motion.IsZooming())
        return;
    motion.StopGliding();
    tool.Call([&](CGeoTools& current) { current.OnLButtonDown(heard); });
}

/// Also during a zoom, as OnMButtonUp: a tool that misses it would hold the mouse for ever.
void CGeoMap::OnLButtonUp(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    tool.Call([&](CGeoTools& current) { current.OnLButtonUp(heard); });
}

void CGeoMap::OnLButtonDblClk(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    if (!motion.IsZooming())
        tool.Call([&](CGeoTools& current) { current.OnLButtonDblClk(heard); });
}

void CGeoMap::OnRButtonDown(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    if (!motion.IsZooming())
        tool.Call([&](CGeoTools& current) { current.OnRButtonDown(heard); });
}

void CGeoMap::OnMButtonDown(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    if (!motion.IsZooming())
        tool.Call([&](CGeoTools& current) { current.OnMButtonDown(heard); });
}

void CGeoMap::OnMButtonUp(const MapMouse& mouse)
{
    const MapMouse heard = hear(mouse);
    tool.Call([&](CGeoTools& current) { current.OnMButtonUp(heard); });
}

void CGeoMap::BreakDrag()
{
    tool.Get()->BreakDrag();
    endDrag();
}

// The view

void CGeoMap::SetLevelScale(int level, double scaleX, double scaleY)
{
    if (!motion.IsZooming() && view.SetLevelScale(level, scaleX, scaleY))
        OnLevelScaleChange(level);
}

void CGeoMap::MakeLevelByMapBound()
{
    const RectB bound = GetMapBound();
    wantsLevels = view.size.isEmpty() && !bound.IsEmpty();
    if (wantsLevels)
        return;
    double scale = bound.IsEmpty() ? 1 : view.FittingScale(bound);
    for (int level = 1; level <= GetLevelCount(); ++level, scale *= 2)
        SetLevelScale(level, scale);
}

void CGeoMap::AdjustToTileLayer(const CGeoLayer& tiles)
{
    wantsLevels = false;
    useResolution();
    motion.EndZoom();
    if (tiles.GetSpatialRef())
        SetProject(tiles.GetSpatialRef()->GetDefinition());
    for (int level = 1; level <= GetLevelCount(); ++level) {
        const auto scale = tiles.GetTileScale(level);
        if (!scale)
            return;
        SetLevelScale(level, scale->width(), scale->height());
    }
}

void CGeoMap::SetGeoMapScale(double denominator, int level)
{
    if (level < 1 || level > GetLevelCount())
        return;
    wantsLevels = false;
    useResolution();
    const double scale = view.ScaleForDenominator(denominator, GetMapBound());
    for (int other = 1; other <= GetLevelCount(); ++other)
        SetLevelScale(other, std::ldexp(scale, other - level));
    SetLevel(level);
}

double CGeoMap::GetGeoMapScale() const
{
    return GetGroundResolution() * CRenderManager::m_RenderContex.dpiX / 0.0254;
}

/// Shows a level with a map point at a pixel.
void CGeoMap::moveTo(int level, const PointD& point, const QPointF& pixel)
{
    useResolution();
    wantedBound = {};
    view.place.level = level;
    layers.LoadData(GetViewBox(), true);
    view.place = view.PlaceAt(level, point, pixel);
    layers.LoadData(GetViewBox(), false);
    RedrawMap();
}

void CGeoMap::moveBy(const QPoint& step)
{
    view.place.originX += step.x();
    view.place.originY += step.y();
    RedrawMap();
}

void CGeoMap::SyncPosition(const PointD& center, int level)
{
    if (!motion.IsZooming() && !center.IsNull())
        moveTo(std::clamp(level, 1, GetLevelCount()), center, view.GetCenter());
}

void CGeoMap::ShowLevel(int level, const PointD& center)
{
    if (motion.IsZooming() || center.IsNull())
        return;
    moveTo(view.ClampLevel(level), center, view.GetCenter());
    OnMapChanged();
}

bool CGeoMap::stepLevel(int step, bool animated)
{
    const int level = view.ClampLevel(GetCurLevel() + step);
    if ((level - GetCurLevel()) * step <= 0)
        return false;
    if (animated)
        ShrinkLevel(level, view.GetCenter());
    else if (motion.IsZooming())
        return false;
    else
        SetLevel(level);
    return true;
}

void CGeoMap::ShrinkLevel(int level, const QPointF& anchor)
{
    if (host)
        motion.Zoom(level, anchor);
}

void CGeoMap::CenterMapInDev(const QPointF& pixel)
{
    if (motion.IsZooming())
        return;
    view.place.originX += view.GetCenter().x() - pixel.x();
    view.place.originY += view.GetCenter().y() - pixel.y();
    RedrawMap();
    OnMapChanged();
}

void CGeoMap::OffsetMap(int dx, int dy)
{
    if (motion.IsZooming() || !dragged.isNull())
        return;
    moveBy({dx, dy});
    OnMapChanged();
}

void CGeoMap::ShowBound(const RectB& box)
{
    if (!box.valid || box == RectB(0, 0, 0, 0))
        return;
    if (view.size.isEmpty())
        wantedBound = box;
    else
        ShowLevel(view.FittingLevel(box), box.GetCenterPoint());
}

/// Drawings keep the system in which they were made, and so do the steps that may bring some back. Without
/// any, new ones have the coordinates of the map again.
void CGeoMap::keepDrawings(const CProjection* before)
{
    auto& drawings = static_cast<CGeoVectLayer&>(*layers.GetLayerByID(CGeoLayerList::decorationId));
    const CGeoDataProvider* drawn = drawings.GetDataProvider();
    if (!drawn)
        return;
    const bool areThere = drawn->GetFeatureCount() > 0 || unReDo.MayChange(drawings);
    const CProjection* own = drawn->GetSpatialRef();
    if (areThere && !own && before) {
        systemOfDrawings = before->GetDefinition();
        drawings.SetSpatialRef(systemOfDrawings);
    } else if (!areThere && own && own->GetDefinition() == systemOfDrawings) {
        drawings.SetSpatialRef({});
    }
}

void CGeoMap::SetProject(const QString& definition)
{
    const auto before = view.SetProjection(CProjection::CreateProjection(definition));
    keepDrawings(before.get());
    layers.UpdateSpatialRef();
    if (!before)
        return; // where things lie on the ground is only known from now on
    const CProjection* now = GetSpatialRef();
    bool failed = !now;
    const auto convert = now ? CCoordConvert::Create(*before, *now, &failed) : nullptr;
    if (!convert && !failed)
        return; // it is the same system

    const auto back = convert ? CCoordConvert::Create(*now, *before) : nullptr;
    const PointMove move = [&convert, &back](PointD& point) {
        PointD moved = point;
        if (!convert || !convert->Convert(moved))
            return false;
        // Web maps put what lies beyond them on their edge.
        constexpr double precision = 1e-6;
        PointD again = moved;
        if (!back || !back->Convert(again) ||
            again.Distance(point) > precision * (1 + std::abs(point.x) + std::abs(point.y)))
            return false;
        point = moved;
        return true;
    };
    snapping->MovePoints(move);
    if (!tool.Get()->MovePoints(move)) {
        BreakDrag();
        tool.Get()->Clear();
    }
}

bool CGeoMap::OffsetOrg(const QPoint& step)
{
    if (step.isNull())
        return true;
    if (limitBound.valid) {
        // Whole pixels, so that a limit as large as the window lets it lie exactly inside.
        const QRectF limit = PJtoDev(limitBound).translated(step);
        if (qRound(limit.left()) > 0 || qRound(limit.top()) > 0 ||
            qRound(limit.right()) < view.size.width() || qRound(limit.bottom()) < view.size.height())
            return false;
    }
    view.place.originX += step.x();
    view.place.originY += step.y();
    dragged += step;
    FreshDynamic();
    return true;
}

void CGeoMap::UpdateAutoScroll(const QPoint& mouse)
{
    if (autoPan && mouseCaptured)
        motion.ScrollAt(mouse);
}

// The picture

void CGeoMap::RedrawMap()
{
    dragged = {};
    drawing.Redraw();
}

void CGeoMap::FreshToolsDraw()
{
    if (host)
        host->RepaintMap(GetClientBound().translated(corner));
}

QImage CGeoMap::ExportMap()
{
    drawing.Finish();
    return drawing.GetPicture().copy();
}

bool CGeoMap::WritePicture(const QImage& picture, const QString& path, QString* error)
{
    QByteArray content;
    QBuffer buffer(&content);
    QImageWriter writer(&buffer, QFileInfo(path).suffix().toLatin1());
    if (!writer.write(picture)) {
        if (error)
            *error = writer.errorString();
        return false;
    }
    return writeFile(path, content, error);
}

QImage CGeoMap::ShowLayoutLevel(int level, const PointD& center, double factor)
{
    if (motion.IsZooming() || center.IsNull() || !(factor > 0))
        return {};
    drawing.Finish();
    MapPlace place = view.PlaceAt(view.ClampLevel(level), center, view.GetCenter());
    place.scaleX *= factor;
    place.scaleY *= factor;
    place.originX = view.GetCenter().x() - place.scaleX * center.x;
    place.originY = view.GetCenter().y() + place.scaleY * center.y;
    const MapPlace shown = std::exchange(view.place, place);
    QImage layout = drawing.DrawLayout();
    view.place = shown;
    drawing.Redraw(); // what is known of the features drawn has to be that of the window
    return layout;
}

bool CGeoMap::SetSymbolLib(const QString& name, const QString& sub)
{
    const bool found = CRenderManager::GetRenderManager().Load(name, sub);
    RedrawMap();
    return found;
}

void CGeoMap::OnDrawUserGraph(QPainter& painter)
{
    if (scaleBar.shown)
        DrawScaleBar(painter, scaleBar, view.size,
                     GetSpatialRef() ? GetGroundResolution() : 1 / view.place.scaleX);
}

// Animations

void CGeoMap::AddAnimate(unsigned id, std::unique_ptr<CGeoAnimate> animate)
{
    animations[id] = std::move(animate);
    if (host)
        host->StartMapTimer(AnimationTimer, 100);
    FreshToolsDraw();
}

void CGeoMap::RemoveAnimate(unsigned id)
{
    animations.erase(id);
    FreshToolsDraw();
}

// The features that are shown

void CGeoMap::SetLabelManager(std::unique_ptr<CLabelManager> manager)
{
    labels = std::move(manager);
    labels->SetLabelBound(view.size);
    RestartDrawing();
    RedrawMap();
}

void CGeoMap::AddScreenCache(const CGeoLayer& layer, const CFeature& feature)
{
    GetCoordProvider().AddFeature(&layer, &feature);
    if (layer.screenCache)
        screenCache.push_back({layer.GetLayerID(), feature.Clone()});
}

void CGeoMap::forgetDrawn()
{
    labels->Clear();
    screenCache.clear();
    GetCoordProvider().AddFeature(nullptr, nullptr);
}

CGeoMap::Tracked CGeoMap::TrackElement(const QPoint& pixel)
{
    drawing.Finish();
    for (auto drawn = screenCache.rbegin(); drawn != screenCache.rend(); ++drawn) {
        const CGeoLayer* layer = layers.GetLayerByID(drawn->layerId);
        if (layer && layer->CanFeaturePicked(*drawn->feature, pixel))
            return {drawn->layerId, drawn->feature.get()};
    }
    return {};
}

const CFeature* CGeoMap::TrackElement(int layerId, const PointD& place, double tolerance)
{
    const CGeoLayer* layer = layers.GetLayerByID(layerId);
    if (!layer)
        return nullptr;
    drawing.Finish();
    const PointD point = layer->PJ2Ds(place);
    RectB near(point, point);
    near.Inflate(tolerance, tolerance);
    const CFeature* nearest = nullptr;
    double distance = tolerance;
    for (auto drawn = screenCache.rbegin(); drawn != screenCache.rend(); ++drawn) {
        const CFeature& feature = *drawn->feature;
        if (drawn->layerId != layerId)
            continue;
        const FeatureType type = feature.GetType();
        if (type == FeatureType::Point) {
            const double apart = static_cast<const CGeoPoint&>(feature).GetPosition().Distance(point);
            if (apart < distance || (!nearest && apart == distance)) {
                nearest = &feature;
                distance = apart;
            }
        } else if (type == FeatureType::PolyLine || type == FeatureType::MultiPolyline
                       ? feature.RectCross(near)
                       : feature.IsPtIn(point)) {
            return &feature;
        }
    }
    return nearest;
}
