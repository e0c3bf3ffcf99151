// Everything that a page shows over its map, compared with the picture kept here.

#include "mappage/gis_map_page.h"
#include "support/base/files.h"
#include "tests/support/records/track_frames.h"
#include "tests/testing/home.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapLookTest : public Test
{
    Q_OBJECT

private slots:
    void showsAllKinds();

private:
    const Home home;
};

namespace {

const PointD town(113.25, 25.35);

/// So many steps of some 100 metres east and north of the town.
PointD at(double east, double north)
{
    return {town.x + east * 0.001, town.y + north * 0.001};
}

GIS_LINE_NODE node(double east, double north)
{
    return {.lng = at(east, north).x, .lat = at(east, north).y};
}

void addStation(CGisMapPage* page, const QString& name, double east, double north, double radius)
{
    GIS_FIXED_POINT station;
    station.SpecialityName = name;
    station.lng = at(east, north).x;
    station.lat = at(east, north).y;
    station.radius = radius;
    GisAddFixedPoint(page, station);
}

} // namespace

void MapLookTest::showsAllKinds()
{
    useKeptFont();
    GisInitLib();
    GisSetMapLibOpction({.addressMode = GIS_LIB_OPTION::coordinatesOnly, .mapType = 7}); // without tiles
    QVERIFY(GisSetLanguageXmlW(Folders::data() + "/Language/CHS/VelmoraChs.xml"_L1));
    QWidget host;
    host.resize(800, 600);
    CGisMapPage* page = GisCreateSorvan(&host);
    GisSetSorvanOpction(page, {.background = 0xFFD6DCCE});
    host.show();
    CGisSorvan& map = page->GetMap();
    map.SetWaterPrintString({});
    GisSetMapScreenCenterAndLevel(page, town, 16);

    addStation(page, u"和平加油站"_s, -15, 9, 200);
    addStation(page, u"城东油库"_s, -9, 9, 0);
    addStation(page, u"停车场"_s, -4, 9, 0);
    GisAddEnclosure(page, {.id = 1, .radius = 200, .points = {node(3, 8)}});
    GisAddEnclosure(page, {.id = 2, .kind = EnclosureKind::Rectangle, .points = {node(7, 10), node(11, 6)}});
    GisAddEnclosure(
        page, {.id = 3, .kind = EnclosureKind::Polygon, .points = {node(13, 10), node(17, 9), node(14, 5)}});
    GIS_PRELINE route{.id = 1, .labels = true, .points = {node(-16, 3), node(-8, 5), node(-2, 2)}};
    route.points[1].length = 850;
    route.points[2].length = 1540;
    GisAddPreLine(page, route);
    map.places = {{at(3, 2), u"a"_s, {}}, {at(5, 2), u"b"_s, {}}};
    GisAddPoint(page, at(8, 2), 9910063);

    GIS_CAR_PIN played;
    played.gps.PUID = DeviceId(u"4403000101000000000000000009"_s);
    GisCreateTrackLineInstance(page, played);
    for (const PuGpsInfo_t& gps : drive(at(-16, -4), {{at(-4, -4), 70}, {at(6, -6), 30}})) {
        GisInputTrackLineFrame(page, positionFrame(gps));
        if (gps.time == driveBegin + 20'000'000)
            GisInputTrackLineFrame(page, parkedFrame(gps));
    }
    GisInputTrackLineFrame(page, {});

    const int states[] = {CarState::OffLine, CarState::OnLine, CarState::Alarm, CarState::ParkedTooLong};
    for (int i = 0; i < 6; ++i) {
        GIS_CAR_PIN car;
        car.gps.PUID = DeviceId(u"440300010100000000000000000%1"_s.arg(i));
        car.gps.status = 'A';
        car.gps.lng = at(-14 + 5 * i, -9).x;
        car.gps.lat = at(0, -9).y;
        car.gps.heading = float(60 * i);
        car.label = u"岭A·2162%1"_s.arg(i);
        GisAddCarMapPin(page, car, false, true);
        GisSetCarState(page, car.gps.PUID, states[i % 4]);
        GisSetCarVisible(page, car.gps.PUID, true);
        if (i == 5)
            GisDoPositionByPuid(page, car.gps.PUID, FollowMode::Follow);
    }
    GisSetMapScreenCenterAndLevel(page, town, 16);

    // Vehicles and their plates follow a moment after the map.
    const QString name = u"map_look.png"_s;
    const QImage kept = QImage(name).convertToFormat(QImage::Format_RGB32);
    if (!QTest::qWaitFor([&] { return differingSquare(map.ExportMap(), kept).isEmpty(); }))
        comparePicture(map.ExportMap(), name);
    GisReleaseLib();
}

QTEST_MAIN(MapLookTest)
#include "tst_map_look.moc"
