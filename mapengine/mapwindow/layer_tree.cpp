/*
 * Shows a map's layers as a tree with check boxes and carries what is done there back to the map.
 * Items refer to their layers weakly and are built by addLayer and addParts, which add halves,
 * theme classes or the layers of a map service below a layer. A changed box goes to applyChecks,
 * starting from the layer or group it belongs to, and a moved branch goes to applyOrder.
 * UpdateLayer goes the other way and brings one item up to date with its layer.
 */
#include "mapengine/mapwindow/layer_tree.h"

#include <set>

#include "mapengine/map/documents/stored_map.h"
#include "mapengine/map/themes/value_theme.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/wms_tile_provider.h"
#include "mapengine/mapwindow/map_button.h"
#include "mapengine/mapwindow/map_text.h"
#include "mapengine/mapwindow/map_x_wnd.h"
#include "mapengine/mapwindow/style_sample.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int pictureSize = 16;

/// The pictures of LayerKinds.png.
enum LayerImage
{
    // The values are positions in the picture strip, counted from the left as loadIcons cuts it,
    // so they must change together with the picture.
    GroupImage = 0,
    ElevationImage = 1,
    RasterImage = 2,
    TileImage = 3,
    PointImage = 4,
    MultiPointImage = 5,
    LineImage = 6,
    PolygonImage = 7,
    MultiPolygonImage = 8,
    FeatureImage = 9,
    TopologyImage = 10,
    ThemeImage = 11,
    WmsImage = 15
};

LayerImage imageOf(const CGeoLayer& layer)
{
    switch (layer.GetLayerType()) {
    case LayerType::Raster:
        return RasterImage;
    case LayerType::Tile:
        return TileImage;
    case LayerType::Topology:
        return TopologyImage;
    case LayerType::Elevation:
        return ElevationImage;
    case LayerType::Theme:
        return ThemeImage;
    case LayerType::Vector:
        break;
    }
    // Only vector layers get this far, which the unchecked cast relies on. A layer without a
    // provider counts as FeatureType::None and gets the general picture.
    const CGeoDataProvider* data = static_cast<const CGeoDataLayer&>(layer).GetDataProvider();
    switch (data ? data->GetDataType() : FeatureType::None) {
    case FeatureType::Point:
        return PointImage;
    case FeatureType::MultiPoint:
        return MultiPointImage;
    case FeatureType::PolyLine:
    case FeatureType::MultiPolyline:
        return LineImage;
    case FeatureType::Polygon:
        return PolygonImage;
    case FeatureType::MultiPolygon:
        return MultiPolygonImage;
    default:
        return FeatureImage;
    }
}

// A tree item that knows its layer. The items of the tree have to be of this class, because itemOf
// and the functions built on it cast without a check.
class LayerItem : public QTreeWidgetItem
{
public:
    LayerItem(CLayerTreeCtrl::ItemKind kind, const QString& text, const QIcon& icon = {})
        : QTreeWidgetItem({text}, kind)
    {
        setIcon(0, icon);
    }

    QVariant data(int column, int role) const override
    {
        // Samples are made for each painting: few items show at a time, and styles change.
        if (role == Qt::DecorationRole && type() == CLayerTreeCtrl::Class)
            return sample();
        return QTreeWidgetItem::data(column,
                                     role == Qt::ToolTipRole ? Qt::DisplayRole : role); // it may be cut
    }

    // Doesn't keep the layer alive: once the map has dropped it, lock() gives null. Groups have
    // none.
    std::weak_ptr<CGeoLayer> layer{};
    // For a class the theme's value, for a service's layer its name, else empty. The text shown
    // can be a label that differs from it.
    QString value{};

private:
    QVariant sample() const
    {
        const auto* tree = static_cast<const CLayerTreeCtrl*>(treeWidget());
        // Class items are made only for layers that classesOf recognised, so the cast holds.
        const auto* theme = static_cast<const CGeoIndValueLayer*>(tree->GetLayer(this));
        if (!theme)
            return {};
        const CGeoDataProvider* data = theme->GetDataProvider();
        theme->GetGeoMap().GetHost()->UseResolution();
        return StyleSample(data ? data->GetDataType() : FeatureType::None, theme->GetIndData(value).style,
                           {pictureSize, pictureSize}, tree->devicePixelRatioF());
    }
};

QList<QIcon> loadIcons()
{
    const QPixmap kinds = LoadMapImage(u"LayerKinds.png"_s);
    // The cells are square, so the height gives their width: a strip of 256 by 16 pixels yields 16
    // icons.
    const int cell = kinds.height();
    QList<QIcon> icons;
    for (int x = 0; x < kinds.width(); x += cell)
        icons.append(kinds.copy(x, 0, cell, cell));
    return icons;
}

