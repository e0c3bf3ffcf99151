#include "demo/wire/message_server.h"

namespace demo {

MessageServer::MessageServer()
{
    connect(&server, &QTcpServer::newConnection, this, &MessageServer::accept);
}

MessageServer::~MessageServer()
{
    for (const auto& [socket, reader] : readers)
        socket->disconnect();
}

void MessageServer::close()
{
    server.close();
    while (!readers.empty())
        readers.begin()->first->abort();
}

void MessageServer::accept()
{
    while (QTcpSocket* socket = server.nextPendingConnection()) {
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        readers[socket];
        connect(socket, &QTcpSocket::readyRead, this, [this, socket] { read(socket); });
        connect(socket, &QTcpSocket::disconnected, this, [this, socket] {
            readers.erase(socket);
            closed(socket);
            socket->deleteLater();
        });
        opened(socket);
    }
}

void MessageServer::read(QTcpSocket* socket)
{
    readers[socket].add(socket->readAll());
    // Handling a message may end the connection.
    for (auto reader = readers.find(socket); reader != readers.end(); reader = readers.find(socket)) {
        const std::optional<Message> message = reader->second.next();
        if (message)
            received(socket, *message);
        else if (reader->second.isBroken())
            socket->abort();
        else
            break;
    }
    socket->flush(); // the answers at once and together, not after another look at all sockets
}

} // namespace demo
