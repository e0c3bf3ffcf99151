#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "support/player/cushion.h"
#include "support/player/decoder.h"
#include "support/player/frame_buffer.h"
#include "support/player/recorder.h"
#include "support/player/sound.h"
#include "support/player/task_pool.h"
#include "support/player/view.h"

/// What stands behind a handle; vxplay.h says what its operations do.
///
/// Frames come in on the stream's thread, go to the recording and wait in the buffer. When they are due,
/// run() shows and plays them on a thread of the pool. Only the cushion, which says when they are due, knows
/// that the stream is live.
class VxPlayer final : public Task, public std::enable_shared_from_this<VxPlayer>
{
public:
    using milliseconds = std::chrono::milliseconds;

    VxPlayer() = default;
    ~VxPlayer() override;
    void close();

    void input(QByteArrayView bytes);
    void start();
    void stop();
    void setPaused(bool pause);
    void setCushion(milliseconds length);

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
