#pragma once

#include <sched.h>

#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

/// The line between a test and the platform that it started, which it can cut. Call isolate() from a static
/// initMain(), before the process has other threads: then nobody else's line is cut.
class OwnLine
{
public:
    static void isolate()
    {
        isAlone = unshare(CLONE_NEWNET) == 0 || unshare(CLONE_NEWUSER | CLONE_NEWNET) == 0;
        open();
    }
    /// False when this machine allows no network of the test's own.
    static bool open() { return isAlone && set(true); }
    static bool cut() { return isAlone && set(false); }

private:
    static bool set(bool isUp)
    {
        const int any = socket(AF_INET, SOCK_DGRAM, 0);
        ifreq line{.ifr_ifrn = {"lo"}, .ifr_ifru = {}};
        line.ifr_flags = isUp ? IFF_UP : 0;
        const bool done = ioctl(any, SIOCSIFFLAGS, &line) == 0;
        close(any);
        return done;
    }

    static inline bool isAlone = false;
};
