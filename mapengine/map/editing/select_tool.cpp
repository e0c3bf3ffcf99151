#include "mapengine/map/editing/select_tool.h"

#include <QPainter>

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/map/editing/snap_manager.h"

using namespace std::chrono_literals;

namespace {

/// The layers in which something can be selected, from above: one, or all.
std::vector<CGeoLayer*> selectableLayers(const CGeoMap& map, const CGeoLayer* only = nullptr)
{
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    std::vector<CGeoLayer*> found;
    for (int i = layers.GetLayerCount() - 1; i >= 0; --i) {
        CGeoLayer* layer = layers.GetLayer(i);
        if (layer->visible && layer->selectable && layer->InSight() && (!only || layer == only))
            found.push_back(layer);
    }
    return found;
}

bool canMove(const CGeoLayer& layer)
{
    return layer.drag && layer.editable;
}

} // namespace

CGeoLayer::Hit FeatureAt(const CGeoMap& map, const QPoint& pixel, const CGeoLayer* only)
{
    for (CGeoLayer* layer : selectableLayers(map, only)) {
        if (const CGeoLayer::Hit hit = layer->FindFeature(pixel))
            return hit;
    }
    return {};
}

CGeoSelect::CGeoSelect(CGeoMap& map) : CGeoTools(map, TOOL_SELECT, STYLE_POINT, CURSOR_SELECT) {}

CGeoSelect::~CGeoSelect() = default;

void CGeoSelect::OnMouseMove(const MapMouse& mouse)
{
    if (mouse.buttons & Qt::MiddleButton)
        return CGeoTools::OnMouseMove(mouse);
    if (!dragging)
        return;
    map.UpdateAutoScroll(mouse.point);
    map.FreshToolsDraw();
}

void CGeoSelect::OnLButtonDown(const MapMouse& mouse)
{
    press = mouse.point;
    AddPoint(map.GetCoordProvider().GetCoord());
    CGeoLayerList& layers = *map.GetGeoLayerList();
    const bool toggles = mouse.modifiers & Qt::ShiftModifier;
    const auto hit = FeatureAt(map, mouse.point, toggles ? layers.GetSelectLayerPtr() : nullptr);
    if (!hit || toggles || !hit.layer->IsFtSelect(hit.id)) { // else the whole selection stays
        if (!toggles)
            layers.RemoveSelect();
        if (hit && !(toggles && hit.layer->RemoveSelect(hit.id)))
            hit.layer->SelectFeature(hit.id);
        map.FreshExtern();
    }
    if (!hit || hit.layer->GetLayerID() != layers.GetCurLayerId() || !IsDragEnable(*hit.layer))
        return;
    armed = true;
    pressTime = map.GetHost()->Now();
    map.GetHost()->StartMapTimer(SelectTimer, 100);
}

bool CGeoSelect::IsDragEnable(const CGeoLayer& layer) const
{
    return canMove(layer);
}

void CGeoSelect::OnTimer(int id)
{
    constexpr auto shortest = 200ms; // of a press that is no click
    if (id == SelectTimer && armed && !dragging && map.GetHost()->Now() - pressTime > shortest)
        beginDrag();
}

void CGeoSelect::beginDrag()
{
    map.GetHost()->StopMapTimer(SelectTimer);
    for (const CGeoLayer* layer : selectableLayers(map)) {
        if (canMove(*layer))
            dragged.push_back({layer, layer->CopySelected()});
    }
    dragging = true;
    map.SetCursorType(CURSOR_MOVE);
    map.BegineCaptureMouse();
    map.FreshToolsDraw();
}

/// Ends a drag, wherever what was dragged is.
void CGeoSelect::letGo()
{
    if (std::exchange(armed, false))
        map.GetHost()->StopMapTimer(SelectTimer);
    dragged.clear();
    picture.reset();
    if (!std::exchange(dragging, false))
        return;
    SetCursorType(CURSOR_SELECT);
    UpdateCursor();
    map.EndAutoScroll();
    map.EndCaptureMouse();
    map.FreshToolsDraw();
}

void CGeoSelect::OnLButtonUp(const MapMouse& mouse)
{
    const bool moves = dragging && mouse.point != press && !GetPoints().empty();
    letGo();
    if (moves)
        moveSelected(map.GetCoordProvider().GetCoord());
    Do();
    Clear();
}

