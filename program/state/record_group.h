#pragma once

#include <array>

#include <QTimer>

#include "program/state/recorded_channel.h"

/// Plays the recordings of up to four channels together, by one clock in recorded time (see VxPlayMaster).
/// GUI thread.
class RecordGroup : public QObject
{
    Q_OBJECT

public:
    static constexpr int Size = 4;

    explicit RecordGroup(LibInstance& library);
    ~RecordGroup() override;

    RecordedChannel& channel(int index) { return *channels.at(size_t(index)); }

    enum class State
    {
        Empty, ///< no channel has anything to play
        Ready,
        Playing,
        Paused
    };
    State state() const { return current; }

    /// From the first recording on; after a pause, from where it was.
    void play();
    void pause();
    /// Every channel is Ready again; the speed is normal.
    void stop();
    enum class Gap
    {
        Skip, ///< goes on with the next recording
        Stay  ///< lets the time pass until then
    };
    /// Moves all channels, and plays on from there; begins to play when it did not. Gap: what to do where
    /// nothing was recorded. Gaps that it comes to by itself are always skipped.
    void seek(const QDateTime& time, Gap gap = Gap::Skip);

    /// Normal, or one of the slower and faster modes. Only while it plays or pauses.
    void setMode(VxPlayMode mode);
    VxPlayMode mode() const { return speed; }

    /// Where the clock is; invalid while nothing plays.
    QDateTime time() const;
    /// Time of the first recording and end of the last one; invalid without any.
    std::pair<QDateTime, QDateTime> span() const;

signals:
    void stateChanged();
    /// Some ten times a second while it plays, and after a seek.
    void timeChanged(const QDateTime& time);
    /// Everything was played; the group has stopped.
    void ended();

private:
    void jump(const QDateTime& time, Gap gap);
    void begin(const QDateTime& time, Gap gap = Gap::Skip);
    void look();
    void enter(State next);
    void updateReady();

    std::array<std::unique_ptr<RecordedChannel>, Size> channels;
    State current = State::Empty;
    VxPlayMode speed = VxPlayMode::Normal;
    VxPlayMaster master; ///< while it plays or pauses
    QTimer looking;
};
