#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <span>
#include <unordered_set>
#include <vector>

#include <poll.h>

#include "support/base/time.h"

/// Wakes threads that sleep in waitFor(). Stays set until cleared.
class WakeEvent
{
public:
    WakeEvent();
    ~WakeEvent();
    WakeEvent(const WakeEvent&) = delete;
    WakeEvent& operator=(const WakeEvent&) = delete;

    void set();
    void clear();
    bool isSet() const { return raised; }
    pollfd entry() const { return {descriptor, POLLIN, 0}; }

private:
    int descriptor;
    std::atomic<bool> raised = false;
};

/// Sleeps until one of the entries is ready or the deadline on Clock::steady() has come; false at the
/// deadline.
bool waitFor(std::span<pollfd> entries, std::chrono::milliseconds deadline);

/// Names the calling thread, for debuggers and for whoever wonders what still runs.
void nameThread();

class Call;

/// The blocking calls in progress on behalf of one owner.
class Calls
{
public:
    /// Ends those in progress now.
    void cancel();
    /// Ends those in progress now, and all later ones as soon as they begin.
    void close();

private:
    friend Call;
    std::mutex mutex;
    std::unordered_set<Call*> running;
    bool closed = false;
};

/// One blocking call, alive as long as it runs; it ends early when any of its owners cancels.
class Call
{
public:
    explicit Call(std::vector<Calls*> owners);
    ~Call();
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

    const WakeEvent& end() const { return cancelled; }

private:
    friend Calls;
    const std::vector<Calls*> owners;
    WakeEvent cancelled;
};
