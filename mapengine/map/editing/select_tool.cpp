#include "mapengine/map/editing/select_tool.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/vect_layer.h"

namespace {

struct Hit
{
    CGeoVectLayer* layer = nullptr;
    int id = -1;
};

/// The uppermost feature at a pixel, in one layer or in all that can be selected in.
Hit featureAt(const CGeoMap& map, const QPoint& pixel, const CGeoLayer* only)
{
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    for (int i = layers.GetLayerCount() - 1; i >= 0; --i) {
        CGeoLayer* layer = layers.GetLayer(i);
        if (layer->GetLayerType() != LayerType::Vector || !layer->visible || !layer->selectable ||
            (only && layer != only) || !layer->InSight())
            continue;
        if (const int id = layer->GetFeatureAtPoint(pixel); id >= 0)
            return {static_cast<CGeoVectLayer*>(layer), id};
    }
    return {};
}

} // namespace

CGeoSelect::CGeoSelect(CGeoMap& map) : CGeoTools(map, TOOL_SELECT, STYLE_POINT, CURSOR_SELECT) {}

void CGeoSelect::OnMouseMove(const MapMouse& mouse)
{
    if (mouse.buttons & Qt::MiddleButton)
        CGeoTools::OnMouseMove(mouse);
}

void CGeoSelect::OnLButtonDown(const MapMouse& mouse)
{
    AddPoint(map.GetCoordProvider().GetCoord());
    CGeoLayerList& layers = *map.GetGeoLayerList();
    const bool toggles = mouse.modifiers & Qt::ShiftModifier;
    const auto [layer, id] = featureAt(map, mouse.point, toggles ? layers.GetSelectLayerPtr() : nullptr);
    if (layer && !toggles && layer->IsFtSelect(id))
        return; // the whole selection stays
    if (!toggles)
        layers.RemoveSelect();
    if (layer && !(toggles && layer->RemoveSelect(id)))
        layer->SelectFeature(id);
    map.FreshExtern();
}

void CGeoSelect::OnLButtonUp(const MapMouse&)
{
    Do();
    Clear();
}

void CGeoSelect::OnLButtonDblClk(const MapMouse& mouse)
{
    const CGeoLayer* selected = map.GetGeoLayerList()->GetSelectLayerPtr();
    if (!selected)
        return;
    const auto [layer, id] = featureAt(map, mouse.point, selected);
    if (layer && layer->IsFtSelect(id))
        map.OnFeatureDClick(id, *layer);
}

void CGeoSelect::Cancel()
{
    if (!map.GetGeoLayerList()->GetSelectLayerPtr())
        return;
    map.GetGeoLayerList()->RemoveSelect();
    map.FreshExtern();
}
