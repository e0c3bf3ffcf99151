/*
 * Builds the tile providers for a number of public map services. Apart from the one for common
 * use, a Create function makes a provider and hands it to setUp, which gives it bound, first
 * level, projection, offset and servers. From then on MakeTilePath turns a server and a TileId
 * into an address. A TileId counts levels from 1, and columns and rows from 0 at the north-west
 * corner, so the classes here differ mainly in how they recount these for their service. An empty
 * path means that the service has no picture for that level.
 */
#include <array>

#include <QRegularExpression>

#include "mapengine/map/tiles/tms_tile_provider.h"
#include "mapengine/projection/web_map_projections.h"
#include "support/http/http.h"
#include "support/http/web_services.h"

// The public map services: how each one numbers and names its tiles.

using namespace Qt::StringLiterals;

namespace {

// Both axes are equal, so this is a true sphere, with a radius other than that of the usual web
// projection. The bound given in CreateBaiduMap is in its metres.
constexpr auto baiduSphere = "+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6370996.81 +b=6370996.81 "
                             "+towgs84=0,0,0,0,0,0,0 +units=m +no_defs"_L1;
constexpr auto mapbarGrid = "+proj=longlat +ellps=MAPBAR +datum=MAPBAR +no_defs +towgs84=0,0,0"_L1;

/// Where x, y and z are the column, the row and the level counted from 0.
QString xyz(const char* format, const TileId& tile)
{
    // The format must take two %lld and then one %d in this order, as asprintf cannot check them.
    // Column 5, row 3 on level 4 with "&x=%lld&y=%lld&z=%d" gives "&x=5&y=3&z=3".
    return QString::asprintf(format, tile.column, tile.row, tile.level - 1);
}

class CGoogleMapProvider : public CTMSTileProvider
{
public:
    CGoogleMapProvider(TileStyle style, MImageType imageType)
        : CTMSTileProvider(TileType::Google, style, imageType)
    {
    }

    /// Imagery has a version, which the service's own page names.
    bool Open(const QString& source, HttpClient& http) override
    {
        // The other styles have their version fixed in the path that setUp gave them, so they
        // succeed without a request.
        if (GetTileStyle() != TileStyle::Earth)
            return true;
        const QString page = QString::fromUtf8(http.HttpDownload(source).body);
        static const QRegularExpression named(uR"(lyrs=s@(\d*)[^\\]*\\)"_s);
        const QRegularExpressionMatch match = named.match(page);
        // Without a match, or with no digits after the @, the captured text counts as 0 and the
        // version known so far stays. A lower number on the page does not replace it either. The
        // result only says whether the page had the pattern.
        version = std::max(version.load(), match.captured(1).toInt());
        return match.hasMatch();
    }

protected:
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        // The server text already ends in a query, from the path in Setup, so what follows starts
        // with an ampersand.
        if (GetTileStyle() == TileStyle::Earth)
            return server + u"&v=%1"_s.arg(version) + xyz("&x=%lld&y=%lld&z=%d&s=Galileo", tile);
        return server + xyz("&gl=cn&x=%lld&y=%lld&z=%d&s=Galileo", tile);
    }
    /// Without the version, so that imagery on the disk shows before the service has answered.
    QString CacheKey(const TileId& tile) const override
    {
        // The first server stands for them all, so a tile has one key whichever server delivers
        // it. With no server the key starts with the column.
        return GetHttpServers().value(0) + xyz("&x=%lld&y=%lld&z=%d", tile);
    }

private:
    // Open writes it while MakeTilePath may read it on another thread. Until Open has found a
    // higher one, imagery is asked for with this number.
    std::atomic<int> version = 144;
};

class CTiandiProvider : public CTMSTileProvider
{
public:
    CTiandiProvider(TileStyle style, MImageType imageType)
        : CTMSTileProvider(TileType::Tiandi, style, imageType)
    {
    }

protected:
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        // A style that is none of the first three gets the layer of the map labels.
        const char* layer = GetTileStyle() == TileStyle::Earth        ? "img_w"
                            : GetTileStyle() == TileStyle::Map        ? "vec_w"
                            : GetTileStyle() == TileStyle::EarthLabel ? "cia_w"
                                                                      : "cva_w";
        return server + "/DataServer?T="_L1 + QLatin1StringView(layer) + xyz("&x=%lld&y=%lld&l=%d", tile);
    }
};

