#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "support/player/cushion.h"
#include "support/player/decoder.h"
#include "support/player/frame_buffer.h"
#include "support/player/play_clock.h"
#include "support/player/recorder.h"
#include "support/player/sound.h"
#include "support/player/task_pool.h"
#include "support/player/view.h"

/// What stands behind a handle; vxplay.h says what its operations do.
///
/// Frames come in on the stream's thread, go to the recording and wait in the buffer. When they are due,
/// run() shows and plays them on a thread of the pool. When they are due, the cushion says for live streams:
/// soon; and the clock for recordings: when it gets there. Their due times are those of the clock.
class VxPlayer final : public Task, public std::enable_shared_from_this<VxPlayer>
{
public:
    using milliseconds = std::chrono::milliseconds;

    VxPlayer() = default;
    ~VxPlayer() override;
    void close();

    /// False: there is enough already of a recording.
    bool input(QByteArrayView bytes);
    void start();
    void stop();
    void setPaused(bool pause);
    void setCushion(milliseconds length);

    /// Plays a recording, by this clock. To be called before the start.
    void setClock(std::shared_ptr<PlayClock> clock);
    /// Takes nothing more until the recording goes on at this time (microseconds).
    void awaitJump(qint64 time);
    bool isLeftOut() const;
    bool hasEnded() const;

    void addWindow(VxPlayWnd* window);
    void removeWindow(VxPlayWnd* window);
    void setKeepProportions(bool keep);
    void setViewArea(QMargins margins);
    /// Looks at once for something to show.
    void wake();

    QSize pictureSize() const;
    qint64 pictureTime() const;
    bool capture(const QString& path) const;

    void setText(int line, const VxPlayOsd& osd);
    void removeText(int line);
    void setDraw(VxPlayWnd* window, VxPlayDrawFun draw);

    void openSound();
    void closeSound();
    bool startTalk(Microphone::Captured captured);
    void stopTalk();

    bool startRecord(const QString& path, VxPlayFileType type, Recorder::Failed failed);
    bool switchRecord(const QString& path);
    bool stopRecord();

private:
    /// A picture, decoded.
    struct Picture
    {
        std::shared_ptr<const AVFrame> content;
        qint64 time = 0; ///< when it was taken
    };

    using SharedFailed = std::shared_ptr<const Recorder::Failed>;

    bool inputRecorded(QByteArrayView bytes);
    void tellClock();
    bool isShown() const;
    std::optional<milliseconds> run() override;
    bool record(const QString& path, VxPlayFileType type, const SharedFailed& failed);

    const std::shared_ptr<TaskPool> pool = TaskPool::shared();

    // Only for run():
    std::optional<Decoder> decoder; ///< nothing while no window is shown
    milliseconds lastShown{0};

    mutable std::mutex mutex; ///< guards what follows
    bool closed = false;
    std::atomic<bool> playing = false; ///< run() also looks at it without the lock
    bool paused = false;
    Cushion cushion;
    FrameBuffer buffer;
    std::shared_ptr<PlayClock> clock;  ///< nothing for a live stream. What follows is for recordings alone:
    std::optional<qint64> awaited;     ///< the time of a jump that the stream has yet to make
    std::optional<milliseconds> until; ///< of the last frame since then
    bool ended = false;                ///< there are no more frames
    qint64 playedTime = 0;             ///< of the last due picture, shown or not
    Picture picture; ///< the shown one; nothing when it is out of date, as no window is shown
    QSize cameraSize;
    std::vector<std::shared_ptr<View>> views;
    QMargins viewArea;
    bool keepProportions = true;
    std::shared_ptr<SoundOutput> sound;
    std::unique_ptr<Microphone> microphone;
    std::unique_ptr<Recorder> recorder;
    VxPlayFileType recordType = VxPlayFileType::Avi;
    SharedFailed recordFailed; ///< called only as long as it is here
};
