// A map page in a window, beside the demo platform's map server.

#include <QLabel>
#include <QMouseEvent>
#include <QTemporaryDir>

#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/map_button.h"
#include "mappage/gis_map_page.h"
#include "mappage/tamsel_app.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mappage/map_pages.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

class MapPageTest : public Test
{
    Q_OBJECT

private slots:
    void cleanup();

    void withoutPage();
    void ignoresWhatIsNone();
    void showsTiles();
    void showsTheCompanysLayers();
    void saysThatNoTilesCome();
    void followsVehicles();
    void showsWhoIsAskedFor();
    void tellsAboutVehicles();
    void popupsHoldTheirTexts_data();
    void popupsHoldTheirTexts();
    void endsTracks();
    void drawsTheWayOfAVehicle();
    void isNotTakenAway();
    void homeStaysBelowNotes();
    void blinksUntilItIsOver();
    void drawsRangesOfStations();
    void findsPlaces();
    void findsAddresses();
    void speaksAnotherLanguage();
    void forgetsTheSession();

private:
    void openPage();
    CGisSorvan& map() { return page->GetMap(); }
    GIS_CAR_PIN addCar(const PointD& place, int seconds = 0);
    QPoint pixelOf(const PointD& place) { return map().PJtoDev(map().BLtoPJ(place)).toPoint(); }
    void drag(const QPoint& from, const QPoint& to);

    MapPages pages;
    std::unique_ptr<QWidget> host;
    CGisMapPage* page = nullptr;
};

namespace {

const PointD town(113.25, 25.35);
const DeviceId vehicle(u"4403000101000000000000000001"_s);

} // namespace

void MapPageTest::openPage()
{
    QVERIFY(GisSetLanguageXmlW(Folders::data() + "/Language/CHS/VelmoraChs.xml"_L1));
    host = std::make_unique<QWidget>();
    host->resize(800, 600);
    page = GisCreateSorvan(host.get());
    host->show();
    GisSetMapScreenCenterAndLevel(page, town, 16);
}

void MapPageTest::cleanup()
{
    host.reset();
    GisClearMapData(MapData::Everything);
}

GIS_CAR_PIN MapPageTest::addCar(const PointD& place, int seconds)
{
    GIS_CAR_PIN car;
    car.gps.PUID = vehicle;
    car.gps.status = 'A';
    car.gps.lng = place.x;
    car.gps.lat = place.y;
    car.gps.time = seconds * 1'000'000LL;
    car.label = u"岭A·21623"_s;
    car.state = CarState::OnLine;
    GisAddCarMapPin(page, car, false, true);
    return car;
}

