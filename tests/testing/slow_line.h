#pragma once

#include <QThread>

/// A slow line to a server on this computer, for one client: what the server sends comes at so many bytes a
/// second. It runs on a thread of its own.
class SlowLine
{
public:
    SlowLine(quint16 serverPort, int bytesPerSecond);
    ~SlowLine();

    /// Where the client finds the server.
    quint16 port() const { return ownPort; }

private:
    class Relay;

    quint16 ownPort = 0;
    QThread thread;
};
