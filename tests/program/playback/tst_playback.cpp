#include <QComboBox>
#include <QDateTimeEdit>
#include <QDir>
#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>

#include "program/alarmlog/lock_alarm_detail.h"
#include "program/controls/check_combo_box.h"
#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/pages.h"
#include "program/playback/map_playback.h"
#include "program/playback/page_playback.h"
#include "program/views/child_view.h"
#include "program/views/picture_surface.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"
#include "tests/support/records/track_frames.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The record page, with yesterday chosen.
struct Recorded : Client
{
    explicit Recorded(int vehicles = 4) : Client({.vehicles = vehicles, .alarmsADay = 0})
    {
        // Not the first of the tree, in which areas stand as they came: not every vehicle has recordings.
        std::ranges::stable_sort(cameras, {}, [](const VideoRequest& camera) { return camera.PUID.text(); });
        page.resize(1200, 800);
        page.show();
        page.SetMode(CPagePlayback::Recordings);
        page.left().calendar().SetSelectedDate(yesterday);
    }

    void open(const DeviceId& vehicle)
    {
        page.left().tree().select(vehicle.channel(DeviceId::Node));
        page.left().OpenSelected(); // as a double click does
    }
    /// Also when the platform is too busy to answer at once.
    bool find(const DeviceId& vehicle)
    {
        for (int tries = 0; tries < 6; ++tries) {
            open(vehicle);
            if (QTest::qWaitFor([this] { return page.group().state() == RecordGroup::State::Ready; }, 20'000))
                return true;
        }
        return false;
    }
    void press(CToolbarPlayBack::Command command) { page.bar().button(command)->click(); }
    /// Of each window that plays, how far its picture is from the group's clock, in seconds; the worst.
    qint64 apart()
    {
        qint64 worst = 0;
        for (int i = 0; i < RecordGroup::Size; ++i) {
            const RecordedChannel& channel = page.group().channel(i);
            if (channel.isPlaying())
                worst = std::max(worst, std::abs(channel.playedTime().secsTo(page.group().time())));
        }
        return worst;
    }

    const QDate yesterday = PlatformDay::today().addDays(-1);
    CPagePlayback page{app};
};

/// How often something has happened to what it filters.
struct EventCount : QObject
{
    explicit EventCount(QEvent::Type type) : type(type) {}
    bool eventFilter(QObject*, QEvent* event) override
    {
        count += event->type() == type;
        return false;
    }

    const QEvent::Type type;
    int count = 0;
};
} // namespace

class PlaybackTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void camerasPlayTogether_data();
    void camerasPlayTogether();
    void windowsSayWhatHappens();
    void clipsAndSnapshotsAreKept();
    void downloadsSayHowTheyEnd();
    void windowsWithoutACameraAreEmptied();
    void windowsBelongToCameras();
    void failuresAreToldAndAskedAgain();
    void camerasPlayBesideTheMap();
    void aDriveIsListed();
    void alarmsAndLocksOfADriveAreListed();
};

void PlaybackTest::camerasPlayTogether_data()
{
    QTest::addColumn<int>("location");
    QTest::newRow("recorder in the vehicle") << 0;
    QTest::newRow("storage server") << 1;
}

