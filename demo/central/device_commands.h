#pragma once

#include "demo/central/alarms.h"
#include "demo/central/locks.h"
#include "demo/central/tv_wall.h"
#include "demo/firmware/upgrades.h"
#include "demo/media/live_cameras.h"
#include "demo/settings/device_reports.h"
#include "demo/settings/device_settings.h"

namespace demo {

/// Carries requests on to devices and brings their answers, one on each connection.
class DeviceCommands : public MessageServer
{
public:
    DeviceCommands(Fleet& fleet, const Central& central, Alarms& alarms, Past& past, DeviceSettings& settings,
                   Domes& domes, LiveCameras& cameras, TvWall& wall, Depot& depot, Locks& locks,
                   Upgrades& upgrades, Script& script)
        : fleet(fleet),
          central(central),
          alarms(alarms),
          past(past),
          settings(settings),
          domes(domes),
          cameras(cameras),
          wall(wall),
          depot(depot),
          locks(locks),
          upgrades(upgrades),
          script(script),
          reports(fleet, past)
    {
    }

protected:
    void received(QTcpSocket* socket, const Message& message) override;

private:
    /// Carries out what is no device of the fleet's alone; nothing when it is.
    std::optional<Answer> commandOthers(const QByteArray& command, const Values& values);
    Answer answer(const QByteArray& command, int device, const Message& message);
    /// Restarts the device, switches its outputs, writes to its driver; nothing when it is told something
    /// else.
    std::optional<Answer> act(const QByteArray& command, int device, const Values& values);
    /// False when the user may not, or the camera can't.
    bool steer(const QByteArray& command, int device, const Values& values);
    Answer recordings(int device, const Values& values);
    Answer takeSnapshot(int device, const Values& values);
    QString channelOf(int device, const Values& values) const;
    /// What an operator ordered stands in the centre's log.
    void note(int device, const QByteArray& command, const Values& values, bool isDone);

    Fleet& fleet;
    const Central& central;
    Alarms& alarms;
    Past& past;
    DeviceSettings& settings;
    Domes& domes;
    LiveCameras& cameras;
    TvWall& wall;
    Depot& depot;
    Locks& locks;
    Upgrades& upgrades;
    Script& script;
    DeviceReports reports;
};

} // namespace demo