class CBaiduMapProvider : public CTMSTileProvider
{
public:
    CBaiduMapProvider() : CTMSTileProvider(TileType::Baidu, TileStyle::Map, MImageType::Png) {}

protected:
    /// Counted from the middle of the world to the north and east, the other way with an M.
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        // The first level has 4 tiles in each direction, so half of them is 2, or 1 << 1, and it
        // doubles with each level. This must stay in step with firstTiles in CreateBaiduMap.
        const qint64 half = qint64(1) << tile.level;
        const auto number = [](qint64 value) {
            return value < 0 ? u"M%1"_s.arg(-value) : QString::number(value);
        };
        // On level 1, column 0 and row 0 give x = 0 - 2 = -2, written M2, and y = 2 - 0 - 1 = 1.
        // The level is sent as 3.
        const QString x = number(tile.column - half);
        const QString y = number(half - tile.row - 1);
        return server +
               u"/tile/?qt=tile&styles=pl&udt=20140110&x=%1&y=%2&z=%3"_s.arg(x, y).arg(tile.level + 2);
    }
};

class CBingMapProvider : public CTMSTileProvider
{
public:
    CBingMapProvider(TileStyle style, MImageType imageType)
        : CTMSTileProvider(TileType::Bing, style, imageType)
    {
    }

protected:
    /// A digit for each level says which quarter of the coarser tile it is. The first level has no picture.
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        // The key would be empty here, as it has one digit less than the level.
        if (tile.level == 1)
            return {};
        QString key;
        // From the coarsest level to the finest, the column's bit adds 1 and the row's bit adds 2.
        // On level 4, column 5 (101) and row 3 (011) give the digits 1, 2 and 3, so the key is
        // "123".
        for (int bit = tile.level - 2; bit >= 0; --bit)
            key += QChar(int('0' + ((tile.column >> bit) & 1) + 2 * ((tile.row >> bit) & 1)));
        return server + (GetTileStyle() == TileStyle::Map ? u"/tiles/r%1.png?g=101&mkt=zh-cn"_s
                                                          : u"/tiles/a%1.jpeg?g=875&mkt=en&n=z"_s)
                            .arg(key);
    }
};

class CAMapProvider : public CTMSTileProvider
{
public:
    CAMapProvider() : CTMSTileProvider(TileType::AMap, TileStyle::Map, MImageType::Png) {}

protected:
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        return server + xyz("/appmaptile?lang=zh_cn&size=1&scale=1&style=8&x=%lld&y=%lld&z=%d", tile);
    }
};

class CMapabcProvider : public CTMSTileProvider
{
public:
    CMapabcProvider() : CTMSTileProvider(TileType::Mapabc, TileStyle::Map, MImageType::Png) {}

protected:
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        return server + xyz("/mapabc/maptile?&x=%lld&y=%lld&z=%d", tile);
    }
};

class C51DituProvider : public CTMSTileProvider
{
public:
    C51DituProvider() : CTMSTileProvider(TileType::Ditu51, TileStyle::Map, MImageType::Png) {}

protected:
    /// Tiles are counted from the middle of the world to the north and east and lie in nested folders, the
    /// more the deeper the level. The first level has none.
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        // Half of the single tile is no whole number, and the shift below would be by -1.
        if (tile.level == 1)
            return {};
        const qint64 half = qint64(1) << (tile.level - 2);
        const qint64 x = tile.column - half, y = half - tile.row - 1;
        // Levels 2 to 6 have no folders, 7 to 10 have one, 11 to 14 two, and so on: one more for
        // every four levels.
        const int depth = std::max(0, (tile.level - 6 + 3) / 4);
        QString folders;
        qint64 coveredX = 0, coveredY = 0; // by the folder above
        // A folder of depth i spans 16^i tiles in each direction, and the next one counts from
        // where it begins. On level 11, x = 300 and y = 50 give 300 / 256 = 1 and 0, then 44 / 16
        // = 2 and 50 / 16 = 3, so "0100/0203/". Division rounds towards zero, also west and south
        // of the middle.
        for (int i = depth; i > 0; --i) {
            const qint64 size = qint64(1) << (4 * i);
            const qint64 folderX = (x - coveredX) / size, folderY = (y - coveredY) / size;
            folders += QString::asprintf("%02lld%02lld/", folderX, folderY);
            coveredX = folderX * size;
            coveredY = folderY * size;
        }
        // Level, y and x are packed into one number: x in the lowest 20 bits, y in the next 20,
        // the level above them. The masks keep a negative count inside its own field, so x = -1
        // becomes 1048575 and takes nothing from y. On level 2, x = 0 and y = 0 give 1 << 40, or
        // 1099511627776.
        const qint64 number = (qint64((tile.level - 1) & 0xff) << 40) + ((y & 0xfffff) << 20) + (x & 0xfffff);
        return server + u"/%1/"_s.arg(tile.level - 1) + folders + u"%1.png"_s.arg(number);
    }
};

