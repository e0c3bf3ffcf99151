#include "tests/testing/web_peer.h"

#include <QTcpServer>
#include <QTcpSocket>

using namespace Qt::StringLiterals;

class WebPeer::Server : public QTcpServer
{
public:
    explicit Server(WebPeer& peer) : peer(peer)
    {
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket* socket = nextPendingConnection();
            ++this->peer.connections;
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { read(socket); });
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        });
    }

private:
    void read(QTcpSocket* socket)
    {
        // Requests have no body, and the next one waits for the answer.
        if (!socket->peek(socket->bytesAvailable()).endsWith("\r\n\r\n"))
            return;
        const QByteArray path = socket->readAll().split(' ').value(1);
        {
            std::lock_guard lock(peer.mutex);
            ++peer.requests[path];
        }
        const Reply reply = peer.handler(path);
        socket->write(reply.bytes);
        if (reply.endless)
            connect(socket, &QTcpSocket::bytesWritten, this,
                    [socket, last = reply.bytes.back()] { socket->write(QByteArray(4096, last)); });
        if (reply.close)
            socket->disconnectFromHost();
    }

    WebPeer& peer;
};

WebPeer::WebPeer(Handler handler) : handler(std::move(handler))
{
    auto* server = new Server(*this);
    server->listen(QHostAddress::LocalHost);
    root = u"http://127.0.0.1:%1"_s.arg(server->serverPort());
    server->moveToThread(&thread);
    QObject::connect(&thread, &QThread::finished, server, &QObject::deleteLater);
    thread.start();
}

WebPeer::~WebPeer()
{
    thread.quit();
    thread.wait();
}

std::map<QByteArray, int> WebPeer::received() const
{
    std::lock_guard lock(mutex);
    return requests;
}

WebPeer::Reply WebPeer::document(const QByteArray& body, const QByteArray& status, const QByteArray& headers)
{
    return {"HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n" +
            headers + "\r\n" + body};
}
