// Map data from files: a tile pyramid whose levels are uneven, and a town in a file of datasets above it.

#include <QPainter>
#include <QTemporaryDir>

#include "mapengine/map/tiles/fstream_provider.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "tests/mapengine/map/tile_pyramid.h"
#include "tests/mapengine/map/town.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

/// The ground of the town, with the edges of its tiles.
QImage ground(const QSize& size, int tileSize)
{
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient land(0, 0, size.width(), size.height());
    land.setColorAt(0, 0xffe4e8d8);
    land.setColorAt(1, 0xffd2dcc0);
    painter.fillRect(picture.rect(), land);
    painter.setPen(0xffb4bea0);
    for (int x = 0; x < size.width(); x += tileSize)
        painter.drawLine(x, 0, x, size.height());
    for (int y = 0; y < size.height(); y += tileSize)
        painter.drawLine(0, y, size.width(), y);
    return picture;
}

/// Puts the features of a layer into a file, and shows them from there.
void moveToFile(const Tour& tour, CGeoVectLayer& layer, const QString& path)
{
    const QString name = layer.GetLayerName();
    const FeatureType type = layer.SearchAllFeature().GetNext()->GetType();
    if (const QString error = CGeoDataProvider::CreateDataset(path, name, everyFeild(), {}, type);
        !error.isEmpty())
        throw Tour::Failure(error.toStdString());
    const auto store = openDataset(path, name);
    store->BeginEdit();
    CGeoDataSets rows = layer.SearchAllFeature();
    while (const CFeature* feature = rows.GetNext()) {
        const auto own = feature->Clone();
        own->SetGraphID(-1);
        store->InsertElement(*own, everyValue(own->GetLabel(), own->GetLabel2()));
    }
    bool stored = false;
    store->CommitEdit([&stored](const QString& error) { stored = error.isEmpty(); });
    tour.waitFor("the town in its file", [&stored] { return stored; });
    layer.labelField2 = u"name2"_s;
    layer.Open(path, name);
}

void stores(Tour& tour)
{
    QTemporaryDir folder;
    const RectB bound(-300, -300, 4300, 2600);
    writePyramidLevel(folder.path(), 1, ground({613, 387}, 128), 128, bound, "");
    writePyramidLevel(folder.path(), 2, ground({920, 580}, 200), 200, bound, "");
    writePyramidLevel(folder.path(), 3, ground({1840, 1160}, 256), 256, bound, "");

    MapHostWindow window;
    auto* tiles = window.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(window, u"pyramid"_s));
    tiles->SetTileProvider(std::make_unique<CFstreamProvider>());
    tiles->Open(folder.path(), {});
    window.opening = 1;
    const Town town(window);
    for (int i = 0; i < window.GetGeoLayerList()->GetLayerCount(); ++i) {
        CGeoLayer* layer = window.GetGeoLayerList()->GetLayer(i);
        if (layer->GetLayerType() == LayerType::Vector &&
            layer->GetLayerID() != CGeoLayerList::decorationId) {
            ++window.opening;
            moveToFile(tour, static_cast<CGeoVectLayer&>(*layer), folder.filePath(u"town.dbx"_s));
        }
    }
    tour.waitFor("the layers", [&window] { return window.opening == 0; });
    window.AdjustToTileLayer(*tiles);
    for (const int level : {1, 2}) {
        window.ShowLevel(level, {2000, 1150});
        tour.waitUntilStill("the map", window);
        tour.picture(u"map-stores-%1"_s.arg(level), &window);
    }
}

} // namespace

const std::vector<Stop> mapStoreStops = {{"map-stores", stores}};
