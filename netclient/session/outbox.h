#pragma once

#include <chrono>
#include <map>

#include "support/net/tcp_client.h"

/// What one connection has to send, in its order. An order that is given up is taken back: the system would
/// go on sending for minutes what a cut line holds up, long after the operator was told that it failed.
/// Whoever shares it between threads guards it.
class Outbox
{
public:
    enum class Kind
    {
        Question, ///< changes nothing: it may arrive late, and never ends the connection
        Order
    };

    void add(const QByteArray& message) { unsent += message; }
    void addRequest(int seq, const QByteArray& message, Kind kind);

    /// Sends what fits now. False when the connection has to end: the peer is gone, or nothing else keeps an
    /// order from it that was given up.
    bool sendSome(CTcpClient& client);
    qsizetype size() const { return unsent.size(); }

    /// The request was answered.
    void settle(int seq) { requests.erase(seq); }
    /// Nobody waits for the answer any more. False when the request hasn't gone out whole: then it never
    /// will.
    bool giveUp(int seq);
    /// Whether orders that were given up may still be on their way: sendSome() looks after them.
    bool hasGivenUp() const;
    /// Ends the connection, and takes back what was given up.
    void close(CTcpClient& client);

private:
    struct Request
    {
        qint64 begin = 0, end = 0; ///< counted in bytes from the connection's first on
        Kind kind = Kind::Order;
        bool isGivenUp = false;
        std::chrono::steady_clock::time_point sentAt{};
    };
    /// Forgets what the peer's system has confirmed.
    void forgetArrived(const CTcpClient& client);

    QByteArray unsent;
    qint64 sent = 0;
    std::map<int, Request> requests; ///< by their numbers
};
