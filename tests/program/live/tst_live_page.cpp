#include <QAbstractItemModelTester>
#include <QCursor>
#include <QHeaderView>
#include <QLayout>
#include <QLineEdit>
#include <QScrollBar>
#include <QSignalSpy>
#include <QSplitter>
#include <QTableView>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/live/page_preview.h"
#include "program/views/device_search.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
struct LivePage : Client
{
    explicit LivePage(const DemoOptions& options = {.vehicles = 8}) : Client(options)
    {
        page.resize(1400, 860);
        page.show();
        emit app.deviceTree.loaded(); // it was loaded before the page was made
    }

    CBottomPreview& bottom() { return page.bottom(); }
    const QAbstractItemModel& vehicles() { return *page.bottom().findChild<QTableView*>()->model(); }
    CSortListCtrl* list(CBottomChildPreview::List list, int number = 0)
    {
        QWidget* widget = page.bottom().lists().widget(list);
        if (const auto splitter = qobject_cast<QSplitter*>(widget))
            widget = splitter->widget(number);
        return static_cast<CSortListCtrl*>(widget);
    }

    CPagePreview page{app};
};

GIS_CAR_PIN pin(int number, double heading = 0)
{
    GIS_CAR_PIN pin;
    pin.gps.PUID = DeviceId(u"44990001010000000000000000%1"_s.arg(number, 2, 10, QChar(u'0')));
    pin.gps.time = 1'710'726'086'000'000; // 2024-03-18 09:41:26 of the platform
    pin.gps.lng = 113.9415306;
    pin.gps.lat = 22.5332823;
    pin.gps.status = 'A';
    pin.gps.heading = float(heading);
    pin.gps.speed = 42.5;
    pin.gps.mileage = 18204316;
    pin.address = u""_s; // none was found
    pin.label = u"粤B·%1"_s.arg(number);
    pin.state = CarState::OnLine;
    return pin;
}
} // namespace

class LivePageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        const CDunmarrowApp language;
    }

    void showsWhereVehiclesAre();
    void listsTheFleet();
    void keepsTheLatestAlarms();
    void newRowsLeaveTheOthersInView_data();
    void newRowsLeaveTheOthersInView();
    void opensVideoFromTheTree();
    void keepsWhatBelongsToSilentAreas();
    void searchesForTheTextAsItStands();
    void slidesTheListOut();
    void groupsTheButtonsBelow();
    void fitsEveryScreen();
};

void LivePageTest::showsWhereVehiclesAre()
{
    VehicleList list;
    QAbstractItemModelTester tester(&list, QAbstractItemModelTester::FailureReportingMode::QtTest);
    list.setHeadings(LoadText(69), true);
    const auto row = [&list](int number) {
        QStringList texts;
        for (int column = 0; column < list.columnCount(); ++column)
            texts.append(list.index(number, column).data().toString());
        return texts.join(u'|');
    };
    list.update(pin(2, 400));
    list.update(pin(1, 100));
    QCOMPARE(row(0),
             u"1||粤B·2||E113.94153060  N22.53328230|%1|%2|42.5|18204.316||||2024-03-18 09:41:26"_s.arg(
                 LoadText(41), LoadText(81)));
    QCOMPARE(list.index(1, 6).data().toString(), LoadText(83));
    QCOMPARE(list.index(0, 1).data(Qt::AccessibleTextRole).toString(),
             LoadText(460)); // the state is a picture

    // A channel's id names its vehicle. An invalid position has no letters.
    GIS_CAR_PIN lost = pin(2);
    lost.gps.PUID = lost.gps.PUID.channel(DeviceId::Position);
    lost.gps.status = 'V';
    list.update(lost);
    QCOMPARE(list.rowCount(), 2);
    QCOMPARE(list.index(0, 4).data().toString(), u"113.94153060  22.53328230"_s);

    // As long as an address may still come, nothing is said.
    GIS_CAR_PIN fresh = pin(2);
    fresh.address = QString();
    list.update(fresh);
    QCOMPARE(list.index(0, 5).data().toString(), QString());

    const QPersistentModelIndex second = list.find(pin(1).gps.PUID);
    list.sort(2, Qt::AscendingOrder);
    QCOMPARE(second.row(), 0);
    QCOMPARE(second.sibling(0, 0).data().toString(), u"1"_s);

    // An order that has gone isn't shown any more.
    QSignalSpy isSorted(&list, &VehicleList::sortedChanged);
    GIS_CAR_PIN slower = pin(2);
    slower.gps.speed = 1;
    list.update(slower);
    QCOMPARE(isSorted.size(), 0); // they stand by their names
    list.sort(7, Qt::DescendingOrder);
    slower.gps.speed = 99;
    list.update(slower);
    QCOMPARE(isSorted.size(), 2);
    QVERIFY(isSorted[0][0].toBool() && !isSorted[1][0].toBool());

    list.setOnLine(pin(1).gps.PUID, false);
    list.setAlarm(pin(2).gps.PUID, true);
    list.sort(1, Qt::AscendingOrder);
    QCOMPARE(list.find(pin(2).gps.PUID).row(), 0); // Alarm, off line

    // Without addresses.
    list.setHeadings(LoadText(116), false);
    QCOMPARE(list.index(0, 5).data().toString(), LoadText(81));
}

