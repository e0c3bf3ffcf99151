// A city of 60,000 houses, 36,000 streets of four kinds that have casings, and 1,000 places, with names, is
// redrawn in a window of 1920 x 1080 pixels. 8 processors are to be at least 2.5 times as fast as one
// (taskset -c 0). Told is the median of five redraws.
//
//   bench_city [PICTURE.png]

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <random>

#include <QApplication>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/map_widget.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;
using SteadyClock = std::chrono::steady_clock;

namespace {

constexpr int width = 10'000, height = 5'600; ///< metres

// The constructor does all the work: it fills the given map, which must outlive the object, and
// nothing is called on the city afterwards. All sizes, places and turns come from one generator,
// so the order of the calls below decides what each layer gets; a call put in between changes the
// layers after it.
class City
{
public:
    explicit City(CGeoMap& map) : map(map)
    {
        addHouses(60'000);
        // From lanes, whose names would have no room, to motorways
        addStreets(1005, -1, 31'000, 300);
        // With the lanes above, the counts are 31,000 + 4,000 + 900 + 100 = 36,000 streets: the
        // longer a kind, the fewer there are.
        addStreets(1004, 3004, 4'000, 600);
        addStreets(1003, 3003, 900, 1'500);
        addStreets(1001, 3002, 100, 6'000);
        addPlaces(1'000);
    }

private:
    // The layer goes into the map's list first; the pointer that comes back serves the callers to
    // set the style and add features.
    CGeoVectLayer* addLayer(const QString& name, int labelStyle, const LABEL_INFO& labels)
    {
        CGeoVectLayer* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, name));
        layer->layerStyle.LabelStyle = labelStyle;
        layer->labelInfo = labels;
        layer->labelField = u"name"_s; // not there: features bring their own
        return layer;
    }

    void addHouses(int count)
    {
        CGeoVectLayer* layer = addLayer(u"houses"_s, -1, {});
        layer->layerStyle.FillStyle = 2008;
        layer->layerStyle.FrontColor = 0xffb0aeb8;
        for (int i = 0; i < count; ++i) {
            const double x = number(width), y = number(height), w = 10 + number(15), h = 10 + number(15);
            // An L of seven points, the last equal to the first to close the ring. With x 100, y
            // 200, w 12 and h 10 it runs (100,200), (112,200), (112,205), (106,205), (106,210),
            // (100,210), (100,200), so the quarter with the highest x and y is missing.
            CGeoPolygon house{CCoordSequence({{x, y},
                                              {x + w, y},
                                              {x + w, y + h / 2},
                                              {x + w / 2, y + h / 2},
                                              {x + w / 2, y + h},
                                              {x, y + h},
                                              {x, y}})};
            layer->AddFeature(house);
        }
    }

    void addStreets(int style, int labelStyle, int count, int length)
    {
        CGeoVectLayer* layer =
            addLayer(QString::number(style), labelStyle, {.FontAline = true, .LabelDup = false});
        layer->layerStyle.LineStyle = style;
        layer->eatchCross = true;
        for (int i = 0; i < count; ++i) {
            constexpr int points = 12;
            // One of four directions at right angles, and twelve equal steps: 25 m for a length of
            // 300.
            const double direction = number(4) * M_PI_2, step = double(length) / points;
            CCoordSequence way;
            PointD at(number(width), number(height));
            for (int point = 0; point < points; ++point) {
                // Up to 0.19 radians are added to the street's direction, not to the last turn, so
                // it wavers but keeps its heading.
                const double turned = direction + number(20) / 100.0;
                // The step is taken before the point is stored, so twelve points span eleven
                // steps: 275 m of the 300.
                way.insert(at.x += step * std::cos(turned), at.y += step * std::sin(turned));
            }
            CGeoPolyLine street(std::move(way));
            street.SetLabel(u"第 %1 街 Street"_s.arg(i));
            layer->AddFeature(street);
        }
    }

    void addPlaces(int count)
    {
        CGeoVectLayer* layer = addLayer(u"places"_s, 3007, {.FontOffset = 3, .LabelAutoAdjust = true});
        layer->layerStyle.PointStyle = 5;
        layer->layerStyle.PointWidth = layer->layerStyle.PointHeight = 6;
        for (int i = 0; i < count; ++i) {
            CGeoPoint place({double(number(width)), double(number(height))});
            place.SetLabel(u"地点 %1"_s.arg(i));
            layer->AddFeature(place);
        }
    }

    // From 0 to below - 1; below must be positive, as 0 would divide by zero.
    int number(int below) { return int(random() % unsigned(below)); }

    CGeoMap& map;
    // The fixed seed gives the same houses and streets in each run, so that times can be compared.
    // It is set before the constructor's body draws numbers.
    std::mt19937 random{1};
};

} // namespace

int main(int argc, char** argv)
{
    // Qt reads this when the application is constructed, so it has to be set before; no display is
    // needed then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    if (!CRenderManager::GetRenderManager().Load(u"google"_s))
        return 1;
    MapWidget window;
    window.resize(1920, 1080);
    window.show();
    const City city(window);
    window.SetGeoMapScale(20'000, 1);
    window.CenterMap({width / 2.0, height / 2.0});
    // Keeps the first drawing, with whatever it sets up, out of the measured rounds.
    window.FinishDrawing();

    std::array<double, 5> times;
    for (double& time : times) {
        const auto start = SteadyClock::now();
        window.RedrawMap();
        // Without this the clock could stop while the picture is still being drawn.
        window.FinishDrawing();
        time = std::chrono::duration<double, std::milli>(SteadyClock::now() - start).count();
    }
    std::ranges::sort(times);
    std::printf("redraw of a city: %.0f ms\n", times[times.size() / 2]);
    if (argc > 1)
        window.grab().save(QString::fromLocal8Bit(argv[1]));
}