class CMapbarProvider : public CTMSTileProvider
{
public:
    CMapbarProvider() : CTMSTileProvider(TileType::Mapbar, TileStyle::Map, MImageType::Png) {}

    int GetTileSize() const override { return 300; }
    // The levels follow the table of cells, where a step is a factor of 2, 2.25 or 2.5, so they
    // cannot be had by doubling the first one.
    bool HasOwnScales() const override { return true; }

    TileRange GetLevelRowCols(int level) const override
    {
        // Without this test a level outside the table would be read past its ends. Level 2 has
        // cells of 40 degrees, which makes 2 * 3 rows and 2 * 5 columns.
        if (!isLevel(level))
            return {};
        return {.endRow = 2 * halfRows(level), .endColumn = 2 * halfColumns(level)};
    }

    RectB GetBound(int level) const override
    {
        if (!isLevel(level))
            return {};
        // The bound is that of whole tiles and so changes with the level. On level 2 five tiles of
        // 40 degrees reach to 200 degrees of longitude, past the edge of the world.
        const double x = double(halfColumns(level)) * cell(level), y = double(halfRows(level)) * cell(level);
        return {-x, -y, x, y};
    }

protected:
    /// Tiles are counted from the middle of the world and lie in blocks.
    QString MakeTilePath(const QString& server, const TileId& tile) const override
    {
        const int size = tile.level <= 10 ? 10 : 50;
        const qint64 x = tile.column - halfColumns(tile.level), y = halfRows(tile.level) - tile.row - 1;
        // Rounding down and then adding 1 to negative results makes block 0 reach from -size to
        // size - 1. With a size of 10, 23 lies in block 2 as number 3, -10 in block 0 as number
        // -10, and -11 in block -1 as number -1.
        const auto block = [size](qint64 value) {
            const auto number = qint64(std::floor(double(value) / size));
            return number < 0 ? number + 1 : number;
        };
        const qint64 blockX = block(x), blockY = block(y);
        QString folder;
        // The first level has a letter for its folder, the second is 0, and so on. The last has
        // one folder more, named by the column of the block: both %2 are filled by the same arg
        // call.
        if (tile.level == 1)
            folder = u"W/%1_%2"_s.arg(blockX).arg(blockY);
        else if (tile.level == levelCount)
            folder = u"%1/%2/%2_%3"_s.arg(tile.level - 2).arg(blockX).arg(blockY);
        else
            folder = u"%1/%2_%3"_s.arg(tile.level - 2).arg(blockX).arg(blockY);
        return server + "/maplite/mapbank/mapbar/"_L1 + folder +
               u"/%1_%2.png"_s.arg(x - blockX * size).arg(y - blockY * size);
    }

private:
    // From coarse to fine, the entry at index 0 being level 1. The last level has a folder form of
    // its own in MakeTilePath, so a further entry here would move that form to the new level.
    static constexpr std::array cells{90.0, 40.0, 20.0, 10.0, 5.0,  2.0,   1.0,  0.5,
                                      0.2,  0.1,  0.05, 0.02, 0.01, 0.005, 0.002};
    static constexpr int levelCount = int(cells.size());

    // The functions below index the table without a test. GetLevelRowCols and GetBound ask this
    // first; MakeTilePath needs a level that passes.
    static bool isLevel(int level) { return level >= 1 && level <= levelCount; }
    /// Side of a tile in degrees of longitude.
    static double cell(int level) { return cells[size_t(level - 1)]; }
    // A tile is 0.8 times as high in latitude as it is wide in longitude. Rounding up makes the
    // rows reach the pole: on level 2, 90 / 32 = 2.8 becomes 3.
    static qint64 halfRows(int level) { return qint64(std::ceil(90 / (cell(level) * 0.8))); }
    static qint64 halfColumns(int level) { return qint64(std::ceil(180 / cell(level))); }
};

// The defaults describe the usual square web projection with one tile on the first level and no
// offset, so a service names just what differs.
struct Setup
{
    QString service;   ///< whose servers it has
    QString path = {}; ///< follows each server
    MarsType offset = MarsType::None;
    QLatin1StringView projection = webMercatorDefinition;
    // From the middle of the world to its edge, in units of the projection.
    double halfWidth = 20037508.3427892;
    int firstTiles = 1; ///< in each direction
};

