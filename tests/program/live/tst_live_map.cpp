// The map of the live page, from the login to the vehicles that drive on it.

#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QSignalSpy>
#include <QTableView>

#include "mappage/gis_map_page.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/live/page_preview.h"
#include "program/views/dragged_node.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
const PointD town(113.25, 25.35);

struct LiveMap : Client
{
    LiveMap()
    {
        app.login.server = u"127.0.0.1"_s;
        page.resize(1400, 860);
        page.show();
        QObject::connect(&app.map, &MapChoice::areaChosen, [this](const MAP_SERVER_INFO& told) {
            area = RectB(told.lng1, told.lat1, told.lng2, told.lat2);
        });
        QSignalSpy finished(&app.initialQuery, &InitialQuery::finished);
        app.initialQuery.start();
        if (!finished.wait(20'000))
            qWarning("the platform did not answer");
        GisSetMapScreenCenterAndLevel(gis, town, 16);
    }

    CGisSorvan& map() { return gis->GetMap(); }
    DeviceId id(int vehicle) const { return DeviceId(platform.devices()[size_t(vehicle)].PUID); }
    QModelIndex item(const DeviceId& vehicle) { return tree.devices().find(vehicle.channel(DeviceId::Node)); }
    QPoint pixelOf(const PointD& place) { return map().PJtoDev(map().BLtoPJ(place)).toPoint(); }

    /// A click on an item of the tree, or on its check box.
    void click(const QModelIndex& index, bool checkBox = false)
    {
        tree.scrollTo(index);
        const QRect row = tree.visualRect(index);
        constexpr int middleOfBox = 8;
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {},
                          checkBox ? QPoint(row.left() + middleOfBox, row.center().y()) : row.center());
    }
    void choose(const DeviceId& vehicle, quint32 command)
    {
        tree.setCurrentIndex(item(vehicle));
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, tree.mapToGlobal(QPoint()));
        QCoreApplication::sendEvent(tree.viewport(), &event);
        auto menu = visible<QMenu>();
        for (QAction* action : menu->actions()) {
            if (action->text() == LoadText(command)) {
                action->trigger();
                menu->close();
                return;
            }
        }
        QFAIL("the menu lacks the command");
    }

    /// Moves a vehicle there in one leap, which the map believes when it is told three times.
    void move(int vehicle, const PointD& place)
    {
        for (int i = 0; i < 3; ++i) {
            const double x = place.x + i * 1e-7; // each of them counts once
            bool shown = false;
            const auto watch =
                QObject::connect(&app.fleet, &FleetState::positionShown, [&](const GIS_CAR_PIN& pin) {
                    shown |= pin.gps.PUID.device() == id(vehicle) && std::abs(pin.gps.lng - x) < 5e-8;
                });
            platform.moveVehicle(vehicle, x, place.y, 42);
            QTRY_VERIFY(shown);
            QObject::disconnect(watch);
        }
    }

    bool showsVehicleAt(const PointD& place) { return !map().GetCarsAt(pixelOf(place)).empty(); }

    CPagePreview page{app};
    CDeviceTreeCtrl& tree = page.left().tree();
    CGisMapPage* gis = page.middle().map().page();
    RectB area; ///< of the platform's map
};
} // namespace

class LiveMapTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }

    void vehiclesDriveOnIt();
    void goesToVehicles();
    void followsVehicles();
    void tracksEachVehicleOnItsOwnMap();
    void showsAlarmsUntilTheyEnd();
    void staysWhereItWasMoved();
    void forgetsTheUser();
    void closesWhileTheMapServerHangs();
};

