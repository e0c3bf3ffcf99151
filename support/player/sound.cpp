/*
 * Carries sound between media frames and the devices. For playing, decoded samples wait in a queue
 * that the loudspeaker's thread empties at its own pace; one mutex guards the queue and the flag
 * that says whether it may be drained. For talking, the microphone's thread codes each sample into
 * one byte and hands over a frame whenever a block is full.
 */
#include "support/player/sound.h"

#include <bit>

#include "support/base/time.h"

std::atomic<int> SoundOutput::volume = 100;

namespace {
constexpr size_t samplesPerMs = 8;
/// Playing begins with this much sound in hand, ...
constexpr size_t reserve = 100 * samplesPerMs;
/// ... and what is later than this is left out.
constexpr size_t longestDelay = 500 * samplesPerMs;

constexpr qsizetype blockSize = 40 * samplesPerMs;

/// G.711: sign, exponent and four bits of the sample, every other bit turned over.
char toALaw(qint16 sample)
{
    // The complement keeps -32768 within range. For 1000, size is 125 with 7 bits, so exponent is
    // 2, the four bits are 15 and code is 0x2F, which goes out as 0xFA. Exponents 0 and 1 share
    // the same shift.
    const int size = (sample < 0 ? ~sample : sample) >> 3;
    const int exponent = std::max(0, int(std::bit_width(unsigned(size))) - 5);
    const int code = exponent << 4 | (size >> std::max(1, exponent) & 0xF);
    return char(code ^ (sample < 0 ? 0x55 : 0xD5));
}
} // namespace

SoundOutput::SoundOutput() : device(openLoudspeaker([this](std::span<qint16> wanted) { fill(wanted); })) {}

void SoundOutput::play(const Frame& frame)
{
    const auto decoded = device ? decoder.decode(frame) : nullptr;
    if (!decoded)
        return;
    const std::span heard(reinterpret_cast<const qint16*>(decoded->data[0]), size_t(decoded->nb_samples));
    std::lock_guard lock(mutex);
    samples.insert(samples.end(), heard.begin(), heard.end());
    // Above 4000 samples the oldest go and the newest 800 stay, so the delay falls from 500 ms to
    // 100 ms at once.
    if (samples.size() > longestDelay)
        samples.erase(samples.begin(), samples.end() - reserve);
}

void SoundOutput::fill(std::span<qint16> wanted)
{
    std::lock_guard lock(mutex);
    // Once flowing, playing goes on below the reserve until the queue is empty; then 800 samples
    // must gather again. What is lacking is filled with silence.
    if (samples.size() >= reserve)
        flowing = true;
    const size_t count = flowing ? std::min(samples.size(), wanted.size()) : 0;
    const auto end = samples.begin() + std::ptrdiff_t(count);
    std::transform(samples.begin(), end, wanted.begin(),
                   [level = volume.load()](qint16 sample) { return qint16(sample * level / 100); });
    samples.erase(samples.begin(), end);
    std::fill(wanted.begin() + std::ptrdiff_t(count), wanted.end(), qint16(0));
    if (samples.empty())
        flowing = false;
}

Microphone::Microphone(Captured captured)
    : captured(std::move(captured)),
      device(openMicrophone([this](std::span<const qint16> heard) { take(heard); }))
{
}

void Microphone::take(std::span<const qint16> heard)
{
    for (const qint16 sample : heard) {
        block += toALaw(sample);
        if (block.size() < blockSize)
            continue;
        // A block is 320 bytes, which is 40 ms at 8000 samples a second.
        VxFrameHeader header;
        header.type = VxFrameType::Audio;
        header.codec = VxCodec::G711ALaw;
        header.number = number++;
        header.payloadLength = quint32(block.size());
        header.time = PlatformTime::toMicroseconds(Clock::now());
        header.rate = 8000;
        captured(header.bytes() + block);
        block.resize(0);
    }
}
