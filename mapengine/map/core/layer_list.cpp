/*
 * Keeps the layers of a map in one vector, whose order is the drawing order, and gives them their
 * names and ids. The coordinate system of the map comes from a layer: add and LayerOpened hand it
 * over, and UpdateSpatialRef lets the layers follow a change. Layers leave through drop, which
 * passes their ownership to the map. GetDrawOrder turns the vector into the turns of a redraw,
 * while selection and loading walk it directly.
 */
#include "mapengine/map/core/layer_list.h"

#include "mapengine/map/core/geo_map.h"

using namespace Qt::StringLiterals;

CGeoLayerList::Place CGeoLayerList::find(const CGeoLayer* layer)
{
    return std::find_if(layers.begin(), layers.end(),
                        [layer](const auto& own) { return own.get() == layer; });
}

void CGeoLayerList::add(std::unique_ptr<CGeoLayer> layer, const CGeoLayer* before)
{
    const QString wanted = layer->name;
    // Runs before the layer is inserted, or it would find itself. When "road" is taken, "road1" is
    // tried, then "road2".
    for (int n = 1; GetLayerByName(layer->name); ++n)
        layer->name = wanted + QString::number(n);
    int lastId = 0;
    for (const auto& other : layers)
        lastId = std::max(lastId, other->id);
    // The first layer added gets 1, which is decorationId, so the decoration layer has to be added
    // before all others.
    layer->id = lastId + 1;
    // Layer 3 gives its parts -6 and -7, layer 4 gives -8 and -9. They never meet, nor the -1 with
    // which GetSelectLayer says none.
    int partId = -2 * layer->id; // they have two at most
    for (CGeoLayer* part : layer->GetParts())
        part->id = partId--;
    auto place = find(before);
    // Without a layer to go below, the place is that of the decoration layer; while that is
    // missing too, it is the end.
    if (place == layers.end())
        place = find(GetLayerByID(decorationId));
    CGeoLayer& added = **layers.insert(place, std::move(layer));
    added.MapProjUpdate(); // the map may have got its system after the layer was made
    LayerOpened(added);
}

void CGeoLayerList::LayerOpened(const CGeoLayer& layer)
{
    const CProjection *own = layer.GetSpatialRef(), *shown = map.GetSpatialRef();
    // A map that has a system changes it only for a layer with a lower id than the one that gave
    // it. If layer 3 opens before layer 2, the map takes the system of 3 first and changes to that
    // of 2 later. An id of 0 in systemId keeps the present system, as no layer is below it.
    if (!own || find(&layer) == layers.end() || (shown && layer.id >= systemId))
        return;
    map.EndZoom(); // it would go on to a place of the old system
    if (!shown) {
        map.SetProject(own->GetDefinition());
    } else {
        // The layer whose system was taken meanwhile had come later. What is in the middle stays there.
        const PointD center = map.PJtoBL(map.GetScreenCenter());
        const double scale = map.GetGeoMapScale();
        map.SetProject(own->GetDefinition());
        map.SetGeoMapScale(scale, map.GetCurLevel());
        map.CenterMapInBL(center);
    }
    // Set after SetProject, because UpdateSpatialRef, which announces a changed system, puts it
    // back to 0.
    systemId = layer.id;
}

CGeoLayerList::Place CGeoLayerList::drop(Place place)
{
    std::unique_ptr<CGeoLayer> layer = std::move(*place);
    // The entry goes before the map gets the layer, so that nobody who asks the list meanwhile
    // still finds it.
    const Place next = layers.erase(place);
    map.DropLayer(std::move(layer));
    return next;
}

bool CGeoLayerList::RemoveLayer(CGeoLayer* layer)
{
    const auto place = find(layer);
    if (place == layers.end() || layer->id == decorationId)
        return false;
    if (currentId == layer->id)
        currentId = decorationId;
    drop(place);
    // Only the decoration layer is left. Without a system, the map takes that of the next layer
    // added.
    if (layers.size() == 1)
        map.SetProject({});
    return true;
}

void CGeoLayerList::RemoveAllLayer()
{
    // Goes backwards, since erasing makes later iterators invalid. With A, B and the decoration
    // layer, B is dropped and place is the decoration layer again; the next step back reaches A.
    for (auto place = layers.end(); place != layers.begin();) {
        if ((*--place)->id != decorationId)
            place = drop(place);
    }
    map.SetProject({});
}

CGeoLayer* CGeoLayerList::GetLayer(int index) const
{
    return index >= 0 && index < GetLayerCount() ? layers[size_t(index)].get() : nullptr;
}

CGeoLayer* CGeoLayerList::GetLayerByID(int id) const
{
    for (const auto& layer : layers) {
        if (layer->id == id)
            return layer.get();
        for (CGeoLayer* part : layer->GetParts()) {
            if (part->id == id)
                return part;
        }
    }
    return nullptr;
}

