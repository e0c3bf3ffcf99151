#pragma once

#include <memory>
#include <optional>

#include <QRectF>

#include "mapengine/map/core/feature.h"
#include "mapengine/projection/coord_convert.h"

class CGeoBatchCommand;
class CGeoCommand;
class CGeoMap;
class CGeoPolygon;
class CGeoRender;
class QPainter;

/// The numbers are those of stored workspaces.
enum class LayerType
{
    Vector = 0,
    Raster = 1,
    Tile = 2,
    Topology = 3,
    Elevation = 4,
    Theme = 5
};

/// The drawing of one layer, done a little at a time so that the window never waits. When it is made it asks
/// its store, as those of all other layers do, before the first one draws.
class MAP_EXPORT ILayerPass
{
public:
    virtual ~ILayerPass() = default;

    /// Whether the next step can be done at once; a store may still be waiting for its data.
    virtual bool IsReady() const { return true; }
    /// It is its turn to draw: sets the renderers up. Called again, the same is drawn from the beginning.
    virtual void Begin() {}
    /// Draws a little: a feature, say. False once all is drawn.
    virtual bool Step() = 0;
};

/// What a map shows lies in layers, one above the other. This is what all kinds share: how they take part in
/// drawing and selecting, and the way from their own coordinates (Ds) to those of the map (PJ) and to pixels
/// (Dev). A layer belongs to one map all its life.
class MAP_EXPORT CGeoLayer
{
public:
    CGeoLayer(CGeoMap& map, const QString& name, LayerType type);
    CGeoLayer(const CGeoLayer&) = delete;
    CGeoLayer& operator=(const CGeoLayer&) = delete;
    virtual ~CGeoLayer();

    CGeoMap& GetGeoMap() const { return map; }
    LayerType GetLayerType() const { return type; }
    /// Unique in the map; 0 before the layer is in its list, negative for a part of another one. Layers that
    /// have gone leave theirs to new ones.
    int GetLayerID() const { return id; }
    /// For who keeps it longer than the map may: expires with the layer.
    std::weak_ptr<CGeoLayer> Watch() const { return self; }
    const QString& GetLayerName() const { return name; }
    void SetLayerName(const QString& newName) { name = newName; }
    /// The file or connection it was opened from, and the dataset in it.
    const QString& GetDbFileName() const { return source; }
    const QString& GetDsName() const { return dataset; }

    bool visible = true;
    bool editable = true;
    bool selectable = true;
    bool snap = false;        ///< the mouse snaps to its features
    bool drag = true;         ///< selected features can be dragged
    bool screenCache = false; ///< CGeoMap::TrackElement finds its features

    // Denominators of the map scale between which the layer and its names are drawn; 0 is no limit.
    int minLevel = 0; ///< the largest
    int maxLevel = 0; ///< the smallest
    int minLabelLevel = 0;
    int maxLabelLevel = 0;
    bool InSight() const;
    bool LableInSight() const;

    bool labelOpenAlways = true;
    bool labelByLayer = true;      ///< names look as labelInfo says, not as each feature says
    bool symbolByLayer = true;     ///< features look as layerStyle says, not as each feature says
    bool symbolOverlap = true;     ///< points may cover each other
    bool symbolLabelSimul = false; ///< a point is drawn only where its name has room
    /// Pixels around a point in which no other one is drawn; 0: no limit.
    QSize pointDensity{0, 0};
    bool inMemory = false; ///< the store reads its data into memory when it is opened
    SYMBOL_STYLE layerStyle;
    LABEL_INFO labelInfo;

    /// The layers that it is made of, if any. They are not in the map's list, but found by their ids.
    virtual std::vector<CGeoLayer*> GetParts() { return {}; }

    /// Shows a dataset of a file or connection as soon as it is open: CGeoMap::OnLayerOpen tells. False when
    /// this kind of layer cannot show any.
    virtual bool Open(const QString& source, const QString& dataset);
    /// The extent of its data in Ds; not valid when there is none.
    const RectB& GetBound() const { return bound; }
    /// The same in map coordinates, where the map can show it.
    const RectB& GetMapBound() const;
    virtual void MakeBound() {}
    /// What that will be, in some system; null: that of the map. Holds until the data is there: call it after
    /// Open.
    void ExpectBound(const RectB& extent, std::unique_ptr<const CProjection> system = nullptr);
    /// The system of that; null: that of the map.
    const CProjection* GetBoundSystem() const
    {
        return GetSpatialRef() ? GetSpatialRef() : expectedSystem.get();
    }

    // Drawing. A pass draws what lies in a box (PJ) into the renderers that the map has at the time; null
    // when there is nothing to draw.

    /// The layer itself, with its names.
    virtual std::unique_ptr<ILayerPass> Draw(const RectB& /*view*/) { return nullptr; }
    /// The casings of its lines, which lie below the lines of all layers that cross.
    virtual std::unique_ptr<ILayerPass> DrawBound(const RectB& /*view*/) { return nullptr; }
    /// Its own lines cross: their casings are drawn first.
    virtual bool IsSelfCross() const { return false; }
    /// Its lines cross those of the next layers that say the same.
    virtual bool IsEatchCross() const { return false; }
    /// What is selected in it.
    virtual std::unique_ptr<ILayerPass> DrawSelect(CGeoRender& /*render*/, const RectB& /*view*/)
    {
        return nullptr;
    }

    // Tiles are not drawn by passes: they lie below all that is, and follow every movement of the map. So a
    // tile layer draws straight onto the map's picture, each time anew.

