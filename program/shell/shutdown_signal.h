#pragma once

#include <QSocketNotifier>

/// Hears when the system asks the program to end (SIGTERM), as when the PC is shut down. One at a time.
class ShutdownSignal : public QObject
{
    Q_OBJECT

public:
    ShutdownSignal();
    ~ShutdownSignal() override;

signals:
    void received();

private:
    std::unique_ptr<QSocketNotifier> notifier;
};
