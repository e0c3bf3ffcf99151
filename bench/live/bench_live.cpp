// 25 live windows of 720p at 25 pictures a second, from the demo platform in a process of its own. Says how
// many pictures were painted late, and compares the processor time with that of FFmpeg alone decoding and
// scaling the same streams. On a virtual display:
//
//   xvfb-run -a -s "-screen 0 1920x1080x24" build/release/bin/bench_live [SECONDS [alarms|map]]
//
// With more than two minutes it also says how the memory grows; with alarms, how 16 cameras are recorded
// beside the windows. With a map, 100,000 lines are redrawn without a pause, and at most one picture in 1,000
// may be late or missing.

#include <cstdio>

#include <QApplication>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QTest>

#include "bench/map/many_lines.h"
#include "bench/player/plain_ffmpeg.h"
#include "bench/program_run.h"
#include "netclient/session/session.h"
#include "program/live/live_grid.h"
#include "support/base/time.h"
#include "support/player/cushion.h"
#include "tests/program/live/cameras.h"
#include "tests/testing/home.h"

extern "C" {
#include <libavformat/avformat.h>
}

using namespace std::chrono;
using namespace Qt::StringLiterals;

namespace {
constexpr int windows = CMngPreview::Windows;
constexpr int rate = 25;
constexpr milliseconds usualCushion(500);

/// Follows a stream beside its window: notes when each picture is due, and whether it is painted then.
class Witness : public QObject
{
public:
    Witness(CVideoManage& streams, CDlgPreview* window)
        : stream(streams.GetVideoInstance(window->GetVideoRequest())), window(window)
    {
        cushion.setLength(usualCushion);
        stream->Start(this, {[this](const QByteArray& frame) { take(frame); }, [] {}});
        window->findChild<VideoView*>()->installEventFilter(this);
    }
    ~Witness() override { stream->Stop(this); }

    void start()
    {
        std::lock_guard lock(mutex);
        due.clear();
        frames.clear();
        counts = true;
    }
    void stop()
    {
        std::lock_guard lock(mutex);
        counts = false;
        dropMissed();
    }

    int painted = 0;
    int late = 0;
    int missed = 0;
    std::vector<QByteArray> frames; ///< ten seconds of pictures

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() != QEvent::Paint || !window->video())
            return false;
        const qint64 time = VxPlayGetCurPlayedTime(window->video()->player());
        std::lock_guard lock(mutex);
        if (const auto picture = due.find(time); counts && picture != due.end()) {
            ++painted;
            late += Clock::steady() - picture->second > 40ms;
            due.erase(picture);
        }
        return false;
    }

private:
    /// Pictures that will not be painted any more.
    void dropMissed()
    {
        const milliseconds now = Clock::steady();
        missed += int(std::erase_if(due, [now](const auto& picture) { return picture.second + 1s < now; }));
    }

    void take(const QByteArray& frame)
    {
        const auto header = VxFrameHeader::read(frame);
        std::lock_guard lock(mutex);
        const milliseconds when = cushion.due(header->time, Clock::steady());
        if (!counts || header->type == VxFrameType::Audio)
            return;
        due[header->time] = when;
        dropMissed();
        if (frames.size() < 10 * rate && (!frames.empty() || header->type == VxFrameType::KeyPicture))
            frames.push_back(frame);
    }

    const std::shared_ptr<CVideoInstance> stream;
    CDlgPreview* const window;
    std::mutex mutex; ///< guards all below, and frames
    Cushion cushion;
    bool counts = false;
    std::map<qint64, milliseconds> due; ///< and not painted yet
};

