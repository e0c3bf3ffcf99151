#include "support/base/background.h"

#include <atomic>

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

/// The thread sanitizer doesn't see the locks inside Qt, so it is told that a call begins after it was sent.
std::function<void()> handedOver(std::function<void()> call)
{
#ifdef __SANITIZE_THREAD__
    const auto sent = std::make_shared<std::atomic<bool>>();
    sent->store(true, std::memory_order_release);
    return [sent, call = std::move(call)] {
        if (sent->load(std::memory_order_acquire))
            call();
    };
#else
    return call;
#endif
}
} // namespace

void runInBackground(std::function<void()> work)
{
    backgroundPool().start(handedOver(std::move(work)));
}

void runAtOnce(std::function<void()> work)
{
    urgentPool().start(handedOver(std::move(work)));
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
    const QDeadlineTimer deadline(longest);
    if (backgroundPool().waitForDone(int(longest.count())) &&
        urgentPool().waitForDone(int(deadline.remainingTime())))
        return true;
    // Threads in a LongWait don't count.
    return backgroundPool().activeThreadCount() <= 0 && urgentPool().activeThreadCount() <= 0;
}

void callOnGuiThread(std::function<void()> call)
{
    QMetaObject::invokeMethod(QCoreApplication::instance(), handedOver(std::move(call)),
                              Qt::QueuedConnection);
}
