#include "support/base/background.h"

#include <mutex>
#include <thread>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThreadPool>

#include "support/base/long_wait.h"

namespace {
QThreadPool& makePool(int threads)
{
    auto* made = new QThreadPool;
    made->setMaxThreadCount(threads);
    return *made;
}

// Never destroyed: a request still waiting for a server at the end of the program ends with the process.
QThreadPool& backgroundPool()
{
    static QThreadPool& pool = makePool(32);
    return pool;
}

QThreadPool& urgentPool()
{
    static QThreadPool& pool = makePool(INT_MAX);
    return pool;
}
} // namespace

void runInBackground(std::function<void()> work)
{
    backgroundPool().start(std::move(work));
}

void runAtOnce(std::function<void()> work)
{
    urgentPool().start(std::move(work));
}

LongWait::LongWait()
{
    backgroundPool().releaseThread();
}

LongWait::~LongWait()
{
    backgroundPool().reserveThread();
}

bool waitForBackground(std::chrono::milliseconds longest)
{
    // What began at once may be storing what the operator has done.
    constexpr int longestToStore = 10'000;
    const bool isStored = urgentPool().waitForDone(longestToStore);

    const QDeadlineTimer deadline(longest);
    while (backgroundPool().activeThreadCount() > 0) { // without those in a LongWait
        if (deadline.hasExpired())
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    constexpr int moment = 200; // in which most of those in a LongWait are done, too
    backgroundPool().waitForDone(moment);
    return isStored;
}

void callOnGuiThread(std::function<void()> call)
{
    static std::mutex mutex;
    static bool ended = false;
    static const bool hearsTheEnd = [] {
        // Some hosts end their application, and make another one later.
        qAddPreRoutine([] {
            const std::lock_guard lock(mutex);
            ended = false;
            qAddPostRoutine([] {
                const std::lock_guard endLock(mutex);
                ended = true;
            });
        });
        return true;
    }();
    const std::lock_guard lock(mutex);
    if (hearsTheEnd && !ended)
        QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(call), Qt::QueuedConnection);
}
