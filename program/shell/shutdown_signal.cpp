#include "program/shell/shutdown_signal.h"

#include <array>
#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {
// A handler may do no more than write: the event loop reads at the other end.
std::array<int, 2> ends{-1, -1};

void onSignal(int)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(ends[1], "", 1);
    errno = error;
}
} // namespace

ShutdownSignal::ShutdownSignal()
{
    if (pipe2(ends.data(), O_CLOEXEC | O_NONBLOCK) != 0) {
        qWarning("A shutdown of the system will end the program at once");
        return;
    }
    notifier = std::make_unique<QSocketNotifier>(ends[0], QSocketNotifier::Read);
    connect(notifier.get(), &QSocketNotifier::activated, this, [this] {
        char told = 0;
        while (read(ends[0], &told, 1) > 0) {
        }
        emit received();
    });
    struct sigaction action
    {
    };
    action.sa_handler = onSignal;
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, nullptr);
}

ShutdownSignal::~ShutdownSignal()
{
    if (!notifier)
        return;
    std::signal(SIGTERM, SIG_DFL);
    notifier.reset();
    for (int& end : ends)
        close(std::exchange(end, -1));
}
