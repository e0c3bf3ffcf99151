/*
 * Keeps a session for each client socket and takes it from the login through requests and pushes
 * to its end. A request goes past the script first, which may keep it silent or set its answer;
 * otherwise logins and session commands are handled here and the rest goes to the queries. Pushes
 * wait in a queue of their session, and each acknowledgement makes room for more, while answers to
 * the server's own questions are matched by number. A timer drops clients that go quiet or stop
 * acknowledging, and a dismissed session closes once its pushes are acknowledged.
 */
#include "demo/central/central.h"

#include <QMessageAuthenticationCode>
#include <QTimer>
#include <QUuid>

#include "demo/demo_platform.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

constexpr auto longestSilence = 45s;
// Counts from the opening of the connection, because a session without an account does not renew
// lastHeard: asking for login numbers again and again buys no more time.
constexpr auto longestLogin = 30s;
constexpr size_t mostUnacknowledged = 10000;

// The HMAC is keyed with the password and covers name, seq and login number, as in user:2:ab, so a
// proof fits one request with one number. The result is lower-case hex, and login compares it
// letter by letter.
QByteArray passwordProof(const Account& account, int seq, const QString& loginNumber)
{
    const QByteArray text =
        QByteArray(account.name) + ':' + QByteArray::number(seq) + ':' + loginNumber.toLatin1();
    return QMessageAuthenticationCode::hash(text, DemoPlatform::Password, QCryptographicHash::Sha256).toHex();
}

/// A request of the server's own.
QByteArray request(const QByteArray& command, const QByteArray& document, quint32 seq)
{
    const QByteArray content = XmlText::document("<POST command=\"" + command + "\">" + document + "</POST>");
    return "POST /" + command + " HTTP/1.0\r\nSeq:" + QByteArray::number(seq) +
           "\r\nContent-Type:text/xml;charset=UTF-8\r\nContent-Length:" + QByteArray::number(content.size()) +
           "\r\n\r\n" + content;
}

QString randomNumber()
{
    return QString::fromLatin1(QUuid::createUuid().toRfc4122().toHex());
}

} // namespace

Central::Central(Queries& queries, History& history, Script& script)
    : queries(queries), history(history), script(script)
{
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &Central::endSilentSessions);
    timer->start(1s);
}

void Central::received(QTcpSocket* socket, const Message& message)
{
    Session& session = sessions[socket];
    if (session.account)
        session.lastHeard = Clock::now();
    if (message.isAnswer()) {
        if (!message.headers.value("command").endsWith("Query"))
            return acknowledge(session);
        // Taking the question out before its handler runs means that a second answer with the same
        // number finds nothing and is dropped.
        if (const auto asked = session.questions.extract(message.headers.value("seq").toInt()))
            asked.mapped()(message.values());
        return;
    }

    const QByteArray command = message.command();
    const int seq = message.headers.value("seq").toInt();
    // Asked before the login check, so the script sees requests of clients that are not signed in
    // too. Its code or document also keeps the own answer from running: a login answered that way
    // signs nobody in.
    const DemoReply reply = script.next(command, message.bytes);
    if (reply.silent || (!session.account && command != "CU_Login" && command != "CU_LoginNumber"))
        return;

    Answer answer;
    if (reply.code != 0)
        answer.code = reply.code;
    else if (reply.document)
        answer.content = *reply.document;
    else
        answer = this->answer(session, message, seq);
    Script::send(socket, answer.message(command, seq), reply);
    if (answer.question)
        ask(session, *answer.question, reply.delay);
    if (command == "CU_Logout")
        socket->disconnectFromHost();
}

void Central::closed(QTcpSocket* socket)
{
    const auto session = sessions.extract(socket);
    if (session && session.mapped().account)
        history.addLogin(QString::fromLatin1(session.mapped().account->name),
                         socket->peerAddress().toString(), false);
}

void Central::acknowledge(Session& session)
{
    if (session.unacknowledged == 0)
        return;
    --session.unacknowledged;
    ++acknowledgedPushes;
    session.lastAcknowledged = session.lastHeard;
    // Has to come before the check below: it can raise the count again, and the session then stays
    // open for those pushes too.
    sendHeld(session);
    if (session.ending && session.unacknowledged == 0)
        session.socket->disconnectFromHost();
}

void Central::ask(Session& session, Question question, std::chrono::milliseconds delay)
{
    DemoReply reply = script.next(question.command);
    if (reply.silent)
        return;
    reply.delay += delay;
    const int seq = int(++pushNumber);
    session.questions[seq] = std::move(question.take);
    Script::send(session.socket, request(question.command, question.content, quint32(seq)), reply);
}

Answer Central::answer(Session& session, const Message& message, int seq)
{
    const QByteArray command = message.command();
    const Values values = message.values();
    if (command == "CU_LoginNumber") {
        session.loginNumber = randomNumber();
        return XmlText().element("Number", session.loginNumber);
    }
    if (command == "CU_Login")
        return login(session, values, seq);
    if (command == "CU_HeartBeat" || command == "CU_Logout")
        return {};
    if (command == "SubNotifyInfo") {
        session.notifyKinds = values.number("AlarmType");
        return {};
    }
    if (command == "EnsureUserLogin") {
        for (auto& [socket, other] : sessions) {
            if (&other != &session && other.account == session.account)
                dismiss(other, u"该用户已在其他位置登录"_s);
        }
        return {};
    }
    Queries::Request request{message, values, session.account, session.socket->localAddress().toString(), {}};
    for (const auto& [socket, other] : sessions) {
        if (other.account)
            request.usersSignedIn.insert(QString::fromLatin1(other.account->name));
    }
    return queries.answer(command, request);
}

