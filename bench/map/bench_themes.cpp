// A heat map and circles of a million points in a window of 1920 x 1080 pixels: after a change of level both
// stand in 0.5 s, and no movement of the mouse waits over 20 ms. The slowest of six levels.

#include <cstdio>
#include <ctime>
#include <random>

#include <QApplication>

#include "bench/map_times.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/themes/point_theme.h"

using namespace Qt::StringLiterals;

// Shows the same million points first as a heat map and then as circles, with one layer in the
// window at a time. For each it waits until the points are read, then goes through six levels,
// timing a full redraw and then the longest handling of events during another. The worst figures
// of both themes decide the exit status, 0 only when both limits hold.
int main(int argc, char** argv)
{
    // Must be set before the application object is made, which picks its platform plugin then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(u"."_s);
    MapWidget window;
    window.resize(1920, 1080);
    window.show();
    constexpr int levels = 6;
    // Each level has four times the scale of the one before: 0.01, 0.04, 0.16 up to 10.24.
    for (int level = 1; level <= levels; ++level)
        window.SetLevelScale(level, 0.01 * std::pow(4, level - 1));
    window.SetLevelCount(levels);

    const auto points = std::make_shared<CGeoMemDataProvider>();
    points->BuildRTreeSpatialIndex();
    std::mt19937 random(1);
    std::normal_distribution<> place(0, 20000);
    for (int i = 0; i < 1000000; ++i)
        points->InsertElementEx(std::make_unique<CGeoPoint>(PointD(place(random), place(random))));

    double waited = 0, slowest = 0;
    for (const bool heat : {true, false}) {
        window.GetGeoLayerList()->RemoveAllLayer();
        std::unique_ptr<CGeoPointThemeLayer> layer;
        if (heat)
            layer = std::make_unique<CGeoHeatMapLayer>(window, u"heat"_s);
        else
            layer = std::make_unique<CGeoAggMapLayer>(window, u"circles"_s);
        CGeoPointThemeLayer* theme = window.GetGeoLayerList()->AddLayer(std::move(layer));
        theme->SetDataProvider(points);
        const auto loading = SteadyClock::now();
        // Sleeps between events instead of spinning, so the end of the loading has to arrive with
        // an event for the loop to see it.
        while (!theme->IsLoaded())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        std::printf("%s: points read in %.0f ms\n", heat ? "heat" : "circles",
                    milliseconds(SteadyClock::now() - loading));
        for (int level = 1; level <= levels; ++level) {
            window.ShowLevel(level, {0, 0});
            // On POSIX systems this adds up all threads of the process, so the figure can exceed
            // the elapsed time.
            const std::clock_t before = std::clock();
            const double time = drawingTime(window);
            const double worked = double(std::clock() - before) * 1000 / CLOCKS_PER_SEC;
            window.ShowLevel(level, {1, 1});
            const double wait = longestWait(window);
            std::printf("  level %d: %.0f ms (%.0f of processors), the mouse waits %.1f ms\n", level, time,
                        worked, wait);
            slowest = std::max(slowest, time);
            waited = std::max(waited, wait);
        }
    }
    std::printf("slowest %.0f ms (500), longest wait %.1f ms (20)\n", slowest, waited);
    return slowest <= 500 && waited <= 20 ? 0 : 1;
}
