#pragma once

#include <vector>

#include "mapengine/map/core/geo_layer.h"

/// The layers of a map, in drawing order: the first one lies lowest. It owns them.
///
/// The decoration layer, in which the host keeps what it draws itself, has the id 1 and stays above all that
/// is added. Its coordinates are those of the map; but when the map gets another system, what has been drawn
/// keeps its own: put more there through PJ2Ds.
class MAP_EXPORT CGeoLayerList
{
public:
    static constexpr int decorationId = 1;

    explicit CGeoLayerList(CGeoMap& map) : map(map) {}

    /// Puts a layer below another one, or below the decoration layer, under a name of its own. The first
    /// layer with a coordinate system gives it to the map; while it is still opening, the next one does.
    template <typename Layer>
    Layer* AddLayer(std::unique_ptr<Layer> layer, const CGeoLayer* before = nullptr)
    {
        Layer* added = layer.get();
        add(std::move(layer), before);
        return added;
    }
    /// Removes and deletes; false for the decoration layer and for one that is not here.
    bool RemoveLayer(CGeoLayer* layer);
    /// All but the decoration layer.
    void RemoveAllLayer();

    int GetLayerCount() const { return int(layers.size()); }
    // Null when there is none. By id, and for IsLayerVaild, the parts of layers count too.
    CGeoLayer* GetLayer(int index) const;
    CGeoLayer* GetLayerByID(int id) const;
    CGeoLayer* GetLayerByName(const QString& name) const;
    bool IsLayerVaild(const CGeoLayer* layer) const;
    int GetTileLayerCount() const;
    /// The union of all layers, in map coordinates.
    RectB GetBound() const;

    // The order. Top and up mean nearer to the beginning.
    void TopLayer(const CGeoLayer* layer);
    void BottomLayer(const CGeoLayer* layer);
    void UpLayer(const CGeoLayer* layer);
    void DownLayer(const CGeoLayer* layer);

    /// The layer that is edited.
    int GetCurLayerId() const { return currentId; }
    void SetCurLayerId(int id) { currentId = id; }
    void SetCurLayerName(const QString& name);

    /// The first selectable layer in which something is selected; null, or -1, when there is none.
    CGeoLayer* GetSelectLayerPtr() const;
    int GetSelectLayer() const;
    void SelectFeaturesByBound(const RectB& box, bool append);
    void RemoveSelect();
    void ReverseSelect();

    /// One layer's turn in a redraw.
    struct Turn
    {
        CGeoLayer* layer;
        bool casing; ///< DrawBound, else Draw

        bool operator==(const Turn&) const = default;
    };
    /// The turns of a redraw. Neighbours whose lines cross are drawn as one network: all casings first.
    std::vector<Turn> GetDrawOrder() const;

    /// Draws the tile layers.
    void DrawGridTileLayer(QPainter& painter, const RectB& part) const;
    void LoadData(const RectB& view, bool before) const;
    /// The map's coordinate system has changed.
    void UpdateSpatialRef();
    /// The data of a layer has come, and with it its coordinate system.
    void LayerOpened(const CGeoLayer& layer);

private:
    void add(std::unique_ptr<CGeoLayer> layer, const CGeoLayer* before);
    bool isShown(const CGeoLayer& layer) const { return layer.visible && layer.InSight(); }
    using Place = std::vector<std::unique_ptr<CGeoLayer>>::iterator;
    Place find(const CGeoLayer* layer);
    /// Returns the next one's.
    Place drop(Place place);

    CGeoMap& map;
    std::vector<std::unique_ptr<CGeoLayer>> layers;
    int currentId = decorationId;
    int systemId = 0; ///< of the layer whose coordinate system the map has taken; 0: none
};
