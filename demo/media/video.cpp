#include "demo/media/video.h"

#include <bit>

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

/// Where the last slice of an encoded picture begins, at the mark before it.
qsizetype lastSlice(const QByteArray& picture)
{
    return picture.lastIndexOf(QByteArray("\0\0\1", 3));
}

/// Makes the only slice of a small picture one of a larger picture, where it begins with this block. The
/// block's number stands before all else and has no fixed length, so all bits after it move.
QByteArray moveSlice(QByteArrayView slice, quint32 firstBlock)
{
    constexpr qsizetype start = 4; // mark and type
    QByteArray moved = slice.first(start).toByteArray();
    moved.reserve(slice.size() + 16);
    // Its code has as many zeros in front as there are binary digits after the first.
    quint64 bits = firstBlock + 1;
    int count = 2 * int(std::bit_width(bits)) - 1;
    int zeros = 0;
    const auto write = [&] {
        while (count >= 8) {
            count -= 8;
            const auto byte = uchar(bits >> count);
            // Two zeros in a row announce a mark, unless a 3 follows.
            if (zeros == 2 && byte <= 3) {
                moved.append('\3');
                zeros = 0;
            }
            moved.append(char(byte));
            zeros = byte == 0 ? zeros + 1 : 0;
        }
    };
    int zerosRead = 0;
    for (qsizetype i = start; i < slice.size(); ++i) {
        const auto byte = uchar(slice[i]);
        if (zerosRead >= 2 && byte == 3) {
            zerosRead = 0;
            continue;
        }
        zerosRead = byte == 0 ? zerosRead + 1 : 0;
        const int length = i == start ? 7 : 8; // the number was 0, which is a single bit
        bits = bits << length | (byte & ((1U << length) - 1));
        count += length;
        write();
    }
    bits <<= 8 - count;
    count = 8;
    write();
    while (moved.back() == 0)
        moved.chop(1);
    return moved;
}

} // namespace

QImage captionStrip(QSize size, const QString& left, const QString& right)
{
    QImage strip(size, QImage::Format_Grayscale8);
    strip.fill(24);
    // Programs without a GUI have no fonts.
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return strip;
    QFont font(QStringList{u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    font.setPixelSize(strip.height() * 2 / 3);
    QPainter painter(&strip);
    painter.setFont(font);
    painter.setPen(QColor(236, 236, 236));
    const int margin = strip.height() / 3;
    const QRect words = strip.rect().adjusted(margin, 0, -margin, 0);
    painter.drawText(words, Qt::AlignRight | Qt::AlignVCenter, right);
    const int room = words.width() - painter.fontMetrics().horizontalAdvance(right) - margin;
    painter.drawText(words, Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(left, Qt::ElideRight, room));
    return strip;
}

PlaneMaker::PlaneMaker(QSize size)
    : size(size),
      context(sws_getContext(size.width(), size.height(), AV_PIX_FMT_BGRA, size.width(), size.height(),
                             AV_PIX_FMT_YUV420P, SWS_POINT, nullptr, nullptr, nullptr)),
      back(sws_getContext(size.width(), size.height(), AV_PIX_FMT_YUV420P, size.width(), size.height(),
                          AV_PIX_FMT_BGRA, SWS_POINT, nullptr, nullptr, nullptr))
{
}

void PlaneMaker::Free::operator()(SwsContext* context) const
{
    sws_freeContext(context);
}

QByteArray PlaneMaker::planes(const QImage& image) const
{
    QByteArray planes(size.width() * size.height() * 3 / 2, Qt::Uninitialized);
    uint8_t* target[4];
    int lines[4];
    av_image_fill_arrays(target, lines, reinterpret_cast<uint8_t*>(planes.data()), AV_PIX_FMT_YUV420P,
                         size.width(), size.height(), 1);
    const uint8_t* source = image.constBits();
    const int sourceLine = int(image.bytesPerLine());
    sws_scale(context.get(), &source, &sourceLine, 0, size.height(), target, lines);
    return planes;
}

QImage PlaneMaker::image(const QByteArray& planes) const
{
    uint8_t* source[4];
    int lines[4];
    av_image_fill_arrays(source, lines, reinterpret_cast<const uint8_t*>(planes.constData()),
                         AV_PIX_FMT_YUV420P, size.width(), size.height(), 1);
    QImage image(size, QImage::Format_RGB32);
    uint8_t* target = image.bits();
    const int targetLine = int(image.bytesPerLine());
    sws_scale(back.get(), source, lines, 0, size.height(), &target, &targetLine);
    return image;
}

PictureEncoder::PictureEncoder(QSize size, int slices)
    : context(avcodec_alloc_context3(avcodec_find_encoder_by_name("libx264")))
{
    context->width = size.width();
    context->height = size.height();
    context->time_base = {1, picturesPerSecond};
    context->pix_fmt = AV_PIX_FMT_YUV420P;
    context->gop_size = picturesPerSecond;
    context->max_b_frames = 0;
    context->thread_count = 1;
    context->slices = slices;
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
    PictureEncoder encoder(size, captionShare);
    QImage image(size, QImage::Format_RGB32);
    const PlaneMaker planeMaker(size);
    constexpr int all = sceneSeconds * picturesPerSecond;
    for (int i = 0; i < all && !stop.stop_requested(); ++i) {
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size.width() / 640.0, size.height() / 360.0);
        painter.save();
        paintScene(painter, scene, double(i) / all);
        painter.restore();
        paintCaptionBar(painter);
        painter.end();

        Group& group = groups[size_t(i / picturesPerSecond)];
        const int number = i % picturesPerSecond;
        QByteArray& picture = group.pictures[size_t(number)];
        picture = encoder.encode(planeMaker.planes(image), number == 0);
        if (number == 0)
            picture.truncate(lastSlice(picture));
        if (number == picturesPerSecond - 1)
            ++ready;
    }
}

QByteArray SceneVideo::photograph(Scene scene, QSize size, qint64 second, const QString& caption,
                                  const QString& name)
{
    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.save();
    painter.scale(size.width() / 640.0, size.height() / 360.0);
    painter.save();
    paintScene(painter, scene, double(second % sceneSeconds) / sceneSeconds);
    painter.restore();
    paintCaptionBar(painter);
    painter.restore();
    const QSize strip = captionSize(size);
    painter.drawImage(0, size.height() - strip.height(), captionStrip(strip, caption, name));
    painter.end();
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "JPEG", 80);
    return file;
}

QByteArray SceneVideo::keyPicture(qint64 second, const QString& caption, const QString& name,
                                  PictureEncoder& captions) const
{
    const QImage strip = captionStrip(captionSize(size), caption, name);
    const qsizetype width = strip.width(), height = strip.height();
    QByteArray planes(width * height * 3 / 2, char(128));
    for (int y = 0; y < height; ++y) {
        const uchar* from = strip.constScanLine(y);
        char* to = planes.data() + y * width;
        for (int x = 0; x < width; ++x)
            to[x] = char(16 + from[x] * 219 / 255);
    }
    constexpr int block = 16;
    const qsizetype above = (size.height() - height) / block * ((width + block - 1) / block);
    const QByteArray encoded = captions.encodeKey(planes, second);
    return picture(second, 0) + moveSlice(QByteArrayView(encoded).sliced(lastSlice(encoded)), quint32(above));
}

} // namespace demo
