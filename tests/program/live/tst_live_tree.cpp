#include <QAbstractItemModelTester>
#include <QContextMenuEvent>
#include <QMenu>
#include <QSignalSpy>

#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/live/device_tree_ctrl.h"
#include "program/live/tree_blinker.h"
#include "support/base/seam.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
struct Tree : Client
{
    /// The first vehicle that is, or is not, on line.
    QModelIndex vehicle(bool onLine = true) const
    {
        for (const VideoRequest& device : app.devices.GetVideoRequests(onLine)) {
            if (device.PuCategory == 1)
                return model.find(device.GUID);
        }
        return {};
    }
    QModelIndex camera() { return model.find(cameras.front().GUID); }
    QString text(const QModelIndex& index) const { return index.data().toString(); }

    /// The program hears that a device went on or off line.
    void setOnLine(const QModelIndex& device, bool onLine)
    {
        const DeviceId id = model.id(device);
        app.devices.SetDeviceState(id, onLine);
        emit app.events.deviceStateChanged(app.devices.GetDeviceNodes(id), onLine);
    }

    /// The menu of an item.
    QMenu* openMenu(const QModelIndex& index)
    {
        view.resize(210, 400);
        view.show();
        view.setCurrentIndex(index);
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, view.mapToGlobal(QPoint()));
        QCoreApplication::sendEvent(view.viewport(), &event);
        return visible<QMenu>();
    }

    /// A command from the menu of a vehicle.
    void choose(const DeviceId& vehicle, quint32 command)
    {
        QMenu* menu = openMenu(model.find(vehicle));
        for (QAction* action : menu->actions()) {
            if (action->text() == LoadText(command))
                action->trigger();
        }
        menu->close();
    }

    CDeviceTreeCtrl view{app};
    DeviceModel& model = view.devices();
    QAbstractItemModelTester tester{&model, QAbstractItemModelTester::FailureReportingMode::QtTest};
};

using Place = QModelIndex (*)(Tree&);

/// Numbers of devices on line and of all below an item, counted one by one.
std::pair<int, int> count(const DeviceModel& model, const QModelIndex& parent)
{
    std::pair<int, int> sum;
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        const auto node = model.node(index);
        const auto below = count(model, index);
        const bool isDevice = node && node->kind == DeviceNodeKind::Device;
        sum.first += below.first + (isDevice && node->device.State);
        sum.second += below.second + isDevice;
    }
    return sum;
}
/// Groups come first, then devices on line, then those off line.
bool isSorted(const DeviceModel& model, const QModelIndex& group)
{
    std::vector<int> places;
    for (int row = 0; row < model.rowCount(group); ++row) {
        const DEVICE_NODE node = *model.node(model.index(row, 0, group));
        places.push_back(node.kind != DeviceNodeKind::Device ? 0 : node.device.State ? 1 : 2);
    }
    return std::ranges::is_sorted(places);
}
} // namespace

class LiveTreeTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }

    void countsAndSortsDevices();
    void followsStates();
    void checksTakeThoseBelowAlong();
    void findsByNameAndInitials();
    void keepsItsPlaceWhileItIsLoadedAnew();
    void marksTheVehicleThatTheMapFollows();
    void leavesVehiclesThatAreGone();
    void offersCommands_data();
    void offersCommands();
    void commandsKeepTheirArea();
    void hasSnapshotsTaken();
    void blinksEightTimes();
    void holdsWhatAPageHasAUseFor();
    void checksOnlyDevicesOnLine();
};

