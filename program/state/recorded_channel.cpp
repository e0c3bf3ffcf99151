/*
 * Plays the recordings of one channel in a window, in step with a group's clock. assign() sets
 * what there is to play; open() makes a player on that clock and a stream that feeds it, and
 * close() takes both away. The stream's callbacks post their news to the GUI thread, where a lost
 * or regained connection is only noted; look(), called regularly with the group's time, turns
 * these notes and the player's condition into the state. Window, proportions and sound are
 * remembered here, because every open() makes a new player.
 */
#include "program/state/recorded_channel.h"

#include <QFile>
#include <QPointer>

#include "support/records/media_frame.h"

using namespace std::chrono_literals;

RecordedChannel::~RecordedChannel()
{
    close();
}

void RecordedChannel::assign(RecordSearch::Recordings recordings, const RecordPlace& place)
{
    // Has to come first: a clip that is still running is reported under the name of the old
    // channel, which the next line replaces.
    close();
    found = std::move(recordings);
    source = place;
    reason = found.result;
    current = found.files.empty() ? State::Empty : State::Ready;
    emit stateChanged(); // also when only the channel is another one
}

void RecordedChannel::setWindow(VxPlayWnd* next)
{
    if (player && window)
        VxPlayDelPlayWnd(player, window);
    window = next;
    if (player && window)
        VxPlaySetPlayWnd(player, window);
}

void RecordedChannel::setKeepProportions(bool keep)
{
    keepsProportions = keep;
    if (player)
        VxPlayRenderActualProportion(player, keep);
}

QDateTime RecordedChannel::playedTime() const
{
    // A time of 0 counts as no picture played yet and gives an invalid time.
    const qint64 time = player ? VxPlayGetCurPlayedTime(player) : 0;
    return time ? PlatformTime::fromMicroseconds(time) : QDateTime();
}

void RecordedChannel::setSound(bool on)
{
    hasSound = on; // for the channels to come, too
    if (player && hasSound && maySound())
        VxPlayOpenSound(player);
    else if (player)
        VxPlayCloseSound(player);
}

void RecordedChannel::snapshot(const QString& path, std::function<void(bool)> done)
{
    // The copy keeps the player for as long as the picture takes, even if the channel is closed
    // meanwhile. On failure, also for want of a player, whatever is at the path is removed, so it
    // must not name a file worth keeping.
    runInBackground([player = player, path, done = std::move(done)] {
        const bool isWritten = player && VxPlayCapturePicture(player, path);
        if (!isWritten)
            QFile::remove(path);
        callOnGuiThread([done, isWritten] { done(isWritten); });
    });
}

bool RecordedChannel::startClip(const QString& path, VxPlayFileType type)
{
    stopClip();
    const auto failed = [self = QPointer(this)](const QString&) {
        if (self)
            self->stopClip();
    };
    if (!player || !VxPlayStartlocalrecord(player, path, type, failed))
        return false;
    // Set only once the clip runs, since stopClip() takes an empty path to mean that there is
    // none.
    clipPath = path;
    return true;
}

void RecordedChannel::stopClip()
{
    // Taking the path away makes a second call do nothing, so a clip that fails and is then closed
    // is reported once.
    const QString path = std::exchange(clipPath, {});
    if (path.isEmpty())
        return;
    // The clip belongs to its player, which lives as long as this takes.
    runInBackground([player = player, camera = found.channel.GUName, path, self = QPointer(this)] {
        const bool isComplete = VxPlayStoplocalrecord(player);
        callOnGuiThread([self, camera, path, isComplete] {
            if (self)
                emit self->clipEnded(camera, path, isComplete);
        });
    });
}

