/*
 * Moves one common time forward for several recordings, but no further than their data reaches.
 * Players report their supply through tell(). Apart from a jump, the time moves only in advance(),
 * which now(), dueAt(), hasEnded() and the setters call under the mutex, so there is no timer
 * behind it. A jump and a skipped gap both wake the players, who then have to ask dueAt() again.
 */
#include "support/player/play_clock.h"

#include <cmath>

#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {
constexpr auto patience = 5s;
/// Cameras send pictures more often than this, unless there is a gap in their recording.
constexpr std::chrono::milliseconds longestPause = 2s;
/// How often players look whether the clock goes on.
constexpr std::chrono::milliseconds waitingNap = 10ms;
} // namespace

void PlayClock::add(Task& player)
{
    std::lock_guard lock(mutex);
    // An empty supply holds the clock up until the player tells what it has or its patience runs
    // out.
    members[&player] = {&player, {}};
    ended = false;
}

void PlayClock::remove(Task& player)
{
    std::lock_guard lock(mutex);
    members.erase(&player);
}

void PlayClock::tell(Task& player, const Supply& supply)
{
    std::lock_guard lock(mutex);
    if (const auto found = members.find(&player); found != members.end())
        found->second.second.supply = supply;
}

void PlayClock::jump(milliseconds to, bool stays)
{
    std::lock_guard lock(mutex);
    time = double(to.count());
    beginning = waiting = true;
    inGap = stays;
    ended = false;
    // What was reported before the jump says nothing about the new place, so each player has to
    // report anew and gets its full patience again.
    for (auto& [key, member] : members)
        member.second = {};
    wakeAll();
}

void PlayClock::setRunning(bool run)
{
    std::lock_guard lock(mutex);
    // Counts the time up to now under the old state; a halt would otherwise lose what was played
    // since the last look.
    advance();
    running = run;
    for (auto& [key, member] : members)
        member.second.heldUpSince.reset();
    wakeAll();
}

void PlayClock::setSpeed(double next)
{
    std::lock_guard lock(mutex);
    advance();
    factor = next;
    wakeAll();
}

double PlayClock::speed() const
{
    std::lock_guard lock(mutex);
    return factor;
}

PlayClock::milliseconds PlayClock::now()
{
    std::lock_guard lock(mutex);
    advance();
    return milliseconds(qint64(time));
}

std::optional<PlayClock::milliseconds> PlayClock::dueAt(milliseconds wanted)
{
    std::lock_guard lock(mutex);
    advance();
    const milliseconds steady = Clock::steady();
    if (double(wanted.count()) <= time)
        return steady;
    if (!running || ended)
        return {};
    // At double speed, 1000 ms of recording are 500 ms away. Rounded up, so that the player does
    // not come back just before its frame is due.
    const double remaining = (double(wanted.count()) - time) / factor;
    return steady + (waiting ? waitingNap : milliseconds(qint64(std::ceil(remaining))));
}

bool PlayClock::hasEnded()
{
    std::lock_guard lock(mutex);
    advance();
    return ended;
}

bool PlayClock::isLeftOut(const Task& player) const
{
    std::lock_guard lock(mutex);
    const auto found = members.find(&player);
    return found != members.end() && found->second.second.leftOut;
}

bool PlayClock::holdsUp(const Member& member) const
{
    const Supply& supply = member.supply;
    const bool hasMore = supply.ended || (supply.until && double(supply.until->count()) > time);
    // Right after a jump data alone is not enough: what is due must have been shown too.
    return !hasMore || (beginning && !supply.caughtUp);
}

void PlayClock::advance()
{
    const milliseconds steady = Clock::steady();
    // Taken over even while the clock is halted, so that the halt is not added when it goes on.
    const milliseconds passed = steady - std::exchange(checked, steady);
    if (!running || members.empty())
        return;

    bool isReady = true, allEnded = true;
    std::optional<double> latest, last, next;
    for (auto& [key, entry] : members) {
        Member& member = entry.second;
        if (!holdsUp(member)) {
            member.heldUpSince.reset();
            member.leftOut = false;
        } else if (!member.heldUpSince) {
            member.heldUpSince = steady;
        } else if (steady - *member.heldUpSince >= patience) {
            member.leftOut = true;
        }
        isReady = isReady && (member.leftOut || !member.heldUpSince);
        const Supply& supply = member.supply;
        allEnded = allEnded && supply.ended;
        // The slowest player that still gets data sets the limit: with frames up to 5000 and 5400,
        // the time stops at 5000.
        if (!supply.ended && supply.until && !member.leftOut)
            latest = std::min(latest.value_or(INFINITY), double(supply.until->count()));
        if (supply.until)
            last = std::max(last.value_or(0), double(supply.until->count()));
        if (supply.next)
            next = std::min(next.value_or(INFINITY), double(supply.next->count()));
    }
    ended = allEnded && !next;
    const bool wasWaiting = std::exchange(waiting, !isReady || !next);
    if (waiting)
        return;
    beginning = false;
    // With the time at 10000 and the next frame at 15000, the clock leaps there, as 5000 is more
    // than 2000. After a jump that stays, it runs through the gap instead until a frame is near.
    const bool isFar = *next - time > double(longestPause.count());
    inGap = inGap && isFar;
    if (isFar && !inGap) {
        time = *next;
        wakeAll();
    } else if (!wasWaiting) {
        // The first look after a wait moves nothing, since the clock stood in the meantime. The
        // outer max() keeps a limit that lies behind from pulling the time back.
        const double end = allEnded ? last.value_or(time) : latest.value_or(INFINITY);
        time = std::max(time, std::min(time + double(passed.count()) * factor, end));
    }
}

void PlayClock::wakeAll()
{
    for (const auto& [key, entry] : members)
        pool->wake(*entry.first, Clock::steady());
}
