#include "tests/testing/slow_line.h"

#include <chrono>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {
class Relay : public QTcpServer
{
public:
    Relay(quint16 end, int bytesPerSecond) : end(end), bytesPerSecond(bytesPerSecond) {}

    /// Reads nothing from the first client for a while.
    void holdUpFirst()
    {
        const int little = 1; // the system takes about a kilobyte before anybody reads
        setsockopt(int(socketDescriptor()), SOL_SOCKET, SO_RCVBUF, &little, sizeof little);
        isHeldUp = true;
    }

    void runOn(QThread& thread)
    {
        moveToThread(&thread);
        connect(&thread, &QThread::finished, this, &QObject::deleteLater);
    }

protected:
    void incomingConnection(qintptr descriptor) override
    {
        if (std::exchange(isHeldUp, false))
            QTimer::singleShot(300ms, this, [this, descriptor] { relay(descriptor); });
        else
            relay(descriptor);
    }

private:
    void relay(qintptr descriptor)
    {
        auto* client = new QTcpSocket(this);
        auto* server = new QTcpSocket(client);
        server->connectToHost(QHostAddress::LocalHost, end);
        connect(client, &QTcpSocket::readyRead, server, [=] { server->write(client->readAll()); });
        auto* timer = new QTimer(client);
        connect(timer, &QTimer::timeout, client,
                [=, most = bytesPerSecond / 100] { client->write(server->read(most)); });
        timer->start(10ms);
        client->setSocketDescriptor(descriptor);
    }

    const quint16 end; ///< port of the server
    const int bytesPerSecond;
    bool isHeldUp = false;
};
} // namespace

SlowLine::SlowLine(quint16 serverPort, int bytesPerSecond)
{
    auto* relay = new Relay(serverPort, bytesPerSecond);
    relay->listen(QHostAddress::LocalHost);
    ownPort = relay->serverPort();
    relay->runOn(thread);
    thread.start();
}

SlowLine::~SlowLine()
{
    thread.quit();
    thread.wait();
}

LateLine::LateLine(quint16 platformPort)
{
    constexpr int quick = 10'000'000;
    auto* session = new Relay(platformPort, quick);
    auto* commands = new Relay(platformPort + 1, quick);
    do {
        session->close();
        session->listen(QHostAddress::LocalHost);
        ownPort = session->serverPort();
    } while (!commands->listen(QHostAddress::LocalHost, ownPort + 1));
    commands->holdUpFirst();
    session->runOn(thread);
    commands->runOn(thread);
    thread.start();
}

LateLine::~LateLine()
{
    thread.quit();
    thread.wait();
}
