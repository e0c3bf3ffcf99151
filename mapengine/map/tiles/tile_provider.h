#pragma once

#include <compare>
#include <vector>

#include <QImage>

#include "mapengine/map/tiles/china_offset.h"
#include "mapengine/projection/projection.h"

class HttpClient;

/// A square of a tiled map. Levels count from 1, rows from the top of the source's bound, columns from its
/// left.
struct TileId
{
    int level = 0;
    qint64 row = 0;
    qint64 column = 0;

    auto operator<=>(const TileId&) const = default;
};

inline size_t qHash(const TileId& tile, size_t seed = 0)
{
    return qHashMulti(seed, tile.level, tile.row, tile.column);
}

/// How many tiles a level has, or which of them lie in a box: from the first up to, not including, the last.
struct MAP_EXPORT TileRange
{
    qint64 firstRow = 0;
    qint64 firstColumn = 0;
    qint64 endRow = 0;
    qint64 endColumn = 0;

    bool IsEmpty() const { return endRow <= firstRow || endColumn <= firstColumn; }
    /// More than a whole number may hold, where a source is finely cut.
    double Count() const
    {
        return IsEmpty() ? 0 : double(endRow - firstRow) * double(endColumn - firstColumn);
    }
    bool Contains(const TileId& tile) const
    {
        return firstRow <= tile.row && tile.row < endRow && firstColumn <= tile.column &&
               tile.column < endColumn;
    }
    /// Row by row.
    std::vector<TileId> OnLevel(int level) const;
};

/// The numbers are those of stored maps.
enum class TileType
{
    Common = 0,
    Wms = 1,
    Pyramid = 2,
    Google = 4,
    Bing = 5,
    Tiandi = 6,
    Baidu = 7,
    AMap = 8,
    Ditu51 = 9,
    Mapbar = 10,
    Mapabc = 11
};

enum class TileStyle
{
    None = 0,
    Map = 1,
    Earth = 2,      ///< imagery
    EarthLabel = 4, ///< names and roads over imagery
    MapLabel = 5    ///< names over a map
};

struct TilePicture
{
    QImage image;          ///< null when there is none
    bool complete = false; ///< the tile's own and up to date, not a part of a coarser or an old one
};

/// Where the tiles of a map come from, and the grid in which they lie. It is set up before a layer takes it;
/// then PreLoad, Load and Open run on other threads while the window asks for the grid.
class MAP_EXPORT CTileProvider
{
public:
    virtual ~CTileProvider() = default;

    TileType GetTileType() const { return type; }
    TileStyle GetTileStyle() const { return style; }
    /// How far the tiles lie from true positions.
    MarsType GetMarsType() const { return marsType; }
    void SetMarsType(MarsType newType) { marsType = newType; }

    // The grid

    /// The system of its coordinates; null when unknown.
    virtual const CProjection* GetSpatialRef() const = 0;
    /// Side in pixels.
    virtual int GetTileSize() const = 0;
    virtual int GetTileSize(int /*level*/) const { return GetTileSize(); }
    /// Of all tiles of a level together. Where that is no whole number of tiles, the last column and row are
    /// narrower.
    virtual QSizeF GetLevelPixels(int level) const;
    /// Every tile of a level; none for a level that doesn't exist.
    virtual TileRange GetLevelRowCols(int level) const = 0;
    /// What the tiles of a level cover; not valid for one that doesn't exist.
    virtual RectB GetBound(int level) const = 0;
    /// Its levels don't double, or its pixels are no squares: the map must take over the scale of each level.
    virtual bool HasOwnScales() const { return false; }

    virtual bool IsTileValid(const TileId& tile) const { return GetLevelRowCols(tile.level).Contains(tile); }
    RectB GetTileBound(const TileId& tile) const;
    QSize GetTilePixels(const TileId& tile) const;
    /// The tiles of a level that a box meets.
    TileRange GetTilesIn(int level, const RectB& box) const;
    /// The coarser tiles around the middle of a tile, nearest level first, as long as it is some pixels of
    /// them.
    std::vector<TileId> GetCoarserTiles(const TileId& tile) const;

    // The pictures

    /// Asks a service about itself, for what it wants to know before the first tile. False when it doesn't
    /// say.
    virtual bool Open(const QString& /*source*/, HttpClient& /*http*/) { return true; }
    /// What is at hand without asking a server.
    virtual TilePicture PreLoad(const TileId& /*tile*/) const { return {}; }
    /// Waits for the tile; null when it cannot be had, and error says why.
    virtual QImage Load(const TileId& tile, HttpClient& http, QString& error) const = 0;

protected:
    /// How many tiles a level has, the last ones counted by their width.
    QSizeF countTiles(int level) const { return GetLevelPixels(level) / GetTileSize(level); }

    CTileProvider(TileType type, TileStyle style) : type(type), style(style) {}

private:
    TileType type;
    TileStyle style;
    MarsType marsType = MarsType::None;
};
