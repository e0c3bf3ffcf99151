#include "support/player/frame.h"

namespace {
/// Far beyond any date, and small enough to add and multiply.
constexpr qint64 latestTime = 1LL << 56;
} // namespace

Frame Frame::read(QByteArrayView bytes)
{
    Frame frame;
    const auto header = VxFrameHeader::read(bytes);
    if (!header || header->payloadLength == 0 || bytes.size() - VxFrameHeader::Size < header->payloadLength)
        return frame;
    if (header->time < 0 || header->time > latestTime)
        return frame;
    frame.header = *header;
    const VxCodec expected = frame.isSound() ? VxCodec::G711ALaw : VxCodec::H264;
    if ((!frame.isPicture() && !frame.isSound()) || header->codec != expected)
        return frame;

    AVPacket* packet = av_packet_alloc();
    if (!packet)
        return frame;
    std::shared_ptr<AVPacket> payload(packet, [](AVPacket* packet) { av_packet_free(&packet); });
    // The packet brings the zeros behind the data that decoders may read.
    if (av_new_packet(packet, int(header->payloadLength)) < 0)
        return frame;
    std::memcpy(packet->data, bytes.data() + VxFrameHeader::Size, header->payloadLength);
    if (frame.isKeyPicture())
        packet->flags |= AV_PKT_FLAG_KEY;
    frame.payload = std::move(payload);
    return frame;
}
