#include "program/state/live_video.h"

#include <QPointer>

#include "program/controls/texts.h"
#include "program/state/media_path.h"
#include "support/records/media_frame.h"

using namespace std::chrono_literals;

namespace {
constexpr auto pauseWithData = 1500ms;
constexpr auto pauseWithoutData = 5000ms;
constexpr auto longestRecording = 30min;

QString extensionOf(VxPlayFileType type)
{
    return LoadText(type == VxPlayFileType::Avi ? 40 : 39);
}
} // namespace

LiveVideo::LiveVideo(CVideoManage& streams, const VideoRequest& channel, VxPlayWnd* window)
    : channel(channel),
      stream(streams.GetVideoInstance(channel)),
      handle(VxPlayCreatePlayInstance()),
      window(window)
{
    looking.setSingleShot(true);
    looking.setTimerType(Qt::PreciseTimer); // the stream refuses to be asked too early
    connect(&looking, &QTimer::timeout, this, &LiveVideo::look);
    fileFull.setInterval(longestRecording);
    connect(&fileFull, &QTimer::timeout, this, &LiveVideo::nextFile);
    if (!handle)
        return;

    if (window) {
        VxPlaySetPlayWnd(handle, window);
        VxPlayStartPlay(handle);
    }
    const bool hasSound = channel.may(DeviceRight::Sound);
    const auto take = [this, player = handle, hasSound](const QByteArray& frame) {
        if (!hasSound && VxFrameType(frame[4]) == VxFrameType::Audio)
            return;
        VxPlayInputNetFrame(player, frame);
        if (awaitsData.exchange(false))
            QMetaObject::invokeMethod(this, &LiveVideo::onData, Qt::QueuedConnection);
    };
    const auto hear = [this] { QMetaObject::invokeMethod(this, &LiveVideo::onStatus, Qt::QueuedConnection); };
    stream->Start(this, {take, hear});
    onStatus(); // somebody else may have opened it long ago
}

LiveVideo::~LiveVideo()
{
    if (!handle)
        return;
    stream->Stop(this);
    if (window)
        VxPlayDelPlayWnd(handle, window);
    // Whoever records waits for the disk here.
    runInBackground([player = handle, isRecorded = isRecording(), failed = std::move(recordFailed),
                     firstFile = firstFile] {
        if (firstFile.valid())
            firstFile.wait();
        if (isRecorded && !VxPlayStoplocalrecord(player) && failed)
            callOnGuiThread(failed);
        VxPlayDestroyPlayInstance(player);
    });
}

void LiveVideo::onStatus()
{
    if (current != State::Opening && current != State::Refused)
        return;
    const std::optional<KestriloResult> status = stream->GetStatus();
    if (!status)
        return;
    if (*status != KestriloResult::Ok) {
        reason = *status;
        enter(State::Refused);
        return;
    }
    enter(State::Running);
    looking.start(pauseWithData);
}

void LiveVideo::onData()
{
    if (!std::exchange(hasBegun, true))
        emit began();
    enter(State::Running);
    looking.start(pauseWithData);
}

void LiveVideo::look()
{
    const bool hasData = stream->HasData();
    awaitsData = !hasData || !hasBegun; // a stream just opened counts as flowing before its first frame
    if (hasData)
        enter(State::Running);
    else if (!isOnLine)
        enter(State::OffLine);
    else
        enter(stream->RequestReconnect() ? State::Reconnecting : State::ReconnectingLater);
    looking.start(hasData ? pauseWithData : pauseWithoutData);
}

void LiveVideo::enter(State next)
{
    if (std::exchange(current, next) != next || next == State::Refused)
        emit stateChanged();
}

void LiveVideo::setOnLine(bool onLine)
{
    if (std::exchange(isOnLine, onLine) == onLine || !looking.isActive())
        return;
    look();
}

void LiveVideo::startRecord(const QString& folder, VxPlayFileType type, std::function<void()> failed)
{
    if (isRecording())
        return;
    recordFolder = folder;
    recordType = type;
    recordFailed = std::move(failed);
    recording = Recording::On;
    fileFull.start();
    makeFirstFile();
    emit recordingChanged();
}

void LiveVideo::makeFirstFile()
{
    const auto stop = [guard = QPointer(this)](const QString& error) {
        qInfo("A recording failed: %s", qPrintable(error));
        if (guard) {
            guard->tellRecordFailure();
            guard->stopRecord();
        }
    };
    const auto made = std::make_shared<std::promise<void>>();
    firstFile = made->get_future().share();
    changingFile.start(
        [made, stop, player = handle, folder = recordFolder, id = channel.GUID, type = recordType,
         extension = extensionOf(recordType)] {
            const QString path = NewMediaPath(folder, id, extension);
            const bool begun = !path.isEmpty() && VxPlayStartlocalrecord(player, path, type, stop);
            made->set_value();
            return begun;
        },
        [this](bool begun) {
            if (!begun) {
                tellRecordFailure();
                fileFull.stop();
                recording = Recording::Off;
                emit recordingChanged();
            } else if (recording == Recording::Ending) {
                finishRecord();
            }
        });
}

void LiveVideo::nextFile()
{
    changingFile.start(
        [player = handle, folder = recordFolder, id = channel.GUID, extension = extensionOf(recordType)] {
            const QString path = NewMediaPath(folder, id, extension);
            return !path.isEmpty() && VxPlaySwitchRecordFile(player, path);
        },
        [this](bool changed) {
            if (!changed)
                tellRecordFailure(); // it goes on in the old file
            if (recording == Recording::Ending)
                finishRecord();
        });
}

void LiveVideo::stopRecord()
{
    if (recording != Recording::On)
        return;
    recording = Recording::Ending;
    fileFull.stop();
    if (!changingFile.isRunning())
        finishRecord();
}

void LiveVideo::finishRecord()
{
    // The work tells of a failure itself: the video may end before it is done.
    changingFile.start(
        [player = handle, failed = std::exchange(recordFailed, nullptr)] {
            const bool isComplete = VxPlayStoplocalrecord(player);
            if (!isComplete && failed)
                callOnGuiThread(failed);
            return isComplete;
        },
        [this](bool) {
            recording = Recording::Off;
            emit recordingChanged();
        });
}

void LiveVideo::tellRecordFailure()
{
    if (const auto tell = std::exchange(recordFailed, nullptr))
        tell();
}
