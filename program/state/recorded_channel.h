#pragma once

#include <QPointer>

#include "program/state/record_search.h"
#include "support/player/vxplay.h"

/// The recordings of one channel, in one window of a RecordGroup, which plays them. GUI thread.
class RecordedChannel : public QObject
{
    Q_OBJECT

public:
    explicit RecordedChannel(LibInstance& library) : library(library) {}
    /// Ends clip and stream in the background.
    ~RecordedChannel() override;

    enum class State
    {
        Empty,   ///< no channel, or nothing was found
        Ready,   ///< can be played
        Opening, ///< the first picture since the start or a jump is still to come
        Playing,
        Gap,     ///< has no recording where the group is
        Waiting, ///< its data does not come: the others go on without it
        Lost,    ///< the connection was lost; it is made again, and goes on
        Failed,  ///< could not be opened, see failure(); the next play or seek tries again
        Ended
    };
    State state() const { return current; }
    VodResult failure() const { return reason; }
    bool isPlaying() const { return stream != nullptr; }

    /// What was found, and where. Ends what played before.
    void assign(RecordSearch::Recordings recordings, const RecordPlace& place);
    void clear() { assign({}, {}); }
    const RecordSearch::Recordings& recordings() const { return found; }
    const RecordPlace& place() const { return source; }

    /// Where its pictures are shown; null for nowhere. The window must outlive this, or be taken back.
    void setWindow(VxPlayWnd* window);
    void setKeepProportions(bool keep);
    /// When the shown picture was taken; invalid without one.
    QDateTime playedTime() const;

    /// The user's right to hear this channel.
    bool maySound() const { return found.channel.may(DeviceRight::Sound); }
    /// Heard at normal speed only.
    void setSound(bool on);

    /// Writes the shown picture as a bitmap file, in the background.
    void snapshot(const QString& path, std::function<void(bool written)> done);

    /// Records what is shown from now on. False when it doesn't play or the file can't be made.
    bool startClip(const QString& path, VxPlayFileType type);
    void stopClip();
    /// Path of the clip being written; empty without one.
    const QString& clip() const { return clipPath; }

signals:
    void stateChanged();
    /// With every second that is shown.
    void playedTimeChanged();
    /// The connection was made again.
    void regained();
    /// A clip is complete, or what could be written of it when something went wrong.
    void clipEnded(const QString& camera, const QString& path, bool complete);

private:
    friend class RecordGroup;
    void open(const VxPlayMaster& master, const QDateTime& time);
    void jump(const QDateTime& time);
    void close();
    /// Has a look how things stand.
    void look(const QDateTime& groupTime);
    void enter(State next);

    LibInstance& library;
    RecordSearch::Recordings found;
    RecordPlace source;
    VxPlayWnd* window = nullptr;
    bool keepsProportions = true;
    bool hasSound = false;

    State current = State::Empty;
    VodResult reason = VodResult::Ok;
    VodHandle stream;
    VxPlayHandle player;
    QDateTime begin;             ///< where it was opened, or jumped to
    qint64 told = 0;             ///< the second that is shown, since 1970
    std::shared_ptr<bool> alive; ///< as long as the stream's news are wanted
    bool isLost = false;
    bool isRegained = false; ///< the connection, since the last look
    QString clipPath;
};
