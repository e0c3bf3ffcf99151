/*
 * Paints and encodes one camera's pictures on a thread of its own and queues them for readers.
 * show() sets what the next picture is painted from, run() makes numbered pictures of it, and
 * picturesFrom() copies them out. The mutex guards both the look and the queue, but is not held
 * while painting and encoding.
 */
#include "demo/media/camera_video.h"

namespace demo {

using namespace std::chrono_literals;

using Clock = Motion::Clock;

CameraVideo::CameraVideo(QSize size) : size(size), thread([this](const std::stop_token& stop) { run(stop); })
{
}

void CameraVideo::show(const Shown& what)
{
    std::lock_guard lock(mutex);
    shown = what;
}

std::vector<CameraVideo::Picture> CameraVideo::picturesFrom(quint64 number) const
{
    std::lock_guard lock(mutex);
    auto first = std::ranges::find(pictures, number, &Picture::number);
    // Who asks for the number after the newest is up to date and gets nothing, not the last key
    // picture again.
    const bool isNext = !pictures.empty() && number == pictures.back().number + 1;
    if (first == pictures.end() && !isNext) {
        for (auto picture = pictures.begin(); picture != pictures.end(); ++picture) {
            if (picture->isKey)
                first = picture;
        }
    }
    return {first, pictures.end()};
}

void CameraVideo::run(const std::stop_token& stop)
{
    constexpr auto pictureTime = 1000ms / picturesPerSecond;
    PictureEncoder encoder(size);
    LookPainter painter(size);
    quint64 number = 0;
    for (auto due = Clock::now(); !stop.stop_requested();) {
        std::optional<Shown> now;
        {
            std::unique_lock lock(mutex);
            // The condition is never true, so this sleeps until the picture is due or a stop is
            // requested.
            ended.wait_until(lock, stop, due, [] { return false; });
            now = shown;
        }
        due = std::max(due + pictureTime, Clock::now()); // a busy machine shows fewer
        if (!now)
            continue;

        // The count is raised before the picture is stored, so numbers begin at 1 and 0 never
        // names a picture.
        const bool isKey = number++ % picturesPerSecond == 0;
        QByteArray bytes = encoder.encode(painter.paint(*now), isKey);
        std::lock_guard lock(mutex);
        if (isKey) {
            // Slow readers still find those of the last second.
            while (!pictures.empty() && pictures.front().number + picturesPerSecond < number)
                pictures.pop_front();
        }
        pictures.push_back({number, isKey, std::move(bytes)});
    }
}

} // namespace demo
