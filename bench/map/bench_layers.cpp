// How long the window waits for a redraw of 100 and 300 layers in another coordinate system than the map's:
// with 100 layers 10 ms at most. The median of five.

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>

#include <QGuiApplication>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/vect_layer.h"
#include "tests/mapengine/map/map_on_paper.h"

using namespace Qt::StringLiterals;
using Clock = std::chrono::steady_clock;

namespace {

// Drives the drawing by hand instead of an event loop, so each stretch of work that would hold up
// the window can be timed by itself. Now() gives the real clock, the same that takes the times.
class Map : public MapOnPaper
{
public:
    Map() : MapOnPaper({1000, 700}) {}
    Clock::time_point Now() const override { return Clock::now(); }

    /// In milliseconds.
    double LongestWait()
    {
        const auto timed = [](const auto& work) {
            const auto start = Clock::now();
            work();
            return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
        };
        // What the redraw leaves to the timer is run here call by call until the timer is gone.
        // The result is the longest single call, not the sum: 4, 9 and 6 ms give 9.
        double longest = timed([this] { RedrawMap(); });
        while (timers.contains(DrawingTimer))
            longest = std::max(longest, timed([this] { OnTimer(DrawingTimer); }));
        return longest;
    }
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(u"."_s);
    for (const int count : {100, 300}) {
        Map map;
        // The map is in Web Mercator, the layers in degrees, so their points have to be converted
        // to be drawn.
        map.SetProject(CProjection::CreateProjection(900913)->GetDefinition());
        const QString degrees = CProjection::CreateProjection(4326)->GetDefinition();
        for (int i = 0; i < count; ++i) {
            auto* layer =
                map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s, degrees));
            // Two points for each layer, 0.1 degrees apart both ways: layer 7 has (113.007, 25)
            // and (113.107, 25.1).
            for (const double step : {0.0, 0.1}) {
                CGeoPoint point({113 + i * 0.001 + step, 25 + step});
                layer->AddFeature(point);
            }
        }
        map.SetLevelScale(10, 0.005);
        map.ShowLevelInBL(10, {113.1, 25.05});
        std::array<double, 5> waits{};
        for (double& wait : waits)
            wait = map.LongestWait();
        std::ranges::sort(waits);
        std::printf("%d layers: the window waits %.1f ms\n", count, waits[2]);
    }
}
