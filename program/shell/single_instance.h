#pragma once

#include <QFile>
#include <QFileSystemWatcher>

/// Lets the program run once for each folder of settings. The system itself ends the claim with the process:
/// a crash leaves nothing behind.
class SingleInstance : public QObject
{
    Q_OBJECT

public:
    /// False when the program runs already; it is told.
    bool claim();

signals:
    /// The program was started once more.
    void startedAgain();

private:
    QFile file;
    QFileSystemWatcher watcher;
};
