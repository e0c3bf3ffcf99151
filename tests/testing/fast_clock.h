#pragma once

#include <thread>

#include "support/base/time.h"

/// As long as it lives the program's clock runs some ten times as fast: nobody waits long for what never
/// comes.
class FastClock
{
private:
    std::jthread thread{[](const std::stop_token& stop) {
        using namespace std::chrono_literals;
        while (!stop.stop_requested()) {
            std::this_thread::sleep_for(10ms);
            Clock::advance(100ms);
        }
    }};
};
