// The tools of a map page and its recorded track, used with the mouse.

#include <QTemporaryDir>

#include "mappage/gis_map_page.h"
#include "support/base/seam.h"
#include "tests/mappage/map_pages.h"
#include "tests/mappage/tool_window.h"
#include "tests/support/records/track_frames.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class PageToolsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup();

    void measuresDistance();
    void drawsRoutes();
    void drawsFences();
    void measuresArea();
    void searchesVehicles();
    void zoomsOutWithEveryClick();
    void outlivesItsPage();
    void savesThePicture();
    void playsTracks();
    void drawsTheLiveTrack();

private:
    void open();
    CGisSorvan& map() { return window->page->GetMap(); }
    size_t pointCount() { return map().GetCurToolObject()->GetPoints().size(); }
    QPoint pixelOf(const PointD& place) { return map().PJtoDev(map().BLtoPJ(place)).toPoint(); }
    /// Pixels of nearly that colour.
    int count(const QColor& color);

    const MapPages pages;
    std::unique_ptr<ToolWindow> window;
    QString said;
};

namespace {
const PointD town(113.25, 25.35);
const DeviceId vehicle(u"4403000101000000000000000001"_s);
} // namespace

void PageToolsTest::initTestCase()
{
    QVERIFY(GisSetLanguageXmlW(Folders::data() + "/Language/CHS/VelmoraChs.xml"_L1));
    showMessage.provide([this](const QString& text, const QString&, MessageKind) {
        said = text;
        return true;
    });
}

void PageToolsTest::open()
{
    said.clear();
    window = std::make_unique<ToolWindow>();
    GisSetMapScreenCenterAndLevel(window->page, town, 16);
}

void PageToolsTest::cleanup()
{
    window.reset();
    GisClearMapData(MapData::Everything);
}

int PageToolsTest::count(const QColor& color)
{
    const QImage picture = map().grab().toImage();
    int found = 0;
    for (int x = 0; x < picture.width(); ++x) {
        for (int y = 0; y < picture.height(); ++y) {
            const QColor pixel = picture.pixelColor(x, y);
            found += std::abs(pixel.red() - color.red()) < 9 && std::abs(pixel.green() - color.green()) < 9 &&
                     std::abs(pixel.blue() - color.blue()) < 9;
        }
    }
    return found;
}

void PageToolsTest::measuresDistance()
{
    open();
    window->choose(u"Distance"_s);
    window->click({300, 300});
    window->click({400, 300});
    window->click({408, 308}); // the same corner
    QCOMPARE(pointCount(), 2u);
    window->click({400, 400});
    window->click({392, 292}, Qt::RightButton);
    QCOMPARE(pointCount(), 2u);
    window->moveTo({600, 500});
    const int unfinished = count(Qt::red);
    QVERIFY(unfinished > 0);

    window->doubleClick({500, 400});
    QCOMPARE(pointCount(), 3u);
    window->moveTo({600, 500});
    QVERIFY(count(Qt::red) == 0);
    window->click({300, 300});
    QCOMPARE(pointCount(), 1u);
    GisSwitchMapTool(window->page, MapTool::Pan);
    QCOMPARE(pointCount(), 0u);
}

void PageToolsTest::drawsRoutes()
{
    open();
    GisPreLineLimitNum(window->page, 1);
    window->choose(u"Route"_s);
    window->draw({{300, 300}, {400, 300}, {400, 400}});
    QCOMPARE(window->lines.size(), 1u);
    const double metres = map().GetGroundResolution() * 200;
    const std::vector<GIS_LINE_NODE>& points = window->lines[0].points;
    QCOMPARE(points.size(), 3u);
    QVERIFY(std::abs(points[2].length - metres) < metres / 100);

    window->draw({{300, 400}, {400, 500}});
    QCOMPARE(GisCountPreLine(window->page), 1);
    window->choose(u"Clear"_s);
    QCOMPARE(GisCountPreLine(window->page), 0);
}

