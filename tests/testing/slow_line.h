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
    quint16 ownPort = 0;
    QThread thread;
};

/// A line to a platform on this computer that holds up the first command to a device for 300 ms, as it does
/// with a lost packet. It runs on a thread of its own.
class LateLine
{
public:
    explicit LateLine(quint16 platformPort);
    ~LateLine();

    /// Where the client finds the platform.
    quint16 port() const { return ownPort; }

private:
    quint16 ownPort = 0;
    QThread thread;
};
