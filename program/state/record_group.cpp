/*
 * Plays four channels by one master clock. begin() makes the clock, sets it and opens every
 * channel on it; from then on a timer runs look(), which hands the clock's time to the channels,
 * reports it, and stops the group when nothing is left to play. While there is a master the state
 * is Playing or Paused; without one it follows from the channels' recordings, as Ready or Empty.
 */
#include "program/state/record_group.h"

#include "support/player/vxplay.h"

using namespace std::chrono_literals;

RecordGroup::RecordGroup(LibInstance& library)
{
    for (auto& member : channels) {
        member = std::make_unique<RecordedChannel>(library);
        connect(member.get(), &RecordedChannel::stateChanged, this, &RecordGroup::updateReady);
    }
    looking.setInterval(100ms);
    connect(&looking, &QTimer::timeout, this, &RecordGroup::look);
}

RecordGroup::~RecordGroup()
{
    // The channels close themselves when they are destroyed, and that can emit stateChanged.
    // Without this, updateReady() would run on a group that is already half gone.
    for (const auto& member : channels)
        member->disconnect(this);
}

std::pair<QDateTime, QDateTime> RecordGroup::span() const
{
    std::pair<QDateTime, QDateTime> whole;
    for (const auto& member : channels) {
        // Files of 10:00 to 10:30 in one channel and 10:20 to 11:00 in another give 10:00 to
        // 11:00.
        for (const RecordFileInfo& file : member->recordings().files) {
            if (!whole.first.isValid() || file.start < whole.first)
                whole.first = file.start;
            if (!whole.second.isValid() || file.end > whole.second)
                whole.second = file.end;
        }
    }
    return whole;
}

void RecordGroup::play()
{
    if (current == State::Ready)
        return begin(span().first);
    if (current != State::Paused)
        return;
    // Uses the stored speed, which setMode() may have changed during the pause.
    VxPlaySetPlayMode(master, speed);
    enter(State::Playing);
}

void RecordGroup::pause()
{
    if (current != State::Playing)
        return;
    VxPlaySetPlayMode(master, VxPlayMode::Pause);
    enter(State::Paused);
}

void RecordGroup::stop()
{
    if (!master)
        return;
    looking.stop();
    // Goes before updateReady(), which leaves the state alone as long as there is a master.
    master.reset();
    speed = VxPlayMode::Normal;
    for (const auto& member : channels)
        member->close();
    updateReady();
}

void RecordGroup::seek(const QDateTime& time, Gap gap)
{
    // Cuts down to the second: 10:15:07.640 becomes 10:15:07.000.
    const QDateTime position = time.addMSecs(-time.time().msec()); // streams know whole seconds
    if (current == State::Empty || !position.isValid())
        return;
    if (!master)
        return begin(position, gap);
    jump(position, gap);
    for (const auto& member : channels) {
        // A failed channel ignores jump(), so it gets a new player and a new stream; a seek is
        // thus also a new attempt.
        if (member->state() == RecordedChannel::State::Failed) {
            member->close();
            member->open(master, position);
        } else {
            member->jump(position);
        }
    }
    // Also ends a pause.
    VxPlaySetPlayMode(master, speed);
    enter(State::Playing);
    emit timeChanged(position);
}

void RecordGroup::setMode(VxPlayMode mode)
{
    // Pause must not become the stored speed, or play() would resume into a pause.
    if (!master || mode == VxPlayMode::Pause)
        return;
    speed = mode;
    if (current == State::Playing)
        VxPlaySetPlayMode(master, speed);
}

QDateTime RecordGroup::time() const
{
    return master ? PlatformTime::fromMicroseconds(VxPlayGetCurPlayedTime(master)) : QDateTime();
}

void RecordGroup::jump(const QDateTime& time, Gap gap)
{
    const qint64 moment = PlatformTime::toMicroseconds(time);
    gap == Gap::Stay ? VxPlayJumpIntoGap(master, moment) : VxPlayJump(master, moment);
}

void RecordGroup::begin(const QDateTime& time, Gap gap)
{
    master = VxPlayCreateMaster();
    jump(time, gap);
    for (const auto& member : channels)
        member->open(master, time);
    looking.start();
    enter(State::Playing);
    emit timeChanged(time);
}

void RecordGroup::look()
{
    const QDateTime now = time();
    bool isAnyLeft = false;
    for (const auto& member : channels) {
        member->look(now);
        // Failed channels do not count, so the group also stops when the clock has not ended but
        // no channel can go on.
        isAnyLeft = isAnyLeft || (member->isPlaying() && member->state() != RecordedChannel::State::Failed);
    }
    if (current == State::Playing)
        emit timeChanged(now);
    // Whoever was told the time may have stopped it all.
    if (!master || (isAnyLeft && !VxPlayHasEnded(master)))
        return;
    // Stops before it tells, so that whoever hears of the end can begin anew at once.
    stop();
    emit ended();
}

void RecordGroup::enter(State next)
{
    if (std::exchange(current, next) != next)
        emit stateChanged();
}

void RecordGroup::updateReady()
{
    // Changes of single channels during playing come here too and must not overwrite Playing or
    // Paused.
    if (!master)
        enter(span().first.isValid() ? State::Ready : State::Empty);
}
