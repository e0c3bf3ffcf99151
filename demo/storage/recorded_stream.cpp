/*
 * Makes the frames of a channel's recordings one second at a time and hands them out singly. The
 * position is a piece and a second within it; next() makes that second when the queue runs dry,
 * steps forward and crosses the gaps between pieces. A second can be made again from its number
 * alone, so continueAfter() resumes by remaking it and dropping what the client already has.
 */
#include "demo/storage/recorded_stream.h"

#include <algorithm>

#include "demo/media/sound.h"
#include "demo/storage/track_records.h"

namespace demo {

namespace {

constexpr qint64 million = 1'000'000;

/// Frames of the same time stand in the order of their letters.
std::pair<qint64, int> placeOf(qint64 time, char letter)
{
    const QByteArrayView order("IPAGXL");
    return {time, letter == 'P' ? 0 : int(order.indexOf(letter))};
}

} // namespace

RecordedStream::RecordedStream(const Source& source, const Channel& channel, std::vector<Recording> pieces,
                               qint64 from, qint64 to, bool hasSound)
    : source(source),
      channel(channel),
      device(source.fleet.find(channel.GUID)),
      pieces(std::move(pieces)),
      hasSound(hasSound)
{
    // Pieces are cut to the range from..to, without its end. One that lies outside gets start >=
    // end and is erased.
    for (Recording& part : this->pieces) {
        part.start = std::max(part.start, from);
        part.end = std::min(part.end, to);
    }
    std::erase_if(this->pieces, [](const Recording& part) { return part.start >= part.end; });
    jump(from * million);
}

void RecordedStream::jump(qint64 time)
{
    frames.clear();
    taken = {-1, 0};
    second = time / million;
    // Finds the first piece that ends after the second. With pieces 10..20 and 30..40, second 20
    // gives the latter, and the position then moves on to 30.
    piece = size_t(std::upper_bound(pieces.begin(), pieces.end(), second,
                                    [](qint64 at, const Recording& part) { return at < part.end; }) -
                   pieces.begin());
    if (piece < pieces.size())
        second = std::max(second, pieces[piece].start);
}

void RecordedStream::continueAfter(qint64 time, char letter)
{
    jump(time);
    // Must follow jump(), which resets this mark.
    taken = placeOf(time, letter);
}

bool RecordedStream::isReady() const
{
    return !channel.isVideo() ||
           source.cameras.video(source.fleet.devices()[size_t(device)], channel).seconds() >
               second % sceneSeconds;
}

std::optional<RecordedFrame> RecordedStream::next()
{
    // A second may leave no frames when the client has them all, so this goes on until one is
    // found.
    while (frames.empty()) {
        while (piece < pieces.size() && second >= pieces[piece].end) {
            if (++piece < pieces.size())
                second = pieces[piece].start;
        }
        // The letter E marks the end. The empty optional below means "ask again later" and leaves
        // the position as it is.
        if (piece >= pieces.size())
            return RecordedFrame{};
        if (!isReady())
            return {};
        makeSecond();
        ++second;
    }
    RecordedFrame frame = std::move(frames.front());
    frames.pop_front();
    return frame;
}

void RecordedStream::makeSecond()
{
    const Device& owner = source.fleet.devices()[size_t(device)];
    const qint64 start = second * million;
    if (channel.isVideo()) {
        const SceneVideo& video = source.cameras.video(owner, channel);
        for (int i = 0; i < picturesPerSecond; ++i) {
            const qint64 time = start + i * million / picturesPerSecond;
            if (i == 0)
                frames.push_back({'I', time, source.cameras.keyPicture(owner, channel, second, second)});
            else
                frames.push_back({'P', time, video.picture(second, i)});
            if (hasSound)
                frames.push_back({'A', time, engineSound(owner.PUID.right(6).toInt(), i)});
        }
    }
    if (owner.isVehicle)
        addTrack(start);
    std::stable_sort(frames.begin(), frames.end(), [](const RecordedFrame& a, const RecordedFrame& b) {
        return placeOf(a.time, a.letter) < placeOf(b.time, b.letter);
    });
    while (!frames.empty() && placeOf(frames.front().time, frames.front().letter) <= taken)
        frames.pop_front();
}

void RecordedStream::addTrack(qint64 time)
{
    constexpr int lockPause = 60; ///< seconds between the states of the locks
    if (!source.past.hasPositions(device))
        return;
    const Device& owner = source.fleet.devices()[size_t(device)];
    const Whereabouts there = source.past.whereabouts(device, second);
    frames.push_back({'G', time, positionRecord(there, time)});
    if (owner.hasLocks && second % lockPause == 0)
        frames.push_back({'L', time, lockRecord(source.fleet, device, there, time)});

    const std::deque<AlarmEvent>& alarms = source.past.alarms();
    auto alarm = firstAt(alarms, second);
    // No two frames of a letter have the same time.
    for (qint64 its = time; alarm != alarms.end() && alarm->time == second; ++alarm) {
        if (alarm->device != device || !alarm->begins)
            continue;
        // Only a written alarm moves the time on, so remaking the second gives the same times.
        const QByteArray record = alarmRecord(owner, *alarm, there, its);
        if (!record.isEmpty())
            frames.push_back({'X', its++, record});
    }
}

} // namespace demo
