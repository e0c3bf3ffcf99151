#pragma once

#include <deque>
#include <memory>
#include <mutex>

#include "netclient/session/session.h"
#include "support/base/background.h"

/// Requests to many devices. At most 12 run at once, so that silent devices leave threads for everything
/// else; the others wait for their turn, but never for a busy window. Each answer arrives on the GUI thread,
/// and only while it is still wanted.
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

    GroupRequests() = default;
    ~GroupRequests() { cancel(); }
    GroupRequests(const GroupRequests&) = delete;
    GroupRequests& operator=(const GroupRequests&) = delete;

    /// Puts a request behind those that wait.
    template <typename Work, typename Answer>
    void add(Work work, Answer answer)
    {
        if (!isRunning())
            added = answered = 0;
        ++added;
        enqueue([this, token = std::weak_ptr(wanted), work = std::move(work),
                 answer = std::move(answer)]() mutable {
            callOnGuiThread([this, token, result = work(), answer = std::move(answer)]() mutable {
                if (token.expired())
                    return;
                ++answered;
                answer(std::move(result));
            });
        });
    }
    /// Those that wait are never sent. Those under way may still reach their devices; nobody waits for their
    /// answers any more.
    void cancel();

    bool isRunning() const { return answered < added; }
    /// Since the first one that was added when none ran.
    size_t done() const { return answered; }
    size_t all() const { return added; }

private:
    /// Shared with the threads, which go on by themselves.
    struct Queue
    {
        std::mutex mutex; ///< guards what follows, up to the next empty line
        std::deque<std::function<void()>> waiting;
        size_t running = 0;

        Cancellation cancellation;
    };

    void enqueue(std::function<void()> request);
    static void runNext(const std::shared_ptr<Queue>& queue);

    std::shared_ptr<Queue> queue = std::make_shared<Queue>();
    std::shared_ptr<bool> wanted = std::make_shared<bool>(); ///< alive while the answers are
    size_t added = 0;
    size_t answered = 0;
};