void MapPageTest::drag(const QPoint& from, const QPoint& to)
{
    QTest::mousePress(&map(), Qt::LeftButton, {}, from);
    QMouseEvent move(QEvent::MouseMove, to, map().mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(&map(), &move);
    QTest::mouseRelease(&map(), Qt::LeftButton, {}, to);
}

void MapPageTest::withoutPage()
{
    QVERIFY(!GisCreateSorvan(nullptr));
    QCOMPARE(GisGetCurLevel(nullptr), -1);
    QCOMPARE(GisAddPoint(nullptr, town, 9910063), -1);
    QCOMPARE(GisAddEnclosure(nullptr, {}), NotAdded);
    QCOMPARE(GisAddPreLine(nullptr, {}), NotAdded);
    QCOMPARE(GisCountPreLine(nullptr), 0);
    QVERIFY(!GisSetCarVisible(nullptr, vehicle, true));
    QVERIFY(!GisGetCurMapBound(nullptr).valid);
}

void MapPageTest::ignoresWhatIsNone()
{
    openPage();
    PointD nowhere;
    nowhere.Init();
    GisSetMapScreenCenterAndLevel(page, nowhere, 16);
    for (const PointD& place : {nowhere, PointD(1e8, 25), PointD(113, -91)})
        GisDoPosition(page, place);
    GIS_FIXED_POINT station;
    station.lng = 1e8;
    GisAddFixedPoint(page, station);
    QVERIFY(CTamselApp::GetInstance().objects.points.empty());
    GisSwitchMapTool(page, MapTool::FullView);
    QVERIFY(std::abs(GisGetScreenCenter(page).x - town.x) < 1e-4);
    GisSwitchMapTool(page, MapTool(8));
    GisSwitchMapTool(page, MapTool(-1));
}

/// The platform's own map: it needs no internet.
void MapPageTest::showsTiles()
{
    openPage();
    const QColor river(0x9F, 0xBF, 0xD5);
    QTRY_VERIFY_WITH_TIMEOUT(
        [&] {
            const QImage picture = map().ExportMap();
            int count = 0;
            for (int x = 0; x < picture.width(); x += 4)
                for (int y = 0; y < picture.height(); y += 4)
                    count += picture.pixelColor(x, y) == river;
            return count > 500;
        }(),
        20000);
    QCOMPARE(GisGetCurLevel(page), 16);
    QVERIFY(std::abs(GisGetScreenCenter(page).x - town.x) < 1e-4);
}

void MapPageTest::showsTheCompanysLayers()
{
    openPage();
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"company.wsp"_s);
    constexpr QRgb blue = 0xff0000ff;
    {
        QVERIFY(writeFile(folder.filePath(u"area.geojson"_s), R"({"type": "Feature", "properties": {},
            "geometry": {"type": "Polygon", "coordinates":
                [[[113.25, 25.3], [113.4, 25.3], [113.4, 25.4], [113.25, 25.4], [113.25, 25.3]]]}})"));
        MapOnPaper map({100, 100});
        auto area = std::make_unique<CGeoVectLayer>(map, u"area"_s);
        area->layerStyle = {.FrontColor = blue, .BackColor = blue};
        map.GetGeoLayerList()->AddLayer(std::move(area))->Open(folder.filePath(u"area.geojson"_s), u"area"_s);
        map.GetGeoLayerList()
            ->AddLayer(std::make_unique<CGeoVectLayer>(map, u"gone"_s))
            ->Open(folder.filePath(u"missing.geojson"_s), u"area"_s);
        map.SetMapBkColor(0xff00ff00); // the page has its own
        QVERIFY(map.SaveToWsp(file));
    }
    // East of the town's centre, with the fleet above.
    const auto isShown = [&](CGisMapPage* shown) {
        CGisSorvan& map = shown->GetMap();
        const QImage picture = map.ExportMap();
        const auto colorAt = [&](double x) {
            return picture.pixel(map.PJtoDev(map.BLtoPJ({x, town.y})).toPoint());
        };
        return colorAt(town.x + 0.002) == blue && colorAt(town.x - 0.002) != blue;
    };
    const MapPlace place = map().GetPlace();
    const auto system = map().GetSpatialRef()->GetDefinition();
    GIS_LIB_OPTION options = CTamselApp::GetInstance().GetOptions();
    options.workspace = file;
    GisSetMapLibOpction(options);
    QTRY_VERIFY(isShown(page));
    QCOMPARE(map().GetPlace(), place);
    QCOMPARE(map().GetSpatialRef()->GetDefinition(), system);
    CGeoLayer* area = map().GetGeoLayerList()->GetLayerByName(u"area"_s);
    QVERIFY(!area->selectable && !area->drag);

    QWidget second;
    second.resize(400, 300);
    CGisMapPage* later = GisCreateSorvan(&second);
    second.show();
    GisSetMapScreenCenterAndLevel(later, town, 16);
    QTRY_VERIFY(isShown(later));

    options.workspace.clear();
    GisSetMapLibOpction(options);
    for (CGisMapPage* each : {page, later}) {
        QVERIFY(!isShown(each));
        QVERIFY(!each->GetMap().GetGeoLayerList()->GetLayerByName(u"area"_s));
    }
}

void MapPageTest::saysThatNoTilesCome()
{
    openPage();
    const auto isSaid = [&] {
        auto note = page->findChild<QLabel*>({}, Qt::FindDirectChildrenOnly);
        return note->isVisible() && note->text().startsWith(u"无法连接地图服务"_s);
    };
    pages.platform.reply("getmap", {.code = 503});
    GisSetMapCenter(page, {100, 30});
    QTRY_VERIFY(isSaid());
    pages.platform.reply("getmap", {}, 0);
    GisSetMapCenter(page, {100.1, 30});
    QTRY_VERIFY(!isSaid());

    // Without a server the last one, which may be another platform's, hears nothing more.
    const GIS_LIB_OPTION options = CTamselApp::GetInstance().GetOptions();
    GIS_LIB_OPTION withoutServer = options;
    withoutServer.serverUrl.clear();
    GisSetMapLibOpction(withoutServer);
    QVERIFY(isSaid());
    QTest::qWait(100);
    const size_t asked = pages.platform.received().size();
    GisSetMapCenter(page, {101, 31});
    map().ExportMap();
    QTest::qWait(200);
    QCOMPARE(pages.platform.received().size(), asked);
    GisSetMapLibOpction(options);
    QVERIFY(!isSaid());
}

