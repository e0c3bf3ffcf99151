#pragma once

#include "mapengine/mapwindow/check_tree.h"

class CGeoLayer;
class CMapXWnd;
struct ArrangedLayer;

/// The layers of a map in drawing order, the lowest one at the top. People show and hide them and their parts
/// (the halves of a road network, the classes of a theme, what a map service offers), put them into groups
/// and drag them into another order; the map follows. Boxes say what is drawn.
class MAPWINDOW_EXPORT CLayerTreeCtrl : public CMutiTreeCtrl
{
    Q_OBJECT

public:
    /// The map outlives the tree.
    explicit CLayerTreeCtrl(CMapXWnd& map, QWidget* parent = nullptr);

    // Which layers LoadMap and AddNewLayer show
    bool decorationLayer = true; ///< the map's own layer, as the last one
    bool tileLayers = true;

    /// Shows all layers of the map, without groups.
    void LoadMap();
    /// Opens a document in the map, and shows its layers in its groups in place of what the tree showed. On
    /// failure all stays as it is, and error says why.
    bool LoadMxf(const QString& path, QString* error = nullptr);
    /// Writes the map, with the layers and groups that the tree shows, into a document. On failure error says
    /// why (see CGeoMap::SaveMapFile).
    bool SaveMxf(const QString& path, QString* error = nullptr) const;

    /// Shows a layer that the map has got since.
    void AddNewLayer(CGeoLayer& layer);
    /// Shows anew what a layer consists of. The tree itself does it when the layer's data has come.
    void UpdateLayer(CGeoLayer& layer);
    /// A new group, the first in another one, or in none. Null where one of that name is already, or in what
    /// is no group.
    QTreeWidgetItem* AddCatalog(QTreeWidgetItem* parent, const QString& name);
    /// Removes an item with all below it, null everything; its layers from the map too, if asked.
    void DeleteLayer(QTreeWidgetItem* item, bool removeFromMap);

    enum ItemKind
    {
        Catalog = QTreeWidgetItem::UserType, ///< a group
        Layer,
        Part,  ///< a half of a layer, which is one itself
        Class, ///< of a theme; see GetValue
        WmsLayer
    };
    static ItemKind GetItemType(const QTreeWidgetItem* item) { return ItemKind(item->type()); }
    /// The layer or part; of a class or a service's layer, that to which it belongs. Null for a group, and
    /// for a layer that the map has no more.
    CGeoLayer* GetLayer(const QTreeWidgetItem* item) const;
    /// The value of a class, and the name of a service's layer.
    static QString GetValue(const QTreeWidgetItem* item);

protected:
    std::optional<Place> DealDragTree(QTreeWidgetItem* dragged, QTreeWidgetItem* target) const override;

private:
    std::vector<ArrangedLayer> getArrangement(const QTreeWidgetItem* parent) const;
    void addArranged(const std::vector<ArrangedLayer>& members, QTreeWidgetItem* parent);
    void addLayer(CGeoLayer& layer, QTreeWidgetItem* parent, int index);
    Qt::CheckState addParts(QTreeWidgetItem& item, CGeoLayer& layer);
    void removeLayers(const QTreeWidgetItem* item);
    void applyChecks(QTreeWidgetItem* item);
    void applyOrder();

    CMapXWnd& map;
    const QList<QIcon> icons; ///< of the kinds of layers
};
