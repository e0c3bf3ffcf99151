// Plays 25 streams of 720p at 25 pictures a second in the windows of a 5 x 5 grid, and compares the processor
// time with that of FFmpeg alone decoding and scaling the same streams.

#include <cstdio>
#include <thread>

#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include "bench/player/plain_ffmpeg.h"
#include "support/player/play_wnd.h"
#include "support/player/vxplay.h"
#include "tests/support/player/camera.h"

using namespace std::chrono;

namespace {
constexpr int streams = 25;
constexpr int rate = 25;
constexpr int pictures = 10 * rate; // of each stream
constexpr int warmUp = 2 * rate;
constexpr QSize cameraSize(1280, 720);
constexpr QSize windowSize(382, 214); // on a screen of 1920 x 1080
constexpr qint64 firstTime = 1'772'321'400'000'000;

/// A street from a moving vehicle, as far as an encoder can tell: texture that shifts, and some noise.
void film(AVFrame& picture, int number)
{
    quint32 random = quint32(number) * 2654435761U;
    for (int plane = 0; plane < 3; ++plane) {
        const int width = plane ? picture.width / 2 : picture.width;
        const int height = plane ? picture.height / 2 : picture.height;
        for (int y = 0; y < height; ++y) {
            uint8_t* const line = picture.data[plane] + y * picture.linesize[plane];
            for (int x = 0; x < width; ++x) {
                const int far = x + number * (2 + y / 120);
                random = random * 1664525 + 1013904223;
                line[x] = uint8_t(96 + ((far >> 4 ^ y >> 4) & 7) * 12 + (far * y >> 9 & 15) + (random >> 30));
            }
        }
    }
}

/// The cameras all send the same four seconds again and again, each from another place on.
class Cameras
{
public:
    Cameras()
    {
        Camera camera(cameraSize, rate, 2 * rate, film);
        for (int i = 0; i < 4 * rate; ++i)
            recording.push_back(camera.nextPicture());
    }

    QByteArray frame(int stream, int number) const
    {
        QByteArray frame = recording[size_t(number + 2 * stream) % recording.size()];
        const qint64 time = firstTime + number * 1'000'000LL / rate;
        std::memcpy(frame.data() + 16, &time, sizeof time);
        return frame;
    }

private:
    std::vector<QByteArray> recording;
};

/// Processors used when the streams run in real time.
double plainFfmpeg(const Cameras& cameras)
{
    PlainFfmpeg ffmpeg(streams, windowSize);
    double before = 0;
    for (int number = 0; number < pictures; ++number) {
        if (number == warmUp)
            before = processorTime();
        for (int stream = 0; stream < streams; ++stream)
            ffmpeg.show(size_t(stream), cameras.frame(stream, number));
    }
    return (processorTime() - before) * rate / (pictures - warmUp);
}

/// The same for players, with painting their windows.
double play(const Cameras& cameras, QGuiApplication& application)
{
    constexpr milliseconds cushion(500);
    const auto start = steady_clock::now();
    const auto arrival = [start](int stream, int number) {
        return start + microseconds(1'000'000 / rate) * number +
               microseconds(1'000'000 / rate / streams) * stream;
    };

    std::vector<VxPlayHandle> players;
    std::vector<std::unique_ptr<VxPlayWnd>> windows;
    QImage screen(windowSize, QImage::Format_RGB32);
    int painted = 0;
    int late = 0;
    for (int i = 0; i < streams; ++i) {
        VxPlayWnd* const window = windows.emplace_back(std::make_unique<VxPlayWnd>()).get();
        const VxPlayHandle player = players.emplace_back(VxPlayCreatePlayInstance());
        window->setSize(windowSize);
        window->setShown(true);
        QObject::connect(window, &VxPlayWnd::changed, [&, i, window, player] {
            QPainter painter(&screen);
            window->paint(painter);
            const int number = int((VxPlayGetCurPlayedTime(player) - firstTime) * rate / 1'000'000);
            if (number < warmUp)
                return;
            ++painted;
            late += steady_clock::now() - arrival(i, number) > cushion + 40ms;
        });
        VxPlaySetPlayWnd(player, window);
        VxPlayStartPlay(player);
        VxPlaySetCushionRange(player, cushion);
    }

    double used = 0;
    std::thread network([&] {
        for (int number = 0; number < pictures; ++number) {
            if (number == warmUp)
                used = -processorTime();
            for (int stream = 0; stream < streams; ++stream) {
                const QByteArray frame = cameras.frame(stream, number);
                std::this_thread::sleep_until(arrival(stream, number));
                VxPlayInputNetFrame(players[size_t(stream)], frame);
            }
        }
        used += processorTime();
        std::this_thread::sleep_for(cushion + 40ms);
        QMetaObject::invokeMethod(&application, [&] { application.quit(); });
    });
    application.exec();
    network.join();
    for (const VxPlayHandle& player : players)
        VxPlayDestroyPlayInstance(player);
    std::printf("%d of %d pictures painted, %d of them over 40 ms late\n", painted,
                (pictures - warmUp) * streams, late);
    return used * rate / (pictures - warmUp);
}
} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    const Cameras cameras;
    const double player = play(cameras, application);
    const double plain = plainFfmpeg(cameras);
    std::printf("processors used: player %.2f, FFmpeg alone %.2f: %.2f times as much\n", player, plain,
                player / plain);
    return 0;
}
