#pragma once

#include <optional>

#include "demo/media/cameras.h"
#include "demo/past/past.h"

namespace demo {

/// A frame of a recording; all times are microseconds since 1970.
struct RecordedFrame
{
    char letter = 'E'; ///< as in the frame's header; E: the end
    qint64 time = 0;
    QByteArray payload;
};

/// The frames of a channel's recordings, made when they are wanted and always the same.
class RecordedStream
{
public:
    struct Source
    {
        Past& past;
        const Fleet& fleet;
        Cameras& cameras;
    };
    /// Pieces in order; from and to in seconds since 1970.
    RecordedStream(const Source& source, const Channel& channel, std::vector<Recording> pieces, qint64 from,
                   qint64 to, bool hasSound);

    /// The next frame is the last key picture at or before a time, or the first after it.
    void jump(qint64 time);
    /// The next frame is the one after this, the last that the client has.
    void continueAfter(qint64 time, char letter);
    /// Nothing while a picture is still in the making.
    std::optional<RecordedFrame> next();

private:
    bool isReady() const;
    void makeSecond();
    void addTrack(qint64 time);

    Source source;
    const Channel& channel;
    int device;
    std::vector<Recording> pieces;
    bool hasSound;
    size_t piece = 0;
    qint64 second = 0; ///< the next one to be made
    std::deque<RecordedFrame> frames;
    std::pair<qint64, int> taken{-1, 0}; ///< frames up to this place are left out
};

} // namespace demo
