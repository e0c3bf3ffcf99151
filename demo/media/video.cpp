#include "demo/media/video.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

namespace demo {

using namespace Qt::StringLiterals;

namespace {

/// The lowest rows of a picture: the moment on the left, the camera on the right.
QImage captionStrip(QSize size, const QString& caption, const QString& name)
{
    QImage strip(size.width(), size.height() / 15, QImage::Format_Grayscale8);
    strip.fill(24);
    // Programs without a GUI have no fonts.
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return strip;
    QFont font(QStringList{u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    font.setPixelSize(strip.height() * 2 / 3);
    QPainter painter(&strip);
    painter.setFont(font);
    painter.setPen(QColor(236, 236, 236));
    const QRect words = strip.rect().adjusted(strip.height() / 3, 0, -strip.height() / 3, 0);
    painter.drawText(words, Qt::AlignLeft | Qt::AlignVCenter, caption);
    painter.drawText(words, Qt::AlignRight | Qt::AlignVCenter, name);
    return strip;
}

} // namespace

PictureEncoder::PictureEncoder(QSize size)
    : context(avcodec_alloc_context3(avcodec_find_encoder_by_name("libx264")))
{
    context->width = size.width();
    context->height = size.height();
    context->time_base = {1, picturesPerSecond};
    context->pix_fmt = AV_PIX_FMT_YUV420P;
    context->gop_size = picturesPerSecond;
    context->max_b_frames = 0;
    context->thread_count = 1;
    av_opt_set(context->priv_data, "preset", "ultrafast", 0);
    av_opt_set(context->priv_data, "tune", "zerolatency", 0);
    av_opt_set(context->priv_data, "forced-idr", "1", 0);
    av_opt_set(context->priv_data, "qp", "23", 0);
    av_opt_set(context->priv_data, "x264-params", "log=-1", 0);
    if (avcodec_open2(context.get(), nullptr, nullptr) < 0)
        qFatal("The H.264 encoder does not start");
}

void PictureEncoder::Free::operator()(AVCodecContext* context) const
{
    avcodec_free_context(&context);
}

QByteArray PictureEncoder::encode(const QByteArray& planes, bool isKey)
{
    AVFrame* frame = av_frame_alloc();
    frame->width = context->width;
    frame->height = context->height;
    frame->format = context->pix_fmt;
    frame->pts = number++;
    frame->pict_type = isKey ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_P;
    // The encoder copies what it does not share.
    auto* shared = new QByteArray(planes);
    const auto release = [](void* bytes, uint8_t*) { delete static_cast<QByteArray*>(bytes); };
    frame->buf[0] = av_buffer_create(reinterpret_cast<uint8_t*>(const_cast<char*>(shared->constData())),
                                     size_t(shared->size()), release, shared, AV_BUFFER_FLAG_READONLY);
    av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, context->pix_fmt, frame->width,
                         frame->height, 1);
    QByteArray picture;
    AVPacket* packet = av_packet_alloc();
    if (avcodec_send_frame(context.get(), frame) == 0 && avcodec_receive_packet(context.get(), packet) == 0)
        picture = QByteArray(reinterpret_cast<const char*>(packet->data), packet->size);
    av_packet_free(&packet);
    av_frame_free(&frame);
    return picture;
}

QByteArray PictureEncoder::encodeKey(const QByteArray& planes, qint64 second)
{
    // The encoder writes its own name into the first picture, and numbers key pictures 0 and 1 in turn.
    const QByteArray nothing(planes.size(), char(128));
    while (number < 2 || number % 2 != second % 2)
        encode(nothing, true);
    return encode(planes, true);
}

SceneVideo::SceneVideo(Scene scene, QSize size)
    : size(size), thread([this, scene](const std::stop_token& stop) { encode(stop, scene); })
{
}

void SceneVideo::encode(const std::stop_token& stop, Scene scene)
{
    PictureEncoder encoder(size);
    QImage image(size, QImage::Format_RGB32);
    SwsContext* converter =
        sws_getContext(size.width(), size.height(), AV_PIX_FMT_BGRA, size.width(), size.height(),
                       AV_PIX_FMT_YUV420P, SWS_POINT, nullptr, nullptr, nullptr);
    constexpr int all = sceneSeconds * picturesPerSecond;
    for (int i = 0; i < all && !stop.stop_requested(); ++i) {
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size.width() / 640.0, size.height() / 360.0);
        paintScene(painter, scene, double(i) / all);
        painter.end();

        QByteArray planes(size.width() * size.height() * 3 / 2, Qt::Uninitialized);
        uint8_t* target[4];
        int lines[4];
        av_image_fill_arrays(target, lines, reinterpret_cast<uint8_t*>(planes.data()), AV_PIX_FMT_YUV420P,
                             size.width(), size.height(), 1);
        const uint8_t* source = image.constBits();
        const int sourceLine = int(image.bytesPerLine());
        sws_scale(converter, &source, &sourceLine, 0, size.height(), target, lines);

        Group& group = groups[size_t(i / picturesPerSecond)];
        const int number = i % picturesPerSecond;
        group.pictures[size_t(number)] = encoder.encode(planes, number == 0);
        if (number == 0)
            group.firstPlanes = planes;
        if (number == picturesPerSecond - 1)
            ++ready;
    }
    sws_freeContext(converter);
}

QByteArray SceneVideo::photograph(Scene scene, QSize size, qint64 second, const QString& caption,
                                  const QString& name)
{
    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.save();
    painter.scale(size.width() / 640.0, size.height() / 360.0);
    paintScene(painter, scene, double(second % sceneSeconds) / sceneSeconds);
    painter.restore();
    painter.drawImage(0, size.height() - size.height() / 15, captionStrip(size, caption, name));
    painter.end();
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "JPEG", 80);
    return file;
}

QByteArray SceneVideo::keyPlanes(qint64 second, const QString& caption, const QString& name) const
{
    const QImage strip = captionStrip(size, caption, name);
    const int height = strip.height();
    QByteArray planes = groups[size_t(second % sceneSeconds)].firstPlanes;
    for (int y = 0; y < height; ++y) {
        const uchar* from = strip.constScanLine(y);
        char* to = planes.data() + qsizetype(size.height() - height + y) * size.width();
        for (int x = 0; x < size.width(); ++x)
            to[x] = char(16 + from[x] * 219 / 255);
    }
    return planes;
}

} // namespace demo
