#pragma once

#include <mutex>
#include <unordered_set>
#include <vector>

#include "support/net/wake_event.h"

/// Names the calling thread, for debuggers and for whoever wonders what still runs.
void nameThread();

/// Tells carryOut() (netclient/result.h) whether this thread's latest request was sent without anybody
/// knowing what became of it.
void setUnknown(bool isUnknown);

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

/// One blocking call, alive as long as it runs; it ends early when any of its owners cancels, or who began it
/// within a Cancellation::Scope.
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