void CGeoSelect::moveSelected(const PointD& to)
{
    auto step = std::make_unique<CGeoBatchCommand>();
    for (CGeoLayer* layer : selectableLayers(map)) {
        if (canMove(*layer))
            layer->MoveSelected(GetPoints().back(), to, *step);
    }
    if (!step->IsEmpty()) // or all were refused
        map.GetUnReManager().AddCmd(std::move(step));
    map.RedrawMap();
}

void CGeoSelect::BreakDrag()
{
    letGo();
    CGeoTools::BreakDrag();
}

void CGeoSelect::Draw(QPainter& painter)
{
    CGeoTools::Draw(painter);
    if (!dragging || GetPoints().empty())
        return;
    const auto isGone = [this](const Dragged& one) {
        return !map.GetGeoLayerList()->IsLayerVaild(one.layer);
    };
    if (std::erase_if(dragged, isGone))
        picture.reset();
    const PointD to = map.GetCoordProvider().GetCoord();
    if (!isPictureRight(to))
        drawPicture(to);
    const QPointF moved = map.PJtoDev(to) - picture->place.ToPixel(picture->to);
    painter.drawImage(picture->image.offset() + moved.toPoint(), picture->image);
}

/// Whether it shows everything that the window can, where that lies to a pixel.
bool CGeoSelect::isPictureRight(const PointD& to) const
{
    if (!picture || picture->from != GetPoints().back() || !picture->place.SameScale(map.GetPlace()))
        return false;
    const QPointF moved = map.PJtoDev(to) - picture->place.ToPixel(picture->to);
    const QRect window = map.GetClientBound();
    if (!picture->reach.contains(window.translated(-moved.toPoint())))
        return false;
    // In other coordinate systems than the map's, things change their shape on the way.
    const CSnapManager& snapping = map.GetSnapManager();
    return std::ranges::all_of(dragged, [&](const Dragged& one) {
        const PointD step = snapping.PlaceIn(*one.layer, to) - snapping.PlaceIn(*one.layer, picture->to);
        return std::ranges::all_of(QPolygonF(QRectF(window)), [&](const QPointF& corner) {
            const PointD place = one.layer->Dev2Ds(corner);
            const QPointF before = picture->place.ToPixel(one.layer->Ds2PJ(place - step));
            return QLineF(before + moved, one.layer->Ds2Dev(place)).length() <= 1;
        });
    });
}

void CGeoSelect::drawPicture(const PointD& to)
{
    const PointD& from = GetPoints().back();
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    const double margin = map.GetRender().GetCurPointSize() / 2.0 + 4 * pixel;
    // All that can come into the window while the mouse is in it.
    const QRect window = map.GetClientBound();
    const QPoint mouse = map.PJtoDev(to).toPoint();
    const QPoint middle(std::clamp(mouse.x(), 0, window.width()), std::clamp(mouse.y(), 0, window.height()));
    picture = {from, to, map.GetPlace(), {middle - window.bottomRight(), 2 * window.size()}, {}};

    struct Moved
    {
        const Dragged& dragged;
        PointD from;
        PointD to;
    };
    std::vector<Moved> layers;
    QRectF drawn;
    const CSnapManager& snapping = map.GetSnapManager();
    for (const Dragged& one : dragged) {
        const Moved& moved = layers.emplace_back(
            Moved{one, snapping.PlaceIn(*one.layer, from), snapping.PlaceIn(*one.layer, to)});
        RectB box;
        for (const std::unique_ptr<CFeature>& feature : one.features)
            box.UionBox(feature->GetEnvelope());
        box.Offset(moved.to.x - moved.from.x, moved.to.y - moved.from.y);
        drawn |= one.layer->Ds2Dev(box).adjusted(-margin, -margin, margin, margin);
    }
    const QRect area = drawn.intersected(picture->reach).toAlignedRect();
    picture->image = QImage(area.size(), QImage::Format_ARGB32_Premultiplied);
    if (picture->image.isNull())
        return;
    picture->image.fill(Qt::transparent);
    picture->image.setOffset(area.topLeft());
    QPainter painter(&picture->image);
    painter.translate(-area.topLeft());
    painter.setRenderHint(QPainter::Antialiasing);
    // Dark with a light rim can be seen on every ground.
    for (const QPen& pen : {QPen(QColor(0xffffff), 3 * pixel), QPen(QColor(0x2d3e50), pixel)}) {
        painter.setPen(pen);
        for (const Moved& moved : layers) {
            for (const std::unique_ptr<CFeature>& feature : moved.dragged.features) {
                const std::unique_ptr<CFeature> copy = feature->Clone();
                copy->Move(moved.from, moved.to);
                DrawFeature(*copy, *moved.dragged.layer, painter, picture->reach);
            }
        }
    }
}

