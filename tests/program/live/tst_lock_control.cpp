#include <QLabel>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>

#include "mappage/gis_map_page.h"
#include "mappage/tamsel.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/program/live/live_page.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr LockSelection allLocks{true, true, true, true};
enum Column
{
    Card = 2,
    Vehicle = 4,
    Driver,
    Phone,
    Remark = 8
};

struct Page : LivePage
{
    Page()
    {
        window = page->findChild<CDlgLockCtrl*>();
        list = window->findChild<CCheckListCtrl*>();
    }

    void seal(int number) { SetValueLock(app.library, vehicle(number), allLocks); }
    /// As a colleague does it.
    void serve(int number)
    {
        GetValueLock(app.library, vehicle(number), allLocks);
        if (!QTest::qWaitFor([&] { return !app.drivers.find(vehicle(number).PUID); }, 20'000))
            qWarning("not served");
    }
    /// The button of the tool bar would close it, had it opened by itself meanwhile.
    void openWindow() const { window->present(); }
    void holdCard(int number) { platform.raiseAlarm(number, AlarmKind::LockCardUsed); }
    /// The same at a sealed vehicle; comes back once he waits.
    void wait(int number)
    {
        seal(number);
        holdCard(number);
        if (!QTest::qWaitFor([&] { return app.drivers.find(vehicle(number).PUID); }, 20'000))
            qWarning("no card");
    }
    void unsealTicked() const
    {
        for (auto button : window->findChildren<QPushButton*>()) {
            if (button->text() == LoadText(1378))
                return button->click();
        }
        QFAIL("no such button");
    }
    void unsealAll() const
    {
        list->setAllChecked(true);
        unsealTicked();
    }
    QString cell(int row, int column) const { return list->topLevelItem(row)->text(column); }
    bool shows(const QString& words) const
    {
        return std::ranges::any_of(window->findChildren<QLabel*>(),
                                   [&words](const QLabel* label) { return label->text().contains(words); });
    }
    /// What is told when an order for this driver alone is refused.
    QString refusal(int number) const
    {
        return fillText(LoadText(1359), {platform.devices()[size_t(number)].card(), 1});
    }

    CDlgLockCtrl* window;
    CCheckListCtrl* list;
};
} // namespace

/// "Lock control": the drivers who wait at their locks.
class LockControlTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        const CDunmarrowApp language;
    }
    void unsealsByCard();
    void knowsNoLocksDuringAnOutage();
    void aQuestionIsAboutThoseWhoWaitedThen();
    void rowsStayUnderTheMouse();
    void theSpaceBarTicksNobodyElse();
    void aRefusalStandsBesideNoOtherDriver();
    void whoStandsAtAnOpenVehicleDoesntWait();
    void driversHaveTheirNamesOnceTheyAreKnown();
    void remarksCanBeReadWhole();
};

void LockControlTest::unsealsByCard()
{
    Page live;
    QSignalSpy notes(&live.app, &CDunmarrowApp::note);
    QSignalSpy waiting(live.page.get(), &CPagePreview::unsealingAwaited);
    // A note tells those who write, and those who have just clicked.
    emit live.page->left().tree().writeToVehicle(live.vehicle(0));
    Clock::advance(5s);
    live.platform.raiseAlarm(2, AlarmKind::LockState, true, "400"); // nobody asks for anything
    live.holdCard(1);
    QTRY_COMPARE(notes.size(), 1);
    QVERIFY(notes[0][1].toString().contains(live.platform.devices()[1].card()));
    visible<CDlgSMSAndRegionalSearchVehicles>()->close();
    const auto notesBesideClicks = [&] {
        QTest::mouseClick(&live.page->bottom(), Qt::LeftButton);
        return notes.size();
    };
    notesBesideClicks();
    live.holdCard(1);
    QTRY_COMPARE(notesBesideClicks(), 2);
    QVERIFY(!visible<CDlgLockCtrl>());
    QCOMPARE(waiting.last()[0].toInt(), 1);

    // Nor does it open over a distance that is being measured, or under a moving mouse.
    CGisMapPage* map = live.page->middle().map().page();
    GisSwitchMapTool(map, MapTool::Distance);
    QTest::mouseClick(&map->GetMap(), Qt::LeftButton);
    Clock::advance(5s);
    live.holdCard(1);
    QTRY_COMPARE(notes.size(), 3);
    GisSwitchMapTool(map, MapTool::Pan);
    Clock::advance(5s);
    QPoint place(300, 300);
    const auto notesBesideMoves = [&] {
        QTest::mouseMove(live.page.get(), place += {1, 1});
        return notes.size();
    };
    notesBesideMoves();
    live.holdCard(1);
    QTRY_COMPARE(notesBesideMoves(), 4);
    QVERIFY(!visible<CDlgLockCtrl>());

    // Nobody is disturbed any more.
    Clock::advance(5s);
    live.holdCard(1);
    QTRY_VERIFY(visible<CDlgLockCtrl>());
    QCOMPARE(notes.size(), 4);
    CCheckListCtrl* list = live.list;
    QCOMPARE(list->topLevelItemCount(), 1);
    QCOMPARE(live.cell(0, Card), live.platform.devices()[1].card());

    live.unsealAll();
    QTRY_COMPARE(list->topLevelItemCount(), 0);
    QCOMPARE(QueryRealTimeLockState(live.app.library, live.vehicle(1))->state.state, 2);

    // One that refuses stays.
    live.holdCard(8);
    QTRY_COMPARE(list->topLevelItemCount(), 1);
    live.unsealAll();
    QTRY_VERIFY(live.shows(live.refusal(8)));
    QCOMPARE(list->checkedRows().size(), 1);
    // Who agreed to one card did not agree to the next.
    AlarmEvent next;
    next.alarm.kind = AlarmKind::LockCardUsed;
    next.alarm.PUID = live.vehicle(8).PUID;
    next.alarm.ICCardID = u"990"_s;
    emit live.app.events.lockControl(next);
    QCOMPARE(live.cell(0, Card), next.alarm.ICCardID);
    QVERIFY(list->checkedRows().empty());

    // The button of the tool bar looks for it below other windows before it closes it.
    QWidget other(live.page.get(), Qt::Dialog);
    other.setGeometry(live.window->geometry());
    other.show();
    live.page->ToggleLockControl();
    QVERIFY(live.window->isVisible());
    QTRY_VERIFY(live.window->isActiveWindow());
    live.page->ToggleLockControl();
    QVERIFY(!live.window->isVisible());
}

void LockControlTest::knowsNoLocksDuringAnOutage()
{
    Page live;
    live.app.settings.PreviewVideoText = true;
    const VideoRequest vehicle = live.vehicle(1);
    const auto camera = std::ranges::find(live.cameras, vehicle.PUID.device(),
                                          [](const VideoRequest& channel) { return channel.PUID.device(); });
    live.page->middle().grid().OpenChannel(*camera);
    const auto inPicture = [&] { return live.app.locks.lines(vehicle.PUID).value(0); };
    auto states = qobject_cast<QTreeWidget*>(live.page->bottom().lists().widget(CBottomChildPreview::Locks));
    QTRY_VERIFY(!inPicture().isEmpty()); // the vehicle is asked

    live.seal(1);
    live.holdCard(1);
    Clock::advance(5s);
    QTRY_VERIFY(visible<CDlgLockCtrl>());
    live.list->setAllChecked(true);
    QTRY_VERIFY(inPicture().endsWith(LoadText(104)) && states->topLevelItemCount() == 1);
    live.platform.raiseAlarm(1, AlarmKind::DeviceOffLine);
    QTRY_VERIFY(inPicture().isEmpty());
    live.platform.raiseAlarm(1, AlarmKind::DeviceOnLine);
    QTRY_VERIFY(inPicture().endsWith(LoadText(104)));
    live.platform.stop();
    QTRY_VERIFY_WITH_TIMEOUT(inPicture().isEmpty(), 20'000);
    QCOMPARE(states->topLevelItemCount(), 0);
    // The driver is still there. Whether he waits is doubtful: nobody unseals by mistake.
    QCOMPARE(live.list->topLevelItemCount(), 1);
    QVERIFY(live.list->checkedRows().empty());
    // Vehicles that are watched are asked.
    live.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(inPicture().endsWith(LoadText(104)), 40'000);
    for (const bool agrees : {false, true}) {
        QString question;
        const auto before = showMessage.provide([&](const QString& text, const QString&, MessageKind) {
            question = text;
            return agrees;
        });
        live.unsealAll();
        showMessage.provide(before);
        QVERIFY(question.contains(vehicle.PUName));
    }
    QTRY_COMPARE(live.list->topLevelItemCount(), 0);
    QCOMPARE(live.platform.received("BatchLkCtrlCMDUNLock").size(), 1);
}

/// While the operator reads it, a colleague serves the second driver, who seals and comes again.
void LockControlTest::aQuestionIsAboutThoseWhoWaitedThen()
{
    Page live;
    for (const int number : {1, 2})
        live.wait(number);
    live.openWindow();
    for (const int kind : {AlarmKind::DeviceOffLine, AlarmKind::DeviceOnLine})
        live.platform.raiseAlarm(1, kind); // now it is doubtful whether the first one waits
    QTRY_VERIFY(live.app.drivers.find(live.vehicle(1).PUID)->isFromBefore);
    const auto before = showMessage.provide([&live](const QString&, const QString&, MessageKind) {
        live.serve(2);
        live.wait(2);
        return true;
    });
    live.unsealAll();
    showMessage.provide(before);
    QTRY_VERIFY(!live.app.drivers.find(live.vehicle(1).PUID));
    const auto orders = live.platform.received("BatchLkCtrlCMDUNLock");
    QCOMPARE(orders.size(), 1);
    QVERIFY(!orders[0].bytes.contains(live.platform.devices()[2].PUID.toLatin1()));
}

/// A colleague serves the first one just before the click.
void LockControlTest::rowsStayUnderTheMouse()
{
    Page live;
    for (const int number : {1, 2, 3})
        live.wait(number);
    live.openWindow();
    CCheckListCtrl* list = live.list;
    const auto moveMouse = [list](bool in) {
        QEnterEvent enters({}, {}, {});
        QEvent leaves(QEvent::Leave);
        QApplication::sendEvent(list->viewport(), in ? &enters : &leaves);
    };
    moveMouse(true);
    const QRect second = list->visualItemRect(list->topLevelItem(1));
    live.serve(1);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, {second.left() + 10, second.center().y()});
    QCOMPARE(list->checkedRows(), std::vector{1});
    QCOMPARE(live.cell(1, Vehicle), live.vehicle(2).PUName);

    // Nobody means the one who was served, nor him when he comes again.
    list->setAllChecked(true);
    QCOMPARE(list->checkedRows(), (std::vector{1, 2}));
    live.wait(1);
    QCOMPARE(list->topLevelItemCount(), 4);
    QCOMPARE(list->checkedRows(), (std::vector{1, 2}));
    moveMouse(false);
    QCOMPARE(list->topLevelItemCount(), 3);
    QCOMPARE(list->checkedRows(), (std::vector{0, 1}));

    moveMouse(true);
    live.serve(2);
    QCOMPARE(list->topLevelItemCount(), 3);
    live.window->close(); // below the mouse
    QCOMPARE(list->topLevelItemCount(), 2);
}

void LockControlTest::theSpaceBarTicksNobodyElse()
{
    Page live;
    live.wait(1);
    live.wait(2);
    live.openWindow();
    live.list->setCurrentItem(live.list->topLevelItem(0));
    live.serve(1);
    QTest::keyClick(live.list, Qt::Key_Space);
    QVERIFY(live.list->checkedRows().empty());
}

void LockControlTest::aRefusalStandsBesideNoOtherDriver()
{
    Page live;
    live.wait(1);
    live.openWindow();
    live.platform.reply("BatchLkCtrlCMDUNLock", {.code = 1}, 1);
    live.unsealAll();
    QTRY_VERIFY(live.shows(live.refusal(1)));
    live.list->setAllChecked(false);
    live.unsealTicked(); // it tells something else
    live.wait(2);
    QVERIFY(!live.shows(live.refusal(1)));

    // Nor when nobody has seen it before he was served.
    live.serve(1);
    live.platform.reply("BatchLkCtrlCMDUNLock", {.delay = 300ms, .code = 1}, 1);
    live.unsealAll();
    live.window->close();
    QTRY_COMPARE(live.app.failures.unread().size(), 1);
    live.serve(2);
    live.wait(3);
    live.openWindow();
    QVERIFY(!live.shows(live.refusal(2)));
}

void LockControlTest::whoStandsAtAnOpenVehicleDoesntWait()
{
    Page live;
    live.serve(1);
    live.holdCard(1);
    live.wait(2); // it comes later
    QCOMPARE(live.app.drivers.all().size(), 1);
    QVERIFY(!live.app.drivers.find(live.vehicle(1).PUID));
}

void LockControlTest::driversHaveTheirNamesOnceTheyAreKnown()
{
    Page live;
    live.wait(1);
    live.platform.moveVehicle(1, 113.94, 22.53);
    QTRY_COMPARE(live.cell(0, Driver), live.platform.devices()[1].driver);
    QVERIFY(!live.cell(0, Phone).isEmpty());
}

void LockControlTest::remarksCanBeReadWhole()
{
    Page live;
    live.openWindow();
    live.window->resize(1000, 360); // as large as it is on most screens
    QTRY_COMPARE(live.list->horizontalScrollBar()->maximum(), 0);
    live.app.LoadLanguage(1); // whose words are longer
    live.wait(1);
    live.platform.reply("BatchLkCtrlCMDUNLock", {.code = 1}, 1);
    live.unsealAll();
    QTRY_VERIFY(live.shows(live.refusal(1)));
    const QString remark = live.cell(0, Remark);
    const bool isCut = live.list->fontMetrics().horizontalAdvance(remark) + 10 > // with the margins
                       live.list->columnWidth(Remark);
    QVERIFY(!isCut || live.list->topLevelItem(0)->toolTip(Remark) == remark);
}

QTEST_MAIN(LockControlTest)
#include "tst_lock_control.moc"