void LivePageTest::listsTheFleet()
{
    LivePage live;
    const auto onLine = [&live] {
        int count = 0;
        for (const VideoRequest& device : live.app.devices.GetVideoRequests(true))
            count += device.PuCategory == 1;
        return count;
    };
    QCOMPARE(live.vehicles().rowCount(), onLine());

    // The last known positions are asked for, also of vehicles off line.
    QTRY_COMPARE(live.app.fleet.waiting(), live.platform.devices().size() - 1);
    while (live.app.fleet.showNext()) {
    }
    QCOMPARE(live.vehicles().rowCount(), int(live.platform.devices().size()) - 1);

    emit live.app.signedOut();
    sendToAllWindows(ResetContentMessage);
    QCOMPARE(live.vehicles().rowCount(), 0);
}

void LivePageTest::keepsTheLatestAlarms()
{
    LivePage live;
    EventDispatcher& events = live.app.events;
    const DeviceId vehicle = live.cameras.front().PUID;
    CSortListCtrl* alarms = live.list(CBottomChildPreview::Alarms);
    for (int i = 1; i <= 501; ++i)
        emit events.alarmRow(QString::number(i), u"source"_s, u"text"_s, vehicle);
    QCOMPARE(alarms->topLevelItemCount(), 500);
    QCOMPARE(alarms->topLevelItem(0)->text(0), u"501"_s);
    QCOMPARE(alarms->topLevelItem(499)->text(1), u"2"_s);

    // Once they were sorted, the oldest one makes room on top, where the newest one ends that order.
    live.bottom().lists().setCurrentIndex(CBottomChildPreview::Alarms);
    alarms->SortColumn(1, true);
    QVERIFY(alarms->header()->isSortIndicatorShown());
    alarms->verticalScrollBar()->setValue(100);
    const QTreeWidgetItem* read = alarms->itemAt(0, 0);
    emit events.alarmRow(u"502"_s, u"source"_s, u"text"_s, vehicle);
    QCOMPARE(alarms->topLevelItemCount(), 500);
    QCOMPARE(alarms->itemAt(0, 0), read);
    QVERIFY(!alarms->header()->isSortIndicatorShown());

    CSortListCtrl* last = live.list(CBottomChildPreview::Events);
    const CSortListCtrl* ofOne = live.list(CBottomChildPreview::Events, 1);
    for (int i = 1; i <= 12; ++i)
        emit events.vehicleEvent(QString::number(i), vehicle, u"event %1"_s.arg(i));
    QCOMPARE(last->topLevelItemCount(), 1);
    QCOMPARE(last->topLevelItem(0)->text(4), u"event 12"_s);
    QCOMPARE(ofOne->topLevelItemCount(), 10);
    QCOMPARE(ofOne->topLevelItem(9)->text(2), u"event 3"_s);

    // The newest event is the first, or where the list is sorted; the row that was chosen stays so.
    live.bottom().lists().setCurrentIndex(CBottomChildPreview::Events);
    const DeviceId other = live.cameras.back().PUID;
    emit events.vehicleEvent(u"13"_s, other, u"event 13"_s);
    QCOMPARE(ofOne->topLevelItemCount(), 10);
    ofOne->verticalScrollBar()->setValue(2);
    QCOMPARE(ofOne->itemAt(0, 0)->text(2), u"event 10"_s);
    const auto rows = [last] {
        QStringList texts;
        for (int row = 0; row < last->topLevelItemCount(); ++row)
            texts.append(last->topLevelItem(row)->text(0) + u'/' + last->topLevelItem(row)->text(5));
        return texts.join(u' ');
    };
    QCOMPARE(rows(), u"2/13 1/12"_s);
    emit events.vehicleEvent(u"14"_s, vehicle, u"event 14"_s);
    QCOMPARE(ofOne->itemAt(0, 0)->text(2), u"event 10"_s);
    QCOMPARE(rows(), u"2/14 1/13"_s);
    QVERIFY(last->currentItem() == last->topLevelItem(0) && last->topLevelItem(0)->isSelected());
    last->SortColumn(5, true);
    emit events.vehicleEvent(u"15"_s, other, u"event 15"_s);
    QCOMPARE(rows(), u"1/14 2/15"_s);
    QVERIFY(last->header()->isSortIndicatorShown());
    emit events.vehicleEvent(u"16"_s, vehicle, u"event 16"_s);
    QCOMPARE(rows(), u"1/15 2/16"_s);
    QVERIFY(last->currentItem() == last->topLevelItem(1) && last->topLevelItem(1)->isSelected());
    QCOMPARE(last->selectedItems().size(), 1);
    QCOMPARE(ofOne->topLevelItem(0)->text(2), u"event 16"_s);

    // A vehicle's state is right again once the devices were loaded anew.
    const auto picture = [last] {
        return last->topLevelItem(0)->data(1, Qt::DecorationRole).value<QIcon>().cacheKey();
    };
    const qint64 onLine = picture();
    emit events.connectionLost({});
    QVERIFY(picture() != onLine);
    emit live.app.deviceTree.loaded();
    QCOMPARE(picture(), onLine);
}

