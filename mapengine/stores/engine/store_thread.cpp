#include "mapengine/stores/engine/store_thread.h"

#include <deque>
#include <thread>

#include <QCoreApplication>

using namespace std::chrono_literals;

std::chrono::milliseconds longestWait{2000};

namespace {

/// What the threads of all stores still have to do. The libraries behind them must not be used any more when
/// the program takes them down.
class OpenWork
{
public:
    /// Never destroyed: a thread may outlast the program's constants.
    static OpenWork& all()
    {
        static OpenWork& work = *new OpenWork;
        return work;
    }
    void add(int change)
    {
        const std::lock_guard lock(mutex);
        count += change;
        changed.notify_all();
    }
    /// A silent server may keep a thread for ever.
    void waitForEnd()
    {
        std::unique_lock lock(mutex);
        changed.wait_for(lock, 1s, [this] { return count == 0; });
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    int count = 0;
};

void waitForStores()
{
    OpenWork::all().waitForEnd();
}

} // namespace

/// What the calling thread is doing, if it is one of a store's.
static thread_local const StoreThread::Task* ownTask = nullptr;

struct StoreThread::State
{
    std::function<void()> cancel;
    mutable std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::pair<Handle, Work>> waiting;
    Handle running;
    int cancelling = 0; ///< calls under way: what they find running must not be another task
    bool silent = false;
    bool ending = false;

    void work(std::unique_lock<std::mutex>& lock)
    {
        const auto done = qScopeGuard([] { OpenWork::all().add(-1); }); // when also the work has gone
        auto [task, work] = std::move(waiting.front());
        waiting.pop_front();
        if (task->phase == Task::Phase::Dropped)
            return;
        running = task;
        lock.unlock();
        ownTask = task.get();
        const bool answered = work(*task);
        work = {};
        ownTask = nullptr;
        lock.lock();
        running.reset();
        if (task->phase == Task::Phase::Wanted)
            task->phase = Task::Phase::Finished;
        silent = silent && !answered;
        changed.notify_all();
        changed.wait(lock, [this] { return cancelling == 0; });
    }
};

bool StoreThread::Task::IsDropped() const
{
    const std::lock_guard lock(state->mutex);
    return phase == Phase::Dropped;
}

bool StoreThread::Task::Finish()
{
    const std::lock_guard lock(state->mutex);
    if (phase == Phase::Dropped)
        return false;
    phase = Phase::Finished;
    state->changed.notify_all();
    return true;
}

void StoreThread::Task::Sleep(std::chrono::milliseconds time) const
{
    std::unique_lock lock(state->mutex);
    state->changed.wait_for(lock, time, [this] { return phase == Phase::Dropped || state->ending; });
}

StoreThread::StoreThread(std::function<void()> cancel) : state(std::make_shared<State>())
{
    state->cancel = std::move(cancel);
    qRemovePostRoutine(waitForStores); // once is enough
    qAddPostRoutine(waitForStores);
    std::thread([state = state] {
        std::unique_lock lock(state->mutex);
        while (true) {
            state->changed.wait(lock, [&] { return !state->waiting.empty() || state->ending; });
            if (state->waiting.empty())
                return;
            state->work(lock);
        }
    }).detach();
}

StoreThread::~StoreThread()
{
    const std::lock_guard lock(state->mutex);
    state->ending = true;
    state->changed.notify_all();
}

StoreThread::Handle StoreThread::Post(Work work)
{
    const Handle task(new Task(state));
    OpenWork::all().add(1);
    const std::lock_guard lock(state->mutex);
    state->waiting.push_back({task, std::move(work)});
    state->changed.notify_all();
    return task;
}

void StoreThread::Drop(const Handle& task)
{
    const std::lock_guard lock(state->mutex);
    if (!task || task->phase != Task::Phase::Wanted)
        return;
    task->phase = Task::Phase::Dropped;
    state->changed.notify_all();
    if (state->running != task)
        return;
    ++state->cancelling;
    OpenWork::all().add(1);
    // A thread of its own: a server that has gone may keep it for ever, also when the program ends.
    std::thread([state = state] {
        state->cancel();
        const std::lock_guard done(state->mutex);
        --state->cancelling;
        state->changed.notify_all();
        OpenWork::all().add(-1);
    }).detach();
}

bool StoreThread::Run(Work work)
{
    if (IsSilent())
        return false;
    const Handle task = Post(std::move(work));
    {
        std::unique_lock lock(state->mutex);
        if (state->changed.wait_for(lock, longestWait, [&] { return task->phase == Task::Phase::Finished; }))
            return true;
        state->silent = true;
    }
    Drop(task);
    const std::lock_guard lock(state->mutex);
    return task->phase == Task::Phase::Finished;
}

bool StoreThread::IsUnwanted()
{
    return ownTask && ownTask->IsDropped();
}

bool StoreThread::IsSilent() const
{
    const std::lock_guard lock(state->mutex);
    return state->silent;
}

void StoreThread::SetSilent()
{
    const std::lock_guard lock(state->mutex);
    state->silent = true;
}
