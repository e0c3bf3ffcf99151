#include "support/player/decoder.h"

namespace {
/// More than any camera of the platform has, and little enough to decode without harm.
constexpr int maxPixels = 4096 * 2304;

const AVCodec* findDecoder(VxCodec codec)
{
    return avcodec_find_decoder(codec == VxCodec::H264 ? AV_CODEC_ID_H264 : AV_CODEC_ID_PCM_ALAW);
}
} // namespace

bool Decoder::isAvailable(VxCodec codec)
{
    return findDecoder(codec) != nullptr;
}

Decoder::Decoder(VxCodec codec) : context(avcodec_alloc_context3(findDecoder(codec)))
{
    context->thread_count = 1; // players share the processors, not pictures
    context->max_pixels = maxPixels;
    context->log_level_offset = AV_LOG_TRACE; // damaged frames are no news
    context->sample_rate = 8000;
    av_channel_layout_default(&context->ch_layout, 1);
    avcodec_open2(context, nullptr, nullptr);
}

Decoder::~Decoder()
{
    avcodec_free_context(&context);
}

std::shared_ptr<const AVFrame> Decoder::decode(const Frame& frame)
{
    std::shared_ptr<AVFrame> decoded(av_frame_alloc(), [](AVFrame* frame) { av_frame_free(&frame); });
    if (avcodec_send_packet(context, frame.payload.get()) < 0 ||
        avcodec_receive_frame(context, decoded.get()) < 0)
        return nullptr;
    return decoded;
}

void Decoder::restart()
{
    avcodec_flush_buffers(context);
}
