#include "support/base/parallel.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include <sched.h>

namespace {
/// How many processors this program may use; std::thread counts the others, too.
int countProcessors()
{
    cpu_set_t usable;
    return sched_getaffinity(0, sizeof usable, &usable) == 0 ? CPU_COUNT(&usable) : 1;
}
} // namespace

/// The helpers: a thread for each processor but that of the caller.
struct SharedWork::Crew
{
    struct Task
    {
        SharedWork* owner;
        std::function<void()> run;
    };
    using Lock = std::unique_lock<std::mutex>;

    const size_t size = size_t(countProcessors()) - 1;
    std::mutex mutex;
    std::condition_variable added;
    std::condition_variable finished; ///< all work of some owner
    std::deque<Task> waiting;

    Crew()
    {
        for (size_t i = 0; i < size; ++i)
            std::thread([this] { help(); }).detach();
    }

    void help()
    {
        Lock lock(mutex);
        while (true) {
            added.wait(lock, [this] { return !waiting.empty(); });
            run(waiting.begin(), lock);
        }
    }

    void run(std::deque<Task>::iterator next, Lock& lock)
    {
        Task task = std::move(*next);
        waiting.erase(next);
        lock.unlock();
        std::exchange(task.run, {})(); // whatever it holds is gone when it counts as done
        lock.lock();
        if (--task.owner->unfinished == 0)
            finished.notify_all();
    }
};

SharedWork::Crew& SharedWork::crew()
{
    static Crew& crew = *new Crew; // its threads end with the process
    return crew;
}

bool SharedWork::start(std::function<void()> work)
{
    Crew& helpers = crew();
    Crew::Lock lock(helpers.mutex);
    if (helpers.waiting.size() >= 2 * helpers.size) {
        lock.unlock();
        work();
        return false;
    }
    ++unfinished;
    helpers.waiting.push_back({this, std::move(work)});
    lock.unlock();
    helpers.added.notify_one();
    return true;
}

void SharedWork::finish()
{
    if (unfinished == 0)
        return;
    Crew& helpers = crew();
    Crew::Lock lock(helpers.mutex);
    while (unfinished > 0) {
        const auto own = std::ranges::find(helpers.waiting, this, &Crew::Task::owner);
        if (own != helpers.waiting.end())
            helpers.run(own, lock);
        else
            helpers.finished.wait(lock);
    }
}

void forEachInParallel(int count, const std::function<void(int)>& work)
{
    SharedWork all;
    for (int i = 0; i < count; ++i)
        all.start([&work, i] { work(i); });
}
