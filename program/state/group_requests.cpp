#include "program/state/group_requests.h"

void GroupRequests::enqueue(std::function<void()> request)
{
    {
        std::lock_guard lock(queue->mutex);
        queue->waiting.push_back(std::move(request));
        if (queue->running == Most)
            return;
        ++queue->running;
    }
    runInBackground([queue = queue] { runNext(queue); });
}

void GroupRequests::runNext(const std::shared_ptr<Queue>& queue)
{
    std::function<void()> request;
    {
        std::lock_guard lock(queue->mutex);
        if (queue->waiting.empty()) {
            --queue->running;
            return;
        }
        request = std::move(queue->waiting.front());
        queue->waiting.pop_front();
    }
    {
        const Cancellation::Scope scope(queue->cancellation);
        request();
    }
    runInBackground([queue] { runNext(queue); }); // behind what others have asked for meanwhile
}

void GroupRequests::cancel()
{
    {
        std::lock_guard lock(queue->mutex);
        queue->waiting.clear();
    }
    queue->cancellation.cancel();
    queue = std::make_shared<Queue>();
    wanted = std::make_shared<bool>();
    added = answered = 0;
}
