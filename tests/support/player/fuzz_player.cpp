// A row of media frames, each as it would come from a stream: read, decoded and scaled.

#include "support/player/decoder.h"
#include "support/player/scaler.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    av_log_set_level(AV_LOG_QUIET);
    Decoder pictures(VxCodec::H264);
    Decoder sound(VxCodec::G711ALaw);
    Scaler scaler;
    for (QByteArrayView bytes(data, qsizetype(size)); !bytes.isEmpty();) {
        const Frame frame = Frame::read(bytes);
        if (!frame.payload)
            break;
        const auto decoded = (frame.isSound() ? sound : pictures).decode(frame);
        if (decoded && frame.isPicture())
            scaler.scale(*decoded, {0, 0, decoded->width, decoded->height}, {32, 24});
        bytes = bytes.sliced(VxFrameHeader::Size + frame.payload->size);
    }
    return 0;
}
