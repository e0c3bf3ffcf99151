/*
 * Keeps two tile layers in a map and hands each its part of a source. Whether anything has been
 * shown is read from the provider of the first layer.
 */
#include "mappage/page_tiles.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/tiles/tile_layer.h"

using namespace Qt::StringLiterals;

PageTiles::PageTiles(CGeoMap& map) : map(map)
{
    tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"maplayer"_s));
    names = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"lablelayer"_s));
}

bool PageTiles::IsEmpty() const
{
    return !tiles->GetTileProvider();
}

void PageTiles::Show(MapSource source)
{
    const auto show = [&](CGeoTileLayer& layer, std::unique_ptr<CTileProvider> provider) {
        // Read before the pointer is moved away below; a source without names hides their layer.
        layer.visible = provider != nullptr;
        layer.SetTileProvider(std::move(provider));
        layer.SetTimeOut(source.timeOut);
        if (!source.home.isEmpty())
            layer.Open(source.home, {});
    };
    show(*tiles, std::move(source.tiles));
    show(*names, std::move(source.names));
    map.AdjustToTileLayer(*tiles);
}
