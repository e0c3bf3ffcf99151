#include "program/state/device_requests.h"

struct DeviceTurn
{
    std::function<void()> work;
    std::function<void()> answer; ///< none when it is not wanted any more
    Cancellation cancellation;

    void cancel()
    {
        answer = {};
        cancellation.cancel();
    }
};

void DeviceQuestion::cancel()
{
    if (const auto turn = running.lock())
        turn->cancel();
    running.reset();
}

bool DeviceQuestion::isRunning() const
{
    const auto turn = running.lock();
    return turn && turn->answer;
}

std::weak_ptr<DeviceTurn> DeviceRequests::enqueue(const DeviceId& device, std::function<void()> work,
                                                  std::function<void()> answer)
{
    auto turn = std::make_shared<DeviceTurn>();
    turn->work = std::move(work);
    turn->answer = std::move(answer);
    auto& queue = turns[device.device()];
    queue.push_back(turn);
    if (queue.size() == 1)
        begin(device.device());
    return turn;
}

void DeviceRequests::begin(const DeviceId& device)
{
    const auto queue = turns.find(device);
    while (!queue->second.empty() && !queue->second.front()->answer)
        queue->second.pop_front();
    if (queue->second.empty()) {
        turns.erase(queue);
        return;
    }
    runInBackground([turn = queue->second.front(), device, requests = std::weak_ptr(self)]() mutable {
        {
            const Cancellation::Scope scope(turn->cancellation);
            turn->work();
        }
        callOnGuiThread([turn = std::move(turn), device, requests = std::move(requests)] {
            const auto living = requests.lock();
            if (!living)
                return;
            // The next one goes out before the answer, which may ask again.
            const auto answer = std::exchange(turn->answer, {});
            (*living)->turns[device].pop_front();
            (*living)->begin(device);
            if (answer)
                answer();
        });
    });
}

void DeviceRequests::clear()
{
    self = std::make_shared<DeviceRequests*>(this);
    for (const auto& [device, queue] : std::exchange(turns, {})) {
        for (const auto& turn : queue)
            turn->cancel();
    }
}
