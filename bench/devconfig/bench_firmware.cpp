// The firmware page with a fleet of 5,000 vehicles: how long until every version stands there, and how far
// the rows are behind while 200 devices tell every percent of their upgrade within ten seconds. The platform
// runs in a process of its own:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/bench_firmware

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QSignalSpy>
#include <QSocketNotifier>
#include <QTest>
#include <QTreeView>

#include "bench/program_run.h"
#include "demo/demo_platform.h"
#include "program/devconfig/device_update.h"
#include "program/views/device_tree_view.h"
#include "tests/testing/home.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int vehicles = 5000, upgrades = 200, seconds = 10;
// The benchmark asks the list itself and so does not see this delay; it is added to the measured
// lag at the end.
constexpr int viewsHear = 50; ///< ms after the list, at most

/// Pushes percentages once a line comes in, each at its time.
int runPlatform()
{
    DemoPlatform platform({.vehicles = vehicles, .alarmsADay = 0});
    std::printf("%d\n", platform.port());
    std::fflush(stdout);
    QSocketNotifier input(fileno(stdin), QSocketNotifier::Read);
    QTimer timer;
    // Qt's default timers may be off by some percent, which would shift the beat of 100 ms.
    timer.setTimerType(Qt::PreciseTimer);
    int percent = 0;
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        // The line is never read, so the notifier would fire again and again and keep restarting
        // the timer.
        input.setEnabled(false);
        // 10 s in a hundred steps: one percent every 100 ms.
        timer.start(seconds * 1000ms / 100);
    });
    QObject::connect(&timer, &QTimer::timeout, [&] {
        ++percent;
        // The percentage is told before it is pushed, so the parent's clock can start before the
        // rows change.
        std::printf("%d\n", percent);
        std::fflush(stdout);
        // Counts the vehicles told, not those looked at. With one in twelve left out, the 200 are
        // found among the first 218, numbers 0 to 217.
        for (int i = 0, told = 0; told < upgrades; ++i) {
            if (i % 12 == 7) // off line
                continue;
            platform.pushUpgrade(i, 4, percent);
            ++told;
        }
        if (percent == 100)
            timer.stop();
    });
    return QApplication::exec();
}
} // namespace

int main(int argc, char* argv[])
{
    QApplication application(argc, argv);
    if (argc > 1)
        return runPlatform();

    const Home home;
    QProcess platform;
    platform.start(QApplication::applicationFilePath(), {u"platform"_s});
    platform.waitForReadyRead(60'000);
    const quint16 port = platform.readLine().trimmed().toUShort();

    Theme::apply();
    CDunmarrowApp app;
    if (!RequestLogin(app.library, u"127.0.0.1"_s, port, u"admin"_s, QLatin1String(DemoPlatform::Password))
             .signedIn)
        return 1;
    app.login.server = u"127.0.0.1"_s;
    QSignalSpy finished(&app.initialQuery, &InitialQuery::finished);
    app.initialQuery.start();
    if (!finished.wait(60'000))
        return 1;
    CDeviceUpdate page(app);
    page.resize(1000, 700);
    page.show();
    QTest::qWait(500);
    UpgradeList* list = nullptr;
    // The page has other trees too, such as that of the devices; the type of the model tells which
    // one lists the upgrades.
    for (const auto view : page.findChildren<QTreeView*>()) {
        if (const auto model = qobject_cast<UpgradeList*>(view->model()))
            list = model;
    }

    QElapsedTimer time;
    {
        const Pauses pauses;
        // The pauses of this block cover the versions alone; those of the upgrades are measured by
        // an object of their own.
        DeviceModel& devices = page.findChild<DeviceTreeView*>()->devices();
        time.start();
        devices.setData(devices.index(0, 0), Qt::Checked, Qt::CheckStateRole);
        // Asked again and again while waiting, so it stops at the first row that is not ready. It
        // also holds for a list without rows, and so relies on the check mark having filled the
        // list.
        const auto hasAll = [list] {
            for (int row = list->rowCount({}) - 1; row >= 0; --row) {
                if (list->at(row).step != UpgradeStep::Ready)
                    return false;
            }
            return true;
        };
        // A timeout is reported, but the run goes on, and the time printed then is that of the
        // wait.
        if (!QTest::qWaitFor(hasAll, 60'000))
            std::puts("not all devices told their version");
        std::printf("%d versions after %lld ms; the window stood still for %lld ms\n", list->rowCount({}),
                    time.elapsed(), pauses.longest);
    }

    const Pauses pauses;
    // Any input starts the upgrades; the words do not matter.
    platform.write("go\n");
    int told = 0;
    qint64 mostBehind = 0;
    // Takes a higher percentage as well, since the platform may be a step ahead of the line read
    // last. All 200 rows must have come that far.
    const auto haveHeard = [list, &told] {
        int rows = 0;
        for (int row = 0; row < list->rowCount({}); ++row)
            rows += list->at(row).step == UpgradeStep::Upgrading && list->at(row).percent >= told;
        return rows == upgrades;
    };
    while (told < 100) {
        if (!QTest::qWaitFor([&] { return platform.canReadLine(); }, 10'000))
            return 1;
        told = platform.readLine().trimmed().toInt();
        // Started afresh for each percentage, when its line is read here. A lag is therefore that
        // of one step and does not add up.
        time.start();
        if (!QTest::qWaitFor(haveHeard, 10'000))
            return 1;
        mostBehind = std::max(mostBehind, time.elapsed());
    }
    // The lag is the slowest step plus the delay of the views, so it is an upper bound.
    std::printf("%d upgrades: the rows were at most %lld ms behind; the window stood still for %lld ms\n",
                upgrades, mostBehind + viewsHear, pauses.longest);
    platform.kill();
    platform.waitForFinished();
    return 0;
}
