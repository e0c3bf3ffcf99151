#pragma once

#include <map>

#include <QTcpServer>
#include <QTcpSocket>

#include "demo/wire/message.h"

namespace demo {

/// Accepts connections on a port and cuts what arrives into messages.
class MessageServer : public QObject
{
public:
    MessageServer();
    ~MessageServer() override;

    /// For this computer only: everybody knows the password.
    bool listen(quint16 port) { return server.listen(QHostAddress::LocalHost, port); }
    /// Also ends every connection.
    void close();

protected:
    virtual void opened(QTcpSocket*) {}
    virtual void received(QTcpSocket* socket, const Message& message) = 0;
    /// The socket lives until the next event.
    virtual void closed(QTcpSocket*) {}

private:
    void accept();
    void read(QTcpSocket* socket);

    QTcpServer server;
    std::map<QTcpSocket*, MessageReader> readers;
};

} // namespace demo