/// The map goes with the vehicle, but stays where the operator has dragged it.
void MapPageTest::followsVehicles()
{
    openPage();
    addCar(town);
    GisDoPositionByPuid(page, vehicle, FollowMode::Follow);
    PointD place = town;
    for (int second = 1; second < 30; ++second) {
        place.x += 0.001;
        addCar(place, second);
        QVERIFY(map().rect().contains(pixelOf(place)));
    }

    // It is not lost when the operator zooms somewhere else.
    const QPointF besideIt(700, 300);
    QWheelEvent closer(besideIt, map().mapToGlobal(besideIt), {}, {0, 240}, Qt::NoButton, {},
                       Qt::NoScrollPhase, false);
    QApplication::sendEvent(&map(), &closer);
    map().EndZoom();
    QVERIFY(!map().rect().contains(pixelOf(place)));
    addCar(place, 30);
    QCOMPARE(GisGetCurLevel(page), 18);
    QVERIFY(map().rect().contains(pixelOf(place)));
    GisSetCurLevel(page, 16);

    // Beside the edge it stays where the operator wants it, until it drives out.
    GisDoPositionByPuid(page, vehicle);
    drag({400, 300}, {20, 300});
    const double ahead = GisGetScreenCenter(page).x;
    addCar(place, 30);
    QCOMPARE(GisGetScreenCenter(page).x, ahead);
    place.x -= 0.001;
    addCar(place, 31);
    QVERIFY(map().rect().contains(pixelOf(place)));

    const double before = GisGetScreenCenter(page).x;
    drag({600, 300}, {100, 300});
    drag({600, 300}, {100, 300});
    const double looked = GisGetScreenCenter(page).x;
    QVERIFY(looked > before && !map().rect().contains(pixelOf(place)));
    addCar(place, 32);
    QCOMPARE(GisGetScreenCenter(page).x, looked);
    GisSwitchMapTool(page, MapTool::Distance);
    QTest::mouseClick(&map(), Qt::LeftButton, {}, {100, 100});
    Clock::advance(30s); // without looking any more
    addCar(place, 32);
    QCOMPARE(GisGetScreenCenter(page).x, looked); // in the middle of a distance
    GisSwitchMapTool(page, MapTool::Pan);
    addCar(place, 33);
    QVERIFY(map().rect().contains(pixelOf(place)));

    GisDoPositionByPuid(page, vehicle, FollowMode::Leave);
    addCar({place.x + 1, place.y}, 34);
    QVERIFY(!map().rect().contains(pixelOf({place.x + 1, place.y})));
}

/// One that is hidden, and lies below another.
void MapPageTest::showsWhoIsAskedFor()
{
    openPage();
    const DeviceId other(u"4403000101000000000000000002"_s);
    const auto show = [&](const DeviceId& id, const QString& label) {
        GIS_CAR_PIN car = addCar(town);
        car.gps.PUID = id;
        car.label = label;
        GisAddCarMapPin(page, car, false, true);
    };
    show(vehicle, u"11111"_s);
    show(other, u"22222"_s);
    const auto plate = [&] {
        const NamePlate place(u"11111"_s, NamePlate::vehicle);
        return map().grab(QRect(pixelOf(town) + place.corner, place.image.size())).toImage();
    };
    const auto count = [&] { return map().GetCarsAt(pixelOf(town)).size(); };
    const auto isAskedFor = [&](const DeviceId& id) {
        GisDoPositionByPuid(page, id);
        return QTest::qWaitFor([&] { return count() == 1; });
    };
    QTest::qWait(100);
    QCOMPARE(count(), 0u);
    QVERIFY(isAskedFor(vehicle));
    QTest::qWait(2000); // until the mark at its place has gone
    const QImage first = plate();
    QVERIFY(isAskedFor(other));
    QTRY_VERIFY(plate() != first);
    GisSetCarVisible(page, other, true);
    GisDoPositionByPuid(page, vehicle);
    QTRY_COMPARE(count(), 2u);
    QTRY_COMPARE(plate(), first);

    GisClearMapData(MapData::ShownVehicles);
    QTRY_COMPARE(count(), 1u);
    GisSetCarVisible(page, vehicle, false);
    QTRY_COMPARE(count(), 0u);
}

