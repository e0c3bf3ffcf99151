#pragma once

#include <chrono>
#include <memory>

#include "support/records/media_frame.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

/// A media frame as players keep it: copies share the payload.
struct Frame
{
    VxFrameHeader header;
    std::shared_ptr<const AVPacket> payload;
    std::chrono::milliseconds due{0}; ///< when it is shown or heard, on Clock::steady()

    /// Nothing in the payload for bytes that are no whole frame with a picture or sound.
    static Frame read(QByteArrayView bytes);

    bool isKeyPicture() const { return header.type == VxFrameType::KeyPicture; }
    bool isPicture() const { return isKeyPicture() || header.type == VxFrameType::Picture; }
    bool isSound() const { return header.type == VxFrameType::Audio; }
};