CGeoLayer* CGeoLayerList::GetLayerByName(const QString& name) const
{
    const auto found =
        std::find_if(layers.begin(), layers.end(), [&](const auto& layer) { return layer->name == name; });
    return found == layers.end() ? nullptr : found->get();
}

bool CGeoLayerList::IsLayerVaild(const CGeoLayer* layer) const
{
    return std::any_of(layers.begin(), layers.end(), [layer](const auto& own) {
        const std::vector<CGeoLayer*> parts = own->GetParts();
        return own.get() == layer || std::find(parts.begin(), parts.end(), layer) != parts.end();
    });
}

int CGeoLayerList::GetTileLayerCount() const
{
    return int(std::count_if(layers.begin(), layers.end(),
                             [](const auto& layer) { return layer->type == LayerType::Tile; }));
}

RectB CGeoLayerList::GetBound() const
{
    RectB all;
    for (const auto& layer : layers) {
        all.UionBox(layer->GetMapBound());
    }
    return all;
}

void CGeoLayerList::TopLayer(const CGeoLayer* layer)
{
    if (const auto place = find(layer); place != layers.end())
        std::rotate(layers.begin(), place, place + 1);
}

void CGeoLayerList::BottomLayer(const CGeoLayer* layer)
{
    if (const auto place = find(layer); place != layers.end())
        std::rotate(place, place + 1, layers.end());
}

void CGeoLayerList::UpLayer(const CGeoLayer* layer)
{
    if (const auto place = find(layer); place != layers.end() && place != layers.begin())
        std::iter_swap(place, place - 1);
}

void CGeoLayerList::DownLayer(const CGeoLayer* layer)
{
    if (const auto place = find(layer); place != layers.end() && place + 1 != layers.end())
        std::iter_swap(place, place + 1);
}

void CGeoLayerList::SetCurLayerName(const QString& name)
{
    if (const CGeoLayer* layer = GetLayerByName(name))
        currentId = layer->id;
}

CGeoLayer* CGeoLayerList::GetSelectLayerPtr() const
{
    const auto found = std::find_if(layers.begin(), layers.end(), [](const auto& layer) {
        return layer->selectable && layer->GetSelectFeatureCount() > 0;
    });
    return found == layers.end() ? nullptr : found->get();
}

int CGeoLayerList::GetSelectLayer() const
{
    const CGeoLayer* layer = GetSelectLayerPtr();
    return layer ? layer->id : -1;
}

void CGeoLayerList::SelectFeaturesByBound(const RectB& box, bool append)
{
    for (const auto& layer : layers) {
        if (isShown(*layer) && layer->selectable)
            layer->SelectFeaturesByBound(box, append);
    }
}

void CGeoLayerList::RemoveSelect()
{
    for (const auto& layer : layers)
        layer->RemoveAllSelect();
}

void CGeoLayerList::ReverseSelect()
{
    if (CGeoLayer* layer = GetSelectLayerPtr())
        layer->ReverseSelect();
}

std::vector<CGeoLayerList::Turn> CGeoLayerList::GetDrawOrder() const
{
    // Crossing layers A and B below a plain line layer C give: casing of A, casing of B, A, B, C.
    // Only another layer with lines, or the end, closes such a group. A tile layer between A and B
    // does not: it is drawn after the casing of A, but before A itself. Hidden layers are passed
    // over and separate nothing.
    std::vector<Turn> order;
    std::vector<CGeoLayer*> crossing; // their casings are drawn, they themselves are not
    const auto endCrossing = [&] {
        for (CGeoLayer* layer : crossing)
            order.push_back({layer, false});
        crossing.clear();
    };
    for (const auto& layer : layers) {
        if (!isShown(*layer))
            continue;
        const bool hasLines = layer->type == LayerType::Vector || layer->type == LayerType::Theme;
        if (hasLines && layer->IsEatchCross()) {
            order.push_back({layer.get(), true});
            crossing.push_back(layer.get());
            continue;
        }
        if (hasLines) {
            endCrossing();
            if (layer->IsSelfCross())
                order.push_back({layer.get(), true});
        }
        order.push_back({layer.get(), false});
    }
    endCrossing();
    return order;
}

void CGeoLayerList::DrawGridTileLayer(QPainter& painter, const RectB& part) const
{
    for (const auto& layer : layers) {
        if (layer->type == LayerType::Tile && isShown(*layer))
            layer->Draw(painter, part);
    }
}

void CGeoLayerList::LoadData(const RectB& view, bool before) const
{
    for (const auto& layer : layers) {
        // InSight is not asked, so a visible layer can load while isShown is still false for it.
        if (layer->visible)
            layer->LoadData(view, before);
    }
}

void CGeoLayerList::UpdateSpatialRef()
{
    systemId = 0;
    for (const auto& layer : layers)
        layer->MapProjUpdate();
}