void RecordedChannel::open(const VxPlayMaster& master, const QDateTime& time)
{
    if (found.files.empty())
        return;
    player = VxPlayCreatePlayInstance();
    // Fails without a stream; the group's next seek tries again.
    if (!player)
        return enter(State::Failed);
    VxPlayAddSyncPlayInstance(master, player);
    VxPlayRenderActualProportion(player, keepsProportions);
    if (window)
        VxPlaySetPlayWnd(player, window);
    setSound(hasSound);
    VxPlayJump(player, PlatformTime::toMicroseconds(time));
    VxPlayStartPlay(player);
    begin = time;

    // A new token for each opening. close() drops it, and the destructor closes too, so news from
    // an earlier stream neither changes this one nor reaches a deleted object. The check is made
    // on the GUI thread, where close() runs as well.
    alive = std::make_shared<bool>(true);
    isLost = false;
    const auto tell = [wanted = std::weak_ptr(alive)](auto change) {
        callOnGuiThread([wanted, change] {
            if (!wanted.expired())
                change();
        });
    };
    VodCallbacks callbacks;
    // Runs on the stream's thread, so it holds its own copies of the player and the right to
    // sound. Sound without that right is answered with true but never reaches the player.
    callbacks.frame = [player = player, maySound = maySound()](const QByteArray& frame) {
        constexpr qsizetype letter = 4;
        const bool isSound = frame[letter] == char(VxFrameType::Audio);
        return (isSound && !maySound) || VxPlayInputNetFrame(player, frame);
    };
    callbacks.connection = [this, tell](bool connected) {
        tell([this, connected] {
            isLost = !connected;
            isRegained = connected;
        });
    };
    callbacks.finished = [this, tell](VodResult result) {
        tell([this, result] {
            // It takes no further part; the others go on.
            reason = result;
            VxPlayStopPlay(player);
            enter(State::Failed);
        });
    };
    // The files are sorted by start, so the last one need not end last: 10:00 to 11:00 may be
    // followed by 10:10 to 10:20.
    const auto last = std::ranges::max_element(found.files, {}, &RecordFileInfo::end);
    const VodSpan span{found.channel.GUID, VodType::Recordings, found.files.front().start, last->end};
    // The span covers everything that was found and time is only where to begin, so that jump()
    // can move within the same stream.
    stream = vod_openVideo(MakeVodServer(library, found.channel, source), span, time, std::move(callbacks));
    enter(State::Opening);
}

void RecordedChannel::jump(const QDateTime& time)
{
    if (!stream || current == State::Failed)
        return;
    VxPlayJump(player, PlatformTime::toMicroseconds(time));
    vod_play(stream, time);
    // Stands in for the played time in look() until there is a picture.
    begin = time;
    enter(State::Opening);
}

void RecordedChannel::close()
{
    // Needs the player, so it comes before that is let go.
    stopClip();
    // Before the session ends, as its finished callback would otherwise turn an ordinary closing
    // into Failed.
    alive.reset();
    if (stream)
        vod_destroySession(stream);
    stream.reset();
    if (player) {
        if (window)
            VxPlayDelPlayWnd(player, window);
        VxPlayStopPlay(player);
        player.reset();
    }
    // Failed stays, so that the failure can still be seen after closing, until the channel is
    // opened or assigned again.
    if (current != State::Empty && current != State::Failed)
        enter(State::Ready);
}

void RecordedChannel::look(const QDateTime& groupTime)
{
    if (!stream || current == State::Failed)
        return;
    // What it has missed is not played after the others.
    constexpr int farBehind = 10;
    const QDateTime played = playedTime();
    // Tells only when the second changes, not at every look.
    if (const qint64 second = played.isValid() ? played.toSecsSinceEpoch() : 0;
        std::exchange(told, second) != second)
        emit playedTimeChanged();
    // Handled once for each return of the connection. If it was lost and back between two looks,
    // the state never was Lost and no signal is sent, but the lag is still checked: 11 seconds
    // behind jumps to the group's time, 10 do not.
    if (std::exchange(isRegained, false)) {
        if (current == State::Lost)
            emit regained();
        if (played.isValid() && played.secsTo(groupTime) > farBehind)
            return jump(groupTime.addMSecs(-groupTime.time().msec())); // streams know whole seconds
    }
    // The player takes a picture away when no other one follows it for so long.
    constexpr qint64 longestPicture = 2000;
    // With files ending at 10:05:00 and beginning again at 10:20:00, and the last picture at
    // 10:05:00, a group time of 10:05:01.500 is no gap yet, but 10:05:02.500 is. The end of a file
    // no longer belongs to it.
    const bool isGap = (played.isValid() ? played : begin).msecsTo(groupTime) > longestPicture &&
                       std::ranges::none_of(found.files, [&groupTime](const RecordFileInfo& file) {
                           return file.start <= groupTime && groupTime < file.end;
                       });
    // The first that applies wins, so a lost connection shows even in a gap, and a gap is not
    // taken for the end.
    if (isLost)
        enter(State::Lost);
    else if (VxPlayIsLeftOut(player))
        enter(State::Waiting);
    else if (isGap)
        enter(State::Gap);
    else if (VxPlayHasEnded(player))
        enter(State::Ended);
    else
        enter(played.isValid() ? State::Playing : State::Opening);
}

void RecordedChannel::enter(State next)
{
    if (current == next)
        return;
    current = next;
    emit stateChanged();
}
