// The record page with the track of a vehicle, alone and beside recordings.

#include <QCheckBox>
#include <QComboBox>
#include <QDropEvent>
#include <QMimeData>
#include <QPushButton>
#include <QSignalSpy>
#include <QTableView>
#include <QTimeEdit>

#include "mappage/gis_sorvan.h"
#include "program/controls/check_combo_box.h"
#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/playback/page_playback.h"
#include "program/playback/track_colours.h"
#include "program/state/track_colors.h"
#include "program/views/dragged_node.h"
#include "program/views/picture_surface.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using State = RecordGroup::State;

namespace {
/// The record page with an hour of yesterday chosen.
struct Tracked : Client
{
    Tracked() : Client({.vehicles = 9, .alarmsADay = 0})
    {
        page.resize(1200, 800);
        page.show();
        page.left().calendar().SetSelectedDate(yesterday);
        const auto times = page.left().findChildren<QTimeEdit*>();
        times[0]->setTime({10, 0});
        times[1]->setTime({11, 0});
    }

    DeviceId id(size_t vehicle) const { return DeviceId(platform.devices()[vehicle].PUID); }
    void open(size_t vehicle)
    {
        page.left().tree().select(id(vehicle).channel(DeviceId::Node));
        page.left().OpenSelected();
    }
    /// Drags a vehicle from the tree onto the map.
    void drop(size_t vehicle)
    {
        const DeviceId node = id(vehicle).channel(DeviceId::Node);
        page.left().tree().select(node);
        const std::unique_ptr<QMimeData> data(dragNode(node));
        QWidget* target = &page.track();
        while (!target->acceptDrops() && !target->isWindow())
            target = target->parentWidget();
        QDragEnterEvent enter({}, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        QCoreApplication::sendEvent(target, &enter);
        QDropEvent event({}, Qt::CopyAction, data.get(), Qt::LeftButton, {});
        if (enter.isAccepted())
            QCoreApplication::sendEvent(target, &event);
    }
    void press(CToolbarPlayBack::Command command) { page.bar().button(command)->click(); }
    QDateTime at(int hour, int minute) const { return PlatformDay::at(yesterday, QTime(hour, minute)); }
    int rows() { return page.bottom().positions().rowCount(); }
    /// The moment of the row that is marked.
    QDateTime marked()
    {
        const auto list = page.bottom().findChild<QTableView*>();
        return list->currentIndex().isValid() ? page.bottom().positions().time(list->currentIndex().row())
                                              : QDateTime();
    }

    const QDate yesterday = PlatformDay::today().addDays(-1);
    CPagePlayback page{app};
};
} // namespace

class TrackPageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void everythingShowsTheSameSecond();
    void theVehicleIsWhereThePicturesAre();
    void momentsWithoutVideoCanBeChosen();
    void recordingsGoOnWhereTheTrackIs();
    void aMomentThatIsStillToComeIsAwaited();
    void theMapBeginsWithThePlatformsArea();
    void anEmptyTrackIsTold();
    void wrongRangesAreRefused();
};

void TrackPageTest::initTestCase()
{
    qputenv("TZ", "America/New_York"); // the platform's calendar is another one
    tzset();
    Theme::apply();
}

