#pragma once

#include <deque>
#include <optional>
#include <vector>

#include <QByteArray>

#include "support/net/export.h"

/// Cuts what arrives on a media connection into frames, header included. Bytes that are no frame make it fail
/// for good.
class NET_EXPORT MediaFrameReader
{
public:
    void add(QByteArrayView bytes) { waiting.append(bytes); }
    /// The next whole frame, if it has arrived.
    std::optional<QByteArray> next();
    bool failed() const { return broken; }

private:
    QByteArray waiting;
    bool broken = false;
};

/// Puts frames together from packets that get lost or change places on their way. Frames come out in order;
/// after a lost one, pictures that need it are left out.
class NET_EXPORT MediaPacketReader
{
public:
    explicit MediaPacketReader(quint64 stream) : stream(stream) {}

    void add(QByteArrayView packet);
    std::optional<QByteArray> next();
    int lostPackets() const { return lost; }

private:
    struct Frame
    {
        quint32 number = 0;
        std::vector<QByteArray> parts;
        size_t arrived = 0;
    };
    Frame* find(quint32 number, size_t parts);
    bool isWanted(QByteArrayView frame);

    quint64 stream;
    std::deque<Frame> frames; ///< begun ones, by number
    std::optional<quint32> expected;
    bool needsKeyPicture = false;
    int lost = 0;
};
