#pragma once

#include <atomic>
#include <deque>
#include <mutex>

#include "support/player/decoder.h"
#include "support/player/sound_devices.h"

/// Plays the sound of one player. Short gaps in the stream are bridged, longer ones stay silent.
class SoundOutput
{
public:
    SoundOutput();

    void play(const Frame& frame);

    /// Of all outputs, 0 to 100.
    static std::atomic<int> volume;

private:
    void fill(std::span<qint16> wanted);

    Decoder decoder{VxCodec::G711ALaw};
    std::mutex mutex;
    std::deque<qint16> samples;          ///< decoded and not yet played
    bool flowing = false;                ///< enough samples have come to play them
    std::unique_ptr<SoundDevice> device; ///< last, as its thread uses the others
};

/// Makes media frames of what the microphone hears.
class Microphone
{
public:
    using Captured = std::function<void(const QByteArray& frame)>;

    explicit Microphone(Captured captured);

    bool isOpen() const { return device != nullptr; }

private:
    void take(std::span<const qint16> heard);

    const Captured captured;
    QByteArray block; ///< coded, until it is long enough for a frame
    quint32 number = 0;
    std::unique_ptr<SoundDevice> device; ///< last, as its thread uses the others
};