void LivePageTest::newRowsLeaveTheOthersInView_data()
{
    QTest::addColumn<CBottomChildPreview::List>("kind");
    QTest::addColumn<int>("rowsBefore");
    QTest::newRow("alarms") << CBottomChildPreview::Alarms << 30;
    QTest::newRow("more alarms than are kept") << CBottomChildPreview::Alarms << 495;
    QTest::newRow("events") << CBottomChildPreview::Events << 30;
    QTest::newRow("locks") << CBottomChildPreview::Locks << 30;
}

void LivePageTest::newRowsLeaveTheOthersInView()
{
    QFETCH(const CBottomChildPreview::List, kind);
    QFETCH(const int, rowsBefore);
    LivePage live({.vehicles = 40});
    live.bottom().lists().setCurrentIndex(kind);
    CSortListCtrl* list = live.list(kind);
    const auto happens = [&](int number) {
        AlarmEvent event;
        event.alarm.PUID = DeviceId(live.platform.devices()[size_t(number % 40)].PUID);
        event.alarm.lock.state = Sealed;
        if (kind == CBottomChildPreview::Alarms)
            emit live.app.events.alarmRow(u"time"_s, u"source"_s, u"text"_s, event.alarm.PUID);
        else if (kind == CBottomChildPreview::Events)
            emit live.app.events.vehicleEvent(u"time"_s, event.alarm.PUID, u"text"_s);
        else
            emit live.app.events.locksReported(event.alarm);
    };
    for (int i = 0; i < rowsBefore; ++i)
        happens(i);
    QCOMPARE(list->verticalScrollBar()->value(), 0); // whoever stands at the top sees the newest
    const QTreeWidgetItem* read = list->topLevelItem(15);
    list->scrollToItem(read, QAbstractItemView::PositionAtCenter);
    const int place = list->visualItemRect(read).top();
    for (int i = 0; i < 10; ++i)
        happens(rowsBefore + i);
    QCOMPARE(list->visualItemRect(read).top(), place);
}

