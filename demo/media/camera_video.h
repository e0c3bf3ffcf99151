#pragma once

#include <condition_variable>
#include <deque>
#include <optional>

#include "demo/media/look.h"

namespace demo {

/// The pictures of a camera that has a look of its own, made one after the other while somebody watches it.
class CameraVideo
{
public:
    struct Picture
    {
        quint64 number = 0;
        bool isKey = false;
        QByteArray bytes;
    };

    explicit CameraVideo(QSize size);

    /// From the next picture on.
    void show(const Shown& what);
    /// The pictures from this one on. Who asks for 0, or for one that is gone, gets the last key picture and
    /// those after it.
    std::vector<Picture> picturesFrom(quint64 number) const;

private:
    void run(const std::stop_token& stop);

    const QSize size;
    mutable std::mutex mutex;
    std::condition_variable_any ended;
    std::optional<Shown> shown;   ///< none yet: no picture
    std::deque<Picture> pictures; ///< since the key picture before the last
    std::jthread thread;
};

} // namespace demo