Answer Central::login(Session& session, const Values& values, int seq)
{
    const Account* account = Queries::findAccount(values["User"]);
    const QString loginNumber = std::exchange(session.loginNumber, {}); // good for one login
    if (!account)
        return Answer::refusal(1);
    // An empty number means that none was fetched or that an earlier try, even a failed one, used
    // it up; without this test a proof made over an empty number would pass.
    if (loginNumber.isEmpty() || values["Password"].toLatin1() != passwordProof(*account, seq, loginNumber))
        return Answer::refusal(2);
    if (account->verdict != 0)
        return Answer::refusal(account->verdict, XmlText().element("UserNum", signedIn()));

    // A session of the same account whose id the client names is its own former connection and
    // gets replaced; any other one stays, and the address of the last one found is reported.
    QTcpSocket* earlier = nullptr;
    QString elsewhere = u"NULL"_s;
    for (const auto& [socket, other] : sessions) {
        if (socket == session.socket || other.account != account)
            continue;
        if (other.id == values["SessionID"])
            earlier = socket;
        else
            elsewhere = socket->peerAddress().toString();
    }
    // Done after the loop, since the abort can lead to closed, which takes the entry out of the
    // map being walked.
    if (earlier)
        earlier->abort();
    session.account = account;
    session.lastHeard = Clock::now();
    history.addLogin(values["User"], session.socket->peerAddress().toString(), true);
    session.id = randomNumber();
    return XmlText()
        .element("SessionID", session.id)
        .element("DomainID", queries.homeDomain())
        .element("AreaID", queries.homeArea())
        .element("CUIP", elsewhere)
        .element("FtpPort", queries.filePort());
}

void Central::push(const QByteArray& command, const QByteArray& document, int kind)
{
    for (auto& [socket, session] : sessions) {
        // Every bit of kind must have been chosen: with 3 chosen, kind 2 passes and kind 8 does
        // not.
        if (session.account && !session.ending && (session.notifyKinds & kind) == kind)
            push(session, command, document);
    }
}

void Central::push(Session& session, const QByteArray& command, const QByteArray& document)
{
    // A hanging server loses new pushes instead of holding them; those held already wait for the
    // next push or acknowledgement after it.
    if (script.hanging)
        return;
    session.held.push_back(request(command, document, ++pushNumber));
    sendHeld(session);
}

void Central::sendHeld(Session& session)
{
    while (!session.held.empty() && session.unacknowledged < mostUnacknowledged && !script.hanging) {
        // The first push after a quiet time restarts the clock; otherwise endSilentSessions would
        // measure from an acknowledgement long past and drop the client at once.
        if (session.unacknowledged++ == 0)
            session.lastAcknowledged = Clock::now();
        session.socket->write(session.held.front());
        session.held.pop_front();
    }
}

void Central::dismiss(Session& session, const QString& why)
{
    push(session, "SessionEndNotify", XmlText().element("Text", why).text());
    session.ending = true;
}

void Central::dismissAll(const QString& why)
{
    for (auto& [socket, session] : sessions) {
        if (session.account)
            dismiss(session, why);
    }
}

void Central::sendRaw(const QByteArray& bytes)
{
    for (const auto& [socket, session] : sessions) {
        if (session.account)
            socket->write(bytes);
    }
}

int Central::signedIn() const
{
    return int(std::count_if(sessions.begin(), sessions.end(),
                             [](const auto& entry) { return entry.second.account != nullptr; }));
}

bool Central::isSignedIn(const QString& user, const QHostAddress& address) const
{
    return std::any_of(sessions.begin(), sessions.end(), [&](const auto& entry) {
        // Testing the account first keeps a session without a login from matching an unknown user,
        // as both would be null.
        return entry.second.account && entry.second.account == Queries::findAccount(user) &&
               entry.first->peerAddress() == address;
    });
}

const Account* Central::accountOf(const QString& sessionId) const
{
    for (const auto& [socket, session] : sessions) {
        if (session.account && session.id == sessionId)
            return session.account;
    }
    return nullptr;
}

void Central::endSilentSessions()
{
    const auto now = Clock::now();
    std::vector<QTcpSocket*> ended;
    for (const auto& [socket, session] : sessions) {
        const bool silent = now - session.lastHeard > (session.account ? longestSilence : longestLogin);
        // A client that keeps sending heartbeats but acknowledges nothing counts as deaf; with no
        // push out, this clock does not matter.
        const bool deaf = session.unacknowledged > 0 && now - session.lastAcknowledged > longestSilence;
        if (silent || deaf)
            ended.push_back(socket);
    }
    for (QTcpSocket* socket : ended)
        socket->abort();
}

} // namespace demo