void LiveTreeTest::countsAndSortsDevices()
{
    Tree tree;
    const DeviceModel& model = tree.model;
    QCOMPARE(model.rowCount(), 1);
    std::vector<QModelIndex> next{model.index(0, 0)};
    while (!next.empty()) {
        const QModelIndex group = next.back();
        next.pop_back();
        const auto [onLine, all] = count(model, group);
        QVERIFY2(tree.text(group).endsWith(u" [%1/%2]"_s.arg(onLine).arg(all)), qPrintable(tree.text(group)));

        QVERIFY(isSorted(model, group));
        for (int row = 0; row < model.rowCount(group); ++row) {
            const QModelIndex child = model.index(row, 0, group);
            const DEVICE_NODE node = *model.node(child);
            if (node.kind == DeviceNodeKind::Device)
                QCOMPARE(tree.text(child).endsWith(LoadText(257)), !node.device.State);
            else
                next.push_back(child);
        }
    }

    const QModelIndex folder = tree.camera().parent();
    QCOMPARE(tree.text(folder), LoadText(28));
    QVERIFY(!model.node(folder));
    for (int row = 0; row < model.rowCount(folder); ++row)
        QCOMPARE(model.node(model.index(row, 0, folder))->device.GUID.channelNumber(), row + 1);
}

void LiveTreeTest::followsStates()
{
    Tree tree;
    const QPersistentModelIndex vehicle = tree.vehicle(), root = tree.model.index(0, 0);
    const auto [onLine, all] = count(tree.model, root);
    const DeviceId id = tree.model.id(vehicle);

    // While the mouse points at one of them, all stay where they are.
    const int row = vehicle.row();
    QEvent leaves(QEvent::Leave);
    QEnterEvent enters({}, {}, {});
    QApplication::sendEvent(tree.view.viewport(), &enters);
    tree.setOnLine(vehicle, false);
    tree.setOnLine(vehicle, false);
    QVERIFY(tree.text(root).endsWith(u" [%1/%2]"_s.arg(onLine - 1).arg(all)));
    QVERIFY(tree.text(vehicle).endsWith(LoadText(257)));
    QTest::qWait(700);
    QCOMPARE(vehicle.row(), row);
    // A mouse that was left there holds them no longer.
    const auto mouseRest = tree.view.findChild<QTimer*>(u"mouseRest"_s);
    QVERIFY(mouseRest->isActive());
    mouseRest->start(0);
    QTRY_VERIFY(isSorted(tree.model, vehicle.parent()));
    QMouseEvent moves(QEvent::MouseMove, QPointF(), QPointF(), Qt::NoButton, {}, {});
    QApplication::sendEvent(tree.view.viewport(), &moves);
    QVERIFY(mouseRest->isActive());
    QApplication::sendEvent(tree.view.viewport(), &leaves);
    // It goes behind those on line, and whoever held on to it still does.
    QTRY_VERIFY(isSorted(tree.model, vehicle.parent()));
    QCOMPARE(tree.model.id(vehicle), id);
    QVERIFY(!(tree.camera().flags() & Qt::ItemIsDragEnabled));
    tree.setOnLine(vehicle, true);
    QVERIFY(tree.text(root).endsWith(u" [%1/%2]"_s.arg(onLine).arg(all)));
    QVERIFY(tree.camera().flags() & Qt::ItemIsDragEnabled);

    // A vehicle that does not know where it is says so.
    PuGpsInfo_t position;
    position.PUID = id.device();
    const auto showPosition = [&](char status) {
        position.status = status;
        tree.app.fleet.add(position);
        QVERIFY(tree.app.fleet.showNext());
    };
    showPosition('V');
    QCOMPARE(vehicle.data(Qt::ToolTipRole).toString(), LoadText(42));
    showPosition('A');
    QCOMPARE(vehicle.data(Qt::ToolTipRole).toString(), QString());

    emit tree.app.events.connectionLost(tree.app.devices.TakeOnlineNodes());
    QVERIFY(tree.text(root).endsWith(u" [0/%1]"_s.arg(all)));
    QVERIFY(tree.text(vehicle.parent()).contains(u" [0/"_s));
}

