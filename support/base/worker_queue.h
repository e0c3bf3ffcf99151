#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

/// A thread that handles what is pushed to it, in order, until its queue is empty, then sleeps. Destroying it
/// finishes the item in hand and drops the rest.
template <typename Item>
class WorkerQueue
{
public:
    explicit WorkerQueue(std::function<void(Item)> handle)
        : handle(std::move(handle)), thread([this](std::stop_token stop) { run(stop); })
    {
    }

    void push(Item item)
    {
        {
            std::lock_guard lock(mutex);
            waiting.push_back(std::move(item));
        }
        filled.notify_one();
    }

private:
    void run(std::stop_token stop)
    {
        std::unique_lock lock(mutex);
        while (filled.wait(lock, stop, [this] { return !waiting.empty(); }) && !stop.stop_requested()) {
            Item item = std::move(waiting.front());
            waiting.pop_front();
            lock.unlock();
            handle(std::move(item));
            lock.lock();
        }
    }

    std::function<void(Item)> handle;
    std::mutex mutex;
    std::condition_variable_any filled;
    std::deque<Item> waiting;
    std::jthread thread; ///< last, so that it ends before what it uses
};