void LivePageTest::opensVideoFromTheTree()
{
    LivePage live;
    CDeviceTreeCtrl& tree = live.page.left().tree();
    CMngPreview& grid = live.page.middle().grid();
    live.page.middle().SetLayout(CChildPreview::Layout::Video);
    const QModelIndex camera = tree.devices().find(live.cameras.front().GUID);
    grid.SelectWindow(2);
    emit tree.activated(camera); // by a single click, on some desktops
    QVERIFY(!grid.HasOpenVideo());
    emit tree.doubleClicked(camera);
    QCOMPARE(grid.GetGridWindow(2)->GetVideoRequest().GUID, live.cameras.front().GUID);

    // The windows in view take a vehicle's cameras. The window selected shows in the tree what it has.
    grid.NextPage();
    emit tree.fillWindows(tree.devices().videoChannels(camera.parent()));
    QCOMPARE(grid.GetGridWindow(4)->GetVideoRequest().GUID, live.cameras.front().GUID);
    QVERIFY(grid.GetGridWindow(5)->isPlaying());
    grid.SelectWindow(5);
    QCOMPARE(tree.devices().id(tree.currentIndex()), grid.GetGridWindow(5)->GetVideoRequest().GUID);

    // Beside the map alone a double click does nothing; a command brings the windows.
    live.page.middle().SetLayout(CChildPreview::Layout::Map);
    emit tree.doubleClicked(camera);
    QVERIFY(!grid.HasOpenVideo());
    emit tree.openChannel(live.cameras.front());
    QVERIFY(grid.isVisible() && live.page.middle().map().isVisible() && grid.HasOpenVideo());
    QVERIFY(std::abs(grid.width() - grid.parentWidget()->width() * 4 / 7) <= 1);

    live.page.ClosePage();
    QVERIFY(!grid.HasOpenVideo());
}