void PlaybackTest::camerasPlayTogether()
{
    QFETCH(int, location);
    Recorded recorded;
    CPagePlayback& page = recorded.page;
    page.left().findChild<QComboBox*>()->setCurrentIndex(location);
    RecordGroup& group = page.group();
    QVERIFY(recorded.find(recorded.cameras.front().PUID));
    QVERIFY(page.bottom().timeLine().GetSegmentCount(0) > 0);
    QCOMPARE(page.left().place().has_value(), location == 1);

    recorded.press(CToolbarPlayBack::Play);
    QTRY_COMPARE_WITH_TIMEOUT(group.channel(0).state(), RecordedChannel::State::Playing, firstPicture);
    const QDateTime began = group.time();
    QCOMPARE(began.date(), recorded.yesterday);
    QTRY_VERIFY(group.time() >= began.addSecs(1));
    QVERIFY(recorded.apart() <= 1);

    // A click in the time line, at three in the afternoon.
    CRecordTimeCtrl& line = page.bottom().timeLine();
    const int x = 90 + (line.width() - 90 - 18) * 15 / 24;
    QTest::mouseClick(&line, Qt::LeftButton, {}, {x, line.height() - 10});
    const QDateTime afternoon = PlatformDay::at(recorded.yesterday, QTime(15, 0));
    QTRY_VERIFY_WITH_TIMEOUT(group.channel(0).playedTime() >= afternoon.addSecs(-180), firstPicture);
    QVERIFY(group.time() < afternoon.addSecs(240));
    QTRY_VERIFY(recorded.apart() <= 1);

    // Another vehicle is refused while these play.
    QSignalSpy notes(&recorded.app, &CDunmarrowApp::note);
    recorded.open(recorded.cameras.back().PUID);
    QTRY_COMPARE(notes.size(), 1);
    QVERIFY(group.channel(0).isPlaying());

    recorded.press(CToolbarPlayBack::Stop);
    QCOMPARE(group.state(), RecordGroup::State::Ready);
    QVERIFY(page.bar().button(CToolbarPlayBack::Play)->isEnabled());
    page.ClosePage();
    QCOMPARE(group.state(), RecordGroup::State::Empty);
    QVERIFY(!page.grid().HasOpenVideo());
}

