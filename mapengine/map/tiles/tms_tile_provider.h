#pragma once

#include <QStringList>

#include "mapengine/map/tiles/tile_provider.h"

enum class MImageType
{
    Bmp = 1,
    Gif = 2,
    Jpeg = 3,
    Png = 4,
    Tiff = 5
};

/// Tiles from web servers, with a cache on disk. The public services have their servers from the settings
/// (WebServices.xml); a source made by CreateCommon is told everything.
class MAP_EXPORT CTMSTileProvider : public CTileProvider
{
public:
    /// One tile of all degrees on its first level, asked for by its x, y and z.
    static std::unique_ptr<CTMSTileProvider> CreateCommon();

    static std::unique_ptr<CTMSTileProvider> CreateGoogleMap(MImageType imageType = MImageType::Png);
    static std::unique_ptr<CTMSTileProvider> CreateGoogleEearth();
    static std::unique_ptr<CTMSTileProvider> CreateGoogleLabel();
    static std::unique_ptr<CTMSTileProvider> CreateTiandiEarth();
    static std::unique_ptr<CTMSTileProvider> CreateTiandiMap();
    static std::unique_ptr<CTMSTileProvider> CreateTiandiLable();
    static std::unique_ptr<CTMSTileProvider> CreateTiandiVectLable();
    static std::unique_ptr<CTMSTileProvider> CreateBaiduMap();
    static std::unique_ptr<CTMSTileProvider> CreateBingMap();
    static std::unique_ptr<CTMSTileProvider> CreateBingEarth();
    static std::unique_ptr<CTMSTileProvider> CreateAMapStreet();
    static std::unique_ptr<CTMSTileProvider> Create51ditu();
    static std::unique_ptr<CTMSTileProvider> CreateMapbar();
    static std::unique_ptr<CTMSTileProvider> CreateMapabc();

    MImageType GetImageType() const { return imageType; }
    /// Base addresses, asked in turn; what follows them differs by source.
    const QStringList& GetHttpServers() const { return servers; }
    void AddHttpServer(const QString& server) { servers.append(server); }
    void RemoveAllServer() { servers.clear(); }

    void SetBound(const RectB& newBound) { bound = newBound; }
    void SetFirstLevelRowCols(int newRows, int newColumns);
    /// A text that names no system leaves the source without one.
    void SetProject(const QString& definition) { projection = CProjection::CreateProjection(definition); }

    const CProjection* GetSpatialRef() const override { return projection.get(); }
    int GetTileSize() const override { return 256; }
    TileRange GetLevelRowCols(int level) const override;
    RectB GetBound(int /*level*/) const override { return bound; }
    /// Of those in the grid, the ones that have an address.
    bool IsTileValid(const TileId& tile) const override;

    /// The address of a tile; empty when there is none.
    QString GetTilePath(const TileId& tile) const;

    TilePicture PreLoad(const TileId& tile) const override;
    QImage Load(const TileId& tile, HttpClient& http, QString& error) const override;

protected:
    CTMSTileProvider(TileType type, TileStyle style, MImageType imageType)
        : CTileProvider(type, style), imageType(imageType)
    {
    }

    /// The address of a tile on a server; empty when there is none.
    virtual QString MakeTilePath(const QString& server, const TileId& tile) const;
    /// By what the disk keeps a tile: one for all servers of the source.
    virtual QString CacheKey(const TileId& tile) const { return MakeTilePath(servers.value(0), tile); }

private:
    QImage decode(const QByteArray& bytes) const;

    MImageType imageType;
    RectB bound{-180, -90, 180, 90};
    std::unique_ptr<const CProjection> projection;
    int firstRows = 1;
    int firstColumns = 1;
    QStringList servers;
};
