#pragma once

#include "mapengine/map/core/coord_provider.h"
#include "mapengine/map/core/data_sets.h"
#include "mapengine/map/core/geo_animate.h"
#include "mapengine/map/core/label_manager.h"
#include "mapengine/map/core/layer_list.h"
#include "mapengine/map/core/map_decorations.h"
#include "mapengine/map/core/map_drawing.h"
#include "mapengine/map/core/map_motion.h"
#include "mapengine/map/editing/current_tool.h"
#include "mapengine/map/editing/held_pointer.h"
#include "mapengine/map/editing/undo_manager.h"

class CSnapManager;
struct ArrangedLayer;
struct StoredMap;

/// A living map in a window: layers and tiles, seen at some place and level, with a tool that the mouse
/// drives.
///
/// A window owns one or derives from it, implements IMapHost for it, and overrides the On... operations to
/// hear what happens and to draw on the map. Everything runs on the GUI thread and nothing waits: after a
/// movement the last picture moves at once, while tiles and layers are drawn anew behind it.
///
/// Pixels are Qt's types and count from the map's corner; map coordinates are PointD and RectB (see MapView).
class MAP_EXPORT CGeoMap
{
public:
    CGeoMap();
    CGeoMap(const CGeoMap&) = delete;
    CGeoMap& operator=(const CGeoMap&) = delete;
    virtual ~CGeoMap();

    // What the window calls. Positions are pixels of the window.

    /// Binds the map to its window, in which it fills an area. Nothing is drawn before.
    void CreateMapObject(IMapHost& newHost, const QRect& area);
    /// What was in the middle stays there.
    void SetClientBound(const QRect& area);
    void OnPaint(QPainter& painter);
    void OnTimer(int id);
    void OnMouseMove(const MapMouse& mouse);
    void OnLButtonDown(const MapMouse& mouse);
    void OnLButtonUp(const MapMouse& mouse);
    void OnLButtonDblClk(const MapMouse& mouse);
    void OnRButtonDown(const MapMouse& mouse);
    void OnMButtonDown(const MapMouse& mouse);
    void OnMButtonUp(const MapMouse& mouse);
    /// The window shows again. A drag that was under way when it was hidden has ended there.
    void OnShow() { BreakDrag(); }
    /// Gives up a drag that is under way: its release will not come, or is to change nothing.
    void BreakDrag();
    IMapHost* GetHost() const { return host; }

    // The view. What moves it has no effect while an animated zoom runs.

    int GetCurLevel() const { return motion.IsZooming() ? motion.GetZoomLevel() : view.place.level; }
    int GetLevelCount() const { return view.GetLevelCount(); }
    void SetLevelCount(int count) { view.SetLevelCount(count); }
    int GetMinVisibleLevel() const { return view.GetMinVisibleLevel(); }
    void SetMinVisibleLevel(int level) { view.SetMinVisibleLevel(level); }
    /// Pixels for a map unit; 0 for a level that doesn't exist.
    double GetLevelScale(int level) const { return view.GetLevelScale(level); }
    double GetLevelScaleY(int level) const { return view.GetLevelScaleY(level); }
    void SetLevelScale(int level, double scale) { SetLevelScale(level, scale, scale); }
    void SetLevelScale(int level, double scaleX, double scaleY);
    /// Level 1 shows all data, each further one twice as large.
    void MakeLevelByMapBound();
    /// Takes the coordinate system and the scales of a layer of tiles.
    void AdjustToTileLayer(const CGeoLayer& tiles);
    /// Gives a level that scale, the others half and twice as much and so on, and goes there.
    void SetGeoMapScale(double denominator, int level);

    void ShowLevel(int level, const PointD& center);
    void ShowLevelInBL(int level, const PointD& center) { ShowLevel(level, BLtoPJ(center)); }
    void SetLevel(int level) { ShowLevel(level, GetScreenCenter()); }
    /// One level nearer, and farther. False at the last one.
    bool UpLevel(bool animated) { return stepLevel(1, animated); }
    bool DownLevel(bool animated) { return stepLevel(-1, animated); }
    /// Goes to a level in ten steps, around a pixel that stays where it is.
    void ShrinkLevel(int level, const QPointF& anchor);
    /// Arrives there at once.
    void EndZoom() { motion.EndZoom(); }
    void CenterMap(const PointD& center) { CenterMapInDev(PJtoDev(center)); }
    void CenterMapInBL(const PointD& center) { CenterMap(BLtoPJ(center)); }
    void CenterMapInDev(const QPointF& pixel);
    void OffsetMap(int dx, int dy);
    /// As large as fits, as soon as the window has a size. A box of zeros, which stands for none, is ignored.
    void ShowBound(const RectB& box);
    void ShowFullMap() { ShowBound(GetMapBound()); }
    /// As ShowLevel, but without OnMapChanged: for maps that follow another one.
    void SyncPosition(const PointD& center, int level);
    /// Dragging never shows what lies outside of this box. One that is not valid is no limit.
    void SetLimitBound(const RectB& box) { limitBound = box; }

