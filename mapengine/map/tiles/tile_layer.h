#pragma once

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/tiles/tile_provider.h"
#include "support/base/background.h"

class VisibleTiles;

/// A layer of tiles, below all that is drawn. What is here is shown at once, the rest when it has come; where
/// a tile is missing, those of other levels are stretched.
///
///     auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"maplayer"_s));
///     tiles->SetTileProvider(CTMSTileProvider::CreateTiandiMap());
///     map.AdjustToTileLayer(*tiles);
class MAP_EXPORT CGeoTileLayer : public CGeoLayer
{
public:
    CGeoTileLayer(CGeoMap& map, const QString& name);
    ~CGeoTileLayer() override;

    /// Where the tiles come from; null shows nothing.
    void SetTileProvider(std::unique_ptr<CTileProvider> newProvider);
    CTileProvider* GetTileProvider() const { return provider.get(); }
    /// How long a server may take for a tile.
    void SetTimeOut(std::chrono::milliseconds longest);
    std::chrono::milliseconds GetTimeOut() const { return timeOut; }
    /// From 0, invisible, to 255.
    void SetTransparent(int alpha) { transparency = std::clamp(alpha, 0, 255); }
    int GetTransparent() const { return transparency; }
    /// Moves the tiles by these pixels of theirs on level 19, by half of them on level 18 and so on. Sources
    /// with an offset of a known type are moved by that instead.
    void SetOffset(const QPoint& pixels) { offset = pixels; }
    QPoint GetOffset() const { return offset; }
    /// Called when no tile comes any more, which are asked for on and on, and when the next one has come.
    std::function<void(bool failing)> failingChanged;
    /// Lets go of all tiles; the next redraw asks for them anew.
    void ClearCache();

    /// Asks the service behind the tiles about itself, at an address of its own; until it answers, tiles come
    /// from the disk alone. False without a source of tiles.
    bool Open(const QString& source, const QString& dataset) override;
    const CProjection* GetSpatialRef() const override;
    std::optional<QSizeF> GetTileScale(int level) const override;
    void LoadData(const RectB& view, bool before) override;
    using CGeoLayer::Draw;
    void Draw(QPainter& painter, const RectB& part) override;

private:
    void setFailing(bool now);
    int fittingLevel() const;
    QPointF currentOffset(int level) const;
    TileRange tilesIn(int level, const QRectF& pixels) const;
    QRect pixelsOf(const TileId& tile) const;
    void drawTile(QPainter& painter, const TileId& tile);
    void drawSubstitute(QPainter& painter, const TileId& tile, const QRect& area);

    std::shared_ptr<CTileProvider> provider;
    std::unique_ptr<VisibleTiles> tiles; ///< made for the first drawing
    BackgroundRequest opening;
    std::chrono::milliseconds timeOut{15000};
    int transparency = 255;
    bool failing = false;
    QPoint offset;
    QPointF shift; ///< of the tiles that are being drawn, in pixels
};
