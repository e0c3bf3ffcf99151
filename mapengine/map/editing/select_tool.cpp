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
    press = map.GetCoordProvider().GetCoord();
    AddPoint(press);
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
    if (!std::exchange(dragging, false))
        return;
    SetCursorType(CURSOR_SELECT);
    UpdateCursor();
    map.EndAutoScroll();
    map.EndCaptureMouse();
    map.FreshToolsDraw();
}

void CGeoSelect::OnLButtonUp(const MapMouse&)
{
    const bool moves = dragging;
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
            layer->MoveSelected(press, to, *step);
    }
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
    if (!dragging)
        return;
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const CSnapManager& snapping = map.GetSnapManager();
    const PointD to = map.GetCoordProvider().GetCoord();
    // Dark with a light rim can be seen on every ground.
    for (const QPen& pen : {QPen(QColor(0xffffff), 3 * pixel), QPen(QColor(0x2d3e50), pixel)}) {
        painter.setPen(pen);
        for (const auto& [layer, features] : dragged) {
            if (!map.GetGeoLayerList()->IsLayerVaild(layer))
                continue; // it has been removed meanwhile
            const PointD start = snapping.PlaceIn(*layer, press), end = snapping.PlaceIn(*layer, to);
            for (const std::unique_ptr<CFeature>& feature : features) {
                const std::unique_ptr<CFeature> moved = feature->Clone();
                moved->Move(start, end);
                DrawFeature(*moved, *layer, painter);
            }
        }
    }
    painter.restore();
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