    QRect GetClientBound() const { return view.GetClientBound(); }
    /// Where map coordinates lie in it.
    const MapPlace& GetPlace() const { return view.place; }
    /// What the window shows.
    RectB GetViewBox() const { return view.GetViewBox(); }
    PointD GetScreenCenter() const { return DevtoPJ(QPointF(view.GetCenter())); }
    /// The extent of all layers; not valid when they are empty.
    RectB GetMapBound() const { return layers.GetBound(); }
    PointD GetMapCenter() const { return GetMapBound().GetCenterPoint(); }
    /// Metres for a pixel in the middle of the window.
    double GetGroundResolution() const { return view.GetGroundResolution(GetMapBound()); }
    /// The denominator of the scale on the ground, and on the equator, by which layers are shown.
    double GetGeoMapScale() const;
    double GetPrintScale() const { return view.GetPrintScale(GetMapBound()); }

    QPointF PJtoDev(const PointD& point) const { return view.PJtoDev(point); }
    QRectF PJtoDev(const RectB& box) const { return view.PJtoDev(box); }
    PointD DevtoPJ(const QPointF& pixel) const { return view.DevtoPJ(pixel); }
    RectB DevtoPJ(const QRectF& pixels) const { return view.DevtoPJ(pixels); }
    PointD PJtoBL(const PointD& point) const { return view.PJtoBL(point); }
    RectB PJtoBL(const RectB& box) const { return view.PJtoBL(box); }
    PointD BLtoPJ(const PointD& point) const { return view.BLtoPJ(point); }
    RectB BLtoPJ(const RectB& box) const { return view.BLtoPJ(box); }

    /// The map's coordinate system. An empty text, or one that means none, leaves the map without.
    void SetProject(const QString& definition);
    const CProjection* GetSpatialRef() const { return view.GetProjection(); }

    // The picture

    /// Draws everything anew: after a change of layers or features.
    void RedrawMap();
    /// Draws selections, the host's overlay and the tool's lasting marks anew.
    void FreshExtern() { drawing.RedrawOverlay(); }
    /// Puts the picture, or a part, together anew: after a change of tiles, or of what OnDrawUserGraph draws.
    void FreshDynamic() { FreshDynamic(GetClientBound()); }
    void FreshDynamic(const QRect& area) { drawing.Refresh(area); }
    /// Shows tool and animations as they are now. Cheap enough for every movement of the mouse.
    void FreshToolsDraw();
    /// Draws at once what is still to be drawn, and waits for stores.
    void FinishDrawing() { drawing.Finish(); }
    /// What is being drawn lets go of layers and stores, because they change, and begins anew.
    void RestartDrawing() { drawing.Restart(); }
    /// Deletes a layer that the map has no more, as soon as nothing of it is being drawn.
    void DropLayer(std::unique_ptr<CGeoLayer> layer) { drawing.Drop(std::move(layer)); }

    /// The finished picture, without the tool.
    QImage ExportMap();
    // Write it, or one taken earlier, to a file, whose ending says the format. On failure error says why.
    bool ExportMap(const QString& path, QString* error = nullptr)
    {
        return WritePicture(ExportMap(), path, error);
    }
    static bool WritePicture(const QImage& picture, const QString& path, QString* error = nullptr);
    /// For printing: layers and overlays as large as the window, around a point, at the scale of a level
    /// times a factor. Without ground, tiles, tool and marks. The window stays as it is.
    /// Null while an animated zoom runs.
    QImage ShowLayoutLevel(int level, const PointD& center, double factor);