// Takes the provider over and gives it back ready for use. The servers are read once, here; if the
// service has none, the provider comes back without any.
std::unique_ptr<CTMSTileProvider> setUp(std::unique_ptr<CTMSTileProvider> provider, const Setup& setup)
{
    const double half = setup.halfWidth;
    provider->SetBound({-half, -half, half, half});
    provider->SetFirstLevelRowCols(setup.firstTiles, setup.firstTiles);
    provider->SetProject(setup.projection);
    provider->SetMarsType(setup.offset);
    for (const QString& server : ReadWebService(setup.service).servers)
        provider->AddHttpServer(server + setup.path);
    return provider;
}

} // namespace

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateCommon()
{
    // This one does not pass through setUp, so servers, grid and projection are left to the
    // caller.
    return std::unique_ptr<CTMSTileProvider>(
        new CTMSTileProvider(TileType::Common, TileStyle::None, MImageType::Jpeg));
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateGoogleMap(MImageType imageType)
{
    return setUp(
        std::make_unique<CGoogleMapProvider>(TileStyle::Map, imageType),
        {.service = u"GoogleMap"_s, .path = u"/vt/lyrs=m@248000000&hl=zh-CN"_s, .offset = MarsType::Gcj02});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateGoogleEearth()
{
    // Imagery has no offset, while the map and the labels of the same service are shifted. Open
    // must be called to learn a newer version than the built-in one.
    return setUp(std::make_unique<CGoogleMapProvider>(TileStyle::Earth, MImageType::Jpeg),
                 {.service = u"GoogleEarth"_s, .path = u"/kh?hl=zh-CN"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateGoogleLabel()
{
    // The labels come from the servers of the street map and share its offset; the path asks for
    // another layer, as png32.
    return setUp(std::make_unique<CGoogleMapProvider>(TileStyle::EarthLabel, MImageType::Png),
                 {.service = u"GoogleMap"_s,
                  .path = u"/vt/imgtp=png32&lyrs=h@248000000&hl=zh-CN"_s,
                  .offset = MarsType::Gcj02});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateTiandiEarth()
{
    // The four Tiandi providers share one service and grid. The style alone picks the layer, in
    // MakeTilePath.
    return setUp(std::make_unique<CTiandiProvider>(TileStyle::Earth, MImageType::Jpeg),
                 {.service = u"TiandiMap"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateTiandiMap()
{
    return setUp(std::make_unique<CTiandiProvider>(TileStyle::Map, MImageType::Png),
                 {.service = u"TiandiMap"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateTiandiLable()
{
    return setUp(std::make_unique<CTiandiProvider>(TileStyle::EarthLabel, MImageType::Png),
                 {.service = u"TiandiMap"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateTiandiVectLable()
{
    return setUp(std::make_unique<CTiandiProvider>(TileStyle::MapLabel, MImageType::Png),
                 {.service = u"TiandiMap"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateBaiduMap()
{
    // The world is 2 * 16777216 = 33554432 units wide, so one of the 4 tiles of the first level
    // spans 8388608.
    return setUp(std::make_unique<CBaiduMapProvider>(), {.service = u"BaiduMap"_s,
                                                         .offset = MarsType::Bd09,
                                                         .projection = baiduSphere,
                                                         .halfWidth = 16777216,
                                                         .firstTiles = 4});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateBingMap()
{
    return setUp(std::make_unique<CBingMapProvider>(TileStyle::Map, MImageType::Png),
                 {.service = u"BingMap"_s, .offset = MarsType::Gcj02});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateBingEarth()
{
    // Imagery has servers of its own, apart from those of the map, and no offset.
    return setUp(std::make_unique<CBingMapProvider>(TileStyle::Earth, MImageType::Jpeg),
                 {.service = u"BingEarth"_s});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateAMapStreet()
{
    return setUp(std::make_unique<CAMapProvider>(), {.service = u"AMap"_s, .offset = MarsType::Gcj02});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::Create51ditu()
{
    return setUp(std::make_unique<C51DituProvider>(), {.service = u"51ditu"_s, .offset = MarsType::Gcj02});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateMapbar()
{
    // The provider answers for bound and tile counts from its own table in degrees, so the default
    // half width and first tile count do not affect those answers.
    return setUp(std::make_unique<CMapbarProvider>(), {.service = u"Mapbar"_s, .projection = mapbarGrid});
}

std::unique_ptr<CTMSTileProvider> CTMSTileProvider::CreateMapabc()
{
    return setUp(std::make_unique<CMapabcProvider>(), {.service = u"Mapabc"_s, .offset = MarsType::Gcj02});
}
