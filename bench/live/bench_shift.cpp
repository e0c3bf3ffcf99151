// How the memory of the whole program grows in a shift: the main window with 25 live windows beside the map,
// the whole fleet on it, and alarms at 17 times the usual pace, each of which moves the map, opens its video,
// is recorded and shows a notice. On a virtual display:
//
//   xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench_shift [MINUTES]
//
// Each line tells the memory of its own that the program has after so many minutes, and how much of it the
// heap has in use.

#include <cstdio>

#include <malloc.h>

#include <QApplication>
#include <QPushButton>
#include <QTest>

#include "bench/program_run.h"
#include "program/controls/desktop.h"
#include "program/controls/theme.h"
#include "program/live/page_preview.h"
#include "program/shell/window_sequence.h"
#include "support/base/seam.h"
#include "tests/program/live/cameras.h"
#include "tests/testing/home.h"
#include "tests/testing/visible.h"

using namespace std::chrono;
using namespace Qt::StringLiterals;

namespace {
constexpr int windows = CMngPreview::Windows;
constexpr int alarmPace = 17;

/// In MB, without the files that are mapped.
double ownMemory()
{
    const QByteArray status = readFile(u"/proc/self/status"_s).value_or(QByteArray());
    return status.mid(status.indexOf("RssAnon:") + 8).trimmed().split(' ').first().toDouble() / 1000;
}

bool begin(CDunmarrowApp& app)
{
    const auto wait = [](auto happened) { return QTest::qWaitFor(happened, 60'000); };
    if (!wait([] { return visible<CLoginDlg>(); }))
        return false;
    visible<CLoginDlg>()->findChild<QPushButton*>()->click();
    if (!wait([&app] { return visible<CMainFrame>() && !app.deviceTree.nodes().empty(); }))
        return false;
    auto frame = visible<CMainFrame>();
    frame->setGeometry(frame->screen()->geometry());
    auto page = visible<CPagePreview>();
    DeviceModel& model = page->left().tree().devices();
    model.setData(model.index(0, 0), Qt::Checked, Qt::CheckStateRole);
    page->middle().SetLayout(CChildPreview::Layout::VideoAndMap);
    CMngPreview& grid = page->middle().grid();
    app.settings.AutoCloseTime = 0;
    grid.SetSplit(windows, 0);
    std::vector<VideoRequest> cameras = camerasOnLine(app);
    cameras.resize(std::min<size_t>(cameras.size(), windows));
    grid.OpenChannels(cameras);
    return wait([&grid] { return grid.GetGridWindow(windows - 1)->video(); });
}
} // namespace

int main(int argc, char** argv)
{
    mallopt(M_ARENA_MAX, 4); // as the program does
    const Home home;
    QApplication application(argc, argv);
    const PlatformProcess platform({u"--height"_s, u"720"_s, u"--alarm-pace"_s, QString::number(alarmPace)});

    Theme::apply();
    provideDesktop();
    playSound.provide({});
    RememberedUsers users;
    users.ReadUserFile();
    users.remember(u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s);
    const ALARM_PROJECT everything{
        .ProName = u"everything"_s, .Locked = true, .nOpenVideo = true, .nRecord = true, .nAlarm = true};
    bool measured = WriteAlarmSet({{everything}, {}}, ClientMode::Ordinary);
    if (measured) {
        CDunmarrowApp app;
        const WindowSequence sequence(app);
        measured = begin(app);
        if (!measured)
            std::puts("the program doesn't begin");
        const int minutes = argc > 1 ? QByteArray(argv[1]).toInt() : 60;
        for (int minute = 0; measured && minute <= minutes; ++minute) {
            const struct mallinfo2 heap = mallinfo2();
            std::printf("%3d min %4.0f MB, heap %4.0f MB\n", minute, ownMemory(),
                        double(heap.uordblks + heap.hblkhd) / 1e6);
            std::fflush(stdout);
            run(1min);
        }
    }
    return measured ? 0 : 1;
}