    /// The ground of the window, white at first.
    void SetMapBkColor(QRgb color) { drawing.background = color; }
    /// The map's own colour over it, below the tiles, which files hold. 0, as at first, paints nothing.
    void SetMapColor(QRgb color)
    {
        drawing.mapColor = color;
        colorBeforeFile.reset();
    }
    QRgb GetMapColor() const { return drawing.mapColor; }
    void SetWaterPrintString(const QString& text) { drawing.watermark = text; }
    ScaleBar scaleBar;
    bool versionMark = true; ///< in the lower left corner
    /// Loads the symbols of all maps. False when there are none of that name.
    bool SetSymbolLib(const QString& name, const QString& sub = {});

    // Files (see documents/). On failure all stays as it is, but for a file of which only a password can't be
    // kept, and error says why. The data of layers opens in the background.

    /// In place of what the map has; the decoration layer stays. Level 1 shows all data.
    bool LoadFromWsp(const QString& path, QString* error = nullptr);
    /// Without tile layers, for which a workspace has no place.
    bool SaveToWsp(const QString& path, QString* error = nullptr);
    /// Adds what an XML document says to what the map has. The arrangement is that of the added layers.
    bool LoadMapFile(const QString& path, QString* error = nullptr,
                     std::vector<ArrangedLayer>* arrangement = nullptr);
    /// With the layers that are in the arrangement, from below, and their groups.
    bool SaveMapFile(const QString& path, const std::vector<ArrangedLayer>& arrangement,
                     QString* error = nullptr);

    // Layers, and what they draw with

    CGeoLayerList* GetGeoLayerList() { return &layers; }
    const CGeoLayerList* GetGeoLayerList() const { return &layers; }
    CGeoRender& GetRender() { return drawing.features; }
    CGeoRender& GetLabelRender() { return drawing.names; }
    CGeoRender& GetExternRender() { return drawing.overlay; }
    CLabelManager& GetLabelManager() { return *labels; }
    void SetLabelManager(std::unique_ptr<CLabelManager> manager);
    /// Line and fill type of selected features.
    int selectLineType = 7;
    int selectFillType = 2;
    /// What new features and layers look like.
    SYMBOL_STYLE symbolStyle;
    LABEL_INFO labelStyle;

    // Tools

    void SetTool(std::unique_ptr<CGeoTools> newTool);
    /// A built-in one; other numbers change nothing.
    void SetTool(ToolType type);
    CGeoTools* GetCurToolObject() const { return tool.Get(); }
    ToolType GetCurTool() const { return tool.Get()->GetToolType(); }
    /// Returns the one before.
    CursorType SetCursorType(CursorType type);
    /// Where tools find the place that the mouse means. Null: the map's own snapping.
    void SetCoordProvider(ICoordProvider* provider) { coordProvider = provider; }
    ICoordProvider& GetCoordProvider() const;
    CSnapManager& GetSnapManager() const { return *snapping; }
    HeldPointer& GetHeldPointer() { return heldPointer; }
    /// What the mouse did last.
    const MapMouse& GetMouse() const { return lastMouse; }
    /// The place under it.
    PointD GetMousePlace() const { return DevtoPJ(QPointF(lastMouse.point)); }
    /// Puts the mouse pointer on a pixel of the map; see IMapHost.
    bool MovePointer(const QPoint& pixel) { return host && host->MovePointer(pixel + corner); }
    /// What was changed with them and can be taken back.
    CUnReDoManager& GetUnReManager() { return unReDo; }
    void BegineCaptureMouse();
    void EndCaptureMouse();

    /// One step of a drag: the picture moves, no layer is drawn. False when the limit doesn't let it.
    bool OffsetOrg(const QPoint& step);
    /// Lets the map glide on, at first with that many pixels a millisecond.
    void BeginAutoPan(double speedX, double speedY) { motion.Glide(speedX, speedY); }
    /// Lets the map scroll when a tool holds the mouse at the border.
    void EnableAutoPan(bool on) { autoPan = on; }
    void UpdateAutoScroll(const QPoint& mouse);
    void EndAutoScroll() { motion.StopScrolling(); }

    /// Shows an animation, in place of one with that id.
    void AddAnimate(unsigned id, std::unique_ptr<CGeoAnimate> animate);
    void RemoveAnimate(unsigned id);

    // The features that are shown, of layers that keep them (CGeoLayer::screenCache). They live until the
    // next redraw.

    void AddScreenCache(const CGeoLayer& layer, const CFeature& feature);
    struct Tracked
    {
        int layerId = 0;
        const CFeature* feature = nullptr; ///< null: none
    };
    /// The uppermost one at a pixel.
    Tracked TrackElement(const QPoint& pixel);
    /// In one layer: the point nearest to a place (PJ) within a distance (Ds), or a line or area there.
    const CFeature* TrackElement(int layerId, const PointD& place, double tolerance);

