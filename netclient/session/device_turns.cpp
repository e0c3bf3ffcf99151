#include "netclient/session/device_turns.h"

DeviceTurn::DeviceTurn(DeviceTurns& turns, const DeviceId& device, const Call& call)
    : turns(turns), device(device)
{
    {
        std::lock_guard lock(turns.mutex);
        auto& line = turns.waiting[device];
        line.push_back(&came);
        if (line.size() == 1)
            came.set();
    }
    pollfd entries[] = {came.entry(), call.end().entry()};
    while (!came.isSet() && !call.end().isSet())
        waitFor(entries, Clock::steady() + std::chrono::hours(1));
}

DeviceTurn::~DeviceTurn()
{
    std::lock_guard lock(turns.mutex);
    const auto line = turns.waiting.find(device);
    std::erase(line->second, &came);
    if (line->second.empty())
        turns.waiting.erase(line);
    else
        line->second.front()->set();
}
