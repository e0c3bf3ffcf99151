// How long after a click a page of a device's settings stands filled: 19 of 20 within 50 ms. The demo
// platform runs in a process of its own.

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QTest>

#include "bench/program_run.h"
#include "program/controls/theme.h"
#include "program/devconfig/page_remote_param.h"
#include "program/pages.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

namespace {
/// Clicks through every page of some devices. Returns the time that 19 of 20 pages need at most.
qint64 measure(CDunmarrowApp& app)
{
    constexpr size_t devices = 8;
    CPageRemoteParam window(nullptr);
    // The pages must be in the window before measure() looks for them among its children.
    addDevicePages(window, app);
    std::vector<std::pair<qint64, quint32>> times;
    std::vector<VideoRequest> all = app.devices.GetVideoRequests(true);
    std::erase_if(all, [](const VideoRequest& device) { return !device.State || !device.isVehicle(); });
    // Only ever shortens the list; with fewer than eight vehicles, all that are left are measured.
    all.resize(std::min(all.size(), devices));
    for (const VideoRequest& device : all) {
        // Opening the device lies outside the measured time, which begins just before a page is
        // selected.
        window.OpenDevice(device);
        for (DevicePage* page : window.findChildren<DevicePage*>()) {
            QElapsedTimer time;
            time.start();
            window.SelectPage(page);
            // A page counts as filled once it can be read or set. One that fails or takes ten
            // seconds is named, but its time still goes into the figures.
            if (!QTest::qWaitFor([page] { return page->canRead() || page->canSet(); }, 10'000) ||
                page->hasFailed())
                std::printf("page %u of %s was not filled\n", page->title(), qPrintable(device.PUName));
            // Paints at once instead of leaving it to the event loop, so the time includes the
            // picture.
            page->repaint();
            times.emplace_back(time.elapsed(), page->title());
        }
    }
    std::ranges::sort(times);
    if (times.empty())
        return -1;
    // With 160 times this is index 152, which has 152 times sorted before it; with 20 it is index
    // 19, the longest. The index stays below the size for any list that is not empty.
    const auto [most, title] = times[times.size() * 19 / 20];
    std::printf("%zu pages: half within %lld ms, 19 of 20 within %lld ms, all within %lld ms\n", times.size(),
                times[times.size() / 2].first, most, times.back().first);
    return most;
}
} // namespace

int main(int argc, char** argv)
{
    const Home home;
    // Must come before the QApplication, which chooses its display when it is constructed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    Theme::apply();
    const PlatformProcess platform({u"--vehicles"_s, u"12"_s});
    qint64 most = -1;
    {
        // The block destroys the program before the platform's process, so it does not lose its
        // server while still alive.
        CDunmarrowApp app;
        RequestLogin(app.library, u"127.0.0.1"_s, platform.port, u"admin"_s, u"demo"_s);
        app.deviceTree.load();
        if (QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 20'000))
            most = measure(app);
    }
    // Without a login, devices or pages, most is still -1, which counts as a failure rather than
    // as a very fast run.
    return most >= 0 && most <= 50 ? 0 : 1;
}
