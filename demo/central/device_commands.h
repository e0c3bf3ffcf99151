#pragma once

#include "demo/central/alarms.h"
#include "demo/central/locks.h"
#include "demo/central/tv_wall.h"

namespace demo {

/// Carries requests on to devices and brings their answers, one on each connection.
class DeviceCommands : public MessageServer
{
public:
    DeviceCommands(Fleet& fleet, const Central& central, Alarms& alarms, Past& past, TvWall& wall,
                   Depot& depot, Locks& locks, Script& script)
        : fleet(fleet),
          central(central),
          alarms(alarms),
          past(past),
          wall(wall),
          depot(depot),
          locks(locks),
          script(script)
    {
    }

protected:
    void received(QTcpSocket* socket, const Message& message) override;

private:
    /// Carries out what is no device of the fleet's alone; nothing when it is.
    std::optional<Answer> commandOthers(const QByteArray& command, const Values& values);
    Answer answer(const QByteArray& command, int device, const Values& values);
    Answer recordings(int device, const Values& values);
    Answer takeSnapshot(int device, const Values& values);
    QString channelOf(int device, const Values& values) const;
    /// What an operator ordered stands in the centre's log.
    void note(int device, const QByteArray& command, const Values& values, bool isDone);

    Fleet& fleet;
    const Central& central;
    Alarms& alarms;
    Past& past;
    TvWall& wall;
    Depot& depot;
    Locks& locks;
    Script& script;
};

} // namespace demo
