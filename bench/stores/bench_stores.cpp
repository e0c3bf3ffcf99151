// 100,000 lines of ten points in a window of 1920 x 1080 pixels, redrawn from stores: at most 1.2 times as
// long as from memory. Copied from a shapefile into a store, with its index: at most 3 s. The best of five
// redraws.

#include <chrono>
#include <cstdio>
#include <random>

#include "mapengine/map/core/geo_polyline.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int width = 1920, height = 1080, lineCount = 100000;

// Measured on the steady clock, so time spent waiting for a file or the server counts too, and a
// change of the system clock does not.
double seconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The fixed seed gives the same lines on each run. A line starts at least 100 pixels from the
// edges, and each point moves on by -5 to 10 in x and -8 to 7 in y. Even the extreme case stays in
// the window: 1819 + 10 * 10 = 1919.
void fill(CGeoVectLayer& layer)
{
    std::mt19937 random(1);
    for (int i = 0; i < lineCount; ++i) {
        CCoordSequence points;
        double x = 100 + random() % (width - 200), y = 100 + random() % (height - 200);
        for (int point = 0; point < 10; ++point)
            points.insert(x += int(random() % 16) - 5, y += int(random() % 16) - 8);
        CGeoPolyLine line(std::move(points));
        layer.AddFeature(line);
    }
}

// FinishDrawing is inside the measured time, so that the result covers the drawing and not just
// the request for it.
double redraw(MapHostWindow& map)
{
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        best = std::min(best, seconds([&] {
                            map.RedrawMap();
                            map.FinishDrawing();
                        }));
    }
    return best;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(u"."_s); // without it nothing is drawn
    QTemporaryDir folder;
    PostgisServer server;
    MapHostWindow map({width, height});
    map.ShowLevel(1, {width / 2.0, height / 2.0});
    CGeoVectLayer* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"lines"_s));
    fill(*layer);
    // Measured while the memory layer is the sole one, as the yardstick for each store below.
    const double inMemory = redraw(map);
    std::printf("from memory     redrawn in %.0f ms\n", inMemory * 1000);

    bool isFine = true;
    // The shapefile has to come first, as it becomes the source for the two others.
    for (const QString& path :
         {folder.filePath(u"lines.shp"_s), folder.filePath(u"lines.db"_s), server.GetConnection()}) {
        const bool isShape = path.endsWith(u".shp"_s), isServer = path.startsWith(u"NetData"_s);
        if (isServer && !server.IsThere())
            continue;
        std::shared_ptr<CGeoDataProvider> target;
        ImportResult result;
        const double copied = seconds([&] {
            // Creating the dataset, opening it, copying and building the index all count towards
            // the 3 s. A shapefile gets no index here and has no limit on its copying.
            CGeoDataProvider::CreateDataset(path, u"lines"_s, {}, {},
                                            isShape ? FeatureType::PolyLine : FeatureType::MultiPolyline);
            target = openDataset(path, u"lines"_s);
            result = copy(*layer->GetDataProvider(), *target);
            if (!isShape)
                answerTo([&](auto done) { target->BuildRTreeSpatialIndex(done); });
        });
        // An incomplete copy would draw faster than it should, so the run ends here with the
        // reason.
        if (result.copied != lineCount) {
            std::printf("%s\n", qPrintable(result.error + result.reason));
            return 1;
        }
        auto* own = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"lines"_s));
        own->SetDataProvider(target);
        // Hides the source, so that the new layer is drawn alone: first the memory layer, later
        // the one from the shapefile.
        layer->visible = false;
        const double drawn = redraw(map);
        // With 200 ms from memory, a store may take 240 ms. One slow store is enough to make the
        // exit code 1.
        const bool isQuick = drawn <= 1.2 * inMemory && (isShape || copied <= 3);
        isFine = isFine && isQuick;
        std::printf("%-15s redrawn in %.0f ms, copied there in %.1f s%s\n",
                    isShape    ? "from shapefile"
                    : isServer ? "from PostGIS"
                               : "from .db",
                    drawn * 1000, copied, isQuick ? "" : "   TOO SLOW");
        // The others are copied from the shapefile.
        if (isShape)
            layer = own;
        else
            map.GetGeoLayerList()->RemoveLayer(own);
    }
    return isFine ? 0 : 1;
}