void LiveMapTest::vehiclesDriveOnIt()
{
    LiveMap live;
    const DeviceId vehicle = live.id(0);
    live.move(0, town);
    QVERIFY(!live.showsVehicleAt(town));

    live.click(live.item(vehicle), true);
    QCOMPARE(live.item(vehicle).data(Qt::CheckStateRole), QVariant(Qt::Checked));
    QTRY_VERIFY(live.showsVehicleAt(town));
    QTRY_VERIFY(!live.app.fleet.GetCachedAddress(vehicle)->address.isEmpty());

    const PointD next(town.x + 0.002, town.y);
    live.move(0, next);
    QTRY_VERIFY(live.showsVehicleAt(next));
    QSignalSpy video(&live.app, &CDunmarrowApp::popupVideo);
    auto popup = live.map().findChild<MapPopup*>();
    QTest::mouseMove(&live.map(), QPoint(5, live.map().height() - 5));
    QTest::mouseMove(&live.map(), live.pixelOf(next) + QPoint(2, 2));
    QTRY_VERIFY(popup->isVisible());
    QTest::mouseClick(popup, Qt::LeftButton, {}, popup->GetVideoLink().center());
    QCOMPARE(video.value(0).value(0).value<DeviceId>(), vehicle);
    QVERIFY(!live.showsVehicleAt(town));

    // Also after the devices were loaded anew.
    QSignalSpy loaded(&live.app.deviceTree, &DeviceTree::loaded);
    live.app.deviceTree.load();
    QVERIFY(loaded.wait(60'000));
    QCOMPARE(live.item(vehicle).data(Qt::CheckStateRole), QVariant(Qt::Checked));
    live.move(0, next);
    QTRY_VERIFY(live.showsVehicleAt(next));

    // The whole fleet, and nobody.
    const QModelIndex root = live.tree.devices().index(0, 0);
    live.click(root, true);
    QTRY_VERIFY(live.showsVehicleAt(next));
    live.click(root, true);
    QTRY_VERIFY(!live.showsVehicleAt(next));
}

void LiveMapTest::goesToVehicles()
{
    LiveMap live;
    const auto isInTheMiddle = [&](const PointD& place) {
        return (live.pixelOf(place) - live.map().rect().center()).manhattanLength() < 4;
    };
    const PointD first(113.2, 25.3), second(113.3, 25.4);
    live.move(0, first);
    live.move(1, second);
    live.click(live.item(live.id(0)));
    QVERIFY(isInTheMiddle(first));
    QTRY_VERIFY(live.showsVehicleAt(first)); // though it is not ticked
    live.click(live.item(live.id(1)), true);
    QVERIFY(isInTheMiddle(second));
    live.click(live.item(live.id(0)), true);
    live.click(live.item(live.id(1)), true); // hides it
    QVERIFY(isInTheMiddle(first));

    auto list = live.page.bottom().findChild<QTableView*>();
    const QAbstractItemModel& rows = *list->model();
    constexpr int name = 2;
    emit list->doubleClicked(rows.match(rows.index(0, name), Qt::DisplayRole,
                                        live.app.devices.GetDeviceNode(live.id(1))->device.PUName)
                                 .front());
    QVERIFY(isInTheMiddle(second));
    QCOMPARE(live.tree.currentIndex(), live.item(live.id(1)));

    // An alarm takes away what the operator has just asked for neither on the map nor, later, in the tree.
    const auto raiseAlarm = [&live] {
        QSignalSpy alarm(&live.app.events, &EventDispatcher::locateVehicle);
        live.platform.raiseAlarm(0, AlarmKind::VehicleAlarm);
        QVERIFY(alarm.wait(60'000));
    };
    Clock::advance(6s);
    raiseAlarm();
    QVERIFY(isInTheMiddle(second));
    Clock::advance(30s);
    raiseAlarm();
    QVERIFY(isInTheMiddle(first));
    QCOMPARE(live.tree.currentIndex(), live.item(live.id(1)));
}

void LiveMapTest::followsVehicles()
{
    LiveMap live;
    constexpr quint32 follow = 1073, leave = 1074, hideTrack = 1076, showTrack = 1077;
    const auto at = [](int step) { return PointD(town.x + step, town.y); };
    const auto sees = [&](const PointD& place) { return live.map().rect().contains(live.pixelOf(place)); };
    live.move(0, at(0));
    live.move(1, at(0));
    if (QWidget* focus = QApplication::focusWidget())
        focus->clearFocus();
    QTest::keyClick(&live.map(), Qt::Key_Return); // nobody takes it
    live.choose(live.id(0), follow);
    live.move(0, at(1));
    QVERIFY(sees(at(1)));
    live.choose(live.id(0), leave);
    live.move(0, at(2));
    QVERIFY(!sees(at(2)));

    // The map follows a vehicle whose way it draws, and the menu says so. Alarms of others don't take it
    // away.
    live.choose(live.id(0), follow);
    live.choose(live.id(1), showTrack);
    live.click(live.item(live.id(0)), true);
    live.click(live.item(live.id(1)));
    QSignalSpy alarm(&live.app.events, &EventDispatcher::locateVehicle);
    live.platform.raiseAlarm(0, AlarmKind::VehicleAlarm);
    QVERIFY(alarm.wait(60'000));
    QVERIFY(sees(at(0)));
    live.choose(live.id(0), follow);
    live.choose(live.id(1), hideTrack);
}

void LiveMapTest::tracksEachVehicleOnItsOwnMap()
{
    LiveMap live;
    live.page.middle().SetLayout(CChildPreview::Layout::Tracking);
    CMapTrackDlg& grid = live.page.middle().trackingGrid();
    QTRY_VERIFY(grid.GetGridWindow(3));
    CMapTrackPreview* window = grid.GetGridWindow(0);
    CGisSorvan& map = window->page()->GetMap();
    const QLabel* invitation = nullptr;
    for (const QLabel* label : window->findChildren<QLabel*>()) {
        if (label->text() == LoadText(1840))
            invitation = label;
    }
    QVERIFY(invitation && invitation->isVisible());
    QVERIFY(live.area.valid && map.GetViewInBL().ContainRect(live.area));
    const auto pixel = [&map](const PointD& place) { return map.PJtoDev(map.BLtoPJ(place)); };
    const auto shows = [&](const PointD& place) {
        return map.rect().contains(pixel(place).toPoint()) && map.GetCarsAt(pixel(place)).size() == 1;
    };
    const auto drop = [&](const DeviceId& node) {
        const std::unique_ptr<QMimeData> data(dragNode(node));
        QDragEnterEvent enter({}, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(window, &enter);
        QDropEvent event({}, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        if (enter.isAccepted())
            QCoreApplication::sendEvent(window, &event);
        return enter.isAccepted();
    };
    const auto at = [](int step) { return PointD(town.x + step, town.y); };

    // A camera has no place here. The vehicle stays in view wherever it goes.
    QVERIFY(!drop(live.cameras.front().GUID));
    live.move(0, at(0));
    QVERIFY(drop(live.id(0).channel(DeviceId::Node)));
    QTRY_VERIFY(shows(at(0)));
    QVERIFY(!invitation->isVisible());
    emit live.app.map.areaChosen({{}, {}, 0, 113.5, 22.2, 114.5, 22.9}); // late
    QVERIFY(shows(at(0)));
    live.move(0, at(1));
    QTRY_VERIFY(shows(at(1)));

    // Also after the platform was away.
    live.platform.stop();
    QTRY_VERIFY_WITH_TIMEOUT(!live.app.intake.isReady(), 20'000);
    live.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(live.app.intake.isReady(), 40'000);
    live.move(0, at(2));
    QTRY_VERIFY(shows(at(2)));

    // Another vehicle, whose place is not known yet, leaves nothing of it.
    auto track = window->findChildren<CPngButton*>(Qt::FindDirectChildrenOnly).at(1);
    track->click();
    live.move(0, at(3));
    QTRY_VERIFY(shows(at(3)));
    live.app.fleet.ResetGpsData();
    const DeviceId silent = live.id(1);
    QVERIFY(drop(silent.channel(DeviceId::Node)));
    QVERIFY(!track->IsSelected());
    live.move(0, at(3));
    QVERIFY(map.GetCarsAt(pixel(at(3))).empty());
    live.move(1, at(5));
    QTRY_VERIFY(shows(at(5)));

    // Free again, it follows nobody.
    window->findChildren<CPngButton*>(Qt::FindDirectChildrenOnly).at(2)->click();
    QCOMPARE(GisGetCurLevel(window->page()), 7);
    QVERIFY(invitation->isVisible());
    live.move(1, at(5));
    QVERIFY(!window->isPlaying());
    QVERIFY(map.GetCarsAt(pixel(at(5))).empty());
}

void LiveMapTest::showsAlarmsUntilTheyEnd()
{
    LiveMap live;
    live.move(0, town);
    live.click(live.item(live.id(0)), true);
    const auto isRed = [&] {
        const QPoint besideTheMiddle = live.pixelOf(town) - QPoint(8, 0);
        const QColor color = live.map().grab(QRect(besideTheMiddle, QSize(1, 1))).toImage().pixelColor(0, 0);
        return color.red() > 180 && color.blue() < 100;
    };
    QTRY_VERIFY(live.showsVehicleAt(town));
    QVERIFY(!isRed());
    live.platform.raiseAlarm(0, AlarmKind::AlarmInput);
    QTRY_VERIFY(isRed());

    // Refreshing the tree ends no alarm.
    QSignalSpy loaded(&live.app.deviceTree, &DeviceTree::loaded);
    live.app.deviceTree.load();
    QVERIFY(loaded.wait(60'000));
    QTest::qWait(100); // until the map is drawn anew
    QTRY_VERIFY(isRed());
    const auto later = [] { Clock::advance(300ms); };
    QTRY_VERIFY_WITH_TIMEOUT((later(), !isRed()), 20'000);
}

/// However late the platform tells what its map covers.
void LiveMapTest::staysWhereItWasMoved()
{
    LiveMap live;
    QTRY_VERIFY(live.area.valid);
    const auto tellArea = [&live](double west) {
        emit live.app.map.areaChosen({{}, {}, 0, west, 22.2, west + 1, 22.9});
    };
    const auto shows = [&live](double west) {
        const RectB view = live.map().GetViewInBL();
        return view.ContainRect({west, 22.2, west + 1, 22.9}) && view.Width() < 5;
    };
    tellArea(113);
    QVERIFY(shows(113));
    live.map().ZoomTo(15);
    tellArea(80);
    QVERIFY(!shows(80));
    QCOMPARE(GisGetCurLevel(live.gis), 15);
    GisSwitchMapTool(live.gis, MapTool::FullView);
    QVERIFY(shows(80));

    live.map().ZoomTo(15);
    sendToAllWindows(ResetContentMessage); // another user signs in
    tellArea(100);
    QVERIFY(shows(100));
}

void LiveMapTest::forgetsTheUser()
{
    LiveMap live;
    QVERIFY(GisCountPreLine(live.gis) > 0);
    QVERIFY(GisCountEnclosure(live.gis, EnclosureKind::Circle) > 0);
    QVERIFY(GisSetCarVisible(live.gis, live.id(0), true));
    QSignalSpy signedOut(&live.app, &CDunmarrowApp::signedOut);
    live.app.SignOut();
    QVERIFY(signedOut.wait(60'000));
    QCOMPARE(GisCountPreLine(live.gis), 0);
    QCOMPARE(GisCountEnclosure(live.gis, EnclosureKind::Circle), 0);
    QVERIFY(!GisSetCarVisible(live.gis, live.id(0), true));
}

void LiveMapTest::closesWhileTheMapServerHangs()
{
    auto live = std::make_unique<LiveMap>();
    QTRY_VERIFY(!live->app.map.options().serverUrl.isEmpty());
    live->platform.reply("GLS", {.silent = true});
    const size_t before = live->platform.received("GLS").size();
    live->move(0, town);
    QTRY_VERIFY(live->platform.received("GLS").size() > before);
    const auto start = std::chrono::steady_clock::now();
    live.reset();
    QVERIFY(std::chrono::steady_clock::now() - start < 10s); // its answer would be awaited for 15
}

QTEST_MAIN(LiveMapTest)
#include "tst_live_map.moc"
