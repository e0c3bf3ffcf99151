#pragma once

#include <atomic>
#include <functional>

#include "support/base/export.h"

// Computations on all processors at once. What may wait, for a server or a disk, belongs into the background
// (background.h).

/// Calls work for each number below count and returns when all is done.
BASE_EXPORT void forEachInParallel(int count, const std::function<void(int)>& work);

/// Work that others begin while its owner goes on:
///
///     SharedWork work;
///     while (const auto part = nextPart())
///         work.start([part] { measure(part); });
///     work.finish();
///
/// The helping threads are common to the whole program. Use the object on one thread.
class BASE_EXPORT SharedWork
{
public:
    SharedWork() = default;
    SharedWork(const SharedWork&) = delete;
    SharedWork& operator=(const SharedWork&) = delete;
    ~SharedWork() { finish(); }

    /// Leaves the work to a helper. When all of them have enough to do, the caller does it at once: then
    /// false.
    bool start(std::function<void()> work);
    /// The caller takes part until all is done.
    void finish();

private:
    struct Crew;
    static Crew& crew();

    std::atomic<int> unfinished = 0;
};
