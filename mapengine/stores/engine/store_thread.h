#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

#include "mapengine/map/core/edit_history.h"

/// How long the window waits for a store at most. Tests may have to wait longer on a busy machine.
extern std::chrono::milliseconds longestWait;

/// The thread on which one connection or file is used. What it is given runs one after the other. Nobody ever
/// waits for the thread to end, but the end of the program waits a second for the work of all.
class StoreThread
{
public:
    struct State;

    /// Some work, as long as it is wanted.
    class Task
    {
    public:
        bool IsDropped() const;
        /// To be called when all is done that can be undone. False when it must be undone, because nobody
        /// waits for it any more.
        bool Finish();
        /// Sleeps as long as the task is wanted.
        void Sleep(std::chrono::milliseconds time) const;

    private:
        friend class StoreThread;
        enum class Phase
        {
            Wanted,
            Finished,
            Dropped
        };
        explicit Task(std::shared_ptr<State> state) : state(std::move(state)) {}

        std::shared_ptr<State> state;
        Phase phase = Phase::Wanted;
    };
    using Handle = std::shared_ptr<Task>;
    /// True when the store has answered, if only with an error.
    using Work = std::function<bool(Task&)>;

    /// Cancel ends what the store is doing. It may take its time: it is called on yet another thread.
    explicit StoreThread(std::function<void()> cancel);
    StoreThread(const StoreThread&) = delete;
    StoreThread& operator=(const StoreThread&) = delete;
    ~StoreThread();

    Handle Post(Work work);
    /// Nobody wants it any more. It is cancelled if it runs.
    void Drop(const Handle& task);
    /// Waits until the work is finished. False when that takes too long: it is dropped, and nobody waits again
    /// before the store has answered.
    bool Run(Work work);

    /// Whether the calling thread is one of a store's, and what it is doing is not wanted any more.
    static bool IsUnwanted();

    /// The store has kept somebody waiting for too long and has not answered since.
    bool IsSilent() const;
    void SetSilent();

    /// Of all datasets that are used on it: their edits are one transaction.
    const std::shared_ptr<EditHistory> history = std::make_shared<EditHistory>();

private:
    std::shared_ptr<State> state;
};
