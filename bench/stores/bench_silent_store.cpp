// A map is dragged while the server of one of its layers is frozen: no event of the mouse waits for more than
// 20 ms, and the map closes in 100 ms.

#include <cstdio>

#include <QElapsedTimer>
#include <QMouseEvent>

#include "mapengine/map/core/geo_polyline.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"

using namespace Qt::StringLiterals;

static void addLines(CGeoVectLayer& layer, int count)
{
    for (int i = 0; i < count; ++i) {
        CGeoPolyLine line(CCoordSequence({{-300, i * 5.0 - 300}, {300, i * 5.0 - 290}}));
        layer.AddFeature(line);
    }
}

/// Several times, for longer than a layer is waited for. Returns the longest time that an event took, in
/// milliseconds, with all that the window does before the next one.
static double drag(MapHostWindow& map)
{
    double longest = 0;
    const auto send = [&](QEvent::Type type, int x, Qt::MouseButton button) {
        QElapsedTimer time;
        time.start();
        const QPointF place(900 + x, 500);
        QMouseEvent event(type, place, map.mapToGlobal(place), button, Qt::LeftButton, {});
        QApplication::sendEvent(&map, &event);
        QApplication::processEvents();
        longest = std::max(longest, double(time.nsecsElapsed()) / 1e6);
        QTest::qSleep(15);
    };
    for (int times = 0; times < 3; ++times) {
        send(QEvent::MouseButtonPress, 0, Qt::LeftButton);
        for (int x = 0; x < 200; ++x)
            send(QEvent::MouseMove, x, Qt::NoButton);
        send(QEvent::MouseButtonRelease, 200, Qt::LeftButton);
    }
    return longest;
}

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(u"."_s); // without it nothing is drawn
    PostgisServer server;
    if (!server.IsThere()) {
        std::printf("no PostGIS server\n");
        return 0;
    }
    CGeoDataProvider::CreateDataset(server.GetConnection(), u"lines"_s, {}, {}, FeatureType::PolyLine);
    auto map = std::make_unique<MapHostWindow>(QSize(1920, 1080));
    map->ShowLevel(1, {0, 0});
    CGeoVectLayer* below = map->AddDataset(server.GetConnection(), u"lines"_s);
    while (map->opening > 0)
        QTest::qWait(10);
    below->GetDataProvider()->BeginEdit();
    addLines(*below, 100);
    answerTo([&](auto done) { below->GetDataProvider()->CommitEdit(done); });
    addLines(*map->GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(*map, u"above"_s)), 100);
    map->RedrawMap();
    map->FinishDrawing();

    const double usual = drag(*map);
    server.Signal(SIGSTOP);
    const double longest = drag(*map);
    map->RedrawMap();
    QApplication::processEvents();
    QElapsedTimer closing;
    closing.start();
    map.reset();
    const qint64 closed = closing.elapsed();
    const bool isFine = longest <= 20 && closed <= 100;
    std::printf("longest event %.1f ms (%.1f ms before), closed in %lld ms%s\n", longest, usual, closed,
                isFine ? "" : "   TOO SLOW");
    return isFine ? 0 : 1;
}