void LiveTreeTest::checksTakeThoseBelowAlong()
{
    Tree tree;
    const auto check = [](const QModelIndex& index) {
        return index.data(Qt::CheckStateRole).value<Qt::CheckState>();
    };
    const QModelIndex vehicle = tree.camera().parent().parent();
    tree.model.setData(vehicle, Qt::Checked, Qt::CheckStateRole);
    QCOMPARE(check(tree.camera()), Qt::Checked);
    QCOMPARE(check(vehicle.parent()), Qt::PartiallyChecked);
    QCOMPARE(check(tree.model.index(0, 0)), Qt::PartiallyChecked);
    const size_t cameras = tree.model.videoChannels(vehicle, true).size();
    QVERIFY(cameras > 1);
    tree.model.setData(tree.camera(), Qt::Unchecked, Qt::CheckStateRole);
    QCOMPARE(check(vehicle), Qt::PartiallyChecked);
    QCOMPARE(tree.model.videoChannels(vehicle, true).size(), cameras - 1);
    QCOMPARE(tree.model.videoChannels(vehicle).size(), cameras);
    tree.model.setData(tree.model.index(0, 0), Qt::Checked, Qt::CheckStateRole);
    QCOMPARE(check(tree.camera()), Qt::Checked);
}

void LiveTreeTest::findsByNameAndInitials()
{
    Tree tree;
    constexpr int most = 100;
    const QString name = tree.model.node(tree.vehicle())->device.PUName; // 岭A·12345
    QCOMPARE(tree.model.search(name, most), QModelIndexList{tree.vehicle()});
    QCOMPARE(tree.model.search(u"l"_s + name.mid(1).toLower(), most), QModelIndexList{tree.vehicle()});
    QCOMPARE(tree.model.search(u"岭A"_s, 3).size(), 3);
    QVERIFY(tree.model.search(u"nowhere"_s, most).isEmpty());
}

