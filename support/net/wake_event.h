#pragma once

#include <atomic>
#include <chrono>
#include <span>

#include <poll.h>

#include "support/base/time.h"
#include "support/net/export.h"

/// Wakes threads that sleep in waitFor(). Stays set until cleared.
class NET_EXPORT WakeEvent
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

/// Sleeps until one of the entries is ready or the deadline on Clock::steady() has come; false when it had
/// come before, even if entries are ready: a peer that never stops sending must not outstay it.
NET_EXPORT bool waitFor(std::span<pollfd> entries, std::chrono::milliseconds deadline);
