#pragma once

#include <functional>

#include <QHostAddress>

#include "demo/central/accounts.h"
#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

class DeviceSettings;
class History;
class MapObjects;
class TvWall;
class Depot;
class Locks;

struct Ports
{
    static constexpr int Count = 6; ///< from the session's on
    quint16 session = 0;
    quint16 files = 21; ///< of the firmware server, which has one of its own
    quint16 commands() const { return session + 1; }
    quint16 signalling() const { return session + 2; }
    quint16 media() const { return session + 3; }
    quint16 recordings() const { return signalling() + 2; } ///< of storage servers and recorders alike
    quint16 map() const { return session + 5; }
};

/// The one that there is.
constexpr QLatin1String storageServerId("1");

/// Answers what clients ask on their session.
class Queries
{
public:
    Queries(Fleet& fleet, DeviceSettings& settings, MapObjects& mapObjects, History& history, TvWall& wall,
            Depot& depot, Locks& locks, const Ports& ports)
        : fleet(fleet),
          settings(settings),
          mapObjects(mapObjects),
          history(history),
          wall(wall),
          depot(depot),
          locks(locks),
          ports(ports)
    {
    }

    static const Account* findAccount(const QString& user);

    /// Where the users belong.
    QString homeDomain() const { return fleet.domains().front().id; }
    QString homeArea() const { return fleet.areas().front().id; }
    quint16 filePort() const { return ports.files; }

    struct Request
    {
        const Message& message;
        Values values;
        const Account* account = nullptr;
        QString server;              ///< the address under which the client knows the platform
        QSet<QString> usersSignedIn; ///< now
    };
    Answer answer(const QByteArray& command, const Request& request);
    /// Called for a device that a client wants back on line.
    std::function<void(int device)> bringOnLine;

private:
    Answer servers(const Request& request, const QString& name, int port) const;
    Answer mapServers(const Request& request) const;
    Answer deviceList(const Request& request) const;
    void addDevice(XmlText& list, int device, const Account& account) const;
    Answer lastPositions(const Request& request) const;
    Answer remark(const Request& request) const;
    Answer mediaRoute(const Request& request) const;
    Answer recordingServers(const Request& request) const;
    Answer users(const Request& request) const;
    Answer terminalSettings(const Request& request);
    Answer notifyOnLine(const Request& request);

    Fleet& fleet;
    DeviceSettings& settings;
    MapObjects& mapObjects;
    History& history;
    TvWall& wall;
    Depot& depot;
    Locks& locks;
    const Ports& ports;
};

} // namespace demo
