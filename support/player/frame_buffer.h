#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "support/player/frame.h"

/// The frames of a live stream that may still be needed: those to come, and everything since the last key
/// picture, so that pictures or a recording can begin at any moment.
class FrameBuffer
{
public:
    /// Pictures before the first key picture are left out.
    void add(Frame frame);

    /// Forgets all frames; the next picture does not continue those before.
    void restart();

    /// Moves on to this time and returns what became due.
    std::vector<Frame> advance(std::chrono::milliseconds now);
    /// When the next frame is due.
    std::optional<std::chrono::milliseconds> nextDue() const;

    struct Taken
    {
        std::optional<Frame> picture;
        bool restart = false;                          ///< does not continue what was taken before
        std::optional<std::chrono::milliseconds> next; ///< since when one more has been due
    };
    /// The first due picture not taken yet; or, to start anew, the last due key picture. Pictures that a
    /// newer key picture has overtaken are left out.
    Taken take(bool anew);

    /// All due pictures since the last due key picture, taken or not.
    std::vector<Frame> current() const;
    /// Every due frame since the last due key picture.
    std::vector<Frame> recent() const { return {frames.begin(), frames.begin() + std::ptrdiff_t(due)}; }
    /// Every frame since the newest key picture, due or not.
    std::vector<Frame> newest() const;
    /// Of all frames, in bytes.
    qsizetype size() const { return bytes; }
    /// All due pictures were taken.
    bool isShown() const { return duePictureFrom(taken) == due; }

private:
    size_t duePictureFrom(size_t begin) const;
    /// The last key picture before this place; the place itself if there is none.
    size_t keyPictureBefore(size_t end) const;
    void dropFirst(size_t count);

    std::deque<Frame> frames; ///< the first due picture is a key picture
    size_t due = 0;           ///< frames before this one are due
    size_t taken = 0;         ///< pictures before this one were taken
    bool overtaken = false;   ///< a due picture was dropped before it was taken
    qsizetype bytes = 0;
};
