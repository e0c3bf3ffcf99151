/*
 * Keeps one Session for each TCP connection and answers its requests: read cuts the bytes into
 * messages, and handle takes them to login, to the queries or to a scripted reply. Pushes go the
 * other way, from push to send, and are counted until the client answers them; beyond a limit they
 * are held back. Ending a session just closes its socket, and a timer that runs each second
 * removes it later, so a session may be ended while the list is being walked. Nothing is locked,
 * so all calls belong in the thread of the event loop.
 */
#include "demo/central.h"

#include <QMessageAuthenticationCode>
#include <QTcpSocket>
#include <QTimer>
#include <QUuid>

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto longestSilence = 45s;
// Counted from the last bytes received, not from the connection.
constexpr auto longestLogin = 30s;
constexpr size_t mostUnacknowledged = 10000;

// HMAC-SHA256 in hex, with the password as the key, over name and sequence number: "operator:7"
// for a request with seq 7. The password itself is not sent, and the proof changes with the
// number.
QByteArray passwordProof(const Account& account, int seq)
{
    return QMessageAuthenticationCode::hash(QByteArray(account.name) + ':' + QByteArray::number(seq),
                                            account.password, QCryptographicHash::Sha256)
        .toHex();
}

} // namespace

// Stays at one address for its whole life, as the socket's signal handlers hold a reference to it.
// An account of null also marks a session that has ended and waits for removal.
struct Central::Session
{
    std::unique_ptr<QTcpSocket> socket;
    MessageReader reader;
    QString id;
    const Account* account = nullptr; ///< null before the login
    int notifyKinds = 0;
    std::deque<QByteArray> held; ///< pushes that wait until the client has kept up
    // Pushes written to the socket and not yet answered; held ones are not counted.
    size_t unacknowledged = 0;
    Clock::time_point lastHeard = Clock::now();
    Clock::time_point lastAcknowledged = Clock::now();
    bool ending = false; ///< closes with the acknowledgement that is still out
};

Central::Central(Queries& queries, Script& script) : queries(queries), script(script)
{
    connect(&server, &QTcpServer::newConnection, this, &Central::accept);
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &Central::lookAfterSessions);
    timer->start(1s);
}

// Ends the sessions while the object is still whole, so that no signal of a socket reaches it
// halfway through destruction.
Central::~Central()
{
    close();
}

void Central::close()
{
    server.close();
    for (const auto& session : sessions)
        end(*session);
    sessions.clear();
}

void Central::accept()
{
    while (QTcpSocket* socket = server.nextPendingConnection()) {
        // The server is the socket's parent at first; from here on the session is its one owner.
        socket->setParent(nullptr);
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        sessions.push_back(std::make_unique<Session>());
        Session& session = *sessions.back();
        session.socket.reset(socket);
        connect(socket, &QTcpSocket::readyRead, this, [this, &session] { read(session); });
        // The session is not removed here, since that would delete the socket in the middle of its
        // own signal. The timer does it.
        connect(socket, &QTcpSocket::disconnected, this, [&session] { session.account = nullptr; });
    }
}

void Central::read(Session& session)
{
    session.lastHeard = Clock::now();
    session.reader.add(session.socket->readAll());
    while (const std::optional<Message> message = session.reader.next()) {
        handle(session, *message);
        // The message just handled may have closed the connection, by a logout for example.
        // Whatever came after it is dropped.
        if (session.socket->state() != QAbstractSocket::ConnectedState)
            return;
    }
    if (session.reader.isBroken())
        end(session);
}

void Central::handle(Session& session, const Message& message)
{
    // The answer to a push is its acknowledgement.
    if (message.firstLine.first().startsWith("HTTP/")) {
        // An answer without an open push is ignored. The count is unsigned and would wrap round
        // from 0.
        if (session.unacknowledged == 0)
            return;
        --session.unacknowledged;
        ++acknowledgedPushes;
        session.lastAcknowledged = session.lastHeard;
        // While pushes are held, each answer sends the next one and the count does not reach 0. A
        // dismissed client therefore gets its notice, the last in the row, before the connection
        // closes.
        if (session.ending && session.unacknowledged == 0) {
            end(session);
        } else if (!session.held.empty()) {
            const QByteArray push = std::move(session.held.front());
            session.held.pop_front();
            send(session, push);
        }
        return;
    }

    // "/CU_Login?User=a" gives the command CU_Login and the query "User=a". A query goes before a
    // body, and a body that is not XML is read like a query.
    const QByteArray target = message.firstLine.value(1).mid(1);
    const qsizetype question = target.indexOf('?');
    const QByteArray command = question < 0 ? target : target.first(question);
    const int seq = message.headers.value("seq").toInt();
    Values values;
    if (question >= 0)
        values = Values::fromQuery(target.sliced(question + 1));
    else if (message.body.startsWith("<?xml"))
        values = Values::fromDocument(message.body);
    else
        values = Values::fromQuery(message.body);

    const DemoReply reply = script.next(command, message.bytes);
    // Before the login, other commands get no answer at all, not even an error.
    if (reply.silent || (!session.account && command != "CU_Login"))
        return;

    // A scripted code or document replaces the work of the command: a login answered this way
    // signs nobody in.
    Answer answer;
    if (reply.code != 0)
        answer.code = reply.code;
    else if (reply.document)
        answer.content = *reply.document;
    else if (command == "CU_Login")
        answer = login(session, values, seq);
    else if (command == "SubNotifyInfo")
        session.notifyKinds = values.number("AlarmType");
    else if (command == "EnsureUserLogin") {
        for (const auto& other : sessions) {
            if (other.get() != &session && other->account == session.account)
                dismiss(*other, u"该用户已在其他位置登录"_s);
        }
    } else if (command != "CU_HeartBeat" && command != "CU_Logout")
        answer = queries.answer({command, values, session.account, session.socket->localAddress()});

    Script::send(session.socket.get(), answer.message(command, seq), reply);
    // Lets the answer that is still in the buffer go out first, which the abort in end would throw
    // away.
    if (command == "CU_Logout")
        session.socket->disconnectFromHost();
}

