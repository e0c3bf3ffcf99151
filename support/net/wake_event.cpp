#include "support/net/wake_event.h"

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
    const bool isLate = Clock::steady() >= deadline;
    while (true) {
        const milliseconds remaining = std::clamp(deadline - Clock::steady(), milliseconds(0), longest);
        // The clock counts whole milliseconds: one more, not to spin through the last one.
        const int nap = remaining.count() > 0 ? int(Clock::nap(remaining).count()) + 1 : 0;
        if (poll(entries.data(), entries.size(), nap) > 0)
            return !isLate;
        if (remaining.count() == 0)
            return false;
    }
}
