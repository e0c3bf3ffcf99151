/*
 * Builds the tile provider that a layer's XML element describes, and writes such an element from a
 * provider. Both ways share the tables of kinds and pictures: reading searches them by text,
 * writing by type. ReadTileSource finds the kind and lets make build the provider, which goes to
 * makeService for the public map services; the offset is set last, on the finished provider.
 * WriteTileSource adds the elements that make looks for, so a change to one side needs the other.
 */
#include "mapengine/map/documents/tile_source.h"

#include <algorithm>

#include "mapengine/map/tiles/fstream_provider.h"
#include "mapengine/map/tiles/wms_tile_provider.h"

using namespace Qt::StringLiterals;

namespace {

struct Kind
{
    TileType type;
    QLatin1StringView element; ///< other programs read "DataSource" alone, and leave out what they don't know
    QLatin1StringView name;
};
// A row is found by its element and name together, so "Baidu" in a DataSource matches nothing.
// Each type has one row, as writing takes the first that fits.
constexpr Kind kinds[] = {
    {TileType::Common, "DataSource"_L1, "TMS"_L1},     {TileType::Wms, "DataSource"_L1, "WMS"_L1},
    {TileType::Pyramid, "DataSource"_L1, "IDB"_L1},    {TileType::Google, "DataSource"_L1, "GoogleMap"_L1},
    {TileType::Bing, "DataSource"_L1, "BingMap"_L1},   {TileType::Tiandi, "DataSource"_L1, "WorldMap"_L1},
    {TileType::Baidu, "TileService"_L1, "Baidu"_L1},   {TileType::AMap, "TileService"_L1, "AMap"_L1},
    {TileType::Ditu51, "TileService"_L1, "51ditu"_L1}, {TileType::Mapbar, "TileService"_L1, "Mapbar"_L1},
    {TileType::Mapabc, "TileService"_L1, "Mapabc"_L1}};

struct Picture
{
    MImageType type;
    QLatin1StringView name;
};
constexpr Picture pictures[] = {{MImageType::Jpeg, "JPG"_L1},
                                {MImageType::Png, "PNG"_L1},
                                {MImageType::Bmp, "BMP"_L1},
                                {MImageType::Gif, "GIF"_L1}};

/// What each public service shows. First what it shows in other programs.
struct Service
{
    TileType type;
    TileStyle style;
    std::unique_ptr<CTMSTileProvider> (*make)();
};
// The order within a type matters: its first row is taken when a style has no row. Tiandi without
// a known style therefore shows Earth, Bing shows Map.
constexpr Service services[] = {
    {TileType::Google, TileStyle::Map, [] { return CTMSTileProvider::CreateGoogleMap(); }},
    {TileType::Google, TileStyle::Earth, CTMSTileProvider::CreateGoogleEearth},
    {TileType::Google, TileStyle::EarthLabel, CTMSTileProvider::CreateGoogleLabel},
    {TileType::Bing, TileStyle::Map, CTMSTileProvider::CreateBingMap},
    {TileType::Bing, TileStyle::Earth, CTMSTileProvider::CreateBingEarth},
    {TileType::Tiandi, TileStyle::Earth, CTMSTileProvider::CreateTiandiEarth},
    {TileType::Tiandi, TileStyle::Map, CTMSTileProvider::CreateTiandiMap},
    {TileType::Tiandi, TileStyle::EarthLabel, CTMSTileProvider::CreateTiandiLable},
    {TileType::Tiandi, TileStyle::MapLabel, CTMSTileProvider::CreateTiandiVectLable},
    {TileType::Baidu, TileStyle::Map, CTMSTileProvider::CreateBaiduMap},
    {TileType::AMap, TileStyle::Map, CTMSTileProvider::CreateAMapStreet},
    {TileType::Ditu51, TileStyle::Map, CTMSTileProvider::Create51ditu},
    {TileType::Mapbar, TileStyle::Map, CTMSTileProvider::CreateMapbar},
    {TileType::Mapabc, TileStyle::Map, CTMSTileProvider::CreateMapabc}};

// The type must have a row in services, because the result of the second search is used without a
// test. That holds for each of the kinds that make sends here. Baidu with the style Earth, for
// example, has no row of its own and gets the one of Baidu's Map.
std::unique_ptr<CTMSTileProvider> makeService(TileType type, TileStyle style, MImageType picture)
{
    const auto isIt = [&](const Service& one) { return one.type == type && one.style == style; };
    const auto found = std::ranges::find_if(services, isIt);
    const Service& service =
        found == std::end(services) ? *std::ranges::find(services, type, &Service::type) : *found;
    // Of the services, this is the only one made here with a picture type; for the others the
    // argument has no effect.
    return service.type == TileType::Google && service.style == TileStyle::Map
               ? CTMSTileProvider::CreateGoogleMap(picture)
               : service.make();
}

std::unique_ptr<CTileProvider> make(TileType type, const XmlElement& layer)
{
    ElementReader settings(layer);
    // A layer that doesn't name its first level starts with a single tile.
    int rows = 1, columns = 1;
    settings.Visit("FirstRows"_L1, rows);
    settings.Visit("FirstCols"_L1, columns);
    RectB bound;
    settings.Visit("LayerBound"_L1, bound);
    const QString projection = TextOf(&layer, "Projection"_L1);

    std::unique_ptr<CTMSTileProvider> tiles;
    // Leaves at once, so neither the settings read above nor a server list reach this provider.
    if (type == TileType::Pyramid) {
        return std::make_unique<CFstreamProvider>();
    } else if (type == TileType::Common) {
        tiles = CTMSTileProvider::CreateCommon();
        // Bound and projection are passed on only if the document has them; otherwise the provider
        // stays as CreateCommon made it.
        if (bound.valid)
            tiles->SetBound(bound);
        if (!projection.isEmpty())
            tiles->SetProject(projection);
        tiles->SetFirstLevelRowCols(rows, columns);
    } else if (type == TileType::Wms) {
        auto service = CWMSTileProvider::CreateObject();
        // Without a valid bound in the document, the service's own bound of level 1 is handed back
        // to it.
        service->SetFirstLevel(rows, columns, bound.valid ? bound : service->GetBound(1), projection);
        if (const XmlElement* chosen = ChildOf(&layer, "VisibleLayers"_L1)) {
            for (const XmlElement& one : chosen->children)
                service->AddVisibleLayer(one.text);
        }
        // Moved only now, since the chosen layers are added through the WMS type and service is
        // null afterwards.
        tiles = std::move(service);
    } else {
        // None has no row in services, so a document without a style gets the first row of its
        // type.
        auto style = TileStyle::None;
        settings.Visit("TileStyle"_L1, style);
        const QString name = TextOf(&layer, "ImageType"_L1);
        const auto picture =
            std::ranges::find_if(pictures, [&](const Picture& one) { return IsSame(name, one.name); });
        // A missing or unknown picture type counts as JPEG.
        tiles = makeService(type, style, picture == std::end(pictures) ? MImageType::Jpeg : picture->type);
    }
    // A list with entries replaces the servers that the provider came with; a missing or empty one
    // leaves them alone.
    if (const XmlElement* servers = ChildOf(&layer, "ServerList"_L1); servers && !servers->children.empty()) {
        tiles->RemoveAllServer();
        for (const XmlElement& server : servers->children)
            tiles->AddHttpServer(server.text);
    }
    return tiles;
}

void addTexts(XmlElement& parent, const QString& name, const QString& itemName, const auto& texts)
{
    // The list element is added even when there are no texts for it.
    XmlElement& list = parent.add(name);
    for (const QString& text : texts)
        list.add(itemName, text);
}

} // namespace

