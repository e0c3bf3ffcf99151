#pragma once

#include "tests/demo/plain_client.h"

/// A platform with three users signed in.
struct Office
{
    explicit Office(const DemoOptions& options = {}) : platform(options)
    {
        admin.login("admin");
        oper.login("operator");
        guest.login("guest");
    }
    QByteArray id(int device) const { return platform.devices()[size_t(device)].PUID.toLatin1(); }
    /// The answer's content.
    QByteArray get(int device, const QByteArray& command, const QByteArray& more = {},
                   const QByteArray& user = "admin") const
    {
        const QByteArray answer =
            PlainClient(platform, 1)
                .ask(command + "?CUID=" + user + "&CSGIP=NULL&CSGPORT=0&PUID=" + id(device) + more +
                     "&DomainID=4499000000");
        return answer.mid(answer.indexOf("<result"));
    }
    QByteArray set(int device, const QByteArray& command, const QByteArray& parameters,
                   const QByteArray& user = "admin", QByteArray name = {}) const
    {
        name = name.isEmpty() ? command : name;
        return PlainClient(platform, 1)
            .post(command, "<?xml version=\"1.0\" encoding=\"utf-8\"?><POST command=\"" + name + "\"><CUID>" +
                               user + "</CUID><PUID>" + id(device) + "</PUID><parameters>" + parameters +
                               "</parameters></POST>");
    }

    /// Nobody answers these.
    void steer(int device, const QByteArray& command, const QByteArray& more,
               const QByteArray& user = "operator") const
    {
        PlainClient client(platform, 1);
        client.send("GET /" + command + "?CUID=" + user + "&CSGIP=NULL&CSGPORT=0&PUID=" + id(device) + more +
                    "&DomainID=4499000000 HTTP/1.0\r\nSeq:7\r\n\r\n");
        client.socket.disconnectFromHost();
        if (client.socket.state() != QAbstractSocket::UnconnectedState)
            client.socket.waitForDisconnected();
    }

    DemoPlatform platform;
    PlainClient admin{platform}, oper{platform}, guest{platform};
};
