#pragma once

#include <condition_variable>
#include <deque>
#include <optional>

#include <QColor>

#include "demo/media/domes.h"
#include "demo/media/video.h"

namespace demo {

/// What makes the pictures of one camera differ from those of its scene.
struct Look
{
    Motion motion;
    /// As devices count them, from 0 to 63.
    struct Colours
    {
        int brightness = 28;
        int chroma = 31;
        int contrast = 24;
        int saturation = 31;
        bool operator==(const Colours&) const = default;
    } colours;
    std::vector<QRectF> covers; ///< black, in shares of the picture
    /// Written into the picture itself.
    QString name = {};
    Qt::Alignment namePlace = {};

    /// The pictures are those of the scene.
    bool isPlain() const;
};

struct Caption
{
    QString left;
    QString right;
    bool hasTime = true; ///< the moment stands before the left text

    /// The left text as it stands now.
    QString text() const;
};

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
    void show(Scene scene, const Look& look, const Caption& caption);
    /// The pictures from this one on. Who asks for 0, or for one that is gone, gets the last key picture and
    /// those after it.
    std::vector<Picture> picturesFrom(quint64 number) const;

private:
    struct Shown
    {
        Scene scene = Scene::RoadByDay;
        Look look;
        Caption caption;
    };
    void run(const std::stop_token& stop);

    const QSize size;
    mutable std::mutex mutex;
    std::condition_variable_any ended;
    std::optional<Shown> shown;   ///< none yet: no picture
    std::deque<Picture> pictures; ///< since the key picture before the last
    std::jthread thread;
};

} // namespace demo
