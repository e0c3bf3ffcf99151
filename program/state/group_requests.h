#pragma once

#include <deque>
#include <list>

#include "program/state/device_question.h"

/// Requests to many devices. At most 12 run at once, so that silent devices leave threads for everything
/// else; the others wait for their turn. Each answer arrives on the GUI thread, and only while it is still
/// wanted.
///
///     for (const VideoRequest& device : devices)
///         requests.add([&library, device] { return PUReboot(library, device); },
///                      [this, device](KestriloResult result) { show(device, result, requests.done()); });
///
/// An answer may add further requests, cancel them all, or destroy this object.
class GroupRequests
{
public:
    static constexpr size_t Most = 12;

    /// Puts a request behind those that wait.
    template <typename Work, typename Answer>
    void add(Work work, Answer answer)
    {
        if (!isRunning())
            answered = 0;
        waiting.push_back([this, work = std::move(work),
                           answer = std::move(answer)](std::list<DeviceQuestion>::iterator request) {
            request->start(work, [this, request, answer](auto result) mutable {
                running.erase(request);
                ++answered;
                startNext();
                answer(std::move(result));
            });
        });
        startNext();
    }
    /// Those that wait are never sent. Those under way may still reach their devices; nobody waits for their
    /// answers any more.
    void cancel()
    {
        waiting.clear();
        running.clear();
    }

    bool isRunning() const { return !running.empty(); }
    /// Since the first one that was added when none ran.
    size_t done() const { return answered; }
    size_t all() const { return answered + running.size() + waiting.size(); }

private:
    void startNext()
    {
        if (waiting.empty() || running.size() == Most)
            return;
        const auto start = std::move(waiting.front());
        waiting.pop_front();
        start(running.emplace(running.end()));
    }

    std::deque<std::function<void(std::list<DeviceQuestion>::iterator)>> waiting;
    std::list<DeviceQuestion> running;
    size_t answered = 0;
};
