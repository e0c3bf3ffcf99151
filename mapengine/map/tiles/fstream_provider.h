#pragma once

#include <mutex>

#include "mapengine/map/tiles/tile_provider.h"

/// A pyramid of tiles that lies ready on a disk. Its levels have grids, bounds and tile sizes of their own.
///
///     ROOT/LEVEL/index.dat    what the level is, and where each tile lies
///     ROOT/LEVEL/...          the files that hold the tiles
///
/// It is empty until Open has read what levels there are.
class MAP_EXPORT CFstreamProvider : public CTileProvider
{
public:
    CFstreamProvider() : CTileProvider(TileType::Pyramid, TileStyle::None) {}

    bool Open(const QString& root, HttpClient& http) override;

    const CProjection* GetSpatialRef() const override;
    int GetTileSize() const override { return GetTileSize(1); }
    int GetTileSize(int level) const override;
    QSizeF GetLevelPixels(int level) const override;
    TileRange GetLevelRowCols(int level) const override;
    RectB GetBound(int level) const override;
    bool HasOwnScales() const override { return true; }
    QImage Load(const TileId& tile, HttpClient& http, QString& error) const override;

private:
    struct Level
    {
        int rows = 0;
        int columns = 0;
        int tileSize = 1;
        RectB bound;
        QSize pixels;
        bool isJpeg = false;
        QString system; ///< as the file says it
    };
    struct Pyramid
    {
        QString root;
        std::vector<Level> levels; ///< from 1 on
        std::unique_ptr<const CProjection> projection;
    };

    static std::optional<Level> readLevel(const QString& root, int level);
    const Pyramid& current() const;
    const Level& levelOf(int level) const;

    mutable std::mutex mutex;
    std::vector<std::unique_ptr<const Pyramid>> opened; ///< the last one counts; somebody may still use the others
};
