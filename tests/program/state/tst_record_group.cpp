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

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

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

/// How many pictures a player finds in a file; -1 when one of them is damaged.
int countPictures(const QString& path)
{
    AVFormatContext* file = nullptr;
    if (avformat_open_input(&file, path.toUtf8().constData(), nullptr, nullptr) < 0)
        return -1;
    AVCodecContext* decoder = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264));
    decoder->err_recognition = AV_EF_EXPLODE;
    decoder->thread_count = 0; // as many as there are processors
    AVPacket* packet = av_packet_alloc();
    AVFrame* picture = av_frame_alloc();
    int count = 0;
    bool isWhole = avcodec_open2(decoder, nullptr, nullptr) == 0;
    for (bool isAtEnd = false; isWhole && !isAtEnd;) {
        isAtEnd = av_read_frame(file, packet) < 0;
        isWhole = avcodec_send_packet(decoder, isAtEnd ? nullptr : packet) == 0;
        while (avcodec_receive_frame(decoder, picture) == 0) {
            isWhole = isWhole && picture->decode_error_flags == 0;
            ++count;
        }
        av_packet_unref(packet);
    }
    av_frame_free(&picture);
    av_packet_free(&packet);
    avcodec_free_context(&decoder);
    avformat_close_input(&file);
    return isWhole ? count : -1;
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
    void goesOnAfterAnHoursPause();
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
        QTRY_VERIFY(client.windows[size_t(i)].hasPicture());
        QTRY_VERIFY(std::abs(group.channel(i).playedTime().msecsTo(group.time())) < 2000);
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
    QSignalSpy regained(&group.channel(0), &RecordedChannel::regained);
    client.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 40000);
    QVERIFY(!regained.isEmpty());
    QVERIFY(group.time() < stopped.addSecs(10));
}

void RecordGroupTest::goesOnAfterAnHoursPause()
{
    Client client;
    RecordGroup group(*client.instance);
    client.assign(group, 600);
    group.play();
    QTRY_VERIFY_WITH_TIMEOUT(areAll(group, State::Playing), 20000);
    QTest::qWait(500);
    group.pause();
    const QDateTime stopped = group.time();
    // The players are full by now, and their streams wait.
    QTest::qWait(1000);
    Clock::advance(1h);
    QTest::qWait(500);
    QCOMPARE(group.time(), stopped);
    const QDateTime shown = group.channel(0).playedTime();
    QVERIFY(qAbs(shown.msecsTo(stopped)) <= 100);

    group.play();
    QTRY_VERIFY(group.channel(0).playedTime() > shown);
    QVERIFY(group.channel(0).playedTime() < shown.addSecs(2));
    // Beyond what the players had: the streams go on as well.
    QTRY_VERIFY_WITH_TIMEOUT(group.time() > stopped.addSecs(6), 30000);
    QVERIFY(areAll(group, State::Playing));
}

void RecordGroupTest::downloadsAreWhole()
{
    Client client;
    const QTemporaryDir folder;
    RecordDownload download(*client.instance);
    QSignalSpy ended(&download, &RecordDownload::ended);
    const auto save = [&](const char* name, int limit) {
        ended.clear();
        return download.start({client.cameras[0], client.place, at("08:00:00"), at("08:10:00"), limit,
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

    // Cut again and again, and split: the same bytes, and each part can be played alone.
    client.platform.slowRecordings(16 << 20);
    QVERIFY(save("split", 3));
    for (int cut = 1; cut <= 20; ++cut) {
        QTRY_VERIFY_WITH_TIMEOUT(download.percent() >= cut * 4, 20000);
        client.platform.cutRecordings();
    }
    client.platform.slowRecordings(0);
    QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 60000);
    const auto [several, parts] = content("split");
    QVERIFY(several >= 3);
    QVERIFY(parts == whole);
    int pictures = 0;
    for (const QString& file : QDir(folder.path()).entryList({u"split(*.264"_s})) {
        const int its = countPictures(folder.filePath(file));
        QVERIFY2(its > 0, qPrintable(file));
        pictures += its;
    }
    QCOMPARE(pictures, 600 * 25);

    // The second of a span gets a number, whatever the camera is called.
    for (int i = 0; i < 2; ++i) {
        ended.clear();
        QVERIFY(download.start({client.cameras[0], client.place, at("08:00:00"), at("08:00:02"), 50,
                                folder.filePath(u"50%1 open/a"_s), u"264"_s, VxPlayFileType::H264}));
        QTRY_COMPARE_WITH_TIMEOUT(ended.size(), 1, 20000);
        QCOMPARE(ended[0][0].value<RecordDownload::End>(), RecordDownload::End::Complete);
    }
    const QDir twice(folder.filePath(u"50%1 open"_s));
    QCOMPARE(twice.entryList({u"a(*080000).264"_s, u"a(*080000-001).264"_s}, QDir::Files).size(), 2);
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
