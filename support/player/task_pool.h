#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

/// Something that has work at certain times.
class Task
{
public:
    virtual ~Task() = default;
    /// Does what is due now and says when there is more to do. Never runs twice at once.
    virtual std::optional<std::chrono::milliseconds> run() = 0;
};

/// The threads that all players share, one for each processor. Times are those of Clock::steady().
class TaskPool
{
public:
    TaskPool();
    ~TaskPool();

    /// The one pool; it lives as long as somebody holds it.
    static std::shared_ptr<TaskPool> shared();

    /// Runs the task at this time, or earlier if it was to run earlier.
    void wake(Task& task, std::chrono::milliseconds time);
    /// Returns once the task does not run any more; it will not run again until it is woken.
    void remove(Task& task);

private:
    struct Entry
    {
        std::optional<std::chrono::milliseconds> time;
        bool running = false;
    };

    void work();

    std::mutex mutex;
    std::condition_variable changed;  ///< a time was set, or nobody keeps watch any more
    std::condition_variable finished; ///< a task that is to be removed has run
    std::map<Task*, Entry> entries;
    std::optional<std::chrono::milliseconds> watch; ///< until when the thread sleeps that keeps watch
    bool ending = false;
    std::vector<std::thread> threads;
};
