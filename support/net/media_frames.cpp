#include "support/net/media_frames.h"

#include "support/records/media_frame.h"

namespace {
constexpr qsizetype largestPart = 1400;
constexpr size_t mostParts = (VxFrameHeader::Size + VxFrameHeader::MaxPayload) / largestPart + 1;
/// Frames begun while an older one is not complete; with more, what is missing will not come any more.
constexpr size_t mostBegun = 4;

/// Whole length of the frame that begins here; nothing when none does.
std::optional<qsizetype> frameLength(QByteArrayView bytes)
{
    const auto header = VxFrameHeader::read(bytes);
    if (!header)
        return {};
    return VxFrameHeader::Size + qsizetype(header->payloadLength);
}
} // namespace

std::optional<QByteArray> MediaFrameReader::next()
{
    if (broken || waiting.size() < VxFrameHeader::Size)
        return {};
    const auto length = frameLength(waiting);
    broken = !length;
    if (broken || waiting.size() < *length)
        return {};
    QByteArray frame = waiting.first(*length);
    waiting.remove(0, *length);
    return frame;
}

void MediaPacketReader::add(QByteArrayView packet)
{
    ByteReader reader(packet);
    const QByteArrayView magic = reader.take(4);
    const auto toStream = reader.read<quint64>();
    const auto number = reader.read<quint32>();
    const auto index = reader.read<quint16>();
    const auto count = reader.read<quint16>();
    if (!reader.ok() || magic != "VxPk" || toStream != stream || index >= count || count > mostParts ||
        reader.remaining() > largestPart)
        return;
    Frame* frame = find(number, count);
    if (!frame || !frame->parts[index].isNull())
        return;
    frame->parts[index] = reader.take(reader.remaining()).toByteArray();
    ++frame->arrived;
}

MediaPacketReader::Frame* MediaPacketReader::find(quint32 number, size_t parts)
{
    if (!expected)
        expected = number;
    // Numbers wrap around: only their distance counts.
    const auto distance = [this](quint32 other) { return qint32(other - *expected); };
    if (distance(number) < 0)
        return nullptr;
    auto place = frames.begin();
    while (place != frames.end() && distance(place->number) < distance(number))
        ++place;
    if (place == frames.end() || place->number != number)
        place = frames.insert(place, {number, std::vector<QByteArray>(parts), 0});
    return place->parts.size() == parts ? &*place : nullptr;
}

std::optional<QByteArray> MediaPacketReader::next()
{
    while (!frames.empty()) {
        Frame& oldest = frames.front();
        const bool isNext = oldest.number == *expected && oldest.arrived == oldest.parts.size();
        if (!isNext && frames.size() <= mostBegun)
            return {};
        const bool isWhole = oldest.arrived == oldest.parts.size();
        const quint32 skipped = oldest.number - *expected;
        lost += int(std::min<quint32>(skipped, 1000)) + int(oldest.parts.size() - oldest.arrived);
        needsKeyPicture = needsKeyPicture || skipped > 0 || !isWhole;
        expected = oldest.number + 1;
        QByteArray frame;
        for (const QByteArray& part : oldest.parts)
            frame.append(part);
        frames.pop_front();
        if (isWhole && frameLength(frame) == frame.size() && isWanted(frame))
            return frame;
    }
    return {};
}

bool MediaPacketReader::isWanted(QByteArrayView frame)
{
    const auto type = VxFrameType(frame[4]);
    if (type == VxFrameType::KeyPicture)
        needsKeyPicture = false;
    return !needsKeyPicture || type != VxFrameType::Picture;
}