Answer Central::login(Session& session, const Values& values, int seq)
{
    const Account* account = Queries::findAccount(values["User"]);
    if (!account)
        return {.code = 1};
    if (values["Password"].toLatin1() != passwordProof(*account, seq))
        return {.code = 2};
    // Looked at after the password, so a wrong password gives 2 whatever the verdict is.
    if (account->verdict != 0)
        return {.code = account->verdict, .content = XmlText().element("UserNum", signedIn()).text()};

    QString elsewhere = u"NULL"_s;
    for (const auto& other : sessions) {
        if (other.get() == &session || !other->account)
            continue;
        // A client that comes back names its former session, which ends at once. Another session
        // of the same account stays and is just reported by its address; EnsureUserLogin is what
        // dismisses it.
        if (other->id == values["SessionID"])
            end(*other);
        else if (other->account == account)
            elsewhere = other->socket->peerAddress().toString();
    }
    session.account = account;
    session.id = QString::fromLatin1(QUuid::createUuid().toRfc4122().toHex());
    return {.content = XmlText()
                           .element("SessionID", session.id)
                           .element("DomainID", queries.homeDomain())
                           .element("AreaID", queries.homeArea())
                           .element("CUIP", elsewhere)
                           .element("FtpPort", 21)
                           .text()};
}

void Central::push(const QByteArray& command, const QByteArray& document, int kind)
{
    if (script.hanging)
        return;
    for (const auto& session : sessions) {
        // All bits of kind must have been chosen: a session with 3 gets kinds 1 and 2, but not 8.
        if (session->account && !session->ending && (session->notifyKinds & kind) == kind)
            push(*session, command, document);
    }
}

void Central::push(Session& session, const QByteArray& command, const QByteArray& document)
{
    const QByteArray content = XmlText::document("<POST command=\"" + command + "\">" + document + "</POST>");
    // The number runs on over all sessions, so a single client sees gaps in it. Answers are
    // matched by their count, not by this number.
    const QByteArray message =
        "POST /" + command + " HTTP/1.0\r\nSeq:" + QByteArray::number(++pushNumber) +
        "\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:" + QByteArray::number(content.size()) +
        "\r\n\r\n" + content;
    // With 10,000 unanswered, the next push is held. Each answer then sends the oldest held one at
    // once, so a new push cannot overtake it.
    if (session.unacknowledged < mostUnacknowledged)
        send(session, message);
    else
        session.held.push_back(message);
}

void Central::send(Session& session, const QByteArray& push)
{
    // The wait for an answer starts with the first open push. Otherwise a session without pushes
    // for an hour would count as deaf as soon as it got one.
    if (session.unacknowledged++ == 0)
        session.lastAcknowledged = Clock::now();
    session.socket->write(push);
}

// The session ends when the client has answered the notice, or through the timer if no answer
// comes for 45 s. Until then its requests are still answered, but new pushes of any kind pass it
// by.
void Central::dismiss(Session& session, const QString& why)
{
    push(session, "SessionEndNotify", XmlText().element("Text", why).text());
    session.ending = true;
}

void Central::dismissAll(const QString& why)
{
    for (const auto& session : sessions) {
        if (session->account)
            dismiss(*session, why);
    }
}

void Central::sendRaw(const QByteArray& bytes)
{
    for (const auto& session : sessions) {
        if (session->account)
            session->socket->write(bytes);
    }
}

int Central::signedIn() const
{
    return int(std::count_if(sessions.begin(), sessions.end(),
                             [](const auto& session) { return session->account != nullptr; }));
}

bool Central::isSignedIn(const QString& user, const QHostAddress& address) const
{
    return std::any_of(sessions.begin(), sessions.end(), [&](const auto& session) {
        // An unknown user gives a null account, which must not match sessions that are not signed
        // in.
        return session->account && session->account == Queries::findAccount(user) &&
               session->socket->peerAddress() == address;
    });
}

bool Central::isInForce(const QString& sessionId) const
{
    return std::any_of(sessions.begin(), sessions.end(),
                       [&](const auto& session) { return session->account && session->id == sessionId; });
}

bool Central::isWanted(int kind) const
{
    return std::any_of(sessions.begin(), sessions.end(),
                       [&](const auto& session) { return session->notifyKinds & kind; });
}

void Central::lookAfterSessions()
{
    const auto now = Clock::now();
    for (const auto& session : sessions) {
        const bool silent = now - session->lastHeard > (session->account ? longestSilence : longestLogin);
        // A client may still send heartbeats and yet no longer answer pushes, so this is watched
        // on its own.
        const bool deaf = session->unacknowledged > 0 && now - session->lastAcknowledged > longestSilence;
        if (silent || deaf)
            end(*session);
    }
    // Also takes away the sessions whose clients hung up themselves.
    std::erase_if(sessions, [](const auto& session) {
        return session->socket->state() == QAbstractSocket::UnconnectedState;
    });
}

void Central::end(Session& session)
{
    session.account = nullptr;
    // Cuts the signals, not the connection, so that abort calls none of the handlers. The abort
    // then leaves the socket unconnected, the state by which read stops and the timer removes the
    // session.
    session.socket->disconnect();
    session.socket->abort();
}

} // namespace demo
