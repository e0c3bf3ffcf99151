#pragma once

#include <chrono>
#include <deque>

#include "demo/central/history.h"
#include "demo/central/queries.h"
#include "demo/wire/message_server.h"
#include "demo/wire/script.h"

namespace demo {

/// What a client may choose to be told about.
enum NotifyKind
{
    NotifyAlarms = 1,
    NotifyPositions = 2,
    NotifyUpgrades = 8
};

/// The central server's session port: logins, requests and pushes.
class Central : public MessageServer
{
public:
    Central(Queries& queries, History& history, Script& script);

    /// To every session that chose this kind.
    void push(const QByteArray& command, const QByteArray& document, int kind);
    /// Ends every session the way an administrator would.
    void dismissAll(const QString& why);
    /// Bytes as they are, to every session.
    void sendRaw(const QByteArray& bytes);

    int signedIn() const;
    bool isSignedIn(const QString& user, const QHostAddress& address) const;
    /// Whose session this is; null when there is none of this id.
    const Account* accountOf(const QString& sessionId) const;
    qint64 acknowledged() const { return acknowledgedPushes; }

protected:
    void opened(QTcpSocket* socket) override { sessions[socket].socket = socket; }
    void received(QTcpSocket* socket, const Message& message) override;
    void closed(QTcpSocket* socket) override;

private:
    using Clock = std::chrono::steady_clock;
    struct Session
    {
        QTcpSocket* socket = nullptr;
        QString id;
        QString loginNumber;              ///< that the next login's password has to cover
        const Account* account = nullptr; ///< null before the login
        int notifyKinds = 0;
        std::map<int, std::function<void(const Values&)>> questions; ///< without an answer, by number
        std::deque<QByteArray> held; ///< pushes that wait until the client has kept up
        size_t unacknowledged = 0;
        Clock::time_point lastHeard = Clock::now();
        Clock::time_point lastAcknowledged = Clock::now();
        bool ending = false; ///< closes with the acknowledgement that is still out
    };

    void acknowledge(Session& session);
    void ask(Session& session, Question question, std::chrono::milliseconds delay);
    Answer answer(Session& session, const Message& message, int seq);
    Answer login(Session& session, const Values& values, int seq);
    void push(Session& session, const QByteArray& command, const QByteArray& document);
    void sendHeld(Session& session);
    void dismiss(Session& session, const QString& why);
    void endSilentSessions();

    Queries& queries;
    History& history;
    Script& script;
    std::map<QTcpSocket*, Session> sessions;
    qint64 acknowledgedPushes = 0;
    quint32 pushNumber = 0;
};

} // namespace demo