const LayerItem* itemOf(const QTreeWidgetItem* item)
{
    return static_cast<const LayerItem*>(item);
}

bool isGroup(const QTreeWidgetItem* item)
{
    return item->type() == CLayerTreeCtrl::Catalog;
}

bool isMapsOwn(const QTreeWidgetItem* item)
{
    const auto layer = itemOf(item)->layer.lock();
    return layer && layer->GetLayerID() == CGeoLayerList::decorationId;
}

CGeoIndValueLayer* classesOf(CGeoLayer& layer)
{
    return dynamic_cast<CGeoIndValueLayer*>(&layer);
}

CWMSTileProvider* serviceOf(const CGeoLayer& layer)
{
    const auto* tiles = dynamic_cast<const CGeoTileLayer*>(&layer);
    return tiles ? dynamic_cast<CWMSTileProvider*>(tiles->GetTileProvider()) : nullptr;
}

Qt::CheckState checkState(bool checked)
{
    return checked ? Qt::Checked : Qt::Unchecked;
}

/// What all boxes right below an item say together.
Qt::CheckState stateBelow(const QTreeWidgetItem& item)
{
    // There must be at least one child; callers check that first. A partly checked child makes the
    // result partly checked too, whatever the others say.
    const Qt::CheckState first = item.child(0)->checkState(0);
    for (int i = 1; i < item.childCount(); ++i) {
        if (item.child(i)->checkState(0) != first)
            return Qt::PartiallyChecked;
    }
    return first;
}

/// Gives the parts of an item the looks of others. False where they aren't the same parts.
bool takeOver(QTreeWidgetItem& item, const QTreeWidgetItem& now)
{
    // Texts and values are compared at all depths, and the walk stops at the first difference.
    // Items before it have been changed by then, so after false the caller has to replace the
    // children.
    bool same = item.childCount() == now.childCount();
    for (int i = 0; same && i < item.childCount(); ++i) {
        QTreeWidgetItem& old = *item.child(i);
        const QTreeWidgetItem& part = *now.child(i);
        same =
            old.text(0) == part.text(0) && itemOf(&old)->value == itemOf(&part)->value && takeOver(old, part);
        // Class items have no stored icon, as data() draws their sample on demand.
        if (same && old.type() != CLayerTreeCtrl::Class)
            old.setIcon(0, part.icon(0));
        old.setCheckState(0, part.checkState(0));
    }
    return same;
}

// The layers of a map service

/// The first element of a name, in any case; null when there is none.
const XmlElement* childOf(const XmlElement& element, QLatin1StringView name)
{
    for (const XmlElement& child : element.children) {
        if (child.name.compare(name, Qt::CaseInsensitive) == 0)
            return &child;
    }
    return nullptr;
}

/// Adds those that an element of the service's description lists. Layers without a name are groups that can't
/// be asked for: what they hold takes their place. Without chosen ones all are shown.
void addWmsLayers(const XmlElement& element, const std::set<QString>& chosen, const QIcon& icon,
                  QTreeWidgetItem& parent)
{
    for (const XmlElement& child : element.children) {
        if (child.name.compare("Layer"_L1, Qt::CaseInsensitive) != 0)
            continue;
        const XmlElement* name = childOf(child, "Name"_L1);
        if (!name || name->text.isEmpty()) {
            addWmsLayers(child, chosen, icon, parent);
            continue;
        }
        auto item = new LayerItem(CLayerTreeCtrl::WmsLayer, name->text, icon);
        item->value = name->text;
        // Copied from the parent, so the parent's layer must be set before its children are added.
        item->layer = static_cast<const LayerItem&>(parent).layer;
        // A chosen layer includes what it holds, so an empty set, meaning all, is passed down. If
        // only "roads" is chosen, everything in it is checked, while a named layer around it that
        // also holds "water" becomes partly checked.
        const bool whole = chosen.empty() || chosen.contains(name->text);
        addWmsLayers(child, whole ? std::set<QString>() : chosen, icon, *item);
        item->setCheckState(0, whole || item->childCount() == 0 ? checkState(whole) : stateBelow(*item));
        parent.addChild(item);
    }
}

/// Names that stand for all that is checked below an item: a layer includes what it holds.
void findChecked(const QTreeWidgetItem& item, std::set<QString>& names)
{
    // The walk doesn't go below a checked item, since its name covers the rest. For a partly
    // checked layer holding "roads" checked and "water" unchecked, the result is just "roads".
    for (int i = 0; i < item.childCount(); ++i) {
        if (item.child(i)->checkState(0) == Qt::Checked)
            names.insert(CLayerTreeCtrl::GetValue(item.child(i)));
        else
            findChecked(*item.child(i), names);
    }
}

