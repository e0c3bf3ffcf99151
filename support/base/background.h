#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "support/base/export.h"

/// Runs work on a pool of threads kept for requests that may wait for a server.
BASE_EXPORT void runInBackground(std::function<void()> work);
/// The same for what must not wait until others are done. It gets a thread at once, so use it sparingly.
BASE_EXPORT void runAtOnce(std::function<void()> work);
/// For the end of the program: waits until all of both is done. What must not wait may be storing something:
/// it gets ten seconds, the rest this long. False when they were not enough.
BASE_EXPORT bool waitForBackground(std::chrono::milliseconds longest);
/// Runs a call on the GUI thread, after the events already waiting there.
BASE_EXPORT void callOnGuiThread(std::function<void()> call);

/// A request that must not hold up a window. Its answer arrives on the GUI thread, and only while it is still
/// wanted: starting anew, cancelling or destroying the object drops the earlier answer.
///
///     request.start([id] { return queryUser(id); }, [this](const User& user) { show(user); });
///
/// The work sees only what it captured by value. Use the object on the GUI thread.
class BackgroundRequest
{
public:
    BackgroundRequest() = default;
    BackgroundRequest(const BackgroundRequest&) = delete;
    BackgroundRequest& operator=(const BackgroundRequest&) = delete;

    template <typename Work, typename Answer>
    void start(Work work, Answer answer)
    {
        wanted = std::make_shared<bool>(true);
        runInBackground([this, token = std::weak_ptr(wanted), work = std::move(work),
                         answer = std::move(answer)]() mutable {
            callOnGuiThread([this, token, result = work(), answer = std::move(answer)]() mutable {
                if (token.expired())
                    return;
                wanted.reset();
                answer(std::move(result));
            });
        });
    }

    void cancel() { wanted.reset(); }
    bool isRunning() const { return wanted != nullptr; }

private:
    std::shared_ptr<bool> wanted; ///< alive while the answer is; only the GUI thread looks
};
