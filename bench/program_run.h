#pragma once

#include <chrono>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QProcess>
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

/// The demo platform in a process of its own, for as long as this lives.
class PlatformProcess
{
public:
    explicit PlatformProcess(const QStringList& options)
    {
        process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process.start(QCoreApplication::applicationDirPath() + QLatin1String("/demo-platform"),
                      QStringList{QStringLiteral("--port"), QStringLiteral("0")} + options);
        process.waitForReadyRead();
        port = process.readLine().split(',').first().split(' ').last().toUShort();
    }
    ~PlatformProcess()
    {
        process.kill();
        process.waitForFinished();
    }

    quint16 port = 0; ///< of its session; 0 when it didn't start

private:
    QProcess process;
};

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
