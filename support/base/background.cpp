#include "support/base/background.h"

#include <QCoreApplication>
#include <QThreadPool>

namespace {
QThreadPool& backgroundPool()
{
    // Never destroyed: a request still waiting for a server at the end of the program ends with the process.
    static QThreadPool& pool = *[] {
        auto* made = new QThreadPool;
        made->setMaxThreadCount(32);
        return made;
    }();
    return pool;
}
} // namespace

void runInBackground(std::function<void()> work)
{
    backgroundPool().start(std::move(work));
}

bool waitForBackground(std::chrono::milliseconds longest)
{
    return backgroundPool().waitForDone(int(longest.count()));
}

void callOnGuiThread(std::function<void()> call)
{
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(call), Qt::QueuedConnection);
}