void choose(CGeoLayer& layer, CWMSTileProvider& service, const std::set<QString>& names)
{
    // Needed as a copy of the state before: it tells whether anything changes and which names have
    // to go. An equal choice keeps the cached tiles.
    const std::set<QString> before = service.GetVisibleLayers();
    if (names == before)
        return;
    for (const QString& name : names)
        service.AddVisibleLayer(name);
    for (const QString& name : before) {
        if (!names.contains(name))
            service.RemoveVisibleLayer(name); // after the others: none would mean all
    }
    // The cached tiles still show the former choice.
    static_cast<CGeoTileLayer&>(layer).ClearCache();
}

} // namespace

CLayerTreeCtrl::CLayerTreeCtrl(CMapXWnd& map, QWidget* parent)
    : CMutiTreeCtrl(parent), map(map), icons(loadIcons())
{
    setIconSize({pictureSize, pictureSize});
    EnableDrop(true);
    connect(this, &CMutiTreeCtrl::itemChecked, this, [this](QTreeWidgetItem* item) {
        // A single box can change the state of the whole layer and the names asked of a service,
        // so the work starts at the layer or group above it.
        while (!isGroup(item) && item->type() != Layer)
            item = item->parent();
        applyChecks(item);
        this->map.RedrawMap();
    });
    connect(this, &CMutiTreeCtrl::branchMoved, this, &CLayerTreeCtrl::applyOrder);
    connect(&map, &CMapXWnd::layerOpened, this, [this](CGeoLayer* layer) { UpdateLayer(*layer); });
}

CGeoLayer* CLayerTreeCtrl::GetLayer(const QTreeWidgetItem* item) const
{
    // The lock ends with this statement, so the pointer is good only as long as the layer's owner
    // keeps it. Null for groups and for layers that are gone.
    return itemOf(item)->layer.lock().get();
}

QString CLayerTreeCtrl::GetValue(const QTreeWidgetItem* item)
{
    return itemOf(item)->value;
}

// Filling the tree

void CLayerTreeCtrl::LoadMap()
{
    clear();
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    for (int i = 0; i < layers.GetLayerCount(); ++i)
        AddNewLayer(*layers.GetLayer(i));
}

bool CLayerTreeCtrl::LoadMxf(const QString& path, QString* error)
{
    // Receives the groups and the layers in them as the file has them. If loading fails, the tree
    // stays as it is.
    std::vector<ArrangedLayer> arrangement;
    if (!map.LoadMapFile(path, error, &arrangement))
        return false;
    clear();
    addArranged(arrangement, invisibleRootItem());
    AddNewLayer(*map.GetGeoLayerList()->GetLayerByID(CGeoLayerList::decorationId));
    return true;
}

void CLayerTreeCtrl::addArranged(const std::vector<ArrangedLayer>& members, QTreeWidgetItem* parent)
{
    for (const ArrangedLayer& member : members) {
        if (member.layer) {
            // The count is read anew for each member, because addLayer adds no item for a layer
            // that the tree is set to leave out.
            addLayer(*member.layer, parent, parent->childCount());
            continue;
        }
        auto group = new LayerItem(Catalog, member.group, icons.value(GroupImage));
        parent->addChild(group);
        addArranged(member.members, group);
        // Has to follow the members, whose boxes decide. The stored state counts only for a group
        // that ended up without items.
        group->setCheckState(0, group->childCount() > 0 ? stateBelow(*group) : checkState(member.checked));
        group->setExpanded(true);
    }
}

bool CLayerTreeCtrl::SaveMxf(const QString& path, QString* error) const
{
    return map.SaveMapFile(path, getArrangement(invisibleRootItem()), error);
}

std::vector<ArrangedLayer> CLayerTreeCtrl::getArrangement(const QTreeWidgetItem* parent) const
{
    std::vector<ArrangedLayer> members;
    for (int i = 0; i < parent->childCount(); ++i) {
        const QTreeWidgetItem* item = parent->child(i);
        // A partly checked group is saved as checked; its members tell the rest. Layers that no
        // longer exist are skipped.
        if (isGroup(item))
            members.push_back({.group = item->text(0),
                               .members = getArrangement(item),
                               .checked = item->checkState(0) != Qt::Unchecked});
        else if (CGeoLayer* layer = item->type() == Layer ? GetLayer(item) : nullptr)
            members.push_back({.layer = layer});
    }
    return members;
}