QStringList recordings(const CDunmarrowApp& app, const QString& pattern)
{
    QStringList found;
    for (QDirIterator files(app.settings.Record, {pattern}, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();)
        found.append(files.next());
    return found;
}

/// Vehicles whose video is not open have an alarm.
void beginRecordings(CDunmarrowApp& app, const std::vector<VideoRequest>& cameras)
{
    QElapsedTimer timer;
    timer.start();
    for (size_t i = windows; i < cameras.size() && app.recorder.recording() < AlarmRecorder::MostAtOnce; ++i)
        app.recorder.RequestAlarmRecord(cameras[i].PUID, 0b1111);
    const int wanted = app.recorder.recording();
    while (recordings(app, u"*.part"_s).size() < wanted && timer.elapsed() < 30'000)
        run(20ms);
    std::printf("%lld of %d recordings began within %lld ms\n", recordings(app, u"*.part"_s).size(), wanted,
                timer.elapsed());
}

void endRecordings(CDunmarrowApp& app, milliseconds length)
{
    app.recorder.stop();
    if (!QTest::qWaitFor([&app] { return recordings(app, u"*.part"_s).isEmpty(); }, 20'000))
        std::puts("a recording does not end");
    if (length == 0ms)
        return void(QDir(app.settings.Record).removeRecursively());
    int fewest = INT_MAX;
    for (const QString& path : recordings(app, u"*.avi"_s)) {
        AVFormatContext* file = nullptr;
        int pictures = 0;
        if (avformat_open_input(&file, path.toUtf8().constData(), nullptr, nullptr) == 0) {
            AVPacket* packet = av_packet_alloc();
            for (; av_read_frame(file, packet) == 0; av_packet_unref(packet))
                pictures += file->streams[packet->stream_index]->codecpar->codec_type == AVMEDIA_TYPE_VIDEO;
            av_packet_free(&packet);
            avformat_close_input(&file);
        }
        fewest = std::min(fewest, pictures);
    }
    std::printf("%lld files, each with at least %d pictures of %d\n", recordings(app, u"*.avi"_s).size(),
                fewest, int(length.count()) * rate / 1000);
}

/// Processors that FFmpeg alone needs for all streams in real time.
double plainFfmpeg(const std::vector<std::unique_ptr<Witness>>& streams, QSize size)
{
    size_t pictures = INT_MAX;
    for (const auto& stream : streams)
        pictures = std::min(pictures, stream->frames.size());
    PlainFfmpeg ffmpeg(streams.size(), size);
    const double before = processorTime();
    for (size_t number = 0; number < pictures; ++number) {
        for (size_t stream = 0; stream < streams.size(); ++stream)
            ffmpeg.show(stream, streams[stream]->frames[number]);
    }
    return (processorTime() - before) * rate / double(pictures);
}

/// Is redrawn as soon as it shows its lines.
class RestlessMap : public ManyLines
{
public:
    RestlessMap() { RedrawMap(); }
    void DrawUserData(CGeoRender& render) override
    {
        ManyLines::DrawUserData(render);
        QTimer::singleShot(5ms, this, [this] { RedrawMap(); });
    }
};

/// False when not every window plays.
bool measure(CDunmarrowApp& app, int seconds, const QByteArray& beside)
{
    const bool alarms = beside == "alarms";
    const std::vector<VideoRequest> cameras = camerasOnLine(app);
    app.settings.AutoCloseTime = 0;
    CMngPreview grid(app);
    grid.resize(1702, 850); // what the live page has for it on a screen of 1920 x 1080
    grid.SetSplit(windows, 0);
    grid.show();
    grid.OpenChannels(cameras);
    const auto isPlaying = [&grid](int index) {
        const LiveVideo* video = grid.GetGridWindow(index)->video();
        return video && VxPlayGetCurPlayedTime(video->player()) != 0;
    };
    for (int i = 0; i < windows; ++i) {
        if (!QTest::qWaitFor([&] { return isPlaying(i); }, 60'000)) {
            std::printf("window %d does not play\n", i);
            return false;
        }
    }

    if (alarms) { // the platform films a scene when it is first asked for it
        beginRecordings(app, cameras);
        endRecordings(app, 0ms);
    }
    std::optional<RestlessMap> map;
    if (beside == "map") {
        CRenderManager::GetRenderManager().InitRoot(u"."_s);
        map.emplace();
    }
    std::vector<std::unique_ptr<Witness>> witnesses;
    for (int i = 0; i < windows; ++i)
        witnesses.push_back(std::make_unique<Witness>(app.videos, grid.GetGridWindow(i)));
    run(5s);
    for (const auto& witness : witnesses)
        witness->start();
    const int mapsBefore = map ? map->drawn : 0;
    const double before = processorTime();
    QElapsedTimer timer;
    timer.start();
    if (alarms)
        beginRecordings(app, cameras);
    const qint64 begun = timer.elapsed();
    double memoryAtTwo = 0;
    while (timer.elapsed() - begun < seconds * 1000) {
        run(1s);
        if (memoryAtTwo == 0 && timer.elapsed() > 120'000)
            memoryAtTwo = memory();
    }
    const double used = (processorTime() - before) * 1000 / double(timer.elapsed());
    const milliseconds recorded(timer.elapsed() - begun);
    int painted = 0, late = 0, missed = 0;
    for (const auto& witness : witnesses) {
        witness->stop();
        painted += witness->painted;
        late += witness->late;
        missed += witness->missed;
    }
    std::printf("%d pictures painted, %d of them over 40 ms late; %d not painted: %.2f %%\n", painted, late,
                missed, 100.0 * (late + missed) / (painted + missed));
    if (map)
        std::printf("the map was drawn %.1f times a second\n",
                    (map->drawn - mapsBefore) * 1000.0 / double(recorded.count()));
    map.reset();
    if (alarms)
        endRecordings(app, recorded);
    if (memoryAtTwo != 0)
        std::printf("memory after two minutes %.0f MB, at the end %.0f MB\n", memoryAtTwo, memory());

    const QSize size = grid.GetGridWindow(0)->findChild<VideoView*>()->size().boundedTo({4096, 4096});
    grid.StopAllVideo();
    const double plain = plainFfmpeg(witnesses, QSize(16, 9).scaled(size, Qt::KeepAspectRatio));
    std::printf("processors used: windows %.2f, FFmpeg alone %.2f: %.2f times as much\n", used, plain,
                used / plain);
    return true;
}
} // namespace

int main(int argc, char** argv)
{
    const Home home;
    QApplication application(argc, argv);
    const PlatformProcess platform({u"--vehicles"_s, argc > 2 ? u"24"_s : u"12"_s, u"--height"_s, u"720"_s});

    Theme::apply();
    bool measured = false;
    {
        CDunmarrowApp app;
        if (!RequestLogin(app.library, u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s).signedIn) {
            std::printf("no platform\n");
            return 1;
        }
        app.deviceTree.load();
        if (QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 30'000))
            measured = measure(app, argc > 1 ? QByteArray(argv[1]).toInt() : 20, argc > 2 ? argv[2] : "");
        else
            std::printf("no devices\n");
    }
    return measured ? 0 : 1;
}