std::optional<std::unique_ptr<CTileProvider>> ReadTileSource(const XmlElement& layer)
{
    const auto kind = std::ranges::find_if(
        kinds, [&](const Kind& one) { return IsSame(TextOf(&layer, one.element), one.name); });
    if (kind == std::end(kinds)) {
        // Two different results: this one is an optional without a value, the one below an
        // optional that holds a null pointer. Callers have to test for both before they use the
        // provider.
        if (ChildOf(&layer, "DataSource"_L1))
            return {};
        return nullptr;
    }
    auto tiles = make(kind->type, layer);
    // Starts from the provider's own offset, so that a document that doesn't name one changes
    // nothing.
    auto offset = tiles->GetMarsType();
    ElementReader(layer).Visit("MarsType"_L1, offset);
    tiles->SetMarsType(offset);
    return tiles;
}

void WriteTileSource(const CTileProvider& tiles, XmlElement& layer)
{
    ElementWriter settings(layer);
    // The ends of level 1's range serve as the counts that make passes on as the first level.
    const TileRange first = tiles.GetLevelRowCols(1);
    int rows = int(first.endRow), columns = int(first.endColumn), size = tiles.GetTileSize();
    settings.Visit("FirstRows"_L1, rows);
    settings.Visit("FirstCols"_L1, columns);
    settings.Visit("TileSize"_L1, size);
    // A type without a row gets no element that names it.
    if (const auto kind = std::ranges::find(kinds, tiles.GetTileType(), &Kind::type); kind != std::end(kinds))
        layer.add(kind->element, kind->name);
    if (const auto* web = dynamic_cast<const CTMSTileProvider*>(&tiles)) {
        const auto picture = std::ranges::find(pictures, web->GetImageType(), &Picture::type);
        // WMS gets no picture type here, and make doesn't look for one there.
        if (picture != std::end(pictures) && tiles.GetTileType() != TileType::Wms)
            layer.add(u"ImageType"_s, picture->name);
        addTexts(layer, u"ServerList"_s, u"Server"_s, web->GetHttpServers());
    }
    auto style = tiles.GetTileStyle();
    settings.Visit("TileStyle"_L1, style);
    auto offset = tiles.GetMarsType();
    settings.Visit("MarsType"_L1, offset);
    if (const auto* service = dynamic_cast<const CWMSTileProvider*>(&tiles))
        addTexts(layer, u"VisibleLayers"_s, u"Name"_s, service->GetVisibleLayers());
}
