// Recordings of a vehicle's cameras, from the platform to the windows and into files.

#include <QGuiApplication>
#include <QSignalSpy>
#include <QTemporaryDir>

#include "demo/demo_platform.h"
#include "program/state/record_download.h"
#include "program/state/record_group.h"
#include "support/base/files.h"
#include "support/player/play_wnd.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using State = RecordedChannel::State;

namespace {

/// Yesterday at a time of the platform's calendar.
QDateTime at(const char* time)
{
    const QString day = PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s);
    return PlatformTime::parse(day + QString::fromLatin1(time));
}

/// An operator with three cameras of the first vehicle in the windows of a group.
struct Client
{
    Client()
    {
        RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s,
                     QString::fromLatin1(DemoPlatform::Password));
        for (int i = 0; i < 3; ++i) {
            VideoRequest camera;
            camera.PUID = DeviceId(platform.devices().front().PUID);
            camera.GUID = camera.PUID.channel(("00" + std::to_string(i + 1)).c_str());
            camera.DomainID = u"d"_s;
            camera.UserRight = 0xFFFF;
            cameras.push_back(camera);
        }
        const auto servers = VodServerQuery(*instance, cameras.front());
        if (servers && !servers->empty())
            place = servers->front();
    }

    /// Half a minute from eight o'clock on.
    void assign(RecordGroup& group, int seconds = 30)
    {
        for (int i = 0; i < 3; ++i) {
            windows[size_t(i)].setSize({320, 180});
            windows[size_t(i)].setShown(true);
            group.channel(i).setWindow(&windows[size_t(i)]);
            group.channel(i).assign({cameras[size_t(i)],
                                     VodResult::Ok,
                                     {{at("08:00:00"), at("08:00:00").addSecs(seconds), 1, 0}}},
                                    place);
        }
    }

    DemoPlatform platform{{.alarmsADay = 0}};
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
    std::vector<VideoRequest> cameras;
    RecordPlace place;
    std::array<VxPlayWnd, 3> windows;
};

bool areAll(RecordGroup& group, State state)
{
    for (int i = 0; i < 3; ++i) {
        if (group.channel(i).state() != state)
            return false;
    }
    return true;
}

} // namespace

class RecordGroupTest : public Test
{
    Q_OBJECT

private slots:
    void playsTogether();
    void refusalsLeaveItReady();
    void oneSilentCameraHoldsUpNobody();
    void goesOnAfterAnOutage();
    void downloadsAreWhole();
    void downloadsTellWhatWentWrong();

private:
    const Home home;
};

void RecordGroupTest::playsTogether()
{
    Client client;
    RecordGroup group(*client.instance);
    QCOMPARE(group.state(), RecordGroup::State::Empty);
    client.assign(group);
    QCOMPARE(group.state(), RecordGroup::State::Ready);
    group.play();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 20000);
    QTRY_VERIFY(group.time() > at("08:00:00"));

    group.pause();
    group.seek(at("08:00:25"));
    QCOMPARE(group.state(), RecordGroup::State::Playing);
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing) && group.time() > at("08:00:25"), 20000);
    for (int i = 0; i < 3; ++i) {
        QVERIFY(client.windows[size_t(i)].hasPicture());
        QVERIFY(std::abs(group.channel(i).playedTime().msecsTo(group.time())) < 2000);
    }

    QSignalSpy ended(&group, &RecordGroup::ended);
    group.setMode(VxPlayMode::EightTimes);
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
    QCOMPARE(group.state(), RecordGroup::State::Ready);
    QCOMPARE(group.mode(), VxPlayMode::Normal);
    QVERIFY(areAll(group, State::Ready));
}

void RecordGroupTest::refusalsLeaveItReady()
{
    Client client;
    client.platform.reply("VodOpenReq", {.code = 4}, 3);
    RecordGroup group(*client.instance);
    client.assign(group);
    group.play();
    QTRY_COMPARE_WITH_TIMEOUT(group.state(), RecordGroup::State::Ready, 20000);
    QVERIFY(areAll(group, State::Failed));
    QCOMPARE(group.channel(0).failure(), VodResult::NoRight);
    group.play(); // the right was given back meanwhile
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 20000);
}

