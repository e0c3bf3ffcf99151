#include "support/base/background.h"

#include <QCoreApplication>
#include <QThreadPool>

void runInBackground(std::function<void()> work)
{
    // Never destroyed: a request still waiting for a server at the end of the program ends with the process.
    static QThreadPool& pool = *[] {
        auto* made = new QThreadPool;
        made->setMaxThreadCount(32);
        return made;
    }();
    pool.start(std::move(work));
}

void callOnGuiThread(std::function<void()> call)
{
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(call), Qt::QueuedConnection);
}
