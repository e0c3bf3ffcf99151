/*
 * Turns a map type and options into a source with tiles, levels and, for some maps, a layer of
 * names. The tables hold functions that create providers, so each choice makes new ones, which the
 * result owns. A type that cannot be served gives null tiles, which the caller has to test for.
 */
#include "mappage/map_source.h"

#include "mapengine/map/tiles/wms_tile_provider.h"
#include "mapengine/projection/web_map_projections.h"
#include "support/http/web_services.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using Create = std::unique_ptr<CTMSTileProvider> (*)();

struct WebMap
{
    Create create;
    const char* service; ///< in WebServices.xml
    int minLevel;
    int maxLevel;
};

constexpr int google = 0, tianditu = 6, platformsOwn = 7;

// The index is the map type, so the order must stay: 2 is AMap, and tianditu has to be at 6. The
// platform's own type, 7, lies just past the end.
const WebMap roadMaps[] = {{[] { return CTMSTileProvider::CreateGoogleMap(); }, "GoogleMap", 4, 22},
                           {CTMSTileProvider::CreateBaiduMap, "BaiduMap", 3, 17},
                           {CTMSTileProvider::CreateAMapStreet, "AMap", 3, 19},
                           {CTMSTileProvider::Create51ditu, "51ditu", 5, 18},
                           {CTMSTileProvider::CreateMapabc, "Mapabc", 4, 19},
                           {CTMSTileProvider::CreateBingMap, "BingMap", 4, 18},
                           {CTMSTileProvider::CreateTiandiMap, "TiandiMap", 4, 19}};

// A map and not an array, because only the types 0, 5 and 6 have pictures.
const std::map<int, WebMap> satelliteMaps = {
    {google, {CTMSTileProvider::CreateGoogleEearth, "GoogleEarth", 5, 20}},
    {5, {CTMSTileProvider::CreateBingEarth, "BingEarth", 5, 20}},
    {tianditu, {CTMSTileProvider::CreateTiandiEarth, "TiandiMap", 5, 19}}};

MapSource sourceOf(const WebMap& map)
{
    return {.tiles = map.create(),
            .home = ReadWebService(QString::fromLatin1(map.service)).home,
            .minLevel = map.minLevel,
            .maxLevel = map.maxLevel};
}

/// One tile over the world on the first level, as all web maps have it.
MapSource platformMap(const QString& serverUrl)
{
    constexpr double half = 20037508.3427892; // metres
    auto tiles = CWMSTileProvider::CreateObject();
    tiles->SetFirstLevel(1, 1, RectB(-half, -half, half, half), webMercatorDefinition);
    // Without a server there is nothing to load, but projection and levels still hold. BlankMap
    // relies on this.
    if (!serverUrl.isEmpty())
        tiles->AddHttpServer(serverUrl);
    return {.tiles = std::move(tiles), .home = serverUrl, .minLevel = 5, .maxLevel = 20, .timeOut = 5000ms};
}

/// The English map has a version of its own.
void speakEnglish(CTMSTileProvider& tiles)
{
    // The servers set at creation must go first, or tiles of both versions would mix.
    tiles.RemoveAllServer();
    for (const QString& server : ReadWebService(u"GoogleMap"_s).servers)
        tiles.AddHttpServer(server + "/vt/lyrs=m@216000000&hl=en"_L1);
}

} // namespace

bool HasSatellite(int mapType)
{
    return satelliteMaps.contains(mapType);
}

MapSource BlankMap()
{
    return platformMap({});
}

MapSource ChooseMapSource(const GIS_LIB_OPTION& options, bool satellite)
{
    const int type = options.mapType;
    // A type without satellite pictures falls through to its road map.
    if (satellite && HasSatellite(type)) {
        MapSource source = sourceOf(satelliteMaps.at(type));
        // The same names are laid over the pictures of all services.
        source.names = CTMSTileProvider::CreateTiandiLable();
        return source;
    }
    if (type == platformsOwn && !options.serverUrl.isEmpty())
        return platformMap(options.serverUrl);
    // Also catches the platform's own type when no server is known, as 7 is not below the table's
    // size of 7.
    if (type < 0 || type >= int(std::size(roadMaps)))
        return {};
    MapSource source = sourceOf(roadMaps[type]);
    if (type == google && options.language == MapLanguage::English)
        speakEnglish(static_cast<CTMSTileProvider&>(*source.tiles));
    if (type == tianditu)
        source.names = CTMSTileProvider::CreateTiandiVectLable();
    return source;
}

MapSource ChooseOverviewSource(GIS_LIB_OPTION options)
{
    // The options are a copy, so the caller keeps its map type. The platform's own type stays even
    // without a server, and then yields no tiles rather than Google's.
    if (options.mapType != platformsOwn)
        options.mapType = google;
    return ChooseMapSource(options);
}