void MapPageTest::tellsAboutVehicles()
{
    openPage();
    DeviceId asked;
    GisRegisterCallBack(page, {.videoWanted = [&](const DeviceId& id) { asked = id; }});
    addCar(town);
    auto popup = map().findChild<MapPopup*>();
    QVERIFY(GisSetCarVisible(page, vehicle, true));
    const auto rest = [&] {
        QTest::mouseMove(&map(), pixelOf(town) + QPoint(3, 3));
        return QTest::qWaitFor([&] { return popup->isVisible(); }, 500);
    };
    QTRY_VERIFY(rest());
    QTest::mouseClick(popup, Qt::LeftButton, {}, popup->GetVideoLink().center());
    QCOMPARE(asked, vehicle);
    QTest::mouseMove(&map(), QPoint(400, 590));
    QVERIFY(!popup->isVisible());
    QTest::mouseClick(&map(), Qt::LeftButton, {}, pixelOf(town));
    QTRY_VERIFY(popup->isVisible());
}

void MapPageTest::popupsHoldTheirTexts_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("name");
    const QString chinese = u"/Language/CHS/VelmoraChs.xml"_s, english = u"/Language/ENG/VelmoraEng.xml"_s;
    QTest::newRow("short") << english << u"岭A·21623"_s;
    QTest::newRow("long") << english << u"Refrigerated lorry of the northern depot, second shift"_s;
    QTest::newRow("one word") << english << QString(90, u'W');
    QTest::newRow("Chinese") << chinese << QString(40, u'车');
}

/// A vehicle without a plate has its name there.
void MapPageTest::popupsHoldTheirTexts()
{
    QFETCH(const QString, language);
    QFETCH(const QString, name);
    openPage();
    QVERIFY(GisSetLanguageXmlW(Folders::data() + language));
    CarPin pin;
    pin.car.label = name;
    pin.car.state = CarState::OnLine;
    pin.car.gps.heading = 315; // has the longest word
    pin.car.gps.mileage = 48213640;
    auto popup = map().findChild<MapPopup*>();
    popup->Show(CarPopup(pin, false, false), {400, 500});
    const QImage picture = popup->grab().toImage();
    constexpr int shadow = 6, margin = 10, head = 60;
    for (int x = picture.width() - shadow - margin + 1; x < picture.width() - shadow - 1; ++x) {
        for (int y = head; y < picture.height() - 30; ++y)
            QVERIFY2(qGray(picture.pixel(x, y)) > 200, "a text runs over the frame");
    }
}

/// A hidden vehicle is on the map only while its way is drawn.
void MapPageTest::endsTracks()
{
    openPage();
    addCar(town);
    GisEnableCarTrack(page, vehicle);
    GisDoPositionByPuid(page, vehicle, FollowMode::Leave);
    const auto isShown = [&] { return !map().GetCarsAt(pixelOf(town)).empty(); };
    QTRY_VERIFY(isShown());
    GisCreateTrackLineInstance(page, {});
    QTRY_VERIFY(!isShown());
}

/// It ends at the vehicle, which is drawn where it is by now a moment later.
void MapPageTest::drawsTheWayOfAVehicle()
{
    openPage();
    addCar(town);
    GisEnableCarTrack(page, vehicle);
    QTRY_VERIFY(!map().GetCarsAt(pixelOf(town)).empty());
    const auto showsWay = [&] { // from there to the next place
        constexpr QRgb slow = qRgb(255, 165, 75);
        map().FreshExtern();
        const QImage picture = map().ExportMap();
        int count = 0;
        for (int x = 420; x < 580; ++x)
            count += picture.pixel(x, 300) == slow;
        return count > 80;
    };
    const auto drive = [&](const QPointF& pixel, int seconds) {
        addCar(map().PJtoBL(map().DevtoPJ(pixel)), seconds);
    };
    drive({600, 300}, 7200);
    QVERIFY(!showsWay());
    QTRY_VERIFY(showsWay());

    // Its clock is set back: the way goes on.
    drive({600, 400}, 3600);
    QTRY_VERIFY(!map().GetCarsAt({600, 400}).empty());
    QVERIFY(showsWay());
}