    /// Draws the part (PJ) of the layer for which the painter is set up, at the map's present place, and
    /// never waits: where a tile is missing it draws what it has of other levels, asks for the tile, and
    /// calls CGeoMap::FreshDynamic for its place when it has come. It is called for the whole window after
    /// every movement, which tells what is wanted (CGeoMap::GetViewBox) and what no more.
    virtual void Draw(QPainter& /*painter*/, const RectB& /*part*/) {}
    /// The scale, in pixels for a map unit, at which its tiles of a level have their size. That grows with
    /// the resolution, so that their names are as large on every screen. None for layers without levels.
    virtual std::optional<QSizeF> GetTileScale(int /*level*/) const { return {}; }
    /// The map goes to another level: called before its scale has changed, when the layer may still set the
    /// scales of the new level, and after.
    virtual void LoadData(const RectB& /*view*/, bool /*before*/) {}

    // Selecting

    /// Selects what lies in a box (PJ), in addition or instead.
    virtual void SelectFeaturesByBound(const RectB& /*box*/, bool /*append*/) {}
    virtual void SelectFeature(int /*id*/) {}
    /// False when it was not selected.
    virtual bool RemoveSelect(int /*id*/) { return false; }
    virtual bool IsFtSelect(int /*id*/) const { return false; }
    virtual void RemoveAllSelect() {}
    virtual int GetSelectFeatureCount() const { return 0; }
    /// Selects the other features of a layer in which something is selected.
    virtual void ReverseSelect() {}
    /// Id of the feature at a pixel; -1 when there is none.
    virtual int GetFeatureAtPoint(const QPoint& /*pixel*/) { return -1; }
    /// A feature, and the layer that has it: of a layer made of others it is one of those.
    struct Hit
    {
        CGeoLayer* layer = nullptr;
        int id = -1;

        explicit operator bool() const { return layer != nullptr; }
    };
    virtual Hit FindFeature(const QPoint& pixel)
    {
        const int found = GetFeatureAtPoint(pixel);
        return found >= 0 ? Hit{this, found} : Hit();
    }
    /// Selects what meets an area (PJ), in addition.
    virtual void SelectFeaturesByArea(const CGeoPolygon& /*area*/) {}

    /// Stores a feature that was drawn on the map (PJ). How to take it back; null when it is refused.
    virtual std::unique_ptr<CGeoCommand> AddDrawn(std::unique_ptr<CFeature> /*feature*/);

    // Dragging what is selected

    /// What would be moved: copies, to be shown meanwhile.
    virtual std::vector<std::unique_ptr<CFeature>> CopySelected() const { return {}; }
    /// Moves what is selected from a place (PJ) to another one, and adds to a step how to take it back.
    virtual void MoveSelected(const PointD& /*from*/, const PointD& /*to*/, CGeoBatchCommand& /*step*/) {}

    /// Moves a corner (see CFeature::UpdatePoint) of a feature to a place (PJ), if it still lies where it was
    /// (Ds). How to take it back; null when it has changed or is refused.
    virtual std::unique_ptr<CGeoCommand> MoveVertex(int feature, int vertex, const PointD& from,
                                                    const PointD& to);

    /// Whether the mouse at a pixel means the feature.
    virtual bool CanFeaturePicked(const CFeature& /*feature*/, const QPoint& /*pixel*/) const
    {
        return false;
    }

    // Coordinates

    /// The system of Ds; null when it is that of the map.
    virtual const CProjection* GetSpatialRef() const { return nullptr; }
    virtual bool SetSpatialRef(const QString& /*definition*/) { return false; }
    /// Takes up the present systems of the layer and the map.
    virtual void MapProjUpdate();

    /// The null point where the map cannot show it. Of a box, the part that it can.
    PointD Ds2PJ(PointD point) const;
    RectB Ds2PJ(const RectB& box) const;
    PointD PJ2Ds(PointD point) const;
    RectB PJ2Ds(const RectB& box) const;
    QPointF Ds2Dev(const PointD& point) const;
    QRectF Ds2Dev(const RectB& box) const;
    PointD Dev2Ds(const QPointF& pixel) const;
    RectB Dev2Ds(const QRectF& pixels) const;

    /// Sets a renderer up to draw features of a kind in a style, whose pixels are for 96 DPI.
    static void UpdateRender(FeatureType kind, const SYMBOL_STYLE& wanted, CGeoRender& render,
                             int scale = -1);

    /// Logs that its data could not be read; the same failure only once.
    void TellError(const QString& error) const;

protected:
    /// To be called when it begins to open something, and again when that is there.
    void setSource(const QString& newSource, const QString& newDataset);
    /// Its data is there, or why not: tells the map.
    void opened(const QString& error);

    RectB bound;

private:
    friend class CGeoLayerList;

    bool inSight(int largest, int smallest) const;

    CGeoMap& map;
    LayerType type;
    int id = 0;
    QString name;
    QString source;
    QString dataset;
    std::unique_ptr<CCoordConvert> toMap; ///< null: nothing to convert
    std::unique_ptr<CCoordConvert> fromMap;
    RectB validBound;                                  ///< what the layer's system can show
    std::unique_ptr<const CProjection> expectedSystem; ///< of a bound that is only expected
    /// Converting a box takes some time, and all are asked for at every drawing of each layer.
    struct ConvertedBound
    {
        RectB own;
        RectB onMap;
    };
    mutable ConvertedBound converted;
    std::shared_ptr<CGeoLayer> self{std::make_shared<char>(), this}; ///< owns nothing
    mutable QString toldError;
};
