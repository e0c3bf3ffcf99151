#pragma once

#include <chrono>
#include <deque>
#include <memory>

#include <QTcpServer>

#include "demo/message.h"
#include "demo/queries.h"
#include "demo/script.h"

class QTcpSocket;

namespace demo {

/// What a client may choose to be told about.
enum NotifyKind
{
    NotifyAlarms = 1,
    NotifyPositions = 2,
    NotifyUpgrades = 8
};

/// The central server's session port: logins, requests and pushes.
class Central : public QObject
{
public:
    Central(Queries& queries, Script& script);
    ~Central() override;

    bool listen(quint16 port) { return server.listen(QHostAddress::AnyIPv4, port); }
    void close();

    /// To every session that chose this kind.
    void push(const QByteArray& command, const QByteArray& document, int kind);
    /// Ends every session the way an administrator would.
    void dismissAll(const QString& why);
    /// Bytes as they are, to every session.
    void sendRaw(const QByteArray& bytes);

    bool isSignedIn(const QString& user, const QHostAddress& address) const;
    bool isInForce(const QString& sessionId) const;
    int signedIn() const;
    qint64 acknowledged() const { return acknowledgedPushes; }
    /// Some session waits for pushes of this kind.
    bool isWanted(int kind) const;

private:
    struct Session;

    void accept();
    void read(Session& session);
    void handle(Session& session, const Message& message);
    Answer login(Session& session, const Values& values, int seq);
    void push(Session& session, const QByteArray& command, const QByteArray& document);
    void send(Session& session, const QByteArray& push);
    void dismiss(Session& session, const QString& why);
    void lookAfterSessions();
    void end(Session& session);

    Queries& queries;
    Script& script;
    QTcpServer server;
    std::vector<std::unique_ptr<Session>> sessions;
    qint64 acknowledgedPushes = 0;
    quint32 pushNumber = 0;
};

} // namespace demo