/// Alarms want to show their vehicle while the operator works with the map.
void MapPageTest::isNotTakenAway()
{
    openPage();
    addCar(town);
    GisSetCarVisible(page, vehicle, true);
    const PointD elsewhere(114, 26);
    const auto alarmMoves = [&] {
        GisSetMapCenter(page, elsewhere);
        GisDoPositionByPuid(page, vehicle, FollowMode::Unchanged, CurrentLevel, true);
        return GisGetScreenCenter(page).x < 113.9;
    };
    Clock::advance(30s);
    QVERIFY(alarmMoves());

    QTest::mousePress(&map(), Qt::LeftButton, {}, {100, 100});
    Clock::advance(30s);
    QVERIFY(!alarmMoves());
    QTest::mouseRelease(&map(), Qt::LeftButton, {}, {100, 100});
    QVERIFY(!alarmMoves()); // it may have been moved
    Clock::advance(30s);
    QVERIFY(alarmMoves());
    QTest::mouseMove(&map(), {300, 100}); // only passes
    QVERIFY(!alarmMoves());
    Clock::advance(5s);
    QVERIFY(alarmMoves());

    QTest::mouseClick(page->findChild<CMapCtrlTool*>(), Qt::LeftButton, {}, {25, 60}); // zooms in
    QVERIFY(!alarmMoves());
    Clock::advance(30s);
    QVERIFY(alarmMoves());

    GisSwitchMapTool(page, MapTool::Distance);
    QTest::mouseClick(&map(), Qt::LeftButton, {}, {100, 100});
    Clock::advance(30s);
    QVERIFY(!alarmMoves());
    QTest::mouseDClick(&map(), Qt::LeftButton, {}, {200, 100});
    Clock::advance(30s);
    QVERIFY(alarmMoves()); // the distance may stay there for hours

    GisSwitchMapTool(page, MapTool::Pan);
    GisDoPosition(page, elsewhere); // a station in the tree
    Clock::advance(29s);
    QVERIFY(!alarmMoves());
    Clock::advance(1s);
    QVERIFY(alarmMoves());

    GisDoPositionByPuid(page, vehicle, FollowMode::Follow);
    Clock::advance(30s);
    QVERIFY(!alarmMoves());
}

/// Notes take a line above the map and give it back. In a larger window the home is shown larger.
void MapPageTest::homeStaysBelowNotes()
{
    openPage();
    RectB home = GisGetCurMapBound(page);
    home.Inflate(-home.Width() / 200, -home.Height() / 200); // a little higher, and it wouldn't fit
    GisSetHomeBound(page, home);
    GisSwitchMapTool(page, MapTool::FullView);
    const int level = GisGetCurLevel(page);
    const PointD center = GisGetScreenCenter(page);
    for (const int height : {576, 600}) {
        page->resize(800, height);
        QCOMPARE(GisGetCurLevel(page), level);
        QVERIFY(GisGetScreenCenter(page).Distance(center) < 1e-9);
    }
    page->resize(1600, 1200);
    QCOMPARE(GisGetCurLevel(page), level + 1);
}

void MapPageTest::blinksUntilItIsOver()
{
    openPage();
    addCar(town);
    GisSetCarVisible(page, vehicle, true);
    GisSetCarState(page, vehicle, CarState::Alarm, u"超速"_s);
    const auto hasRing = [&] {
        constexpr int size = 60, pin = 20;
        const QImage around =
            map().grab(QRect(pixelOf(town) - QPoint(size, size) / 2, QSize(size, size))).toImage();
        for (int x = 0; x < size / 2 - pin; ++x) {
            const QColor color = around.pixelColor(x, size / 2);
            if (color.red() > color.green() + 20)
                return true;
        }
        return false;
    };
    QTRY_VERIFY(hasRing());
    constexpr int cycle = 20;
    for (int picture = 0; picture < 3 * cycle; ++picture)
        map().OnTimer(AnimationTimer);
    QTRY_VERIFY(hasRing());
    GisSetCarVisible(page, vehicle, false);
    QTRY_VERIFY(!hasRing());
}

void MapPageTest::drawsRangesOfStations()
{
    openPage();
    GIS_FIXED_POINT station;
    station.lng = town.x;
    station.lat = town.y;
    station.radius = 300;
    GisAddFixedPoint(page, station);
    const QPoint rim = pixelOf(town) + QPoint(qRound(station.radius / map().GetGroundResolution()), 0);
    const auto hasRedRim = [&] {
        const QImage picture = map().ExportMap();
        for (int x = rim.x() - 2; x <= rim.x() + 2; ++x) {
            const QColor color = picture.pixelColor(x, rim.y());
            if (color.red() > color.green() + 40)
                return true;
        }
        return false;
    };
    QTRY_VERIFY(hasRedRim());
}

