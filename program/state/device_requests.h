#pragma once

#include <deque>
#include <unordered_map>

#include <QPointer>

#include "netclient/session/session.h"
#include "support/base/background.h"
#include "support/records/device_id.h"

class DeviceRequests;

/// A question to a device. Asking anew, cancelling or destroying the object drops the answer and ends the wait
/// for it, so that a silent device holds up nobody.
class DeviceQuestion
{
public:
    DeviceQuestion() = default;
    ~DeviceQuestion() { cancel(); }
    DeviceQuestion(const DeviceQuestion&) = delete;
    DeviceQuestion& operator=(const DeviceQuestion&) = delete;

    void cancel();
    bool isRunning() const;

private:
    friend DeviceRequests;
    std::weak_ptr<struct DeviceTurn> running;
};

/// What windows ask of devices, in the background: each device gets one request after the other. The work
/// sees only what it captured by value; its answer arrives on the GUI thread. GUI thread.
class DeviceRequests
{
public:
    ~DeviceRequests() { clear(); }

    /// Asks, as long as the answer is wanted.
    template <typename Work, typename Answer>
    void ask(const DeviceId& device, DeviceQuestion& question, Work work, Answer answer)
    {
        question.cancel();
        question.running = add(device, std::move(work), std::move(answer));
    }
    /// Tells a device something, whatever becomes of the window that wanted it; only the answer needs the
    /// receiver.
    template <typename Work, typename Answer>
    void tell(const DeviceId& device, Work work, QObject* receiver, Answer answer)
    {
        add(device, std::move(work), [receiver = QPointer(receiver), answer](auto result) mutable {
            if (receiver)
                answer(std::move(result));
        });
    }

    /// The user signs out: ends everything, without answers.
    void clear();

private:
    template <typename Work, typename Answer>
    std::weak_ptr<DeviceTurn> add(const DeviceId& device, Work work, Answer answer)
    {
        const auto result = std::make_shared<std::optional<decltype(work())>>();
        return enqueue(
            device, [result, work = std::move(work)]() mutable { result->emplace(work()); },
            [result, answer = std::move(answer)]() mutable { answer(std::move(**result)); });
    }
    std::weak_ptr<DeviceTurn> enqueue(const DeviceId& device, std::function<void()> work,
                                      std::function<void()> answer);
    void begin(const DeviceId& device);

    /// The first of each is running.
    std::unordered_map<DeviceId, std::deque<std::shared_ptr<DeviceTurn>>> turns;
    std::shared_ptr<DeviceRequests*> self = std::make_shared<DeviceRequests*>(this); ///< for late answers
};
