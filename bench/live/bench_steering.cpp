// How soon a camera is told to move and to stop, beside 25 live windows of 720p and while every background
// request waits for a vehicle that does not answer. The demo platform has a process of its own. On a virtual
// display:
//
//   xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench_steering

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QTest>

#include "bench/program_run.h"
#include "netclient/devcontrol/device_control.h"
#include "netclient/session/session.h"
#include "program/live/live_grid.h"
#include "tests/program/live/cameras.h"
#include "tests/testing/home.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Keeps the threads busy that all background requests share.
void askSilentVehicles(CDunmarrowApp& app)
{
    constexpr int threads = 32;
    for (const VideoRequest& device : app.devices.GetVideoRequests()) {
        for (int i = 0; i < threads && !device.State; ++i)
            runInBackground([&app, device] { SetPUMessage(app.library, device, u"?"_s, 0); });
    }
}

/// Milliseconds until a camera was told to move and to stop. The GUI thread's own delay counts too.
double press(CameraControl& cameras, const VideoRequest& camera)
{
    QEventLoop loop;
    QObject::connect(&cameras, &CameraControl::allSent, &loop, &QEventLoop::quit);
    QElapsedTimer timer;
    timer.start();
    cameras.press(camera, CameraControl::Left, 50);
    cameras.release();
    loop.exec();
    return double(timer.nsecsElapsed()) / 1e6;
}

bool measure(CDunmarrowApp& app)
{
    const std::vector<VideoRequest> cameras = camerasOnLine(app);
    CMngPreview grid(app);
    grid.resize(1702, 850);
    grid.SetSplit(CMngPreview::Windows, 0);
    grid.show();
    grid.OpenChannels(cameras);
    for (int i = 0; i < CMngPreview::Windows; ++i) {
        const auto isPlaying = [&] {
            const LiveVideo* video = grid.GetGridWindow(i)->video();
            return video && VxPlayGetCurPlayedTime(video->player()) != 0;
        };
        if (!QTest::qWaitFor(isPlaying, 60'000)) {
            std::printf("window %d does not play\n", i);
            return false;
        }
    }
    askSilentVehicles(app);
    std::vector<double> times;
    for (int i = 0; i < 200; ++i) {
        VideoRequest camera = cameras[size_t(i) % cameras.size()];
        camera.Reserve1 = 1;
        camera.UserRight |= int(DeviceRight::Steer);
        times.push_back(press(app.cameras, camera));
        run(30ms);
    }
    std::ranges::sort(times);
    std::printf("sent within: half %.1f ms, 19 of 20 %.1f ms, all %.1f ms\n", times[100], times[190],
                times.back());
    return true;
}
} // namespace

int main(int argc, char** argv)
{
    const Home home;
    QApplication application(argc, argv);
    const PlatformProcess platform({u"--vehicles"_s, u"12"_s, u"--height"_s, u"720"_s});

    Theme::apply();
    bool measured = false;
    {
        CDunmarrowApp app;
        app.settings.AutoCloseTime = 0;
        if (RequestLogin(app.library, u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s).signedIn)
            app.deviceTree.load();
        if (QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 30'000))
            measured = measure(app);
        else
            std::printf("no devices\n");
    }
    return measured ? 0 : 1;
}