void CGeoSelect::OnLButtonDblClk(const MapMouse& mouse)
{
    const CGeoLayer* selected = map.GetGeoLayerList()->GetSelectLayerPtr();
    if (!selected)
        return;
    const auto hit = FeatureAt(map, mouse.point, selected);
    if (hit && hit.layer->IsFtSelect(hit.id))
        map.OnFeatureDClick(hit.id, *hit.layer);
}

void CGeoSelect::Cancel()
{
    if (dragging)
        return letGo();
    if (!map.GetGeoLayerList()->GetSelectLayerPtr())
        return;
    map.GetGeoLayerList()->RemoveSelect();
    map.FreshExtern();
}

// Areas

void CGeoAreaSelect::Do()
{
    const std::optional<CGeoPolygon> wanted = area();
    if (!wanted)
        return;
    CGeoLayerList& layers = *map.GetGeoLayerList();
    if (!(map.GetMouse().modifiers & Qt::ShiftModifier))
        layers.RemoveSelect();
    for (CGeoLayer* layer : selectableLayers(map, layers.GetSelectLayerPtr())) {
        layer->SelectFeaturesByArea(*wanted);
        if (layer->GetSelectFeatureCount() > 0)
            break;
    }
    map.FreshExtern();
    CGeoTools::Do();
}

static CGeoPolygon polygonAt(const CGeoMap& map, const QPolygonF& pixels)
{
    CCoordSequence ring;
    for (const QPointF& pixel : pixels)
        ring.insert(map.DevtoPJ(pixel));
    ring.insert(PointD(ring.getStart()));
    return CGeoPolygon(ring);
}

/// A click means a small square.
std::optional<CGeoPolygon> CGeoRectSelect::area() const
{
    const double smallest = 4 * CRenderManager::m_RenderContex.Zoom();
    QRectF box = QRectF(map.PJtoDev(GetPoints().front()), map.PJtoDev(GetPoints().back())).normalized();
    const double dx = std::max(smallest - box.width(), 0.0) / 2,
                 dy = std::max(smallest - box.height(), 0.0) / 2;
    box.adjust(-dx, -dy, dx, dy);
    return polygonAt(map, {box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft()});
}

std::optional<CGeoPolygon> CGeoCircleSelect::area() const
{
    constexpr int corners = 72;
    if (GetPoints().size() < 2)
        return {};
    const QPointF middle = map.PJtoDev(GetPoints().front());
    const double radius = std::max(QLineF(middle, map.PJtoDev(GetPoints().back())).length(),
                                   std::sqrt(2) * CRenderManager::m_RenderContex.Zoom());
    QPolygonF rim;
    for (int i = 0; i < corners; ++i)
        rim << middle + QLineF::fromPolar(radius, 360.0 * i / corners).p2();
    return polygonAt(map, rim);
}

std::optional<CGeoPolygon> CGeoPolySelect::area() const
{
    if (GetPoints().size() < 3)
        return {};
    CCoordSequence ring;
    for (const PointD& point : GetPoints())
        ring.insert(point);
    ring.insert(PointD(ring.getStart()));
    return CGeoPolygon(ring);
}

void CGeoInfoView::OnLButtonDown(const MapMouse& mouse)
{
    map.GetGeoLayerList()->RemoveSelect();
    if (const auto hit = FeatureAt(map, mouse.point)) {
        hit.layer->SelectFeature(hit.id);
        map.OnFeatureDClick(hit.id, *hit.layer);
    }
    map.FreshExtern();
}
