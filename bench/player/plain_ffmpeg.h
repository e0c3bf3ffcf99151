#pragma once

#include <cstring>
#include <ctime>
#include <vector>

#include <QImage>

#include "support/records/media_frame.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswscale/swscale.h>
}

/// Seconds that this process has kept processors busy.
inline double processorTime()
{
    return double(std::clock()) / CLOCKS_PER_SEC;
}

/// The yardstick for everything that plays video: decodes streams and scales their pictures, and does nothing
/// else.
class PlainFfmpeg
{
public:
    PlainFfmpeg(size_t streams, QSize size) : image(size, QImage::Format_RGB32)
    {
        for (size_t stream = 0; stream < streams; ++stream) {
            decoders.push_back(avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264)));
            decoders.back()->thread_count = 1;
            avcodec_open2(decoders.back(), nullptr, nullptr);
        }
    }
    PlainFfmpeg(const PlainFfmpeg&) = delete;
    PlainFfmpeg& operator=(const PlainFfmpeg&) = delete;
    ~PlainFfmpeg()
    {
        av_packet_free(&packet);
        av_frame_free(&picture);
        sws_freeContext(scaler);
        for (AVCodecContext* decoder : decoders)
            avcodec_free_context(&decoder);
    }

    /// Takes the next media frame of a stream.
    void show(size_t stream, const QByteArray& frame)
    {
        av_new_packet(packet, int(frame.size() - VxFrameHeader::Size));
        std::memcpy(packet->data, frame.data() + VxFrameHeader::Size, size_t(packet->size));
        avcodec_send_packet(decoders[stream], packet);
        av_packet_unref(packet);
        if (avcodec_receive_frame(decoders[stream], picture) != 0)
            return;
        scaler = sws_getCachedContext(scaler, picture->width, picture->height, AVPixelFormat(picture->format),
                                      image.width(), image.height(), AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr,
                                      nullptr, nullptr);
        uint8_t* const pixels = image.bits();
        const int lineSize = int(image.bytesPerLine());
        sws_scale(scaler, picture->data, picture->linesize, 0, picture->height, &pixels, &lineSize);
    }

private:
    std::vector<AVCodecContext*> decoders;
    AVFrame* picture = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();
    SwsContext* scaler = nullptr;
    QImage image;
};
