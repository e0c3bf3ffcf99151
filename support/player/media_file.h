#pragma once

#include <vector>

#include <QString>

#include "support/player/frame.h"
#include "support/player/vxplay.h"

struct AVFormatContext;

/// A recording being written: the frames as they came, in their own pace. It bears ".part" after its name
/// until it is complete.
class MediaFile
{
public:
    MediaFile(const QString& path, VxPlayFileType type);
    ~MediaFile();

    /// What went wrong first; empty as long as all is well.
    const QString& error() const { return problem; }

    /// Frames before the first key picture are left out.
    void write(const Frame& frame);
    /// Completes the file and gives it its name. One in which writing failed is kept as far as it goes, one
    /// without pictures removed.
    void finish();

private:
    void begin();
    void put(const Frame& frame);
    void putPacket(const AVPacket& data, int stream, qint64 place);
    void putSilence(qint64 samples);
    void check(int result);

    const QString path;
    const VxPlayFileType type;
    QString problem;
    AVFormatContext* context = nullptr;

    std::vector<Frame> first; ///< those that wait until it is known whether there is sound
    bool begun = false;

    qint64 lastTime = 0;    ///< time stamp of the last frame
    qint64 elapsed = 0;     ///< microseconds from the first frame to the last
    qint64 rate = 0;        ///< pictures a second
    qint64 nextPicture = 0; ///< places in the file
    qint64 nextSample = 0;
};
