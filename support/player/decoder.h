#pragma once

#include <memory>

#include "support/player/frame.h"

/// Decodes the frames of one stream, pictures or sound, on the calling thread.
class Decoder
{
public:
    explicit Decoder(VxCodec codec);
    ~Decoder();

    static bool isAvailable(VxCodec codec);

    /// What this frame completes; null when that is nothing, or the frame is damaged.
    std::shared_ptr<const AVFrame> decode(const Frame& frame);
    /// The next frame does not continue those before.
    void restart();

private:
    AVCodecContext* context;
};
