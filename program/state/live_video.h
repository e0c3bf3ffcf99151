#pragma once

#include <future>

#include <QTimer>

#include "program/state/video_instance.h"
#include "support/base/background.h"
#include "support/player/vxplay.h"

/// Live video of one channel, from its beginning to its end: a share in the channel's stream, and a player of
/// its own. Notices when no data comes, has the stream opened anew and says how things stand. GUI thread.
class LiveVideo : public QObject
{
    Q_OBJECT

public:
    /// Without a window nothing is decoded; it can be recorded all the same.
    LiveVideo(CVideoManage& streams, const VideoRequest& channel, VxPlayWnd* window = nullptr);
    /// Ends the recording too; returns at once.
    ~LiveVideo() override;

    const VxPlayHandle& player() const { return handle; }

    enum class State
    {
        Opening,
        Refused, ///< not opened yet; it is tried again and again
        Running,
        Reconnecting,
        ReconnectingLater, ///< has just been tried
        OffLine            ///< the device went off line
    };
    State state() const { return current; }
    bool isRunning() const { return current == State::Running; }
    /// Why it was refused.
    KestriloResult failure() const { return reason; }
    MediaInfo info() const { return stream->GetInfo(); }

    /// A device off line is not asked for its video until it is on line again.
    void setOnLine(bool onLine);

    /// Records into new files below this folder, each of at most 30 minutes. A failure ends the recording and
    /// is told once, even when the video has ended meanwhile.
    void startRecord(const QString& folder, VxPlayFileType type, std::function<void()> failed);
    void stopRecord();
    /// Until the last file is complete.
    bool isRecording() const { return recording != Recording::Off; }

signals:
    void stateChanged();
    /// The first frame has come.
    void began();
    void recordingChanged();

private:
    void onStatus();
    void onData();
    void look();
    void enter(State next);
    void makeFirstFile();
    void nextFile();
    void finishRecord();
    void tellRecordFailure();

    const VideoRequest channel;
    const std::shared_ptr<CVideoInstance> stream;
    const VxPlayHandle handle;
    VxPlayWnd* const window;

    std::atomic<bool> awaitsData = true; ///< the next frame is worth telling
    bool hasBegun = false;

    State current = State::Opening;
    KestriloResult reason = KestriloResult::Ok;
    bool isOnLine = true;
    QTimer looking;

    enum class Recording
    {
        Off,
        On,
        Ending
    } recording = Recording::Off;
    QString recordFolder;
    VxPlayFileType recordType = VxPlayFileType::H264;
    std::function<void()> recordFailed; ///< until it was told
    QTimer fileFull;
    BackgroundRequest changingFile;
    std::shared_future<void> firstFile; ///< once it is made, or not
};
