#pragma once

#include <chrono>

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTimer>

#include "support/base/files.h"

/// What measurements of the whole program share.

/// Resident memory in MB.
inline double memory()
{
    const QList<QByteArray> pages =
        readFile(QStringLiteral("/proc/self/statm")).value_or(QByteArray()).split(' ');
    return pages.size() > 1 ? pages[1].toDouble() * 4096 / 1e6 : 0;
}

/// Lets the program run as it does for an operator.
inline void run(std::chrono::milliseconds time)
{
    QEventLoop loop;
    QTimer::singleShot(time, &loop, &QEventLoop::quit);
    loop.exec();
}

/// The longest time that events had to wait.
class Pauses : public QObject
{
public:
    Pauses()
    {
        startTimer(1, Qt::PreciseTimer);
        last.start();
    }
    qint64 longest = 0; ///< ms

protected:
    void timerEvent(QTimerEvent*) override { longest = std::max(longest, last.restart()); }

private:
    QElapsedTimer last;
};
