#pragma once

#include <QHostAddress>

#include "demo/fleet.h"
#include "demo/message.h"

namespace demo {

/// What a server says to a request: a result code, and with 0 what was asked for.
struct Answer
{
    int code = 0;
    QByteArray content = {};

    /// The whole message, in the dialect of the central server.
    QByteArray message(const QByteArray& command, int seq) const;
};

/// A user of the platform.
struct Account
{
    const char* name;
    const char* password;
    int level;   ///< 1 administrator, 2 operator, 3 guest
    int verdict; ///< what a login with the right password comes to
};

struct Ports
{
    quint16 session = 0;
    quint16 commands() const { return session + 1; }
    quint16 signalling() const { return session + 2; }
    quint16 media() const { return session + 3; }
    quint16 map() const { return session + 4; }
};

/// Answers what clients ask on their session.
class Queries
{
public:
    Queries(Fleet& fleet, const Ports& ports) : fleet(fleet), ports(ports) {}

    static const Account* findAccount(const QString& user);

    /// Where the users belong.
    QString homeDomain() const;
    QString homeArea() const;

    struct Request
    {
        QByteArray command;
        Values values;
        const Account* account = nullptr;
        QHostAddress server; ///< the address under which the client knows the platform
    };
    Answer answer(const Request& request);

private:
    Answer userRight(const Request& request) const;
    Answer deviceList(const Request& request) const;
    Answer lastPositions(const Request& request) const;

    void addDevice(XmlText& list, int index, const Account& account) const;

    Fleet& fleet;
    const Ports& ports;
};

} // namespace demo
