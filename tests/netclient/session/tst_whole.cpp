#include <set>

#include <QDir>

#include "demo/demo_platform.h"
#include "netclient/services/devices.h"
#include "netclient/session/video.h"
#include "support/base/files.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
#if defined(LONG_RUN) // of bench/netclient
constexpr int vehicles = 20'000, failures = 12;
#elif defined(__SANITIZE_THREAD__)
constexpr int vehicles = 2'000, failures = 3;
#else
constexpr int vehicles = 5'000, failures = 3;
#endif

/// Threads of the library that still run.
int threadCount()
{
    int count = 0;
    const QDir tasks(u"/proc/self/task"_s);
    for (const QString& task : tasks.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        count += readFile(tasks.filePath(task + u"/comm"_s)) == "Kestrilo\n";
    return count;
}
} // namespace

/// A day in a few seconds: a large fleet, all its positions, a wall of video, and a server that fails again
/// and again.
class WholeTest : public Test
{
    Q_OBJECT

private slots:
    void aDayOfWork();

private:
    size_t takePositions(std::set<DeviceId>& seen)
    {
        while (const auto position = GetGpsInfo(*instance))
            seen.insert(position->PUID);
        return seen.size();
    }
    void loadTree(const QString& id = {}, DeviceNodeKind kind = DeviceNodeKind::Domain);

    const Home home;
    std::unique_ptr<LibInstance> instance;
    int devices = 0;
    std::vector<VideoRequest> cameras; ///< on line, all with the same view: the platform has to draw only one
};

void WholeTest::loadTree(const QString& id, DeviceNodeKind kind)
{
    const auto nodes = GetDeviceList(*instance, id, kind);
    for (const DEVICE_NODE& node : *nodes) {
        const bool isRoot = id.isEmpty() && &node == &nodes->front();
        if (node.kind == DeviceNodeKind::Device)
            ++devices;
        else if (node.kind == DeviceNodeKind::Channel && node.device.isVideo() && node.device.State &&
                 node.device.GUID.channelNumber() == 2)
            cameras.push_back(node.device);
        else if (node.kind == DeviceNodeKind::Area)
            loadTree(node.AreaID, node.kind);
        else if (node.kind == DeviceNodeKind::Domain && !isRoot)
            loadTree(node.DomainID, node.kind);
    }
}

void WholeTest::aDayOfWork()
{
    constexpr int streams = 25;
    DemoPlatform platform({.vehicles = vehicles});
    instance = InitilLibInstance();
    SetCmdTimeOut(*instance, 15s);
    QVERIFY(RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, u"demo"_s).signedIn);
    loadTree();
    QVERIFY(devices >= vehicles);

    std::atomic<int> frames = 0;
    std::vector<VideoHandle> windows;
    for (size_t i = 0; i < streams; ++i) {
        cameras[i].Transport = i % 2 ? MediaTransport::Tcp : MediaTransport::Udp;
        windows.push_back(
            CreateVideoInstance(*instance, cameras[i], [&frames](const QByteArray&) { ++frames; }));
        QCOMPARE(Reconnect(windows.back()), KestriloResult::Ok);
    }
    QTRY_COMPARE(threadCount(), streams + 1);              // a new thread has no name yet
    QTRY_VERIFY_WITH_TIMEOUT(frames > 2 * streams, 20000); // the platform draws them first

    // Positions of the whole fleet, and in the middle of them the server ends, again and again.
    for (int run = 0; run < failures; ++run) {
        QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms | NotifyPositions), KestriloResult::Ok);
        for (int second = 0; second < 4; ++second)
            platform.pushPositions();
        std::set<DeviceId> seen;
        QTRY_VERIFY_WITH_TIMEOUT(takePositions(seen) > vehicles / 2, 20000);
        platform.stop();
        platform.start();
        for (const int kind : {AlarmKind::ConnectionLost, AlarmKind::ConnectionRegained}) {
            std::optional<AlarmInfo> notice;
            QTRY_VERIFY(notice || (notice = GetAlarmInfo(*instance)));
            QCOMPARE(notice->kind, kind);
            Clock::advance(1s); // the pause before the next login; the first time it is waited for
        }
    }

    // The videos ended with the server, and come back.
    for (const VideoHandle& window : windows)
        QCOMPARE(Reconnect(window), KestriloResult::Ok);
    const int before = frames;
    QTRY_VERIFY(frames > before + streams);

    instance.reset();
    QTRY_COMPARE(threadCount(), 0); // the system lists an ended one for a moment
    QTRY_COMPARE(platform.streamCount(), 0);
    QTRY_COMPARE(platform.signedIn(), 0);
}

QTEST_MAIN(WholeTest) // the platform draws its pictures
#include "tst_whole.moc"
