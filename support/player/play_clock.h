#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "support/player/task_pool.h"

/// The time in which recordings play together: theirs, in milliseconds since 1970. Players tell what they
/// have. The clock stands as long as one of them waits for data; who holds it up for five seconds is left out
/// until its data comes again. Spans in which nobody has anything are skipped, unless a jump leads there
/// to stay. Any thread may use it.
class PlayClock
{
public:
    using milliseconds = std::chrono::milliseconds;

    /// What a player has.
    struct Supply
    {
        std::optional<milliseconds> until; ///< its latest frame; nothing before the first one since a jump
        std::optional<milliseconds> next;  ///< the first frame still to come
        bool ended = false;                ///< it gets no more
        bool caughtUp = false;             ///< shows what is due
    };

    /// A player that waits for its first frame.
    void add(Task& player);
    void remove(Task& player);
    void tell(Task& player, const Supply& supply);

    /// Stands at this time until every player is ready. Stays: and goes on from there, also where nobody has
    /// anything.
    void jump(milliseconds time, bool stays = false);
    void setRunning(bool run);
    /// 1: as it was recorded.
    void setSpeed(double factor);
    double speed() const;

    /// The present time.
    milliseconds now();
    /// When a frame of this time will be due, or when to look again, on Clock::steady(). Nothing while the
    /// clock is halted or has ended: it wakes its players when it goes on.
    std::optional<milliseconds> dueAt(milliseconds time);
    /// All that its players had was played.
    bool hasEnded();
    bool isLeftOut(const Task& player) const;

private:
    struct Member
    {
        Supply supply;
        std::optional<milliseconds> heldUpSince; ///< on Clock::steady()
        bool leftOut = false;
    };

    void advance();
    bool holdsUp(const Member& member) const;
    void wakeAll();

    const std::shared_ptr<TaskPool> pool = TaskPool::shared();
    mutable std::mutex mutex; ///< guards what follows
    std::map<const Task*, std::pair<Task*, Member>> members;
    double time = 0; ///< in milliseconds
    double factor = 1;
    bool running = true;
    bool beginning = true; ///< since a jump: pictures are shown before it goes on
    bool waiting = true;   ///< for data
    bool inGap = false;    ///< where nobody has anything, as somebody wanted
    bool ended = false;
    milliseconds checked{0}; ///< when the time was right, on Clock::steady()
};
