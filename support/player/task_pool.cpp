/*
 * Runs tasks at their due times on a fixed set of threads. Each worker looks for the earliest
 * entry that is due and not running, and runs it without the lock. When nothing is due yet, one
 * worker keeps watch until the earliest time while the others sleep without a limit. One mutex
 * guards the entries, the watch and the end flag.
 */
#include "support/player/task_pool.h"

#include "support/base/time.h"

TaskPool::TaskPool()
{
    // The processor count may be unknown and then reads 0, hence at least one thread.
    for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back(&TaskPool::work, this);
}

TaskPool::~TaskPool()
{
    {
        // Set under the lock, so that no worker can miss it between its check and its sleep.
        std::lock_guard lock(mutex);
        ending = true;
    }
    changed.notify_all();
    for (std::thread& thread : threads)
        thread.join();
}

std::shared_ptr<TaskPool> TaskPool::shared()
{
    static std::mutex mutex;
    static std::weak_ptr<TaskPool> existing;
    std::lock_guard lock(mutex);
    std::shared_ptr<TaskPool> pool = existing.lock();
    if (!pool)
        existing = pool = std::make_shared<TaskPool>();
    return pool;
}

void TaskPool::wake(Task& task, std::chrono::milliseconds time)
{
    {
        std::lock_guard lock(mutex);
        Entry& entry = entries[&task];
        if (entry.time && *entry.time <= time)
            return;
        entry.time = time;
        // With a watch until 500, a task for 700 wakes nobody, but one for 300 needs a thread that
        // sleeps less.
        if (watch && *watch <= time)
            return; // whoever keeps watch will see it
    }
    changed.notify_one();
}

void TaskPool::remove(Task& task)
{
    std::unique_lock lock(mutex);
    // A task must not remove itself from within run(), as it would wait for its own end.
    finished.wait(lock, [&] { return !entries[&task].running; });
    entries.erase(&task);
}

void TaskPool::work()
{
    std::unique_lock lock(mutex);
    while (!ending) {
        auto next = entries.end();
        for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
            const auto& [time, running] = entry->second;
            if (time && !running && (next == entries.end() || *time < *next->second.time))
                next = entry;
        }
        if (next == entries.end()) {
            changed.wait(lock);
            continue;
        }
        auto& [time, running] = next->second;
        if (const auto early = *time - Clock::steady(); early.count() > 0) {
            // One thread sleeps until then, the others until they are needed.
            if (watch && *watch <= *time) {
                changed.wait(lock);
            } else {
                const auto until = *time;
                watch = until;
                changed.wait_for(lock, Clock::nap(early));
                // Another thread may have taken over with an earlier time; its watch must stay.
                if (watch == until)
                    watch.reset();
            }
            continue;
        }
        // This thread is about to be busy, so another has to look after the remaining times.
        if (!watch)
            changed.notify_one();
        // Cleared before the run, so that a wake() during it is kept. If that asks for 250 and the
        // task for 400, 250 counts.
        time.reset();
        running = true;
        lock.unlock();
        const auto again = next->first->run();
        lock.lock();
        running = false;
        if (again && (!time || *again < *time))
            time = again;
        finished.notify_all();
    }
}