void CLayerTreeCtrl::AddNewLayer(CGeoLayer& layer)
{
    // The decoration layer stays the last one.
    const QTreeWidgetItem* last = topLevelItem(topLevelItemCount() - 1);
    // With three items at the top level, the decoration layer last, the new one gets index 2 and
    // pushes it down. In an empty tree there is no last item, and the index is 0.
    const bool behind = !last || !isMapsOwn(last);
    addLayer(layer, invisibleRootItem(), topLevelItemCount() - (behind ? 0 : 1));
}

void CLayerTreeCtrl::addLayer(CGeoLayer& layer, QTreeWidgetItem* parent, int index)
{
    const bool isDecoration = layer.GetLayerID() == CGeoLayerList::decorationId;
    const bool wanted = isDecoration                              ? decorationLayer
                        : layer.GetLayerType() == LayerType::Tile ? tileLayers
                                                                  : true;
    if (!wanted)
        return;
    const QString title = isDecoration ? MapText(114) : QString(); // its name is Chinese everywhere
    auto item =
        new LayerItem(Layer, title.isEmpty() ? layer.GetLayerName() : title, icons.value(imageOf(layer)));
    // Must precede addParts, which hands this reference on to the layers of a map service.
    item->layer = layer.Watch();
    // Parts and boxes are set while the item is still outside the tree, so the widget reports no
    // changes for them.
    item->setCheckState(0, addParts(*item, layer));
    parent->insertChild(index, item);
}

/// Adds what a layer consists of. What its own box says then.
Qt::CheckState CLayerTreeCtrl::addParts(QTreeWidgetItem& item, CGeoLayer& layer)
{
    QList<QTreeWidgetItem*> parts;
    for (CGeoLayer* half : layer.GetParts()) {
        auto part = new LayerItem(Part, half->GetLayerName(), icons.value(imageOf(*half)));
        part->layer = half->Watch();
        // Below a hidden layer all boxes are empty, though the parts keep their own visibility,
        // which shows again with the layer.
        part->setCheckState(0, checkState(layer.visible && half->visible));
        parts.append(part);
    }
    const CGeoIndValueLayer* theme = classesOf(layer);
    if (theme) {
        for (const auto& [value, look] : theme->GetSymbolData()) {
            auto one = new LayerItem(Class, look.label.isEmpty() ? value : look.label);
            one->layer = layer.Watch();
            one->value = value;
            one->setCheckState(0, checkState(layer.visible && look.visible));
            parts.append(one);
        }
    }
    item.addChildren(parts);
    if (const CWMSTileProvider* service = serviceOf(layer)) {
        // If the description can't be parsed or has no such element, the layer simply gets no
        // items for its service.
        const auto description = parseXml(service->GetCapabilities());
        const XmlElement* offer = description ? childOf(*description, "Capability"_L1) : nullptr;
        // For a hidden layer the set holds one empty name. It matches no layer, because
        // addWmsLayers gives nameless ones no item, whereas an empty set would check them all.
        if (offer)
            addWmsLayers(*offer, layer.visible ? service->GetVisibleLayers() : std::set{QString()}, // none
                         icons.value(WmsImage), item);
    }
    if (!layer.visible || item.childCount() == 0)
        return checkState(layer.visible);
    const Qt::CheckState below = stateBelow(item);
    // With all classes off but the other values still shown, "unchecked" would be wrong:
    // applyChecks takes that as a hidden layer. So the box is partly checked.
    const bool hasOthers = theme && theme->otherValues.visible; // without a box of their own
    return below == Qt::Unchecked && hasOthers ? Qt::PartiallyChecked : below;
}

void CLayerTreeCtrl::UpdateLayer(CGeoLayer& layer)
{
    for (QTreeWidgetItemIterator each(this); *each; ++each) {
        auto* item = static_cast<LayerItem*>(*each);
        if (item->type() != Layer || GetLayer(item) != &layer)
            continue;
        // A stand-by item outside the tree, filled with the layer's present parts. Whatever isn't
        // taken from it is deleted with it at the end of the block.
        LayerItem now(Layer, item->text(0));
        now.layer = item->layer;
        const Qt::CheckState state = addParts(now, layer);
        QSignalBlocker quiet(model()); // see SetItemState
        const bool same = takeOver(*item, now);
        // Has to come before children are replaced, since the view learns of removed and added
        // rows through the model's signals.
        quiet.unblock();
        if (!same) {
            qDeleteAll(item->takeChildren());
            item->addChildren(now.takeChildren());
        }
        item->setIcon(0, icons.value(imageOf(layer)));
        SetItemState(item, state, false);
        return;
    }
}

