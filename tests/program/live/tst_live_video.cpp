#include <QSignalSpy>

#include "program/state/live_video.h"
#include "support/base/time.h"
#include "support/player/play_wnd.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;

namespace {
/// Counts the frames of a subscriber, and those that come when it has left.
struct Watcher
{
    std::atomic<int> frames = 0;
    std::atomic<bool> isGone = false;
    std::atomic<bool> calledAfterStop = false;

    void start(CVideoInstance& stream)
    {
        isGone = false;
        const auto count = [this] {
            ++frames;
            std::this_thread::sleep_for(1ms); // gives Stop a chance to come in between
            if (isGone)
                calledAfterStop = true;
        };
        stream.Start(this, {[count](const QByteArray&) { count(); }, count});
    }
    bool stop(CVideoInstance& stream)
    {
        const bool stopped = stream.Stop(this);
        isGone = true;
        return stopped;
    }
};
} // namespace

class LiveVideoTest : public Test
{
    Q_OBJECT

private slots:
    void windowsShareAStream();
    void nothingIsCalledAfterStop();
    void opensAsSoonAsItIsAllowed();
    void firstFrameMayComeLate();
    void leavingDoesNotWait();
    void comesBack_data();
    void comesBack();
    void asksAgainOnlyEveryFiveSeconds();
};

void LiveVideoTest::windowsShareAStream()
{
    Client client;
    Watcher first, second;
    auto stream = client.app.videos.GetVideoInstance(client.cameras[0]);
    first.start(*stream);
    QTRY_VERIFY_WITH_TIMEOUT(first.frames > 1, firstPicture);
    auto same = client.app.videos.GetVideoInstance(client.cameras[0]);
    QCOMPARE(same, stream);
    second.start(*same);
    QTRY_VERIFY(second.frames > 1);
    QCOMPARE(client.platform.streamCount(), 1);

    QVERIFY(first.stop(*stream));
    QVERIFY(!first.stop(*stream));
    stream.reset();
    const int before = second.frames;
    QTRY_VERIFY(second.frames > before);
    second.stop(*same);
    same.reset();
    QTRY_COMPARE(client.platform.streamCount(), 0);
}

void LiveVideoTest::nothingIsCalledAfterStop()
{
    Client client;
    const auto stream = client.app.videos.GetVideoInstance(client.cameras[0]);
    Watcher constant;
    constant.start(*stream);
    QTRY_VERIFY_WITH_TIMEOUT(constant.frames > 1, firstPicture);
    for (int round = 0; round < 40; ++round) {
        std::array<Watcher, 4> watchers;
        for (Watcher& watcher : watchers)
            watcher.start(*stream);
        QTRY_VERIFY(watchers[3].frames > 0);
        for (Watcher& watcher : watchers)
            watcher.stop(*stream);
        std::this_thread::sleep_for(2ms);
        QVERIFY(std::ranges::none_of(watchers,
                                     [](const Watcher& watcher) { return watcher.calledAfterStop.load(); }));
    }
    constant.stop(*stream);
}

void LiveVideoTest::opensAsSoonAsItIsAllowed()
{
    Client client;
    client.platform.reply("RealVideoStartReq", {.code = 4}, 1);
    client.platform.reply("StartMediaReq", {.code = 403}, 1);
    LiveVideo video(client.app.videos, client.cameras[0]);
    QCOMPARE(video.state(), LiveVideo::State::Opening);
    QTRY_COMPARE(video.state(), LiveVideo::State::Refused);
    QTRY_VERIFY(video.isRunning());
    QCOMPARE(client.platform.received("RealVideoStartReq").size(), 3); // the route is asked for each time
}

void LiveVideoTest::firstFrameMayComeLate()
{
    Client client;
    client.platform.stallStreams(true);
    LiveVideo video(client.app.videos, client.cameras[0]);
    QSignalSpy began(&video, &LiveVideo::began);
    QTRY_VERIFY(video.isRunning());
    QTest::qWait(2000); // it has looked for data once
    QCOMPARE(began.count(), 0);
    client.platform.stallStreams(false);
    QVERIFY(began.wait(firstPicture));
}

void LiveVideoTest::leavingDoesNotWait()
{
    Client client;
    client.platform.reply("StartMediaReq", {.silent = true}, 1);
    auto video = std::make_unique<LiveVideo>(client.app.videos, client.cameras[0]);
    QTRY_COMPARE(client.platform.received("StartMediaReq").size(), 1);
    LiveVideo other(client.app.videos, client.cameras[1]);
    const auto start = std::chrono::steady_clock::now();
    video.reset();
    QVERIFY(std::chrono::steady_clock::now() - start < 500ms);
    QTRY_VERIFY(other.isRunning());
    // The same channel opens anew, whatever became of the stream before.
    LiveVideo again(client.app.videos, client.cameras[0]);
    QTRY_VERIFY(again.isRunning());
}

void LiveVideoTest::comesBack_data()
{
    using Trouble = std::function<void(DemoPlatform&)>;
    QTest::addColumn<Trouble>("trouble");
    QTest::newRow("the media server is gone for ten seconds") << Trouble([](DemoPlatform& platform) {
        platform.stopMedia();
        QTest::qWait(10'000);
        platform.startMedia();
    });
    QTest::newRow("it refuses twice") << Trouble([](DemoPlatform& platform) {
        const size_t before = platform.received("StartMediaReq").size();
        platform.reply("StartMediaReq", {.code = 503}, 2);
        platform.endStreams();
        QTRY_COMPARE_WITH_TIMEOUT(platform.received("StartMediaReq").size(), before + 2, 15'000);
    });
    QTest::newRow("a hundred short cuts in a row") << Trouble([](DemoPlatform& platform) {
        for (int i = 0; i < 100; ++i) {
            platform.cutStreams();
            QTest::qWait(20);
        }
    });
}

void LiveVideoTest::comesBack()
{
    QFETCH(std::function<void(DemoPlatform&)>, trouble);
    Client client;
    VxPlayWnd window;
    window.setSize({320, 180});
    window.setShown(true);
    LiveVideo video(client.app.videos, client.cameras[0], &window);
    QTRY_VERIFY_WITH_TIMEOUT(window.hasPicture(), firstPicture);
    bool wasLost = false;
    connect(&video, &LiveVideo::stateChanged, this, [&] { wasLost |= !video.isRunning(); });

    trouble(client.platform);
    QVERIFY(window.hasPicture()); // the last one
    const qint64 last = VxPlayGetCurPlayedTime(video.player());
    QTRY_VERIFY_WITH_TIMEOUT(VxPlayGetCurPlayedTime(video.player()) > last && video.isRunning(), 8000);
    QVERIFY(wasLost);
}

void LiveVideoTest::asksAgainOnlyEveryFiveSeconds()
{
    Client client;
    const auto stream = client.app.videos.GetVideoInstance(client.cameras[0]);
    Watcher watcher;
    watcher.start(*stream);
    QTRY_VERIFY_WITH_TIMEOUT(watcher.frames > 1, firstPicture);
    QVERIFY(stream->RequestReconnect());
    QTRY_COMPARE(client.platform.received("StartMediaReq").size(), 2);
    Clock::advance(4000ms);
    QVERIFY(!stream->RequestReconnect());
    Clock::advance(1000ms);
    QVERIFY(QTest::qWaitFor([&stream] { return stream->RequestReconnect(); }));
    QTRY_COMPARE(client.platform.received("StartMediaReq").size(), 3);
    watcher.stop(*stream);
}

QTEST_MAIN(LiveVideoTest)
#include "tst_live_video.moc"