void PageToolsTest::drawsFences()
{
    open();
    CGisMapPage* page = window->page;
    GisAddEnclosure(page, {.id = 6, .points = {{.lng = town.x, .lat = town.y}}});
    GisEnclosureLimitNum(page, EnclosureKind::Circle, 2);
    window->choose(u"Circle"_s);
    window->drag({300, 300}, {400, 300});
    window->drag({300, 300}, {400, 300});
    const std::vector<GIS_ENCLOSURE>& drawn = window->fences;
    QCOMPARE(drawn.size(), 2u);
    QCOMPARE(drawn[0].id, 7);
    const double metres = map().GetGroundResolution() * 100;
    QVERIFY(std::abs(drawn[0].radius - metres) < metres / 100);
    QCOMPARE(GisCountEnclosure(page, EnclosureKind::Circle), 2);

    window->choose(u"Rectangle"_s);
    window->drag({300, 300}, {300, 400});
    QCOMPARE(drawn.size(), 2u);
    window->drag({300, 300}, {200, 400});
    QCOMPARE(drawn.back().kind, EnclosureKind::Rectangle);

    window->choose(u"Polygon"_s);
    window->draw({{300, 300}, {400, 300}, {400, 400}});
    QCOMPARE(drawn.back().kind, EnclosureKind::Polygon);
    QCOMPARE(drawn.back().points.size(), 3u);

    // Another kind of map is chosen meanwhile, in another coordinate system.
    constexpr int baidu = 1, platformsOwn = 7;
    const PointD corner = map().PJtoBL(map().DevtoPJ(QPointF(300, 300)));
    window->click({300, 300});
    window->click({400, 300});
    GisSetMap2DType(baidu, PlatformAddresses);
    window->doubleClick({400, 400});
    GisSetMap2DType(platformsOwn, PlatformAddresses);
    QCOMPARE(drawn.back().points.size(), 3u);
    QVERIFY(PointD(drawn.back().points[0].lng, drawn.back().points[0].lat).Distance(corner) < 1e-4);

    window->choose(u"Clear"_s);
    QCOMPARE(GisCountEnclosure(page, EnclosureKind::Circle), 1);
    QCOMPARE(GisCountEnclosure(page, EnclosureKind::Rectangle), 0);
    QCOMPARE(GisCountEnclosure(page, EnclosureKind::Polygon), 0);
    QCOMPARE(map().GetCurTool(), TOOL_SELECT);
}

void PageToolsTest::measuresArea()
{
    open();
    window->choose(u"Area"_s);
    window->draw({{300, 300}, {400, 300}, {400, 400}, {300, 400}});
    const double kilometres = std::pow(map().GetGroundResolution() * 100 / 1000, 2);
    const double measured = said.mid(6).section(u'平', 0, 0).toDouble();
    QVERIFY2(said.startsWith(u"球面面积为"_s) && std::abs(measured / kilometres - 1) < 0.02,
             qPrintable(said));
}

void PageToolsTest::searchesVehicles()
{
    open();
    window->choose(u"SearchVehicles"_s);
    window->drag({300, 300}, {300, 400});
    QVERIFY(window->searched.empty());
    window->drag({300, 400}, {400, 300});
    window->drag({400, 300}, {300, 400});
    QCOMPARE(window->searched.size(), 2u);
    QVERIFY(window->searched[0].ptInRect(map().PJtoBL(map().DevtoPJ(QPointF(350, 350)))));
    QVERIFY(window->searched[0] == window->searched[1]);
}

void PageToolsTest::zoomsOutWithEveryClick()
{
    open();
    window->choose(u"ZoomOut"_s);
    QVERIFY(window->findChild<QAbstractButton*>(u"ZoomOut"_s)->isChecked());
    for (int i = 0; i < 2; ++i)
        window->doubleClick({400, 300});
    QCOMPARE(GisGetCurLevel(window->page), 12);
    window->choose(u"Pan"_s);
    QVERIFY(!window->findChild<QAbstractButton*>(u"ZoomOut"_s)->isChecked());

    // The middle button takes part in a drag without a jump.
    map().EndZoom();
    const PointD place = map().DevtoPJ(QPointF(300, 300));
    window->press({300, 300});
    window->moveTo({320, 300}, Qt::LeftButton);
    QTest::mousePress(&map(), Qt::MiddleButton, {}, {320, 300});
    window->moveTo({400, 300}, Qt::LeftButton | Qt::MiddleButton);
    QTest::mouseRelease(&map(), Qt::MiddleButton, {}, {400, 300});
    window->moveTo({410, 300}, Qt::LeftButton);
    QVERIFY(std::abs(map().PJtoDev(place).x() - 410) < 1e-6);
    window->release({410, 300});
}

/// The host ends the page when it hears of something.
void PageToolsTest::outlivesItsPage()
{
    const auto end = [this] {
        GisDestorySorvan(std::exchange(window->page, nullptr));
        window->map = nullptr;
    };
    for (const QString& tool : {u"Circle"_s, u"Area"_s}) {
        open();
        GisEventCallBack events;
        events.fenceDrawn = [&](const GIS_ENCLOSURE& fence) {
            end();
            QCOMPARE(fence.points.size(), 1u);
        };
        GisRegisterCallBack(window->page, events);
        const auto answer = showMessage.provide([&](const QString&, const QString&, MessageKind) {
            end();
            return true;
        });
        window->choose(tool);
        if (tool == u"Circle"_s)
            window->drag({300, 300}, {400, 300});
        else
            window->draw({{300, 300}, {400, 300}, {400, 400}});
        QVERIFY(!window->page);
        showMessage.provide(answer);
    }
}