/// After an outage some areas don't answer yet: the operator's ticks and videos there are not lost.
void LivePageTest::keepsWhatBelongsToSilentAreas()
{
    LivePage live;
    const VideoRequest& camera = live.cameras.front();
    const DeviceModel& devices = live.page.left().tree().devices();
    const CMngPreview& grid = live.page.middle().grid();
    const auto vehicle = [&] { return devices.find(camera.PUID.channel(DeviceId::Node)); };
    live.page.left().tree().devices().setData(vehicle(), Qt::Checked, Qt::CheckStateRole);
    emit live.page.left().tree().openChannel(camera);

    const auto asked = [&live] { return live.platform.received("DeviceListReq").size(); };
    const size_t before = asked();
    QSignalSpy loaded(&live.app.deviceTree, &DeviceTree::loaded);
    live.platform.reply("DeviceListReq", {.delay = 500ms});
    live.app.deviceTree.load();
    QTRY_COMPARE(asked(), before + 1);
    live.platform.reply("DeviceListReq", {.silent = true}); // from the areas on
    QTRY_VERIFY(asked() > before + 1);
    const auto endWaits = [&live] { CancelWaitting(live.app.library); }; // instead of 10 seconds for each
    QTRY_VERIFY_WITH_TIMEOUT((endWaits(), loaded.size() == 1), 20'000);
    QVERIFY(!vehicle().isValid());
    QVERIFY(grid.IsOpen(camera.GUID));

    live.platform.reply("DeviceListReq", {}, 0);
    live.app.deviceTree.load();
    QVERIFY(loaded.wait(60'000));
    QCOMPARE(vehicle().data(Qt::CheckStateRole).value<Qt::CheckState>(), Qt::Checked);
    QVERIFY(grid.IsOpen(camera.GUID));
}

void LivePageTest::searchesForTheTextAsItStands()
{
    LivePage live;
    live.page.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&live.page));
    const auto text = live.page.left().findChild<DeviceSearch*>()->findChild<QLineEdit*>();
    text->setFocus();
    QTest::keyClicks(text, u"la"_s); // initials that all the vehicles have
    QTest::keyClick(text, Qt::Key_Return);
    QWidget* const matches = QApplication::activePopupWidget();
    QVERIFY(matches);

    const DeviceId wanted = live.cameras.back().PUID.channel(DeviceId::Node);
    const QString name = live.app.devices.FindNodeById(wanted)->device.PUName; // 岭A·12345
    QTest::keyClicks(matches, name.mid(2, 1));
    QVERIFY(!matches->isVisible());
    QTest::keyClicks(text, name.mid(3));
    QTest::keyClick(text, Qt::Key_Return);
    CDeviceTreeCtrl& tree = live.page.left().tree();
    QCOMPARE(tree.devices().id(tree.currentIndex()), wanted);
}

void LivePageTest::slidesTheListOut()
{
    LivePage live;
    const auto showLists = [&live](bool show) {
        live.app.settings.ShowBottom = show;
        emit live.app.settingsChanged();
    };
    showLists(false);
    QCOMPARE(live.bottom().height(), 20);
    CBottomChildPreview& lists = live.bottom().lists();
    QVERIFY(!lists.isVisible());

    QCursor::setPos(live.page.mapToGlobal(QPoint(700, 800)));
    live.bottom().findChildren<CPngButton*>()[1]->click();
    QTRY_COMPARE(lists.height(), 130);
    QCOMPARE(lists.geometry().bottom() + 1, live.bottom().y());
    QCOMPARE(lists.currentIndex(), int(CBottomChildPreview::Alarms));
    QTest::qWait(600); // longer than it would stay without the mouse
    QCOMPARE(lists.height(), 130);
    QCursor::setPos(live.page.mapToGlobal(QPoint(700, 100)));
    QTRY_VERIFY(!lists.isVisible());

    showLists(true);
    QVERIFY(lists.isVisible());
    QCOMPARE(live.bottom().height(), 150);
}

void LivePageTest::groupsTheButtonsBelow()
{
    LivePage live;
    CChildPreview& middle = live.page.middle();
    const QLayout& bar = *middle.findChild<CToolbarPreview*>()->layout();
    using Layout = CChildPreview::Layout;
    for (const auto& [layout, groups] : {std::pair(Layout::Map, u"ii"_s),
                                         {Layout::Video, u"ii|ii|ii|iii"_s},
                                         {Layout::Pictures, u"i|i|ii|ii"_s},
                                         {Layout::Tracking, u"i|ii"_s}}) {
        middle.SetLayout(layout);
        QString seen;
        for (int i = 0; i < bar.count(); ++i) {
            if (QWidget* part = bar.itemAt(i)->widget(); part && part->isVisible())
                seen += qobject_cast<CPngButton*>(part) ? u'i' : u'|';
        }
        QCOMPARE(seen, groups);
    }
}

void LivePageTest::fitsEveryScreen()
{
    LivePage live;
    // Below the main window's tool bar, where that is smallest.
    const QSize least = live.page.minimumSizeHint();
    QVERIFY2(least.width() <= 1024 && least.height() <= 540,
             qPrintable(u"%1 x %2"_s.arg(least.width()).arg(least.height())));

    CChildPreview& middle = live.page.middle();
    middle.SetLayout(CChildPreview::Layout::VideoAndMap);
    QVERIFY(std::abs(middle.grid().width() - middle.width() * 4 / 7) <= 4);

    live.page.SetFullView(true);
    QVERIFY(!live.page.left().isVisible() && !live.bottom().isVisible());
    QTRY_COMPARE(live.page.middle().size(), live.page.size());
    live.page.SetFullView(false);
    QVERIFY(live.page.left().isVisible() && live.bottom().isVisible());
}

QTEST_MAIN(LivePageTest)
#include "tst_live_page.moc"