void RecordGroupTest::oneSilentCameraHoldsUpNobody()
{
    Client client;
    RecordGroup group(*client.instance);
    client.assign(group, 600);
    client.platform.stallRecordings(true, client.cameras[1].GUID.text());
    group.play();
    QTRY_COMPARE_WITH_TIMEOUT(group.channel(1).state(), State::Waiting, 20000);
    QTRY_VERIFY_WITH_TIMEOUT(group.time() > at("08:00:01"), 20000);
    client.platform.stallRecordings(false, client.cameras[1].GUID.text());
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 30000);
}

void RecordGroupTest::goesOnAfterAnOutage()
{
    Client client;
    RecordGroup group(*client.instance);
    client.assign(group, 600);
    group.play();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 20000);
    client.platform.stop();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Lost), 20000);
    QTest::qWait(4000); // what had arrived is played
    const QDateTime stopped = group.time();
    QTest::qWait(500);
    QCOMPARE(group.time(), stopped);
    client.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 40000);
    QVERIFY(group.time() < stopped.addSecs(10));
}

void RecordGroupTest::downloadsAreWhole()
{
    Client client;
    const QTemporaryDir folder;
    RecordDownload download(*client.instance);
    QSignalSpy ended(&download, &RecordDownload::ended);
    const auto save = [&](const char* name, int limit) {
        ended.clear();
        return download.start({client.cameras[0], client.place, at("08:00:00"), at("08:02:00"), limit,
                               folder.filePath(QString::fromLatin1(name)), u"264"_s, VxPlayFileType::H264});
    };
    const auto content = [&](const char* name) {
        QByteArray all;
        int files = 0;
        for (const QString& file : QDir(folder.path()).entryList({QString::fromLatin1(name) + u"(*.264"_s})) {
            all += *readFile(folder.filePath(file));
            ++files;
        }
        return std::pair(files, all);
    };
    QVERIFY(save("whole", 1000));
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 60000);
    QCOMPARE(ended[0][0].value<RecordDownload::End>(), RecordDownload::End::Complete);
    const auto [one, whole] = content("whole");
    QCOMPARE(one, 1);
    QVERIFY(whole.size() > 2 << 20);

    // Cut again and again, and split: the same bytes.
    client.platform.slowRecordings(2 << 20);
    QVERIFY(save("split", 1));
    for (int cut = 0; cut < 5 && ended.isEmpty(); ++cut) {
        QTest::qWait(150);
        client.platform.cutRecordings();
    }
    client.platform.slowRecordings(0);
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 60000);
    const auto [several, parts] = content("split");
    QVERIFY(several >= 2);
    QVERIFY(parts == whole);
}

void RecordGroupTest::downloadsTellWhatWentWrong()
{
    Client client;
    const QTemporaryDir folder;
    RecordDownload download(*client.instance);
    QSignalSpy ended(&download, &RecordDownload::ended);
    RecordDownload::Order order{
        client.cameras[0],       client.place, at("08:00:00"),      at("08:00:10"), 50,
        u"/proc/nowhere/file"_s, u"264"_s,     VxPlayFileType::H264};
    const auto how = [&] { return ended.takeFirst()[0].value<RecordDownload::End>(); };
    QVERIFY(download.start(order));
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
    QCOMPARE(how(), RecordDownload::End::NotWritten);

    order.path = folder.filePath(u"file"_s);
    order.from = order.from.addYears(-1);
    order.to = order.to.addYears(-1);
    QVERIFY(download.start(order));
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
    QCOMPARE(how(), RecordDownload::End::Nothing);

    client.platform.reply("VodOpenReq", {.code = 4}, 1);
    QVERIFY(download.start(order));
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
    QCOMPARE(how(), RecordDownload::End::Failed);

    order.limit = 0;
    QVERIFY(!download.start(order));
}

QTEST_MAIN(RecordGroupTest)
#include "tst_record_group.moc"
