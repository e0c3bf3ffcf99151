// The tools of the map in use, and tracks on it.

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/themes/point_theme.h"
#include "tests/mappage/tool_window.h"
#include "tests/support/records/track_frames.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

/// Shows a place of the town, and waits for its map.
void show(const Tour& tour, ToolWindow& window, const PointD& place, int level)
{
    GisSetMapScreenCenterAndLevel(window.page, place, level);
    tour.waitUntilStill("the map", window);
}

/// The company's own layers, which come and go with the scale.
void companyLayers(Tour& tour)
{
    ToolWindow window;
    tour.waitFor("the company's points", [&window] {
        const CGeoLayerList& layers = *dynamic_cast<CGeoMap&>(*window.map).GetGeoLayerList();
        int loaded = 0;
        for (int i = 0; i < layers.GetLayerCount(); ++i) {
            const auto* points = dynamic_cast<CGeoPointThemeLayer*>(layers.GetLayer(i));
            loaded += points && points->IsLoaded();
        }
        return loaded == 2;
    });
    for (const auto& [level, place] : {std::pair(9, PointD(113.25, 25.35)),
                                       {13, {113.25, 25.35}},
                                       {15, {113.25, 25.35}},
                                       {17, {113.25, 25.355}},
                                       {18, {113.2718, 25.3425}}}) {
        show(tour, window, place, level);
        tour.picture(u"map-company-%1"_s.arg(level), &window);
    }
}

void tools(Tour& tour)
{
    ToolWindow window;
    show(tour, window, {113.25, 25.35}, 15);

    window.choose(u"Distance"_s);
    window.click({150, 350});
    window.click({300, 320});
    window.moveTo({420, 420});
    tour.picture(u"map-distance"_s, &window);
    window.doubleClick({420, 420});
    tour.picture(u"map-distance-done"_s, &window);

    window.choose(u"Route"_s);
    window.click({150, 350});
    window.click({300, 320});
    tour.picture(u"map-route"_s, &window);
    window.doubleClick({420, 420});

    window.choose(u"Circle"_s);
    window.press({200, 180});
    window.moveTo({280, 180}, Qt::LeftButton);
    tour.picture(u"map-circle"_s, &window);
    window.release({280, 180});

    window.choose(u"Rectangle"_s);
    window.press({450, 120});
    window.moveTo({620, 230}, Qt::LeftButton);
    tour.picture(u"map-rectangle"_s, &window);
    window.release({620, 230});

    window.choose(u"Polygon"_s);
    window.click({520, 400});
    window.click({680, 380});
    window.click({740, 470});
    window.moveTo({590, 550});
    tour.picture(u"map-polygon"_s, &window);
    window.doubleClick({590, 550});
    tour.picture(u"map-drawings"_s, &window);
    window.choose(u"Clear"_s);
}

/// The way of a vehicle as it drives, and as it was recorded.
void tracks(Tour& tour)
{
    ToolWindow window;
    const std::vector<PuGpsInfo_t> way = drive({113.2331, 25.3278}, {{{113.2328, 25.3363}, 45},
                                                                     {{113.2327, 25.3423}, 8},
                                                                     {{113.2326, 25.3595}, 70},
                                                                     {{113.2448, 25.3615}, 90},
                                                                     {{113.2626, 25.3642}, 130},
                                                                     {{113.2691, 25.3648}, 42}});
    GIS_CAR_PIN car;
    car.label = u"岭A·21623"_s;
    car.state = CarState::OnLine;
    const DeviceId vehicle(u"4403000101000000000000000001"_s);
    for (const PuGpsInfo_t& gps : way) {
        car.gps = gps;
        car.gps.PUID = vehicle;
        GisAddCarMapPin(window.page, car, false, true);
        if (gps.time == driveBegin)
            GisEnableCarTrack(window.page, vehicle);
    }
    show(tour, window, {113.25, 25.35}, 15);
    tour.picture(u"map-track-live"_s, &window);
    GisClearCarMapPin(window.page);

    GisCreateTrackLineInstance(window.page, car);
    for (size_t i = 0; i < way.size(); ++i) {
        GisInputTrackLineFrame(window.page, positionFrame(way[i]));
        if (i == 300)
            GisInputTrackLineFrame(window.page, parkedFrame(way[i]));
    }
    GisInputTrackLineFrame(window.page, {});
    show(tour, window, {113.25, 25.35}, 15);
    tour.picture(u"map-track"_s, &window);
    GisPlayTrackLine(window.page);
    GisSetCurTrackLinePlayedTime(window.page, way[450].time);
    tour.picture(u"map-track-played"_s, &window);
}

} // namespace

const std::vector<Stop> mapToolStops = {
    {"map-company", companyLayers}, {"map-tools", tools}, {"map-tracks", tracks}};
