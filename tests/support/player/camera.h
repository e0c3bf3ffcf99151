#pragma once

#include <functional>

#include <QByteArray>
#include <QSize>

struct AVCodecContext;
struct AVFrame;

/// A camera as the platform sends it: H.264 and sound in media frames. It films what it is given to film.
class Camera
{
public:
    /// Fills the picture of this number: planes of brightness and colour, 4:2:0.
    using Scene = std::function<void(AVFrame& picture, int number)>;

    Camera(QSize size, int rate, int picturesPerKey, Scene scene);
    ~Camera();
    Camera(const Camera&) = delete;
    Camera& operator=(const Camera&) = delete;

    QByteArray nextPicture();
    /// 40 ms in which every sample has this A-law code, at the time of the next picture.
    QByteArray sound(char code) const;

private:
    qint64 time() const;

    AVCodecContext* context;
    AVFrame* picture;
    Scene scene;
    int number = 0;
};
