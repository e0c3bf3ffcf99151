#pragma once

#include <QTimer>

#include "program/live/video_instance.h"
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

    /// Records into new files in this folder, each of at most 30 minutes. False when none can be made.
    bool startRecord(const QString& folder, VxPlayFileType type);
    void stopRecord();
    bool isRecording() const { return recording; }

signals:
    void stateChanged();
    /// The first frame has come.
    void began();
    void recordingChanged();
    /// A recording ended by itself or is not complete.
    void recordingFailed();

private:
    void onStatus();
    void look();
    void enter(State next);
    void nextFile();

    const VideoRequest channel;
    const std::shared_ptr<CVideoInstance> stream;
    const VxPlayHandle handle;
    VxPlayWnd* const window;

    State current = State::Opening;
    KestriloResult reason = KestriloResult::Ok;
    bool isOnLine = true;
    QTimer looking;

    bool recording = false;
    QString recordFolder;
    VxPlayFileType recordType = VxPlayFileType::H264;
    QTimer fileFull;
    BackgroundRequest changingFile;
};