/// As it was when the button was pressed: an alarm may take the map elsewhere while a name is chosen.
void PageToolsTest::savesThePicture()
{
    open();
    const QTemporaryDir folder;
    QString file = folder.filePath(u"map.png"_s);
    chooseFileToSave.provide([&](const QString&, const QString&) {
        GisSetMapCenter(window->page, {town.x + 0.1, town.y});
        return file;
    });
    QTRY_VERIFY(count(QColor(0x9F, 0xBF, 0xD5)) > 500); // the river
    const QImage seen = map().ExportMap();
    window->choose(u"SavePicture"_s);
    QVERIFY(map().ExportMap() != seen);
    QCOMPARE(QImage(file).convertToFormat(seen.format()), seen);
    QVERIFY(said.isEmpty());
    file = u"/nowhere/map.jpg"_s;
    window->choose(u"SavePicture"_s);
    QCOMPARE(said, u"地图图片未能保存，请选择其他位置后重试。"_s);
}

void PageToolsTest::playsTracks()
{
    open();
    CGisMapPage* page = window->page;
    constexpr qint64 second = 1'000'000;
    const PointD corner(town.x + 0.01, town.y), end(corner.x, corner.y + 0.01);
    const std::vector<PuGpsInfo_t> way = drive(town, {{corner, 70}, {end, 30}});
    GIS_CAR_PIN car;
    car.gps.PUID = vehicle;
    GisCreateTrackLineInstance(page, car);
    for (const PuGpsInfo_t& gps : way) {
        GisInputTrackLineFrame(page, positionFrame(gps));
        if (gps.time == driveBegin + 20 * second)
            GisInputTrackLineFrame(page, parkedFrame(gps));
    }
    GisInputTrackLineFrame(page, {});

    // It is shown whole, then as far as the vehicle has come.
    const QColor slow(0x4B, 0xFF, 0x4B), fast(0x4B, 0x4B, 0xFF);
    QTRY_VERIFY(count(slow) > 100 && count(fast) > 100);
    GisPlayTrackLine(page);
    QTRY_VERIFY(count(slow) == 0 && count(fast) == 0);
    QVERIFY(GisSetCurTrackLinePlayedTime(page, driveBegin + 30 * second));
    QTRY_VERIFY(count(slow) == 0 && count(fast) > 100);
    GisSetTrackLinePlayMode(page, 3);

    // An alarm on it tells what it was, and is chosen with a double click.
    const PuGpsInfo_t& alarm = way[20];
    auto popup = map().findChild<MapPopup*>();
    window->moveTo(pixelOf({alarm.lng, alarm.lat}));
    QTRY_VERIFY(popup->isVisible());
    window->doubleClick(pixelOf({alarm.lng, alarm.lat}));
    QVERIFY(window->alarms == std::vector{alarm.time});
    window->doubleClick(pixelOf({alarm.lng, alarm.lat}) - QPoint(0, 28)); // its pin stands on the place
    QCOMPARE(window->alarms.size(), 2u);

    // The map goes to a moment that was chosen, but not back once it was moved away.
    const PuGpsInfo_t& late = way[way.size() - 50];
    const auto isInView = [&] { return map().rect().contains(pixelOf({late.lng, late.lat})); };
    GisFollowTrackLine(page, late.time);
    QVERIFY(isInView());
    map().ShowLevelInBL(map().GetCurLevel(), {100, 30});
    GisFollowTrackLine(page, late.time + second);
    QVERIFY(!isInView());

    // The map goes with the vehicle, with room above it for its pop-up, and the track ends.
    GisSetTrackLinePlayMode(page, 20);
    GisSetCurTrackLinePlayedTime(page, way.back().time - 40 * second);
    const int room = popup->height();
    QTRY_VERIFY(map().rect().adjusted(0, room, 0, 0).contains(pixelOf({way.back().lng, way.back().lat})));
    QTRY_COMPARE(window->ended.size(), 1u);
    QCOMPARE(window->ended[0], vehicle);
    QCOMPARE(GisGetCurTrackLinePlayedTime(page), driveBegin);
    GisDestroyTrackLineInstance(page);
    QTRY_VERIFY(count(slow) == 0);
}

void PageToolsTest::drawsTheLiveTrack()
{
    open();
    const QColor fast(0x4B, 0x4B, 0xFF);
    GIS_CAR_PIN car;
    car.state = CarState::OnLine;
    for (const PuGpsInfo_t& gps : drive(town, {{{town.x + 0.01, town.y}, 70}})) {
        car.gps = gps;
        car.gps.PUID = vehicle;
        GisAddCarMapPin(window->page, car, true, true);
        if (gps.time == driveBegin)
            GisEnableCarTrack(window->page, vehicle);
    }
    QTRY_VERIFY(count(fast) > 100);
    GisDisableCarTrack(window->page, vehicle);
    QTRY_VERIFY(count(fast) == 0);
}

QTEST_MAIN(PageToolsTest)
#include "tst_page_tools.moc"
