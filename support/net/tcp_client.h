#pragma once

#include <optional>

#include <QString>

#include "support/net/wake_event.h"

/// An IPv4 address and port.
struct Endpoint
{
    QString address; ///< dotted
    quint16 port = 0;
};

/// Dotted form of a host's address. Gives up at the deadline or when end is set.
NET_EXPORT std::optional<QString> resolveHost(const QString& host, std::chrono::milliseconds deadline,
                                              const WakeEvent& end);

/// A connected socket that never blocks by itself: TCP, or UDP for media.
class NET_EXPORT CTcpClient
{
public:
    CTcpClient() = default;
    ~CTcpClient();
    CTcpClient(CTcpClient&& other) noexcept;
    CTcpClient& operator=(CTcpClient&& other) noexcept;

    /// Gives up at the deadline or when end is set.
    static std::optional<CTcpClient> connect(const Endpoint& peer, std::chrono::milliseconds deadline,
                                             const WakeEvent& end);
    /// A UDP socket that hears only the given peer.
    static std::optional<CTcpClient> openUdp(const Endpoint& peer);

    /// Sends everything or fails: at the deadline, when end is set or when the peer is gone.
    bool send(QByteArrayView data, std::chrono::milliseconds deadline, const WakeEvent& end);
    /// Sends what fits now and removes it from the data; false when the peer is gone.
    bool sendSome(QByteArray& data);
    /// What has arrived, at most 64 KB, valid until the next call: empty when there is nothing. Nothing at
    /// all when the peer is gone.
    std::optional<QByteArrayView> receive();

    QString localAddress() const;
    /// For waitFor().
    pollfd entry(short events = POLLIN) const { return {descriptor, events, 0}; }
    bool isOpen() const { return descriptor >= 0; }
    /// How many of the bytes that were sent the peer's system has yet to confirm.
    qsizetype unconfirmed() const;
    /// Waits until the peer's system has confirmed everything; false when it hasn't by the deadline, when end
    /// is set or when the peer is gone.
    bool waitUntilConfirmed(std::chrono::milliseconds deadline, const WakeEvent& end) const;
    /// The system goes on sending for minutes what is unconfirmed.
    void close();
    /// Closes, and takes back what is unconfirmed.
    void abandon();

private:
    explicit CTcpClient(int descriptor) : descriptor(descriptor) {}

    int descriptor = -1;
    QByteArray buffer;
};