void TrackPageTest::everythingShowsTheSameSecond()
{
    Tracked tracked;
    CDlgMngMapPlayback& track = tracked.page.track();
    QSignalSpy times(&track, &CDlgMngMapPlayback::timeChanged);
    tracked.drop(0);
    QTRY_COMPARE_WITH_TIMEOUT(tracked.rows(), 3600, 20'000);
    QCOMPARE(track.state(), State::Ready);
    const GIS_CAR_BASE& base = track.findChild<CGisSorvan*>()->player.GetVehicle().car.base;
    QCOMPARE(base.AreaName, tracked.app.devices.GetDeviceNode(tracked.id(0))->AreaName);
    QVERIFY(tracked.page.bottom().timeLine().GetSegmentCount(0) > 0);
    QCOMPARE(tracked.page.bottom().speedCurve().pointCount(), 3600u);
    tracked.press(CToolbarPlayBack::Play);
    QCOMPARE(track.state(), State::Playing);
    QCOMPARE(tracked.marked(), tracked.at(10, 0));
    QTRY_VERIFY(tracked.marked() > tracked.at(10, 0));

    // A click in the time line, and one in the list.
    CRecordTimeCtrl& line = tracked.page.bottom().timeLine();
    const int x = 90 + (line.width() - 90 - 18) * (10 * 60 + 40) / 1440;
    QTest::mouseClick(&line, Qt::LeftButton, {}, {x, line.height() - 10});
    QVERIFY(std::abs(tracked.marked().secsTo(tracked.at(10, 40))) < 200);
    emit tracked.page.bottom().timeChosen(tracked.at(10, 20));
    QCOMPARE(tracked.marked(), tracked.at(10, 20));
    QCOMPARE(times.last()[0].value<std::optional<QDateTime>>(), tracked.at(10, 20));

    tracked.press(CToolbarPlayBack::Pause);
    QCOMPARE(track.state(), State::Paused);
    const QDateTime paused = tracked.marked();
    QTest::qWait(1200);
    QCOMPARE(tracked.marked(), paused);
    // After its last position it ends, and can begin anew.
    emit tracked.page.bottom().timeChosen(tracked.at(12, 0));
    QTRY_COMPARE(track.state(), State::Ready);
    QVERIFY(!tracked.marked().isValid());
    tracked.page.ClosePage();
    QCOMPARE(track.state(), State::Empty);
    QCOMPARE(tracked.rows(), 0);
}

void TrackPageTest::theVehicleIsWhereThePicturesAre()
{
    Tracked tracked;
    CPagePlayback& page = tracked.page;
    page.SetMode(CPagePlayback::TrackAndRecordings);
    tracked.open(0);
    QTRY_COMPARE_WITH_TIMEOUT(page.group().state(), State::Ready, 20'000);
    QTRY_COMPARE_WITH_TIMEOUT(tracked.rows(), 3600, 20'000);
    QVERIFY(std::abs(page.track().width() - page.grid().width()) < 10);
    tracked.press(CToolbarPlayBack::Play);
    QTRY_VERIFY_WITH_TIMEOUT(page.group().time() > tracked.at(10, 0).addSecs(2), firstPicture);
    QVERIFY(std::abs(tracked.marked().secsTo(page.group().time())) <= 1);
    emit page.bottom().timeChosen(tracked.at(10, 30));
    QTRY_VERIFY_WITH_TIMEOUT(page.group().time() > tracked.at(10, 30).addSecs(1), firstPicture);
    QVERIFY(std::abs(tracked.marked().secsTo(page.group().time())) <= 1);

    // A map that was moved away stays there, until another moment is chosen.
    auto map = page.track().findChild<CGisSorvan*>();
    const auto isInView = [map] {
        return map->rect().contains(map->PJtoDev(map->BLtoPJ(map->player.GetVehicle().Place())).toPoint());
    };
    QVERIFY(isInView());
    map->ShowLevelInBL(map->GetCurLevel(), {100, 30});
    const qint64 before = map->player.GetTime();
    QTRY_VERIFY_WITH_TIMEOUT(map->player.GetTime() > before + 1'000'000, firstPicture);
    QVERIFY(!isInView());
    emit page.bottom().timeChosen(tracked.at(10, 10));
    QVERIFY(isInView());

    // Another search ends them only when the operator agrees.
    const auto answer =
        showMessage.provide([](const QString&, const QString&, MessageKind) { return false; });
    for (CPngButton* tab : page.findChildren<CPngButton*>()) {
        if (tab->text() == LoadText(1025))
            tab->click();
    }
    QVERIFY(page.HasOpenVideo());
    showMessage.provide(answer);
}

/// Nothing is recorded from 12:40 to 13:00, and after 22:00.
void TrackPageTest::momentsWithoutVideoCanBeChosen()
{
    Tracked tracked;
    CPagePlayback& page = tracked.page;
    page.SetMode(CPagePlayback::TrackAndRecordings);
    const auto window = page.grid().GetGridWindow(0)->findChild<PlayerSurface*>();
    const auto plays = [&page] { return page.group().channel(0).state() == RecordedChannel::State::Playing; };
    const auto search = [&tracked](QTime from, QTime to) {
        const auto times = tracked.page.left().findChildren<QTimeEdit*>();
        times[0]->setTime(from);
        times[1]->setTime(to);
        tracked.open(0);
        QTRY_COMPARE_WITH_TIMEOUT(tracked.page.group().state(), State::Ready, 20'000);
        QTRY_COMPARE_WITH_TIMEOUT(tracked.rows(), from.secsTo(to), 20'000);
    };
    search({12, 30}, {13, 10});
    emit page.bottom().timeChosen(tracked.at(13, 5));
    QTRY_VERIFY_WITH_TIMEOUT(plays(), firstPicture);
    const QDateTime chosen = tracked.at(12, 45);
    emit page.bottom().timeChosen(chosen);
    QTRY_VERIFY_WITH_TIMEOUT(page.group().time() > chosen.addSecs(3), firstPicture);
    QVERIFY(page.group().time() < chosen.addSecs(60));
    QVERIFY(std::abs(tracked.marked().secsTo(page.group().time())) <= 1);
    QCOMPARE(window->said(), LoadText(2590));
    QVERIFY(!window->pictures().hasPicture());
    emit page.bottom().timeChosen(tracked.at(13, 0).addSecs(-4));
    QTRY_VERIFY_WITH_TIMEOUT(plays(), firstPicture);
    QVERIFY(window->said().isEmpty() && page.group().time() < tracked.at(13, 1));

    // After the last recording the track goes on alone.
    tracked.press(CToolbarPlayBack::Stop);
    search({21, 50}, {22, 10});
    tracked.press(CToolbarPlayBack::Play);
    emit page.bottom().timeChosen(tracked.at(22, 5));
    QCOMPARE(page.track().state(), State::Playing);
    QVERIFY(!page.HasOpenVideo());
    QCOMPARE(tracked.marked(), tracked.at(22, 5));
    QCOMPARE(window->said(), LoadText(2590));
    tracked.press(CToolbarPlayBack::Stop);
    QVERIFY(window->said().isEmpty());
}

/// The vehicle's recorder tells late what it has, and the operator has not waited for it.
void TrackPageTest::recordingsGoOnWhereTheTrackIs()
{
    Tracked tracked;
    CPagePlayback& page = tracked.page;
    page.SetMode(CPagePlayback::TrackAndRecordings);
    const auto lists = page.left().findChildren<QComboBox*>();
    const auto location =
        std::ranges::find_if(lists, [](const QComboBox* list) { return list->itemText(0) == LoadText(265); });
    (*location)->setCurrentIndex(0);
    tracked.platform.reply("GetFileList", {.delay = 4s});
    tracked.open(0);
    QTRY_COMPARE_WITH_TIMEOUT(page.track().state(), State::Ready, 20'000);
    emit page.bottom().timeChosen(tracked.at(10, 20));
    QCOMPARE(page.track().state(), State::Playing);
    QTRY_COMPARE_WITH_TIMEOUT(page.group().state(), State::Playing, firstPicture);
    QVERIFY(std::abs(page.group().time().secsTo(tracked.at(10, 20))) < 30);
    QCOMPARE(page.track().state(), State::Ready); // the vehicle follows now
    QTRY_VERIFY(page.track().findChild<CGisSorvan*>()->player.ShowsVehicle());

    // Where nothing was recorded any more, the track goes on alone until recordings are chosen.
    page.SetMode(CPagePlayback::TrackAndRecordings);
    tracked.platform.reply("GetFileList",
                           {.delay = 4s,
                            .document = tracked.yesterday
                                            .toString(u"'<File><StartTime>'yyyy-MM-dd':10-00-00"
                                                      "</StartTime><EndTime>'yyyy-MM-dd':10-10-00"
                                                      "</EndTime><Type>1</Type></File>'"_s)
                                            .toLatin1()});
    tracked.open(0);
    QTRY_COMPARE_WITH_TIMEOUT(page.track().state(), State::Ready, 20'000);
    emit page.bottom().timeChosen(tracked.at(10, 20));
    QTRY_COMPARE_WITH_TIMEOUT(page.group().state(), State::Ready, 20'000);
    QCOMPARE(page.track().state(), State::Playing);
    tracked.press(CToolbarPlayBack::Pause);
    QCOMPARE(page.track().state(), State::Paused);
    emit page.bottom().timeChosen(tracked.at(10, 5));
    QCOMPARE(page.group().state(), State::Playing);
    QCOMPARE(page.track().state(), State::Ready);

    // No camera chosen: the track alone.
    page.SetMode(CPagePlayback::TrackAndRecordings);
    auto channels = page.left().findChild<CCheckComboBox*>();
    for (int camera = 1; camera < channels->count(); ++camera)
        channels->setChecked(camera, false);
    tracked.open(0);
    QTRY_COMPARE_WITH_TIMEOUT(page.track().state(), State::Ready, 20'000);
    tracked.press(CToolbarPlayBack::Play);
    QCOMPARE(page.track().state(), State::Playing);
}

void TrackPageTest::aMomentThatIsStillToComeIsAwaited()
{
    Tracked tracked;
    tracked.platform.slowRecordings(60'000);
    tracked.open(0);
    QTRY_COMPARE_WITH_TIMEOUT(tracked.page.track().state(), State::Ready, 20'000);
    QVERIFY(tracked.rows() < 3000);
    const CPngButton* exportButton = tracked.page.bar().button(CToolbarPlayBack::Export);
    QVERIFY(!exportButton->isEnabled()); // a file would end here
    emit tracked.page.bottom().timeChosen(tracked.at(10, 50));
    QCOMPARE(tracked.page.track().moment(), tracked.at(10, 50));
    QTest::qWait(1500); // it does not set out from the beginning
    QCOMPARE(tracked.page.track().moment(), tracked.at(10, 50));
    tracked.platform.slowRecordings(0);
    QTRY_VERIFY_WITH_TIMEOUT(tracked.page.track().moment() > tracked.at(10, 50), 20'000);
    QVERIFY(std::abs(tracked.marked().secsTo(tracked.at(10, 50))) < 30);
    QTRY_VERIFY(exportButton->isEnabled());
    QCOMPARE(tracked.rows(), 3600);
}

void TrackPageTest::theMapBeginsWithThePlatformsArea()
{
    Client client;
    CPagePlayback page(client.app);
    emit client.app.map.areaChosen({{}, {}, 0, 113.5, 22.2, 114.5, 22.9});
    page.resize(1200, 800);
    page.show();
    const auto map = page.track().findChild<CGisSorvan*>();
    QTRY_VERIFY(map->GetViewInBL().Width() < 5);
    QVERIFY(map->GetViewInBL().ContainRect({113.9, 22.5, 114.1, 22.6}));
}

void TrackPageTest::anEmptyTrackIsTold()
{
    Tracked tracked;
    QSignalSpy notes(&tracked.app, &CDunmarrowApp::note);
    tracked.open(8);
    QTRY_COMPARE_WITH_TIMEOUT(notes.size(), 1, 20'000);
    QVERIFY(notes[0][1].toString().endsWith(LoadText(1226)));
    QCOMPARE(tracked.page.track().state(), State::Empty);
    constexpr int building = 9; // after the vehicles
    tracked.open(building);
    const std::vector<Failure>& failures = tracked.app.failures.unread();
    QTRY_COMPARE_WITH_TIMEOUT(failures.size(), 1, 20'000);
    QCOMPARE(failures[0].text(), LoadText(2721));
}

void TrackPageTest::wrongRangesAreRefused()
{
    const Home home;
    ReadSysConfig();
    CDlgLocus dialog(nullptr);
    dialog.LoadColorSettings(ReadTrackColors());
    const auto ends = dialog.findChildren<QComboBox*>();
    const auto choose = [&ends](int end, int speed) {
        ends[end]->setCurrentIndex(speed / 10);
        emit ends[end]->activated(speed / 10);
    };
    const auto range = [&dialog](size_t band) {
        const auto its = dialog.SaveColorSettings().bands[band];
        return std::pair(its.from, its.to);
    };
    choose(0, 20); // above its high end
    QCOMPARE(range(0), std::pair(0, 0));
    choose(1, 10);
    QCOMPARE(range(0), std::pair(0, 10));
    choose(2, 0); // the second band now overlaps the first: tested at both ends
    QCOMPARE(range(1), std::pair(0, 0));
    choose(8, 100);
    QCOMPARE(range(4), std::pair(0, 0));
    choose(9, 200);
    QCOMPARE(range(4), std::pair(0, 0));

    for (QCheckBox* box : dialog.findChildren<QCheckBox*>()) {
        if (box->text() == LoadText(324))
            box->click();
    }
    const GIS_TRACK_SEGMENT colors = dialog.SaveColorSettings();
    QVERIFY(colors.bySpeed && colors.bands[2].enabled);
    QVERIFY(WriteTrackColors(colors));
    QVERIFY(ReadTrackColors().bands[2].enabled);
}

QTEST_MAIN(TrackPageTest)
#include "tst_track_page.moc"