void MapPageTest::findsPlaces()
{
    openPage();
    std::optional<std::vector<PlaceResult>> found;
    GisRegisterCallBack(page,
                        {.placesFound = [&](const std::vector<PlaceResult>& places) { found = places; }});
    GisSearchMap(page, u"加油站"_s);
    QTRY_VERIFY(found);
    QVERIFY(found->size() > 1 && found->size() <= 10);
    QTRY_COMPARE(map().places[0].address, u"临溪市建设路338号"_s);
    QTRY_VERIFY(!map().places.back().address.isEmpty());
    GisPantoSearchMap(page, 1);
    QVERIFY(std::abs(GisGetScreenCenter(page).x - found->at(1).position.x) < 1e-3);

    // A silent service for addresses is asked once; nothing waits for it.
    found.reset();
    const size_t asked = pages.platform.received("GLS").size();
    pages.platform.reply("GLS", {.code = 503});
    GisSearchMap(page, u"加油站"_s);
    QTRY_VERIFY(found);
    QVERIFY(found->size() > 1);
    QTRY_COMPARE(pages.platform.received("GLS").size(), asked + 1);
    QTest::qWait(100);
    QCOMPARE(pages.platform.received("GLS").size(), asked + 1);
    pages.platform.reply("GLS", {}, 0);

    found.reset();
    const auto place = [](const char* lng) {
        return QByteArray("<poi><name>a</name><x>") + lng + "</x><y>25</y></poi>";
    };
    pages.platform.reply("BESN",
                         {.document = "<r><record>4</record><list>" + place("1e300") + place("nan") +
                                      place("inf") + place("113") + "</list></r>"},
                         1);
    GisSearchMap(page, u"加油站"_s);
    QTRY_VERIFY(found);
    QCOMPARE(found->size(), 1u);

    found.reset();
    pages.platform.reply("BESN", {.code = 500}, 1);
    GisSearchMap(page, u"加油站"_s);
    QTRY_VERIFY(found);
    QVERIFY(found->empty() && map().places.empty());
}

void MapPageTest::findsAddresses()
{
    const auto find = [](int service) {
        const auto lookup = GisCreateAddressParse(service, 5000, 5000, 5000);
        GisOpenParseURL(lookup.get(), town.x, town.y);
        return GisGetParseAddress(lookup.get());
    };
    const QString address = find(PlatformAddresses);
    QVERIFY(!address.isEmpty());
    QCOMPARE(find(WebAddresses), address);
    pages.platform.reply("POSDES", {.document = toGbk(address + u';')}, 1);
    QCOMPARE(find(WebAddresses), address);
    pages.platform.reply("POSDES", {.document = ":"}, 1);
    QCOMPARE(find(WebAddresses), QString());
}

void MapPageTest::speaksAnotherLanguage()
{
    openPage();
    auto button = map().findChild<CMapButton*>();
    const QString chinese = button->toolTip();
    QVERIFY(!GisSetLanguageXmlW(u"/nowhere.xml"_s));
    QCOMPARE(button->toolTip(), chinese);
    QVERIFY(GisSetLanguageXmlW(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1));
    for (const QWidget* window : page->findChildren<QWidget*>()) {
        for (const char* property : {"text", "toolTip", "placeholderText"}) {
            const QString text = window->property(property).toString();
            QVERIFY2(std::ranges::all_of(text, [](QChar letter) { return letter < u'\u3000'; }),
                     qPrintable(text));
        }
    }
}

/// The next user sees nothing of the last one.
void MapPageTest::forgetsTheSession()
{
    openPage();
    addCar(town);
    GisEnableCarTrack(page, vehicle);
    QTRY_VERIFY(!map().GetCarsAt(pixelOf(town)).empty());
    GIS_FIXED_POINT station;
    station.lng = town.x;
    station.lat = town.y;
    station.radius = 500;
    GisAddFixedPoint(page, station);
    GisAddEnclosure(page, {.id = 1, .radius = 500, .points = {{.lng = town.x, .lat = town.y}}});
    GisAddPreLine(page, {.id = 1, .points = {{.lng = town.x, .lat = town.y}}});
    GisSwitchMapTool(page, MapTool::Distance);
    QTest::mouseClick(&map(), Qt::LeftButton, {}, {100, 100});
    GisClearMapData(MapData::Everything);
    QCOMPARE(map().GetCurTool(), TOOL_PAN);
    QCOMPARE(GisCountEnclosure(page, EnclosureKind::Circle) + GisCountPreLine(page), 0);
    QVERIFY(!GisSetCarVisible(page, vehicle, true));
    QVERIFY(map().GetCarsAt(pixelOf(town)).empty());
}

QTEST_MAIN(MapPageTest)
#include "tst_map_page.moc"
