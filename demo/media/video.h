#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <thread>

#include <QByteArray>
#include <QSize>

#include "demo/media/scenes.h"

struct AVCodecContext;
struct SwsContext;
class QImage;

namespace demo {

constexpr int picturesPerSecond = 25;

/// Encodes pictures so that the same picture always gives the same bytes.
class PictureEncoder
{
public:
    /// Each picture comes in that many slices of equal height.
    explicit PictureEncoder(QSize size, int slices = 1);

    /// From planes of brightness and colours, one after the other (YUV 4:2:0).
    QByteArray encode(const QByteArray& planes, bool isKey);
    /// A key picture of a second. Whatever was encoded before it, its bytes are the same.
    QByteArray encodeKey(const QByteArray& planes, qint64 second);

private:
    struct Free
    {
        void operator()(AVCodecContext* context) const;
    };
    std::unique_ptr<AVCodecContext, Free> context;
    qint64 number = 0;
};

/// Makes the planes that the encoder takes out of images of one size (RGB32).
class PlaneMaker
{
public:
    explicit PlaneMaker(QSize size);

    QByteArray planes(const QImage& image) const;
    /// And back.
    QImage image(const QByteArray& planes) const;

private:
    struct Free
    {
        void operator()(SwsContext* context) const;
    };
    QSize size;
    std::unique_ptr<SwsContext, Free> context;
    std::unique_ptr<SwsContext, Free> back;
};

/// The lowest rows of a picture: one text on the left, one on the right.
QImage captionStrip(QSize size, const QString& left, const QString& right);

/// The moving pictures of a scene, encoded once for every stream that shows it. Each second begins with a key
/// picture, whose lowest rows are a slice of their own: that one alone is encoded anew for each stream, with
/// its caption. The pictures after it leave those rows as they are: the encoder found nothing moving there.
class SceneVideo
{
public:
    SceneVideo(Scene scene, QSize size);

    /// How many seconds are ready; more come until there are sceneSeconds.
    int seconds() const { return ready; }
    /// The key picture of any second of the clock (the scene repeats), with what is written in it. The
    /// encoder is one for pictures of captionSize().
    QByteArray keyPicture(qint64 second, const QString& caption, const QString& name,
                          PictureEncoder& captions) const;
    /// Of the rows with the caption, in a picture of this size.
    static QSize captionSize(QSize size) { return {size.width(), size.height() / captionShare}; }
    /// A single picture as a file.
    static QByteArray photograph(Scene scene, QSize size, qint64 second, const QString& caption,
                                 const QString& name);
    /// Pictures 1 to 24 of a second.
    const QByteArray& picture(qint64 second, int number) const
    {
        return groups[size_t(second % sceneSeconds)].pictures[size_t(number)];
    }

private:
    static constexpr int captionShare = 15; ///< of the height, and the number of slices

    struct Group
    {
        std::array<QByteArray, picturesPerSecond> pictures; ///< the first one without its last slice
    };
    void encode(const std::stop_token& stop, Scene scene);

    QSize size;
    std::array<Group, sceneSeconds> groups;
    std::atomic<int> ready = 0; ///< groups below it do not change any more
    std::jthread thread;
};

} // namespace demo