    // What hosts override

    /// The map shows another place or level.
    virtual void OnMapChanged() {}
    virtual void OnLevelScaleChange(int /*level*/) {}
    /// A click with the pan tool.
    virtual void OnMapPanClick() {}
    virtual void OnToolDone() {}
    /// The map has another tool.
    virtual void OnToolChanged() {}
    virtual void OnToolCancel() {}
    /// A tool has ended and there is none to return to: sets the pan tool.
    virtual void OnMapToolReset();
    /// What CGeoLayer::Open wanted to show is there, or why not. The map is not redrawn by itself.
    virtual void OnLayerOpen(CGeoLayer& /*layer*/, const QString& /*error*/) {}
    /// The store of a layer has refused what was drawn, moved or reshaped.
    virtual void OnEditRefused(CGeoLayer& /*layer*/, const QString& /*reason*/) {}
    virtual void OnFeatureAdd(int /*id*/, CGeoLayer& /*layer*/) {}
    virtual void OnFeatureRemove(int /*id*/, CGeoLayer& /*layer*/) {}
    virtual void OnFeatureSelect(int /*id*/, CGeoLayer& /*layer*/) {}
    virtual void OnFeatureDClick(int /*id*/, CGeoLayer& /*layer*/) {}
    /// True hides a feature, the current one of the rows.
    virtual bool LayerFilter(const CGeoLayer& /*layer*/, const CGeoDataSets& /*rows*/,
                             const CFeature& /*feature*/)
    {
        return false;
    }

    // Drawing on the map, from below. What DrawUserData and OnDrawExtern draw is kept and moves with the map
    // until the next redraw.

    /// A redraw begins.
    virtual void OnPreRender() {}
    /// Above the layers, below their names.
    virtual void DrawUserData(CGeoRender& /*render*/) {}
    /// Above selections. Drawn anew by FreshExtern.
    virtual void OnDrawExtern(CGeoRender& /*render*/) {}
    /// The same for hosts that have too much for a moment: the pass returned follows OnDrawExtern.
    virtual std::unique_ptr<ILayerPass> DrawExternPass(CGeoRender& /*render*/) { return nullptr; }
    /// Above all that, drawn anew at every movement, and only within the painter's clip.
    virtual void OnDrawUserGraph(QPainter& painter);
    /// Above the tool, drawn at every painting of the window.
    virtual void OnDrawTools(QPainter& /*painter*/) {}

private:
    friend class MapDrawing;
    friend class MapMotion;

    void useResolution() const
    {
        if (host)
            host->UseResolution();
    }
    void takeOver(StoredMap stored);
    void forgetFiles();
    void keepDrawings(const CProjection* before);
    MapMouse hear(const MapMouse& mouse);
    bool stepLevel(int step, bool animated);
    void moveTo(int level, const PointD& point, const QPointF& pixel);
    void moveBy(const QPoint& step);
    void forgetDrawn();
    void endDrag();

    IMapHost* host = nullptr;
    QPoint corner; ///< of the map in its window
    MapView view;
    RectB limitBound;
    bool wantsLevels = false;            ///< MakeLevelByMapBound, when the window has a size
    bool levelsOfFile = false;           ///< a document has said which there are
    std::optional<QRgb> colorBeforeFile; ///< none while the colour is the host's
    QString systemOfDrawings;            ///< as they were given it; hosts may choose another
    RectB wantedBound;                   ///< to be shown then
    CGeoLayerList layers{*this};
    std::unique_ptr<CLabelManager> labels = std::make_unique<CLabelManager>();
    struct Drawn
    {
        int layerId;
        std::unique_ptr<CFeature> feature;
    };
    std::vector<Drawn> screenCache;
    MapDrawing drawing{*this};
    MapMotion motion{*this};
    std::map<unsigned, std::unique_ptr<CGeoAnimate>> animations;

    CurrentTool tool;
    CUnReDoManager unReDo{*this};
    HeldPointer heldPointer{*this};
    std::unique_ptr<CSnapManager> snapping;
    ICoordProvider* coordProvider = nullptr;
    MapMouse lastMouse;
    bool mouseCaptured = false;
    bool autoPan = false;
    QPoint dragged; ///< since the last redraw
};
