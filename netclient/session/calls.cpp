#include "netclient/session/calls.h"

#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

using std::chrono::milliseconds;

WakeEvent::WakeEvent() : descriptor(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

WakeEvent::~WakeEvent()
{
    close(descriptor);
}

void WakeEvent::set()
{
    raised = true;
    eventfd_write(descriptor, 1);
}

void WakeEvent::clear()
{
    raised = false;
    eventfd_t count = 0;
    eventfd_read(descriptor, &count);
}

bool waitFor(std::span<pollfd> entries, milliseconds deadline)
{
    constexpr milliseconds longest = std::chrono::hours(1); // poll() counts in int
    while (true) {
        const milliseconds remaining = std::clamp(deadline - Clock::steady(), milliseconds(0), longest);
        // The clock counts whole milliseconds: one more, not to spin through the last one.
        const int nap = remaining.count() > 0 ? int(Clock::nap(remaining).count()) + 1 : 0;
        if (poll(entries.data(), entries.size(), nap) > 0)
            return true;
        if (remaining.count() == 0)
            return false;
    }
}

void nameThread()
{
    pthread_setname_np(pthread_self(), "Kestrilo");
}

void Calls::cancel()
{
    std::lock_guard lock(mutex);
    for (Call* call : running)
        call->cancelled.set();
}

void Calls::close()
{
    std::lock_guard lock(mutex);
    closed = true;
    for (Call* call : running)
        call->cancelled.set();
}

Call::Call(std::vector<Calls*> owners) : owners(std::move(owners))
{
    for (Calls* owner : this->owners) {
        std::lock_guard lock(owner->mutex);
        owner->running.insert(this);
        if (owner->closed)
            cancelled.set();
    }
}

Call::~Call()
{
    for (Calls* owner : owners) {
        std::lock_guard lock(owner->mutex);
        owner->running.erase(this);
    }
}
