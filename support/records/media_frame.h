#pragma once

#include <optional>

#include "support/base/bytes.h"

/// What a media frame holds: the letter in its header.
enum class VxFrameType : char
{
    KeyPicture = 'I',
    Picture = 'P', ///< needs the pictures since the last key picture
    Audio = 'A',
    Gps = 'G',
    Repositioned = 'R', ///< a recording goes on at this time, after a jump
    End = 'E',          ///< nothing more of a recording
    Snapshot = 'J',     ///< a JPEG file; the number counts those of one second
    Extended = 'X',
    Locks = 'L',
};

enum class VxCodec : quint8
{
    H264 = 1,    ///< one picture a frame, with start codes; key pictures bring their parameter sets
    G711ALaw = 2 ///< one channel, 8,000 samples a second
};

/// The header before the payload of every media frame, live, talk or recorded (docs/protocol.md).
struct VxFrameHeader
{
    static constexpr qsizetype Size = 40;
    static constexpr qsizetype MaxPayload = 8 << 20;

    VxFrameType type = VxFrameType::Picture;
    VxCodec codec = VxCodec::H264;
    quint32 number = 0; ///< counts up by one in each stream
    quint32 payloadLength = 0;
    qint64 time = 0; ///< microseconds since 1970
    quint16 width = 0;
    quint16 height = 0;
    quint32 rate = 0; ///< pictures, or sound samples, a second

    /// Reads the first 40 bytes of a frame; nothing when they are no header or announce too long a payload.
    static std::optional<VxFrameHeader> read(QByteArrayView frame)
    {
        ByteReader reader(frame);
        VxFrameHeader header;
        const QByteArrayView magic = reader.take(4);
        header.type = VxFrameType(reader.read<char>());
        header.codec = VxCodec(reader.read<quint8>());
        reader.skip(2);
        header.number = reader.read<quint32>();
        header.payloadLength = reader.read<quint32>();
        header.time = reader.read<qint64>();
        header.width = reader.read<quint16>();
        header.height = reader.read<quint16>();
        header.rate = reader.read<quint32>();
        reader.skip(8);
        if (!reader.ok() || magic != QByteArrayView("VxFm") || header.payloadLength > MaxPayload)
            return {};
        return header;
    }

    QByteArray bytes() const
    {
        ByteWriter writer;
        writer.write("VxFm");
        writer.write(char(type));
        writer.write(quint8(codec));
        writer.write(quint16(0));
        writer.write(number);
        writer.write(payloadLength);
        writer.write(time);
        writer.write(width);
        writer.write(height);
        writer.write(rate);
        writer.write(quint64(0));
        return writer.bytes();
    }
};
