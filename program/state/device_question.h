#pragma once

#include "netclient/session/session.h"
#include "support/base/background.h"

/// A BackgroundRequest that also ends its wait when the answer is not wanted any more, so that a silent
/// device or platform holds up nobody.
class DeviceQuestion
{
public:
    DeviceQuestion() = default;
    ~DeviceQuestion() { cancel(); }
    DeviceQuestion(const DeviceQuestion&) = delete;
    DeviceQuestion& operator=(const DeviceQuestion&) = delete;

    template <typename Work, typename Answer>
    void start(Work work, Answer answer)
    {
        cancel();
        cancellation = std::make_shared<Cancellation>();
        request.start(
            [work = std::move(work), cancellation = cancellation] {
                const Cancellation::Scope scope(*cancellation);
                return work();
            },
            std::move(answer));
    }

    void cancel()
    {
        request.cancel();
        if (cancellation)
            cancellation->cancel();
        cancellation.reset();
    }
    bool isRunning() const { return request.isRunning(); }

private:
    BackgroundRequest request;
    std::shared_ptr<Cancellation> cancellation;
};
