#include "support/net/media_frames.h"

/// What a media server sends: the first byte tells whether as a stream or as packets of 60 bytes.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0)
        return 0;
    QByteArrayView rest(data + 1, qsizetype(size) - 1);
    MediaFrameReader frames;
    MediaPacketReader packets(0x3030303030303030); // "00000000"
    while (!rest.isEmpty()) {
        const qsizetype taken = std::min<qsizetype>(60, rest.size());
        if (data[0] == 'T') {
            frames.add(rest.first(taken));
            while (frames.next()) {
            }
        } else {
            packets.add(rest.first(taken));
            while (packets.next()) {
            }
        }
        rest = rest.sliced(taken);
    }
    return 0;
}
