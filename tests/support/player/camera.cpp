#include "tests/support/player/camera.h"

#include "support/records/media_frame.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
}

Camera::Camera(QSize size, int rate, int picturesPerKey, Scene scene)
    : context(avcodec_alloc_context3(avcodec_find_encoder_by_name("libx264"))),
      picture(av_frame_alloc()),
      scene(std::move(scene))
{
    av_log_set_level(AV_LOG_ERROR);
    context->width = size.width();
    context->height = size.height();
    context->pix_fmt = AV_PIX_FMT_YUV420P;
    context->time_base = {1, rate};
    context->framerate = {rate, 1};
    context->gop_size = picturesPerKey;
    context->max_b_frames = 0;
    context->thread_count = 1;
    av_opt_set(context->priv_data, "preset", "veryfast", 0);
    av_opt_set(context->priv_data, "tune", "zerolatency", 0);
    av_opt_set(context->priv_data, "x264-params", "scenecut=0", 0);
    if (avcodec_open2(context, nullptr, nullptr) < 0)
        qFatal("no H.264 encoder");
    picture->width = context->width;
    picture->height = context->height;
    picture->format = context->pix_fmt;
    av_frame_get_buffer(picture, 0);
}

Camera::~Camera()
{
    avcodec_free_context(&context);
    av_frame_free(&picture);
}

qint64 Camera::time() const
{
    constexpr qint64 start = 1'772'321'400'000'000;
    return start + number * 1'000'000LL / context->framerate.num;
}

QByteArray Camera::nextPicture()
{
    av_frame_make_writable(picture);
    scene(*picture, number);
    picture->pts = number;
    AVPacket* packet = av_packet_alloc();
    if (avcodec_send_frame(context, picture) < 0 || avcodec_receive_packet(context, packet) < 0)
        qFatal("no picture from the encoder");

    VxFrameHeader header;
    header.type = packet->flags & AV_PKT_FLAG_KEY ? VxFrameType::KeyPicture : VxFrameType::Picture;
    header.number = quint32(number);
    header.payloadLength = quint32(packet->size);
    header.time = time();
    header.width = quint16(context->width);
    header.height = quint16(context->height);
    header.rate = quint32(context->framerate.num);
    const QByteArray frame =
        header.bytes() + QByteArray(reinterpret_cast<const char*>(packet->data), packet->size);
    av_packet_free(&packet);
    ++number;
    return frame;
}

QByteArray Camera::sound(char code) const
{
    VxFrameHeader header;
    header.type = VxFrameType::Audio;
    header.codec = VxCodec::G711ALaw;
    header.payloadLength = 320;
    header.time = time();
    header.rate = 8000;
    return header.bytes() + QByteArray(320, code);
}