void LiveTreeTest::keepsItsPlaceWhileItIsLoadedAnew()
{
    Tree tree;
    tree.view.resize(210, 400);
    tree.view.show();
    QVERIFY(tree.view.isExpanded(tree.model.index(0, 0)));
    const DeviceId camera = tree.model.id(tree.camera());
    tree.view.select(camera);
    QVERIFY(tree.view.isExpanded(tree.camera().parent()));

    QSignalSpy loaded(&tree.app.deviceTree, &DeviceTree::loaded);
    tree.app.deviceTree.load();
    QVERIFY(loaded.wait(60'000));
    QCOMPARE(tree.view.currentIndex(), tree.camera());
    QVERIFY(tree.view.isExpanded(tree.camera().parent()));

    // Another user begins with nothing.
    tree.app.deviceTree.clear();
    tree.view.ResetContent();
    QCOMPARE(tree.model.rowCount(), 0);
    tree.app.deviceTree.load();
    QVERIFY(loaded.wait(60'000));
    QVERIFY(!tree.view.currentIndex().isValid());
    QVERIFY(!tree.view.isExpanded(tree.camera().parent()));
}

void LiveTreeTest::marksTheVehicleThatTheMapFollows()
{
    Tree tree;
    const DeviceId vehicle = tree.cameras.front().PUID.channel(DeviceId::Node);
    tree.openMenu(tree.model.find(vehicle))->close();
    const auto ring = [&] {
        const QRect row = tree.view.visualRect(tree.model.find(vehicle));
        const QImage picture = tree.view.viewport()->grab(QRect(0, row.top(), 14, row.height())).toImage();
        int pixels = 0;
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x)
                pixels += picture.pixelColor(x, y) == QColor(Theme::accentText);
        }
        return pixels > 0;
    };
    QVERIFY(!ring());
    tree.choose(vehicle, 1073);
    QVERIFY(ring());
    tree.choose(vehicle, 1074);
    QVERIFY(!ring());
}

/// The map would follow them for ever: the tree has no command for them any more.
void LiveTreeTest::leavesVehiclesThatAreGone()
{
    Tree tree;
    const DeviceId tracked = tree.cameras.front().PUID.channel(DeviceId::Node);
    const DeviceId followed = tree.cameras.back().PUID.channel(DeviceId::Node);
    tree.choose(tracked, 1077);
    tree.choose(followed, 1073);
    QSignalSpy track(&tree.view, &CDeviceTreeCtrl::trackVehicle);
    QSignalSpy follow(&tree.view, &CDeviceTreeCtrl::followVehicle);
    tree.app.deviceTree.clear();
    tree.model.rebuild();
    QCOMPARE(track.size(), 1);
    QCOMPARE(track[0][0].value<DeviceId>().device(), tracked.device());
    QCOMPARE(follow.size(), 1);
    QCOMPARE(follow[0][0].value<DeviceId>().device(), followed.device());
}

void LiveTreeTest::offersCommands_data()
{
    // Commands in parentheses can't be chosen there.
    QTest::addColumn<Place>("place");
    QTest::addColumn<QString>("commands");
    const auto row = [](const char* name, Place place, const char* commands) {
        QTest::newRow(name) << place << QString::fromLatin1(commands);
    };
    row(
        "domain", [](Tree& tree) { return tree.model.index(0, 0); }, "36 204");
    row(
        "area", [](Tree& tree) { return tree.vehicle().parent(); }, "36 204 252 1350");
    row(
        "vehicle", [](Tree& tree) { return tree.vehicle(); }, "219 212 250 249 1073 1077 1350");
    row(
        "cameras", [](Tree& tree) { return tree.camera().parent(); }, "36 204 202 203");
    row(
        "cameras off line", [](Tree& tree) { return tree.model.index(0, 0, tree.vehicle(false)); },
        "36 204 (202) (203)");
    row(
        "camera", [](Tree& tree) { return tree.camera(); }, "210 211");
    row(
        "camera off line",
        [](Tree& tree) { return tree.model.index(0, 0, tree.model.index(0, 0, tree.vehicle(false))); },
        "(220)");
    row(
        "alarm input",
        [](Tree& tree) { return tree.model.index(0, 0, tree.model.index(1, 0, tree.vehicle())); },
        "(205) (206) (207)");
}

void LiveTreeTest::offersCommands()
{
    QFETCH(Place, place);
    QFETCH(QString, commands);
    Tree tree;
    const QMenu* menu = tree.openMenu(place(tree));
    QVERIFY(menu);
    QStringList offered;
    for (const QAction* command : menu->actions())
        offered.append(command->isEnabled() ? command->text() : u'(' + command->text() + u')');
    QStringList expected;
    for (const QString& command : commands.split(u' ')) {
        const QString number = QString(command).remove(u'(').remove(u')');
        expected.append(QString(command).replace(number, LoadText(number.toUInt())));
    }
    QCOMPARE(offered, expected);
}

void LiveTreeTest::commandsKeepTheirArea()
{
    Tree tree;
    const DeviceId vehicle = tree.model.id(tree.vehicle());
    const DeviceId area = tree.model.id(tree.vehicle().parent());
    DeviceId elsewhere;
    for (const VideoRequest& device : tree.app.devices.GetVideoRequests(true)) {
        if (device.isVehicle() && tree.model.id(tree.model.find(device.GUID).parent()) != area)
            elsewhere = device.GUID;
    }
    QVERIFY(!elsewhere.isEmpty());
    for (const DeviceId& ticked : {vehicle, elsewhere})
        tree.model.setData(tree.model.find(ticked), Qt::Checked, Qt::CheckStateRole);
    std::vector<VideoRequest> chosen;
    connect(&tree.view, &CDeviceTreeCtrl::showVehicleInfo, this,
            [&chosen](const auto& vehicles) { chosen = vehicles; });
    const auto chooseFrom = [](const QMenu* menu) {
        for (QAction* action : menu->actions()) {
            if (action->text() == LoadText(1350))
                action->trigger();
        }
    };

    // The tree is loaded anew while the menu is open.
    const QMenu* menu = tree.openMenu(tree.model.find(area));
    emit tree.app.deviceTree.loaded();
    tree.view.CheckAgain();
    chooseFrom(menu);
    QCOMPARE(chosen.size(), 1);
    QCOMPARE(chosen.front().GUID, vehicle);

    // The area has gone.
    chosen.clear();
    int messages = 0;
    const auto before = showMessage.provide([&messages](const QString&, const QString&, MessageKind) {
        ++messages;
        return true;
    });
    tree.app.devices.RemoveAll();
    emit tree.app.deviceTree.loaded();
    chooseFrom(menu);
    showMessage.provide(before);
    QVERIFY(chosen.empty());
    QCOMPARE(messages, 1);
}

void LiveTreeTest::hasSnapshotsTaken()
{
    Tree tree;
    QString asked;
    const auto before = showMessage.provide([&asked](const QString& text, const QString&, MessageKind) {
        asked = text;
        return true;
    });
    QSignalSpy taken(&tree.view, &CDeviceTreeCtrl::snapshotTaken);
    const auto command = [&tree] {
        QMenu* menu = tree.openMenu(tree.vehicle());
        for (QAction* action : menu->actions()) {
            if (action->text() == LoadText(250))
                action->trigger();
        }
        menu->close();
    };
    command();
    QCOMPARE(asked, LoadText(253));

    tree.model.setData(tree.vehicle(), Qt::Checked, Qt::CheckStateRole);
    command();
    QVERIFY(taken.wait(60'000));
    QCOMPARE(taken[0][0].toString(), tree.model.node(tree.vehicle())->device.PUName);
    QVERIFY(taken.takeFirst().last().value<OrderResult>().isDone());
    tree.platform.reply("VodServerQueryReq", {.code = 1}, 1);
    command();
    QVERIFY(taken.wait(60'000));
    QVERIFY(!taken.takeFirst().last().value<OrderResult>().isDone());
    showMessage.provide(before);
}

void LiveTreeTest::blinksEightTimes()
{
    const auto request = [](int device) {
        return TreeBlinkRequest{DeviceId(QString::number(device)), {}, 1536, 0};
    };
    TreeBlinker blinker;
    QStringList seen;
    connect(&blinker, &TreeBlinker::shown, &blinker, [&seen](const TreeBlinkRequest& shown, bool alarm) {
        seen.append(shown.device.text() + (alarm ? u'+' : u'-'));
    });
    connect(&blinker, &TreeBlinker::ended, &blinker,
            [&seen](const TreeBlinkRequest& ended) { seen.append(ended.device.text() + u'.'); });
    const auto wait = [&seen](std::chrono::milliseconds time, qsizetype count) {
        Clock::advance(time);
        return QTest::qWaitFor([&] { return seen.size() >= count; });
    };

    blinker.add(request(1));
    blinker.add(request(1)); // comes again at once: begins anew
    QCOMPARE(seen.join(u' '), u"1+ 1+"_s);
    for (int i = 2; i <= 8; ++i)
        QVERIFY(wait(1250ms, i + 1));
    QCOMPARE(seen.join(u' '), u"1+ 1+ 1- 1+ 1- 1+ 1- 1+ 1- 1."_s);
    QVERIFY(!blinker.isBlinking());

    for (int i = 1; i <= 3; ++i)
        blinker.add(request(i));
    seen.clear();
    blinker.clear(DeviceId(u"3"_s));
    QCOMPARE(seen.join(u' '), u"3- 3."_s);
    QVERIFY(blinker.isBlinking());
    blinker.clear();
    QVERIFY(!blinker.isBlinking());
}

void LiveTreeTest::holdsWhatAPageHasAUseFor()
{
    const Client client;
    const CDunmarrowApp& app = client.app;
    const DeviceModel devices(app.devices, app.deviceTree, app.events, DeviceModel::Contents::Devices);
    const DeviceModel cameras(app.devices, app.deviceTree, app.events, DeviceModel::Contents::Cameras);
    const VideoRequest& camera = client.cameras.front();
    const DeviceId vehicle = camera.PUID.channel(DeviceId::Node);

    QVERIFY(devices.find(vehicle).isValid());
    QCOMPARE(devices.rowCount(devices.find(vehicle)), 0);
    const QModelIndex shown = cameras.find(camera.GUID);
    QCOMPARE(cameras.id(shown.parent()), vehicle);
    QVERIFY(!shown.data(Qt::CheckStateRole).isValid());
    for (int row = 0; row < cameras.rowCount(shown.parent()); ++row)
        QVERIFY(cameras.node(cameras.index(row, 0, shown.parent()))->device.isVideo());

    const DeviceModel vehicles(app.devices, app.deviceTree, app.events, DeviceModel::Contents::Vehicles);
    QVERIFY(vehicles.find(vehicle).isValid());
    for (const VideoRequest& device : app.devices.GetVideoRequests())
        QCOMPARE(vehicles.find(device.GUID).isValid(), device.isVehicle());
}

/// For pages that act on many devices: what is off line waits for its return below an area that is checked.
void LiveTreeTest::checksOnlyDevicesOnLine()
{
    Tree tree;
    DeviceTreeView view(tree.app, DeviceModel::Contents::DevicesToCheck);
    DeviceModel& model = view.devices();
    const QAbstractItemModelTester tester(&model, QAbstractItemModelTester::FailureReportingMode::QtTest);
    QSignalSpy told(&model, &DeviceModel::devicesChecked);
    const auto check = [&model](const QModelIndex& index, Qt::CheckState state) {
        return model.setData(index, state, Qt::CheckStateRole);
    };
    const auto state = [&model](const DeviceId& id) {
        return model.find(id).data(Qt::CheckStateRole).value<Qt::CheckState>();
    };
    const DeviceId one = tree.model.id(tree.vehicle()), silent = tree.model.id(tree.vehicle(false));
    const DeviceId area = model.id(model.find(one).parent());
    QVERIFY(!check(model.find(silent), Qt::Checked));
    QVERIFY(!model.find(area).data().toString().contains(u'['));

    QVERIFY(check(model.find(area), Qt::Checked));
    const auto devices = model.checkedDevices();
    QVERIFY(!devices.empty());
    QCOMPARE(told.takeFirst().at(0).value<std::vector<DeviceId>>().size(), devices.size());
    for (const VideoRequest& device : devices)
        QVERIFY(device.State);

    for (const VideoRequest& device : devices)
        tree.setOnLine(tree.model.find(device.GUID), false);
    QCOMPARE(model.checkedDevices().size(), 0);
    QCOMPARE(state(area), Qt::Checked);
    QVERIFY(told.isEmpty());
    tree.app.deviceTree.load(); // in which they are on line
    QTRY_COMPARE(model.checkedDevices().size(), devices.size());
    QCOMPARE(state(area), Qt::Checked);
    tree.setOnLine(tree.model.find(one), false);
    told.clear();
    tree.setOnLine(tree.model.find(one), true);
    QCOMPARE(state(one), Qt::Checked);
    QCOMPARE(told.takeFirst().at(0).value<std::vector<DeviceId>>(), std::vector{one.device()});

    // One that was chosen alone does not bring others, nor itself when it comes back.
    check(model.find(area), Qt::Unchecked);
    check(model.find(one), Qt::Checked);
    QVERIFY(state(area) != Qt::Unchecked);
    tree.setOnLine(tree.model.find(one), false);
    QCOMPARE(state(area), Qt::Unchecked);
    tree.setOnLine(tree.model.find(one), true);
    QCOMPARE(state(one), Qt::Unchecked);
}

QTEST_MAIN(LiveTreeTest)
#include "tst_live_tree.moc"