void PlaybackTest::windowsSayWhatHappens()
{
    Recorded recorded;
    RecordGroup& group = recorded.page.group();
    QVERIFY(recorded.find(recorded.cameras.front().PUID));
    recorded.press(CToolbarPlayBack::Play);
    const auto isPlaying = [&group](int window) {
        return group.channel(window).state() == RecordedChannel::State::Playing;
    };
    QTRY_VERIFY_WITH_TIMEOUT(isPlaying(0) && isPlaying(1), firstPicture);
    const auto says = [&recorded](int window) {
        return recorded.page.grid().GetGridWindow(window)->findChild<PlayerSurface*>()->said();
    };

    // A silent camera holds up the others for five seconds at most.
    const QString silent = group.channel(0).recordings().channel.GUID.text();
    recorded.platform.stallRecordings(true, silent);
    emit recorded.page.bar().modeChosen(VxPlayMode::EightTimes); // it has some seconds left
    QTRY_COMPARE_WITH_TIMEOUT(says(0), LoadText(1515), 30'000);
    const QDateTime then = group.time();
    QTRY_VERIFY_WITH_TIMEOUT(group.time() > then.addSecs(8), 10'000);
    QVERIFY(isPlaying(1) && says(1).isEmpty());
    recorded.platform.stallRecordings(false, silent);
    QTRY_VERIFY_WITH_TIMEOUT(isPlaying(0) && says(0).isEmpty(), 20'000);

    // Stopped, they are at their usual speed again.
    recorded.press(CToolbarPlayBack::Stop);
    QCOMPARE(group.mode(), VxPlayMode::Normal);
}

void PlaybackTest::clipsAndSnapshotsAreKept()
{
    Recorded recorded;
    CPagePlayback& page = recorded.page;
    const RecordedChannel& channel = page.group().channel(0);
    QSignalSpy notes(&recorded.app, &CDunmarrowApp::note);
    QVERIFY(recorded.find(recorded.cameras.front().PUID));
    recorded.press(CToolbarPlayBack::Play);
    QTRY_COMPARE_WITH_TIMEOUT(channel.state(), RecordedChannel::State::Playing, firstPicture);

    recorded.press(CToolbarPlayBack::Snapshot);
    QTRY_COMPARE(notes.size(), 1);
    QCOMPARE(notes.first().at(0).value<NoteKind>(), NoteKind::Snapshot);
    QVERIFY(!QImage(notes.takeFirst().at(1).toString()).isNull());

    const CPngButton* button = page.bar().button(CToolbarPlayBack::Clip);
    recorded.press(CToolbarPlayBack::Clip);
    const auto isSaving = [&app = recorded.app] {
        return !app.deliveries.names(Deliveries::End::Session).isEmpty();
    };
    QVERIFY(button->IsSelected() && isSaving());
    const QString path = channel.clip();
    const QDateTime begin = page.group().time();
    QTRY_VERIFY(page.group().time() > begin.addSecs(2));
    recorded.press(CToolbarPlayBack::Clip);
    QTRY_COMPARE(notes.size(), 1);
    QVERIFY(notes.takeFirst().at(1).toString().startsWith(LoadText(240)));
    QVERIFY(!button->IsSelected() && !isSaving() && QFileInfo(path).size() > 10'000);

    // One that can't be written is told of, not called saved.
    const QString folder = std::exchange(recorded.app.settings.CutRecord, u"/dev/null"_s);
    recorded.press(CToolbarPlayBack::Clip);
    QTRY_COMPARE(recorded.app.failures.unread().size(), 1);
    QVERIFY(recorded.app.failures.unread()[0].text().contains(LoadText(1516)) && !button->IsSelected());

    // One that ends with the page, too, is told as its camera's.
    recorded.app.settings.CutRecord = folder;
    recorded.press(CToolbarPlayBack::Clip);
    QVERIFY(QDir(QFileInfo(channel.clip()).path()).removeRecursively());
    page.ClosePage();
    QTRY_COMPARE(recorded.app.failures.unread().size(), 2);
    QCOMPARE(recorded.app.failures.unread()[1].subject(), recorded.cameras.front().GUName);
}

void PlaybackTest::downloadsSayHowTheyEnd()
{
    Recorded recorded;
    QVERIFY(recorded.find(recorded.cameras.front().PUID));
    recorded.press(CToolbarPlayBack::Download);
    auto dialog = recorded.page.findChild<CRecFileDownDlg*>();
    const auto times = dialog->findChildren<QDateTimeEdit*>(); // from, to
    const auto says = [dialog](quint32 text) {
        return std::ranges::any_of(dialog->findChildren<QLabel*>(),
                                   [text](const QLabel* label) { return label->text() == LoadText(text); });
    };
    const auto start = [dialog] {
        for (QPushButton* button : dialog->findChildren<QPushButton*>()) {
            if (button->text() == LoadText(717))
                button->click();
        }
    };
    const QDateTime begin = times[0]->dateTime();
    times[1]->setDateTime(begin);
    start();
    QVERIFY(says(729) && !dialog->download().isRunning());
    times[1]->setDateTime(begin.addSecs(20));
    start();
    QVERIFY(dialog->download().isRunning());
    QCOMPARE(recorded.app.deliveries.names(Deliveries::End::Session).size(), 1);
    QTRY_VERIFY_WITH_TIMEOUT(says(1518), 20'000);
    QDir folder(recorded.app.settings.DownRecord + u'/' + recorded.cameras.front().GUName);
    QCOMPARE(folder.entryList(QDir::Files).size(), 1);

    // A failure is told even when the dialog was closed: the folder goes before the first file is made.
    recorded.platform.stallRecordings(true);
    start();
    dialog->close();
    recorded.press(CToolbarPlayBack::Download); // to see how far it is
    dialog->close();
    QVERIFY(folder.removeRecursively());
    recorded.platform.stallRecordings(false);
    QTRY_COMPARE_WITH_TIMEOUT(recorded.app.failures.unread().size(), 1, 60'000);
    QVERIFY(recorded.app.failures.unread()[0].text().contains(LoadText(1519)));
}

void PlaybackTest::windowsWithoutACameraAreEmptied()
{
    Recorded recorded;
    std::map<size_t, DeviceId> vehicles; // by their cameras
    for (const VideoRequest& camera : recorded.cameras)
        vehicles[recorded.page.left().cameras(camera).size()] = camera.PUID;
    if (vehicles.size() < 2)
        QSKIP("all vehicles have as many cameras");
    const auto shown = [&recorded] {
        size_t count = 0;
        for (int i = 0; i < RecordGroup::Size; ++i)
            count += recorded.page.grid().GetGridWindow(i)->isPlaying();
        return count;
    };
    CMngPlayBack& grid = recorded.page.grid();
    for (const auto& [cameras, vehicle] : {*vehicles.rbegin(), *vehicles.begin()}) {
        recorded.open(vehicle);
        QTRY_COMPARE_WITH_TIMEOUT(shown(), cameras, 10'000);
        QVERIFY(!grid.isOneWindow() && grid.GetSelectedWindow()->isPlaying());
        grid.ShowOneWindow(int(cameras) - 1); // which the next vehicle does not have
    }
}

void PlaybackTest::windowsBelongToCameras()
{
    Recorded recorded;
    CPagePlayback& page = recorded.page;
    const VideoRequest device = recorded.cameras.front();
    const std::vector<VideoRequest> cameras = page.left().cameras(device);
    QVERIFY(cameras.size() > 1);
    auto channels = page.left().findChild<CCheckComboBox*>();
    channels->setChecked(0, false);
    const auto firstWindow = [&page] {
        return page.grid().GetGridWindow(0)->findChild<PlayerSurface*>()->grab().toImage();
    };
    const QImage withAdvice = firstWindow();
    QVERIFY(recorded.find(device.PUID));
    QVERIFY(firstWindow() != withAdvice); // on how to open what is open now
    for (size_t i = 0; i < cameras.size(); ++i)
        QCOMPARE(page.grid().GetGridWindow(int(i))->GetVideoRequest().GUID, i ? cameras[i].GUID : DeviceId());
    QCOMPARE(page.grid().selectedIndex(), 1);

    // There is nothing to keep of the one without.
    recorded.press(CToolbarPlayBack::Play);
    const auto areEnabled = [&page](bool enabled) {
        return std::ranges::all_of(
            std::array{CToolbarPlayBack::Snapshot, CToolbarPlayBack::Clip, CToolbarPlayBack::Download},
            [&](auto command) { return page.bar().button(command)->isEnabled() == enabled; });
    };
    QVERIFY(areEnabled(true));
    page.grid().SelectWindow(0);
    QVERIFY(areEnabled(false));
    recorded.press(CToolbarPlayBack::Stop);

    QString said;
    const auto answer = showMessage.provide([&said](const QString& text, const QString&, MessageKind) {
        said = text;
        return true;
    });
    channels->setAllChecked(false);
    recorded.open(device.PUID);
    showMessage.provide(answer);
    QCOMPARE(said, LoadText(2591));
}

void PlaybackTest::failuresAreToldAndAskedAgain()
{
    Recorded recorded;
    recorded.platform.reply("VodServerQueryReq", {.code = 4});
    recorded.open(recorded.cameras.front().PUID);
    const auto says = [&recorded](quint32 text) {
        for (const QLabel* label : recorded.page.left().findChildren<QLabel*>()) {
            if (label->isVisible() && label->text() == LoadText(text))
                return true;
        }
        return false;
    };
    QTRY_VERIFY(says(277));
    recorded.platform.reply("VodServerQueryReq", {}, 0);
    recorded.page.left().OpenSelected();
    QTRY_COMPARE_WITH_TIMEOUT(recorded.page.group().state(), RecordGroup::State::Ready, firstPicture);
    QVERIFY(!says(277));
}

void PlaybackTest::camerasPlayBesideTheMap()
{
    Recorded recorded(8);
    CMapDlgPlayBack window(recorded.app, nullptr);
    const auto fewest = std::ranges::min_element(recorded.cameras, {}, [&](const VideoRequest& camera) {
        return recorded.page.left().cameras(camera).size();
    });
    const auto device = recorded.app.devices.GetDeviceNode(fewest->PUID);
    window.SetChannel(device->device);
    const QDateTime morning = PlatformDay::at(recorded.yesterday, QTime(10, 0));
    window.PlayRecords(morning);
    QTRY_VERIFY_WITH_TIMEOUT(window.isVisible(), 10'000);
    QCOMPARE(window.width(), 240 * window.windowCount());
    RecordGroup& group = window.group();
    QTRY_VERIFY_WITH_TIMEOUT(group.time() > morning.addSecs(1), firstPicture);
    // The time above the pictures goes on, too.
    EventCount paints(QEvent::Paint);
    window.findChild<CDlgPlayBack*>()->installEventFilter(&paints);
    QTRY_VERIFY(paints.count >= 2);
    window.PlayRecords(morning.addSecs(3600));
    QTRY_VERIFY_WITH_TIMEOUT(group.time() > morning.addSecs(3601), firstPicture);
    window.PlayRecords(morning.addSecs(-3600)); // earlier than the first pick
    const RecordedChannel& camera = group.channel(0);
    QTRY_VERIFY_WITH_TIMEOUT(camera.playedTime().isValid() && camera.playedTime() < morning, firstPicture);
    const QDateTime dayBefore = PlatformDay::at(recorded.yesterday.addDays(-1), QTime(10, 0));
    window.PlayRecords(dayBefore);
    QTRY_VERIFY_WITH_TIMEOUT(camera.playedTime().date() == dayBefore.date(), 10'000);

    window.SetChannel(device->device); // the same vehicle goes on
    QVERIFY(window.isVisible());
    window.SetChannel({});
    QVERIFY(!window.isVisible());
    QCOMPARE(group.state(), RecordGroup::State::Empty);
}

void PlaybackTest::aDriveIsListed()
{
    GpsList list([](double lng, double) { return QString::number(lng); });
    list.setHeadings(u"No.,1;Time,1;Heading,1;Speed,1;Position,1;Mileage,1;Address,1;"_s);
    const QDateTime begin = PlatformTime::parse(u"2026-03-08 23:59:58"_s);
    std::vector<PuGpsInfo_t> drive(4);
    for (size_t i = 0; i < drive.size(); ++i) {
        drive[i].time = PlatformTime::toMicroseconds(begin.addSecs(2 * qint64(i))) + 300'000;
        drive[i].lng = double(i);
        drive[i].status = i == 1 ? 'V' : 'A';
    }
    list.add(drive);
    QCOMPARE(list.index(1, 1).data().toString(), u"2026-03-09 00:00:00"_s); // whatever the zone here
    for (const auto& [seconds, row] : {std::pair(-1, -1), {0, 0}, {1, 0}, {2, 1}, {100, 3}})
        QCOMPARE(list.rowAt(begin.addSecs(seconds).toUTC()), row);
    list.addresses().start();
    QTRY_COMPARE(list.index(3, 6).data().toString(), u"3"_s);
    QCOMPARE(list.index(1, 6).data().toString(), LoadText(42)); // it did not know where it was

    // A clock that was wrong once, or for a moment, changes nothing for the others.
    const auto later = [&begin](int seconds) {
        PuGpsInfo_t position;
        position.time = PlatformTime::toMicroseconds(begin.addSecs(seconds));
        return position;
    };
    constexpr int year = 365 * 86400;
    list.add({later(10), later(-50 * 365 * 86400), later(11), later(year), later(year + 1)});
    list.add({later(12), later(13), later(14)});
    for (const auto& [seconds, row] : {std::pair(3, 1), {10, 4}, {11, 6}, {12, 9}, {14, 11}})
        QCOMPARE(list.rowAt(begin.addSecs(seconds)), row);
}

void PlaybackTest::alarmsAndLocksOfADriveAreListed()
{
    Home home;
    CDunmarrowApp app;
    app.settings.clientMode = ClientMode::Locks;
    CChildView view;
    addPages(view, app);
    view.show();
    view.ShowPage(CPage::RecordPlayback);
    auto pane = view.findChild<CBottomPlayBack*>();
    const auto tab = [pane](quint32 text) {
        for (CPngButton* button : pane->findChildren<CPngButton*>()) {
            if (button->text() == LoadText(text))
                return button;
        }
        return static_cast<CPngButton*>(nullptr);
    };
    const quint32 alarmTab = 1394, lockTab = 1120;
    QVERIFY(!tab(alarmTab)->isHidden() && !tab(lockTab)->isHidden());

    PuGpsInfo_t gps;
    gps.time = driveBegin;
    const qint64 later = driveBegin + 60'000'000;
    QByteArray locks(72, '\0');
    locks[20] = 1;          // sealed
    locks[24] = 1;          // the first closed
    locks[24 + 4 * 11] = 2; // the last open
    ByteWriter lockFrame;
    lockFrame.write(QByteArray("\0\0\0L", 4));
    lockFrame.write(quint32(locks.size()));
    lockFrame.write(later);
    lockFrame.write(locks);
    const QByteArray forced = block(108, QByteArray(1, 4) + QByteArray(71, '\0'));
    const QByteArray unknown = block(108, QByteArray(1, 99) + QByteArray(71, '\0'));
    pane->addRecords({positionFrame(gps), parkedFrame(gps), alarmFrame(later, forced),
                      alarmFrame(later, unknown), lockFrame.bytes(), lockFrame.bytes().chopped(1)});
    QCOMPARE(pane->positions().rowCount(), 1);

    auto lists = pane->findChildren<CSortListCtrl*>();
    std::ranges::sort(lists, {}, &QTreeWidget::columnCount); // of alarms, of locks
    const auto rows = [&lists](int list) {
        QStringList texts;
        for (int row = 0; row < lists[list]->topLevelItemCount(); ++row) {
            for (int column = 0; column < lists[list]->columnCount(); ++column)
                texts << lists[list]->topLevelItem(row)->text(column);
        }
        return texts;
    };
    const QStringList alarms{u"1"_s, u"2026-03-18 12:00:00"_s, LoadText(540),
                             u"2"_s, u"2026-03-18 12:01:00"_s, LoadText(569)};
    QCOMPARE(rows(0), alarms);
    QStringList states{u"1"_s, u"2026-03-18 12:01:00"_s, LoadText(104), LoadText(113)};
    states += QStringList(10, LoadText(99));
    states += LoadText(112);
    QCOMPARE(rows(1), states);
    pane->ReloadTexts();
    QCOMPARE(rows(0) + rows(1), alarms + states);

    QSignalSpy chosen(pane, &CBottomPlayBack::timeChosen);
    const auto click = [&lists](int list, int row) {
        const QPoint place = lists[list]->visualItemRect(lists[list]->topLevelItem(row)).center();
        QTest::mouseClick(lists[list]->viewport(), Qt::LeftButton, {}, place);
        return place;
    };
    tab(alarmTab)->click();
    click(0, 1);
    QCOMPARE(chosen.size(), 1);
    QCOMPARE(chosen[0][0].toDateTime(), PlatformTime::fromMicroseconds(later));

    // Where the locks were, for as long as the page is there.
    const auto detail = view.findChild<CLockAlarmDetail*>();
    tab(lockTab)->click();
    const QPoint place = click(1, 0);
    QVERIFY(!detail->isVisible());
    QTest::mouseDClick(lists[1]->viewport(), Qt::LeftButton, {}, place);
    QVERIFY(detail->isVisible());
    view.ShowPage(CPage::Live);
    QVERIFY(!detail->isVisible());

    pane->ShowTrackTab(false);
    QVERIFY(tab(lockTab)->isHidden() && !tab(lockTab)->IsSelected());
    pane->ResetContent();
    QVERIFY(rows(0).isEmpty() && rows(1).isEmpty() && !pane->positions().rowCount());

    // Other editions know nothing of locks.
    app.settings.clientMode = ClientMode::Ordinary;
    pane->ShowTrackTab(true);
    QVERIFY(!tab(alarmTab)->isHidden() && tab(lockTab)->isHidden());
}

QTEST_MAIN(PlaybackTest)
#include "tst_playback.moc"
