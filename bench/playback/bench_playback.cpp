// Four recorded cameras of 720p played together, from the demo platform in a process of its own: are the
// pictures painted when the group's clock gets there, how long does a jump take, does the clock keep its pace
// at eight times the speed? Then an hour of one camera is saved. On a virtual display:
//
//   xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench_playback [SECONDS]
//
// With more than two minutes it also says how the memory grows.

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>
#include <QWidget>

#include "bench/program_run.h"
#include "program/state/record_download.h"
#include "program/state/record_group.h"
#include "support/base/files.h"
#include "support/base/time.h"
#include "support/player/play_wnd.h"
#include "tests/testing/home.h"

using namespace std::chrono;
using namespace Qt::StringLiterals;

namespace {
constexpr qint64 picture = 40; ///< milliseconds

/// Shows one camera, and notes at each picture where the group's clock was.
class Window : public QWidget
{
public:
    explicit Window(const RecordGroup& group) : group(group)
    {
        connect(&pictures, &VxPlayWnd::changed, this, [this] { update(); });
        resize(840, 472);
        pictures.setSize(size());
        pictures.setShown(true);
    }

    VxPlayWnd pictures;
    int painted = 0, late = 0;
    qint64 next = 0; ///< time of the first picture not yet painted; 0 begins anew

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        pictures.paint(painter);
        ++painted;
        const qint64 clock = group.time().toMSecsSinceEpoch();
        for (; next != 0 && next <= clock; next += picture)
            late += clock - next > picture;
        if (next == 0)
            next = (clock / picture + 1) * picture;
    }

private:
    const RecordGroup& group;
};

QDateTime yesterday(QTime time)
{
    const QString day = PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s);
    return PlatformTime::parse(day + time.toString(u"HH:mm:ss"_s));
}

void measure(LibInstance& library, const DeviceId& vehicle, int seconds)
{
    std::vector<std::unique_ptr<Window>> windows; // must outlive the group
    RecordGroup group(library);
    VideoRequest camera;
    camera.PUID = vehicle;
    camera.UserRight = 0xFFFF;
    const QDateTime start = yesterday({8, 0});
    RecordPlace place;
    for (int i = 0; i < RecordGroup::Size; ++i) {
        camera.GUID = vehicle.channel(("00" + std::to_string(i + 1)).c_str());
        if (const auto servers = VodServerQuery(library, camera); servers && !servers->empty())
            place = servers->front();
        windows.push_back(std::make_unique<Window>(group));
        windows.back()->show();
        group.channel(i).setWindow(&windows.back()->pictures);
        group.channel(i).assign({camera, VodResult::Ok, {{start, start.addSecs(3600), 1, 0}}}, place);
    }
    const auto areMoving = [&] {
        for (int i = 0; i < RecordGroup::Size; ++i) {
            if (group.channel(i).state() != RecordedChannel::State::Playing ||
                windows[size_t(i)]->painted < 2)
                return false;
        }
        return true;
    };
    group.play();
    // The platform films first, which takes a while on a busy machine.
    if (!QTest::qWaitFor(areMoving, 300'000))
        return void(std::printf("not every camera plays\n"));

    run(3s);
    for (const auto& window : windows)
        window->painted = window->late = 0, window->next = 0;
    QElapsedTimer timer;
    timer.start();
    double memoryAtTwo = 0;
    while (timer.elapsed() < seconds * 1000) {
        run(1s);
        if (memoryAtTwo == 0 && timer.elapsed() > 120'000)
            memoryAtTwo = memory();
    }
    int late = 0;
    for (const auto& window : windows)
        late += window->late;
    const double all = double(timer.elapsed()) / picture * RecordGroup::Size;
    std::printf("%.0f pictures, over 40 ms late %d: %.2f %%\n", all, late, 100 * late / all);
    if (memoryAtTwo != 0)
        std::printf("memory after two minutes %.0f MB, at the end %.0f MB\n", memoryAtTwo, memory());

    std::vector<qint64> jumps;
    for (int i = 0; i < 20; ++i) {
        for (const auto& window : windows)
            window->painted = 0;
        timer.start();
        const QDateTime position = start.addSecs(QRandomGenerator::global()->bounded(3500));
        group.seek(position);
        if (!QTest::qWaitFor([&] { return areMoving() && group.time() > position; }, 10'000))
            return void(std::printf("a jump without an end\n"));
        jumps.push_back(timer.elapsed());
        run(300ms);
    }
    std::ranges::sort(jumps);
    std::printf("20 jumps: half within %lld ms, 19 within %lld ms\n", jumps[9], jumps[18]);

    group.seek(start);
    group.setMode(VxPlayMode::EightTimes);
    run(3s);
    for (const auto& window : windows)
        window->painted = 0;
    timer.start();
    const QDateTime before = group.time();
    run(20s);
    const double pace = double(before.msecsTo(group.time())) / double(timer.elapsed());
    int fewest = INT_MAX;
    for (const auto& window : windows)
        fewest = std::min(fewest, window->painted);
    std::printf("at 8 times the speed: %.2f times, at least %.1f pictures a second\n", pace, fewest / 20.);
    group.stop();

    const QTemporaryDir folder;
    RecordDownload download(library);
    bool isOver = false;
    QObject::connect(&download, &RecordDownload::ended, [&isOver] { isOver = true; });
    timer.start();
    camera.GUID = vehicle.channel("001");
    download.start({camera, place, start, start.addSecs(3600), 500, folder.filePath(u"hour"_s), u"264"_s,
                    VxPlayFileType::H264});
    if (!QTest::qWaitFor([&isOver] { return isOver; }, 300'000))
        return void(std::printf("a download without an end\n"));
    std::printf("an hour of one camera saved in %.1f s\n", double(timer.elapsed()) / 1000);
}
} // namespace

int main(int argc, char** argv)
{
    const Home home;
    QApplication application(argc, argv);
    const PlatformProcess platform({u"--vehicles"_s, u"12"_s, u"--height"_s, u"720"_s});
    {
        const auto library = InitilLibInstance();
        RequestLogin(*library, u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s);
        const DeviceId vehicle(u"4499000101000000000000000001"_s); // the first one, always
        measure(*library, vehicle, argc > 1 ? QByteArray(argv[1]).toInt() : 20);
    }
    return 0;
}
