#include "support/player/frame_buffer.h"

namespace {
/// A stream that sends no key pictures must not fill the memory: it starts anew with the next one.
constexpr qsizetype maxBytes = 64 << 20;
} // namespace

void FrameBuffer::add(Frame frame)
{
    if (bytes + frame.payload->size > maxBytes)
        dropFirst(frames.size());
    if (frame.isPicture() && !frame.isKeyPicture() && keyPictureBefore(frames.size()) == frames.size())
        return;
    bytes += frame.payload->size;
    frames.push_back(std::move(frame));
}

void FrameBuffer::restart()
{
    *this = {};
    overtaken = true;
}

std::vector<Frame> FrameBuffer::advance(std::chrono::milliseconds now)
{
    std::vector<Frame> next;
    for (; due < frames.size() && frames[due].due <= now; ++due)
        next.push_back(frames[due]);
    dropFirst(keyPictureBefore(due));
    return next;
}

std::optional<std::chrono::milliseconds> FrameBuffer::nextDue() const
{
    if (due == frames.size())
        return {};
    return frames[due].due;
}

FrameBuffer::Taken FrameBuffer::take(bool anew)
{
    const size_t place = duePictureFrom(anew ? 0 : taken);
    if (place == due)
        return {};
    const size_t next = duePictureFrom(place + 1);
    taken = place + 1;
    return {frames[place], std::exchange(overtaken, false) || anew,
            next == due ? std::nullopt : std::optional(frames[next].due)};
}

std::vector<Frame> FrameBuffer::current() const
{
    std::vector<Frame> pictures;
    for (size_t i = duePictureFrom(0); i < due; i = duePictureFrom(i + 1))
        pictures.push_back(frames[i]);
    return pictures;
}

std::vector<Frame> FrameBuffer::newest() const
{
    return {frames.begin() + std::ptrdiff_t(keyPictureBefore(frames.size())), frames.end()};
}

size_t FrameBuffer::duePictureFrom(size_t begin) const
{
    while (begin < due && !frames[begin].isPicture())
        ++begin;
    return begin;
}

size_t FrameBuffer::keyPictureBefore(size_t end) const
{
    for (size_t i = end; i > 0; --i) {
        if (frames[i - 1].isKeyPicture())
            return i - 1;
    }
    return end;
}

void FrameBuffer::dropFirst(size_t count)
{
    for (size_t i = 0; i < count; ++i) {
        overtaken = overtaken || (i >= taken && frames.front().isPicture());
        bytes -= frames.front().payload->size;
        frames.pop_front();
    }
    due -= std::min(due, count);
    taken -= std::min(taken, count);
}
