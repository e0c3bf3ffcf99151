#include "tests/testing/slow_line.h"

#include <chrono>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

using namespace std::chrono_literals;

class SlowLine::Relay : public QTcpServer
{
public:
    Relay(quint16 serverPort, int bytesPerSecond)
    {
        connect(this, &QTcpServer::newConnection, this, [this, serverPort, bytesPerSecond] {
            QTcpSocket* client = nextPendingConnection();
            auto* server = new QTcpSocket(client);
            server->connectToHost(QHostAddress::LocalHost, serverPort);
            connect(client, &QTcpSocket::readyRead, server, [=] { server->write(client->readAll()); });
            auto* timer = new QTimer(client);
            connect(timer, &QTimer::timeout, client,
                    [=] { client->write(server->read(bytesPerSecond / 100)); });
            timer->start(10ms);
        });
    }
};

SlowLine::SlowLine(quint16 serverPort, int bytesPerSecond)
{
    auto* relay = new Relay(serverPort, bytesPerSecond);
    relay->listen(QHostAddress::LocalHost);
    ownPort = relay->serverPort();
    relay->moveToThread(&thread);
    QObject::connect(&thread, &QThread::finished, relay, &QObject::deleteLater);
    thread.start();
}

SlowLine::~SlowLine()
{
    thread.quit();
    thread.wait();
}
