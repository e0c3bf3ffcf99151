#pragma once

#include <map>
#include <memory>
#include <set>

#include <QTimer>

#include "demo/central/alarms.h"
#include "demo/firmware/firmware.h"

namespace demo {

/// How devices get other firmware: each fetches a file at the pace of a mobile link, tells how far it is,
/// checks the file, restarts and has the new version.
class Upgrades : public QObject
{
public:
    Upgrades(Fleet& fleet, Firmware& firmware, Central& central, Alarms& alarms, const Ports& ports);
    ~Upgrades() override;

    /// What a device says to a command about its firmware; nothing when it is about something else.
    std::optional<Answer> command(const QByteArray& command, int device, const Values& values);

    /// Of each download.
    int bytesPerSecond = 150'000;

private:
    class Download;
    enum Result
    {
        Upgraded = 0,
        Failed = 1,
        WrongFirmware = 2,
        DownloadFailed = 3,
        Upgrading = 4,
        Restarting = 5,
        Cancelled = 6
    };

    Answer info(int device) const;
    /// Begins an upgrade, or cancels it without an address.
    Answer upgrade(int device, const QString& address);
    void work();
    void install(int device, const QByteArray& content);
    void push(int device, Result result, int percent = 0);

    Fleet& fleet;
    Firmware& firmware;
    Central& central;
    Alarms& alarms;
    const Ports& ports;
    std::map<int, std::unique_ptr<Download>> downloads;
    std::set<int> restarting;
    QTimer timer;    ///< runs while a device upgrades
    void* transfers; ///< libcurl's handle
};

} // namespace demo
