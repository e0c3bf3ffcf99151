// What the client library carries, and the processor time its threads take for it: the device tree of a large
// fleet, its positions, and a wall of live video. The platform runs in the same process but is not counted.

#include <atomic>
#include <cstdio>
#include <ctime>
#include <map>
#include <mutex>
#include <thread>

#include <QGuiApplication>

#include "demo/demo_platform.h"
#include "netclient/services/devices.h"
#include "netclient/session/video.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using Seconds = std::chrono::duration<double>;

namespace {
// Processor time of the calling thread alone; sleeping adds nothing. Only the difference between
// two calls on the same thread is of use.
double threadTime()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

/// Processor time of every thread that looks in, from its first look to its last.
class Threads
{
public:
    // The first call of a thread enters its time as both first and last; later calls move only the
    // last. With looks at 0.2, 0.5 and 0.9 s the thread counts 0.7 s, and with a single look
    // nothing.
    void look()
    {
        const double now = threadTime();
        std::lock_guard lock(mutex);
        auto& [first, last] = times.try_emplace(std::this_thread::get_id(), now, now).first->second;
        last = now;
    }
    double total() const
    {
        double sum = 0;
        for (const auto& [thread, time] : times)
            sum += time.second - time.first;
        return sum;
    }

private:
    std::mutex mutex;
    std::map<std::thread::id, std::pair<double, double>> times;
};

/// Takes every camera on line, and returns how many nodes there are.
template <typename Take>
size_t loadTree(LibInstance& instance, const Take& takeCamera, const QString& id = {},
                DeviceNodeKind kind = DeviceNodeKind::Domain)
{
    const auto nodes = GetDeviceList(instance, id, kind);
    size_t count = nodes->size();
    for (const DEVICE_NODE& node : *nodes) {
        // Only the call without an id can meet the root, as its first node. A domain there is
        // counted but not opened, while deeper calls open every domain they find.
        const bool isRoot = id.isEmpty() && &node == &nodes->front();
        if (node.kind == DeviceNodeKind::Area)
            count += loadTree(instance, takeCamera, node.AreaID, node.kind);
        else if (node.kind == DeviceNodeKind::Domain && !isRoot)
            count += loadTree(instance, takeCamera, node.DomainID, node.kind);
        else if (node.device.GUType == ChannelType::Video && node.device.State)
            takeCamera(node.device);
    }
    return count;
}

void measureTree()
{
    DemoPlatform platform({.vehicles = 20'000});
    const auto instance = InitilLibInstance();
    RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, u"demo"_s);
    const auto start = std::chrono::steady_clock::now();
    // Covers this thread only, so the platform's own threads stay out, and waiting for answers
    // shows in the elapsed time alone.
    const double before = threadTime();
    const size_t count = loadTree(*instance, [](const VideoRequest&) {});
    const double time = Seconds(std::chrono::steady_clock::now() - start).count();
    std::printf("%zu nodes of the device tree in %.2f s, %.2f s of them reading\n", count, time,
                threadTime() - before);
}

// Floods the library with positions and empties its queue on this thread. This thread and
// whichever emits the signal look in, and their time for each position is scaled to 5,000 a
// second.
void measurePositions(std::chrono::seconds length)
{
    constexpr int vehicles = 5000;
    DemoPlatform platform({.vehicles = vehicles});
    const auto instance = InitilLibInstance();
    Threads threads;
    std::atomic<bool> waiting = false;
    // Direct, so the function runs on the thread that emits the signal and look() records that
    // one. Connected before the login, so no early signal is missed.
    QObject::connect(
        instance.get(), &LibInstance::positionsWaiting, instance.get(),
        [&] {
            threads.look();
            waiting = true;
            waiting.notify_one();
        },
        Qt::DirectConnection);
    RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, u"demo"_s);
    SubNotifyInfo(*instance, NotifyPositions);

    // One push for each position, as devices report them, as fast as they are acknowledged.
    std::jthread fleet([&](std::stop_token stop) {
        for (int i = 0; !stop.stop_requested(); ++i) {
            // Lets about 1,000 pushes run ahead of the acknowledgements. The stop is checked here
            // too, or the thread could not be joined while acknowledgements stay out.
            while (i - platform.acknowledged() > 1000 && !stop.stop_requested())
                std::this_thread::sleep_for(1ms);
            platform.moveVehicle(i % vehicles, 114, 22, 50, 90);
        }
    });
    const auto start = std::chrono::steady_clock::now();
    qint64 taken = 0;
    while (std::chrono::steady_clock::now() - start < length) {
        waiting.wait(false);
        // Cleared before the queue is emptied: a signal during the emptying sets it again and the
        // next wait returns at once. Cleared afterwards, that signal would be lost.
        waiting = false;
        while (GetGpsInfo(*instance))
            ++taken;
        threads.look();
    }
    const double time = Seconds(std::chrono::steady_clock::now() - start).count();
    // For example, 2 s of processor time for 1,000,000 positions is 0.000002 s each; times 5,000
    // that makes 0.01, or 1 % of a core.
    std::printf("%.0f positions a second; 5,000 a second would take %.0f %% of a core\n",
                double(taken) / time, threads.total() / double(taken) * 5000 * 100);
}

void measureVideo(std::chrono::seconds length)
{
    constexpr int streams = 25;
    DemoPlatform platform({.vehicles = streams, .pictureHeight = 720});
    const auto instance = InitilLibInstance();
    RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, u"demo"_s);
    Threads threads;
    std::atomic<qint64> frames = 0, bytes = 0;
    std::vector<VideoHandle> handles;
    std::vector<VideoRequest> cameras;
    loadTree(*instance, [&cameras](const VideoRequest& camera) { cameras.push_back(camera); });
    for (int i = 0; i < streams; ++i) {
        // Throws if fewer than 25 cameras are on line.
        const VideoRequest& camera = cameras.at(size_t(i));
        handles.push_back(CreateVideoInstance(*instance, camera, [&](const QByteArray& frame) {
            // Looks in as each frame arrives, so a thread's work counts from its first frame to
            // the start of its last.
            threads.look();
            ++frames;
            bytes += frame.size();
        }));
        if (Reconnect(handles.back()) != KestriloResult::Ok)
            std::printf("stream %d does not start\n", i);
    }
    std::this_thread::sleep_for(length);
    const double time = Seconds(length).count();
    // Read before the streams stop, so frames that arrive during the stopping do not raise the
    // rate.
    const double carried = double(frames);
    for (const VideoHandle& handle : handles)
        RealVideoPreviewStop(handle);
    std::printf("%d streams, %.0f frames and %.1f MB a second take %.1f %% of a core\n", streams,
                carried / time, double(bytes) / time / 1e6, threads.total() / time * 100);
}
} // namespace

// Runs the three measurements one after another, each with a platform and a library instance of
// its own that are gone before the next begins.
int main(int argc, char** argv)
{
    const QGuiApplication application(argc, argv); // the platform draws its pictures
    measureTree();
    measurePositions(25s);
    measureVideo(25s);
}