QTreeWidgetItem* CLayerTreeCtrl::AddCatalog(QTreeWidgetItem* parent, const QString& name)
{
    if (parent && !isGroup(parent))
        return nullptr;
    QTreeWidgetItem* holder = parent ? parent : invisibleRootItem();
    for (int i = 0; i < holder->childCount(); ++i) {
        // Names are compared with all items at this level, layers too, and without regard to case:
        // a layer "Roads" rules out a group "roads". The caller gets null then, as for a parent
        // that isn't a group.
        if (holder->child(i)->text(0).compare(name, Qt::CaseInsensitive) == 0)
            return nullptr;
    }
    auto group = new LayerItem(Catalog, name, icons.value(GroupImage));
    holder->insertChild(0, group);
    SetItemState(group, Qt::Checked, false);
    return group;
}

void CLayerTreeCtrl::DeleteLayer(QTreeWidgetItem* item, bool removeFromMap)
{
    if (removeFromMap) {
        // Comes before the items are deleted, because the layers are found through them. Without
        // an item the whole tree is meant.
        removeLayers(item ? item : invisibleRootItem());
        map.RedrawMap();
    }
    if (item)
        DeleteBranch(item);
    else
        clear();
}

void CLayerTreeCtrl::removeLayers(const QTreeWidgetItem* item)
{
    // The type is tested first, as the invisible root can be passed here and is no LayerItem.
    if (item->type() == Layer)
        map.GetGeoLayerList()->RemoveLayer(GetLayer(item));
    for (int i = 0; i < item->childCount(); ++i)
        removeLayers(item->child(i));
}

// What people do in it

/// Shows on the map what is checked in a group or layer. Parts of a hidden layer stay as they were.
void CLayerTreeCtrl::applyChecks(QTreeWidgetItem* item)
{
    if (isGroup(item)) {
        for (int i = 0; i < item->childCount(); ++i)
            applyChecks(item->child(i));
        return;
    }
    CGeoLayer* layer = GetLayer(item);
    if (!layer)
        return;
    // A partly checked layer is visible; its parts then decide what appears.
    layer->visible = item->checkState(0) != Qt::Unchecked;
    if (!layer->visible || item->childCount() == 0)
        return;
    // Null for a layer without classes. It is used only for Class items, which addParts makes only
    // where there is a theme.
    CGeoIndValueLayer* theme = classesOf(*layer);
    for (int i = 0; i < item->childCount(); ++i) {
        const QTreeWidgetItem* child = item->child(i);
        const bool checked = child->checkState(0) == Qt::Checked;
        if (child->type() == Part)
            GetLayer(child)->visible = checked; // it lives as long as the layer
        else if (child->type() == Class)
            theme->SetVisible(GetValue(child), checked);
    }
    if (CWMSTileProvider* service = serviceOf(*layer)) {
        std::set<QString> names;
        findChecked(*item, names);
        choose(*layer, *service, names);
    }
}

/// Groups take layers as their first; others have them behind themselves. Parts stay where they are.
std::optional<CMutiTreeCtrl::Place> CLayerTreeCtrl::DealDragTree(QTreeWidgetItem* dragged,
                                                                 QTreeWidgetItem* target) const
{
    const auto isWhole = [](const QTreeWidgetItem* item) { return isGroup(item) || item->type() == Layer; };
    if (!isWhole(dragged) || !isWhole(target) || isMapsOwn(dragged))
        return {};
    // The decoration layer has to remain last, so a drop on it lands behind the item above: with
    // it at index 3, behind index 2.
    if (isMapsOwn(target))
        return Place{nullptr, topLevelItem(indexOfTopLevelItem(target) - 1)};
    if (isGroup(target))
        return Place{target, nullptr};
    return CMutiTreeCtrl::DealDragTree(dragged, target);
}

/// Draws the layers in the order of the tree, above those that it doesn't have.
void CLayerTreeCtrl::applyOrder()
{
    CGeoLayerList& layers = *map.GetGeoLayerList();
    // The iterator visits the items from top to bottom, and each layer goes below those moved
    // before it. For A, B and C in the tree, C is moved last and ends lowest.
    for (QTreeWidgetItemIterator each(this); *each; ++each) {
        if ((*each)->type() == Layer)
            layers.BottomLayer(GetLayer(*each));
    }
    // Repeated for the decoration layer, which has no item when the tree is set to leave it out
    // and would otherwise end up before the layers just moved.
    layers.BottomLayer(layers.GetLayerByID(CGeoLayerList::decorationId));
    map.RedrawMap();
}
