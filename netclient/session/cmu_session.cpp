#include "netclient/session/cmu_session.h"

#include <QMessageAuthenticationCode>

#include "netclient/session/push_reader.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
constexpr milliseconds heartbeat = 15s;
constexpr milliseconds longestSilence = 45s;
constexpr milliseconds longestPause = 5s;
constexpr milliseconds longestFarewell = 300ms;
constexpr milliseconds never = 24h * 365;
constexpr qsizetype mostUnsent = 16 << 20;

/// The server asks so for the steps of a tour that a request has changed.
constexpr char tourQuestion[] = "TourModifyQuery";
constexpr char refusedQuestion[] =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?><response command=\"TourModifyQuery\">"
    "<result code=\"1\">No tour was changed</result></response>";

/// The password itself never travels, and what travels is good for one login only.
QString passwordDigest(const Credentials& credentials, int seq, const QString& loginNumber)
{
    const QByteArray text =
        credentials.user.toUtf8() + ':' + QByteArray::number(seq) + ':' + loginNumber.toUtf8();
    return QString::fromLatin1(
        QMessageAuthenticationCode::hash(text, credentials.password.toUtf8(), QCryptographicHash::Sha256)
            .toHex());
}

/// What only asks is named so; all else may change something.
Outbox::Kind kindOf(QByteArrayView command)
{
    const bool asks = command.startsWith("Query") || command.startsWith("Get") || command.startsWith("GET") ||
                      command.endsWith("Req") || command == "CU_HeartBeat";
    return asks ? Outbox::Kind::Question : Outbox::Kind::Order;
}

LoginStatus refusal(int code)
{
    switch (code) {
    case 1:
        return LoginStatus::UnknownUser;
    case 2:
        return LoginStatus::WrongPassword;
    case 3:
        return LoginStatus::UserLocked;
    case 4:
        return LoginStatus::UserLimit;
    case 6:
        return LoginStatus::AccountExpired;
    case 7:
        return LoginStatus::AddressNotAllowed;
    case 1403:
        return LoginStatus::NoRight;
    default:
        return LoginStatus::Refused;
    }
}
} // namespace

int MakeSequenceNumber()
{
    static std::mutex mutex; // both parts grow together, or two threads could get the same sum
    static int counter = 0;
    std::lock_guard lock(mutex);
    counter = (counter + 1) % 100'000;
    const QTime now = Clock::now().toLocalTime().time();
    const int time = ((100 + now.hour()) * 100 + now.minute()) * 100 + now.second();
    return time * 1000 + now.msec() + counter;
}

CCmuSession::CCmuSession(Credentials credentials, milliseconds timeOut, Notifications& notifications,
                         CLogFile& log)
    : credentials(std::move(credentials)),
      timeOut(timeOut),
      notifications(notifications),
      log(log),
      thread([this] { run(); })
{
}

CCmuSession::~CCmuSession()
{
    end();
}

void CCmuSession::end()
{
    stopped.set();
    std::call_once(joined, [this] { thread.join(); });
}

LoginAnswer CCmuSession::waitForLogin(const WakeEvent& end)
{
    pollfd entries[] = {loginDone.entry(), end.entry()};
    waitFor(entries, Clock::steady() + never);
    if (!loginDone.isSet())
        return {};
    std::lock_guard lock(mutex);
    return login;
}

bool CCmuSession::isConnected() const
{
    std::lock_guard lock(mutex);
    return connected;
}

SessionInfo CCmuSession::info() const
{
    std::lock_guard lock(mutex);
    return about;
}

CCmuSession::Reply CCmuSession::request(const Request& request, milliseconds timeOut, const WakeEvent& end)
{
    Waiting entry{request.answerName.isEmpty() ? request.command.toByteArray() : request.answerName,
                  !request.isMeant};
    int seq = 0;
    {
        std::lock_guard lock(mutex);
        if (!connected)
            return {KestriloResult::SendFailed};
        if (end.isSet())
            return {KestriloResult::NoAnswer};
        do {
            seq = MakeSequenceNumber();
        } while (waiting.contains(seq)); // after 100,000 requests the numbers begin anew
        waiting[seq] = &entry;
        outgoing.addRequest(seq,
                            http_makeHttp(request.method, seq, request.command, request.query, request.body),
                            kindOf(request.command));
    }
    somethingToSend.set();
    std::optional<QByteArray> answer;
    do {
        answer = awaitAnswer(entry, timeOut, end);
    } while (answer && request.isMeant && !request.isMeant(*answer));
    std::lock_guard lock(mutex);
    if (!entry.isOver) {
        waiting.erase(seq);
        if (answer) {
            outgoing.settle(seq);
        } else {
            entry.isSent = outgoing.giveUp(seq);
            somethingToSend.set(); // or to take back
        }
    }
    if (!answer)
        return {KestriloResult::NoAnswer, {}, entry.isSent};
    return {KestriloResult::Ok, std::move(*answer), true};
}

std::optional<QByteArray> CCmuSession::awaitAnswer(Waiting& entry, milliseconds timeOut, const WakeEvent& end)
{
    pollfd entries[] = {entry.done.entry(), end.entry()};
    const milliseconds begin = Clock::steady();
    const milliseconds before = arrivalTime();
    milliseconds deadline = begin + timeOut;
    while (!waitFor(entries, deadline)) {
        // Neither a long answer nor those behind it are late while it is arriving.
        constexpr milliseconds shortestPause = 20ms;
        const milliseconds now = Clock::steady();
        const milliseconds later = begin + timeOut + arrivalTime() - before;
        if (later <= now)
            break;
        deadline = std::max(later, now + shortestPause);
    }
    std::lock_guard lock(mutex);
    if (entry.answers.empty())
        return {};
    QByteArray answer = std::move(entry.answers.front());
    entry.answers.pop_front();
    if (entry.answers.empty() && !entry.isOver)
        entry.done.clear();
    return answer;
}

void CCmuSession::expect(ServerQuestion& question)
{
    std::lock_guard lock(mutex);
    questions.push_back(&question);
}

KestriloResult CCmuSession::reply(ServerQuestion& question, const QByteArray& document, milliseconds timeOut,
                                  const WakeEvent& end)
{
    pollfd asked[] = {question.asked.entry(), end.entry()};
    waitFor(asked, Clock::steady() + timeOut);
    {
        std::lock_guard lock(mutex);
        if (!question.seq)
            return KestriloResult::NoAnswer;
        answerQuestion(*std::exchange(question.seq, {}), document);
        std::erase(questions, &question);
        unsentReplies.push_back(&question);
    }
    somethingToSend.set();
    pollfd settled[] = {question.settled.entry()};
    waitFor(settled, Clock::steady() + never); // a lost connection ends it, too
    return question.sent ? KestriloResult::Ok : KestriloResult::SendFailed;
}

void CCmuSession::forget(ServerQuestion& question)
{
    {
        std::lock_guard lock(mutex);
        std::erase(questions, &question);
        if (!question.seq)
            return;
        answerQuestion(*question.seq, refusedQuestion);
    }
    somethingToSend.set();
}

void CCmuSession::answerQuestion(int seq, const QByteArray& document)
{
    constexpr size_t mostRemembered = 1000;
    settledQuestions.push_back(seq);
    if (settledQuestions.size() > mostRemembered)
        settledQuestions.pop_front();
    outgoing.add(http_makeHttp("RESPONSE", seq, tourQuestion, {}, document));
}

milliseconds CCmuSession::arrivalTime() const
{
    std::lock_guard lock(mutex);
    return longAnswers + (answerBegan ? Clock::steady() - *answerBegan : 0ms);
}

void CCmuSession::run()
{
    nameThread();
    const bool began = signIn(false) == Verdict::SignedIn;
    loggedIn = began;
    over = !began;
    loginDone.set();
    if (began)
        stayConnected();
    disconnect();
    loggedIn = false;
    over = true;
    // Whoever hears this may sign in anew at once.
    if (began && ending)
        notifications.addNotice(AlarmKind::SessionEnded, *ending);
}

void CCmuSession::stayConnected()
{
    while (true) {
        const Event event = converse(Clock::steady() + never);
        if (event == Event::Stopped)
            sendLogout();
        if (event != Event::ConnectionLost)
            return;
        disconnect();
        notifications.addNotice(AlarmKind::ConnectionLost);
        if (!regain())
            return;
        notifications.addNotice(AlarmKind::ConnectionRegained);
    }
}

bool CCmuSession::regain()
{
    for (milliseconds pause = 1s;; pause = std::min(2 * pause, longestPause)) {
        pollfd entries[] = {stopped.entry()};
        if (waitFor(entries, Clock::steady() + pause))
            return false;
        const Verdict verdict = signIn(true);
        if (verdict == Verdict::SignedIn)
            return true;
        disconnect();
        if (verdict == Verdict::Refused)
            return false;
    }
}

CCmuSession::Verdict CCmuSession::signIn(bool again)
{
    if (!again) {
        notifications.add(LoginStatus::Connecting);
        const auto address = resolveHost(credentials.host, Clock::steady() + timeOut, stopped);
        if (!address) {
            notifications.add(LoginStatus::UnknownAddress);
            return Verdict::NotNow;
        }
        std::lock_guard lock(mutex);
        about.user = credentials.user;
        about.server = {*address, credentials.port};
    }
    auto connection = CTcpClient::connect(info().server, Clock::steady() + timeOut / 2, stopped);
    if (!connection) {
        notifications.add(again ? LoginStatus::SocketError : LoginStatus::NotConnected);
        return Verdict::NotNow;
    }
    client = std::move(*connection);
    reader = {};
    heard = lastBeat = Clock::steady();

    notifications.add(LoginStatus::RequestSent);
    const milliseconds deadline = Clock::steady() + timeOut;
    Waiting number{"CU_LoginNumber"};
    Waiting entry{"CU_Login"};
    Event event = ask(MakeSequenceNumber(), QueryText(), number, deadline);
    if (event == Event::Answered) {
        const auto named = parseXml(number.answers.front());
        const QString loginNumber = named ? named->childText(u"Number") : QString();
        if (loginNumber.isEmpty()) {
            notifications.add(LoginStatus::UnreadableAnswer);
            return Verdict::NotNow;
        }
        const int seq = MakeSequenceNumber();
        QueryText query;
        query.add("User", credentials.user).add("Password", passwordDigest(credentials, seq, loginNumber));
        query.add("SessionID", info().SessionID);
        if (!query.isValid())
            return Verdict::Refused;
        event = ask(seq, query, entry, deadline);
        if (event != Event::Answered)
            unanswered = Clock::steady();
    }
    if (event == Event::EndedByServer)
        return Verdict::Refused;
    if (event != Event::Answered) {
        if (again)
            notifications.add(event == Event::DeadlineReached ? LoginStatus::NoAnswer
                                                              : LoginStatus::SocketError);
        return Verdict::NotNow;
    }
    const auto answer = parseXml(entry.answers.front());
    if (!answer || !answer->find(u"result")) {
        notifications.add(LoginStatus::UnreadableAnswer);
        return Verdict::NotNow;
    }
    return readVerdict(*answer, again);
}

CCmuSession::Event CCmuSession::ask(int seq, const QueryText& query, Waiting& entry, milliseconds deadline)
{
    {
        std::lock_guard lock(mutex);
        waiting[seq] = &entry;
        outgoing.addRequest(seq, http_makeHttp("GET", seq, entry.command, query.text()), Outbox::Kind::Order);
    }
    const Event event = converse(deadline, &entry);
    std::lock_guard lock(mutex);
    waiting.erase(seq);
    if (event == Event::Answered)
        outgoing.settle(seq);
    else
        outgoing.giveUp(seq);
    return event;
}

CCmuSession::Verdict CCmuSession::readVerdict(const XmlElement& answer, bool again)
{
    const QString code = answer.find(u"result")->attribute(u"code");
    if (code != "0"_L1) {
        const LoginStatus status = refusal(code.toInt());
        log.WriteLine(u"login refused: %1"_s.arg(code));
        notifications.add(status);
        {
            std::lock_guard lock(mutex);
            login.UserNum = answer.childText(u"UserNum").toInt();
        }
        if (status == LoginStatus::UserLimit)
            return Verdict::NotNow; // there will be room again
        if (again)
            ending.emplace().loginStatus = quint32(status);
        return Verdict::Refused;
    }
    constexpr qsizetype longestAddress = 64; // windows show it
    QString otherClient = answer.childText(u"CUIP").left(longestAddress);
    if (otherClient.isEmpty())
        otherClient = u"NULL"_s;
    if (again && otherClient != "NULL"_L1) {
        // Only the operator may take a session over from somebody else.
        log.WriteLine(u"user is signed in at %1"_s.arg(otherClient));
        sendLogout();
        // It may be a session of our own, whose id got lost with the answer: the server soon gives it up.
        if (unanswered && Clock::steady() - *unanswered < longestSilence + longestPause)
            return Verdict::NotNow;
        ending.emplace().otherClient = otherClient;
        return Verdict::Refused;
    }
    log.WriteLine(u"signed in"_s);
    unanswered.reset();
    std::lock_guard lock(mutex);
    about.SessionID = answer.childText(u"SessionID");
    about.DomainID = answer.childText(u"DomainID");
    about.AreaID = answer.childText(u"AreaID");
    if (const quint16 port = answer.childText(u"FtpPort").toUShort())
        about.FtpPort = port;
    login = {true, about.DomainID, otherClient, 0};
    connected = true;
    return Verdict::SignedIn;
}

void CCmuSession::endRequests()
{
    connected = false;
    for (const auto& [seq, entry] : waiting) {
        entry->isSent = outgoing.giveUp(seq);
        entry->isOver = true;
        entry->done.set();
    }
    waiting.clear();
}

void CCmuSession::disconnect()
{
    std::lock_guard lock(mutex);
    endRequests();
    outgoing.close(client);
    answerBegan.reset();
    for (ServerQuestion* question : questions) {
        question->seq.reset(); // the next connection has other numbers
        question->asked.set();
    }
    settledQuestions.clear();
    for (ServerQuestion* question : std::exchange(unsentReplies, {}))
        question->settled.set();
}

void CCmuSession::sendLater(const QByteArray& message)
{
    std::lock_guard lock(mutex);
    outgoing.add(message);
}

void CCmuSession::sendLogout()
{
    const milliseconds deadline = Clock::steady() + longestFarewell;
    QueryText query;
    query.add("User", credentials.user);
    {
        std::lock_guard lock(mutex);
        endRequests();
        outgoing.add(http_makeHttp("GET", MakeSequenceNumber(), "CU_Logout", query.text()));
    }
    for (bool isSent = false; !isSent;) {
        pollfd entries[] = {client.entry(POLLOUT)};
        if (!waitFor(entries, deadline))
            return;
        std::lock_guard lock(mutex);
        if (!outgoing.sendSome(client))
            return;
        isSent = outgoing.size() == 0;
    }
    // The server closes. Closing first, with its bytes unread, would discard the request on its way.
    pollfd entries[] = {client.entry()};
    while (waitFor(entries, deadline) && client.receive()) {
    }
}

CCmuSession::Event CCmuSession::converse(milliseconds deadline, const Waiting* awaited)
{
    while (true) {
        if (stopped.isSet())
            return Event::Stopped;
        if (awaited && awaited->done.isSet())
            return Event::Answered;
        if (ending)
            return Event::EndedByServer;
        const milliseconds now = Clock::steady();
        if (now >= deadline)
            return Event::DeadlineReached;
        if (now - heard >= longestSilence) {
            log.WriteLine(u"server is silent"_s);
            return Event::ConnectionLost;
        }
        if (!awaited && now - lastBeat >= heartbeat) {
            lastBeat = now;
            QueryText query;
            query.add("User", credentials.user);
            sendLater(http_makeHttp("GET", MakeSequenceNumber(), "CU_HeartBeat", query.text()));
        }

        bool moreToSend = false;
        milliseconds nextLook = deadline;
        {
            std::lock_guard lock(mutex);
            if (!sendWaiting())
                return Event::ConnectionLost;
            moreToSend = outgoing.size() > 0;
            if (outgoing.hasGivenUp())
                nextLook = now + 100ms;
        }
        pollfd entries[] = {client.entry(moreToSend ? POLLIN | POLLOUT : POLLIN), somethingToSend.entry(),
                            stopped.entry()};
        waitFor(entries, std::min({deadline, nextLook, heard + longestSilence, lastBeat + heartbeat}));
        somethingToSend.clear();
        if (entries[0].revents & ~POLLOUT) {
            if (const auto event = receive())
                return *event;
        }
    }
}

bool CCmuSession::sendWaiting()
{
    // A server that talks but never listens must not fill the memory with answers.
    if (!outgoing.sendSome(client) || outgoing.size() > mostUnsent)
        return false;
    if (outgoing.size() == 0) {
        for (ServerQuestion* question : std::exchange(unsentReplies, {})) {
            question->sent = true;
            question->settled.set();
        }
    }
    return true;
}

std::optional<CCmuSession::Event> CCmuSession::receive()
{
    const auto bytes = client.receive();
    if (!bytes) {
        log.WriteLine(u"server closed the connection"_s);
        return Event::ConnectionLost;
    }
    if (reader.isBetweenMessages() && !bytes->isEmpty())
        heard = Clock::steady();
    reader.add(*bytes);
    while (auto text = reader.next()) {
        heard = Clock::steady();
        auto message = PlatformMessage::read(std::move(*text));
        if (!message) {
            log.WriteLine(u"server sent a message without a command or number"_s);
            return Event::ConnectionLost;
        }
        if (message->isAnswer)
            handleAnswer(std::move(*message));
        else
            handlePush(*message);
        if (ending)
            return {};
    }
    if (reader.failed()) {
        log.WriteLine(u"server sent what is no message"_s);
        return Event::ConnectionLost;
    }
    if (reader.arriving() && reader.arriving()->isAnswer()) {
        std::lock_guard lock(mutex);
        if (!answerBegan)
            answerBegan = Clock::steady();
    }
    return {};
}

void CCmuSession::handleAnswer(PlatformMessage message)
{
    constexpr milliseconds moment = 100ms; // those that take less hold nobody up
    std::lock_guard lock(mutex);
    if (answerBegan && Clock::steady() - *answerBegan >= moment)
        longAnswers += Clock::steady() - *answerBegan;
    answerBegan.reset();
    const auto found = waiting.find(message.seq);
    if (found == waiting.end() || found->second->command != message.command)
        return; // of a heartbeat, or too late
    Waiting& entry = *found->second;
    if (entry.isOne)
        waiting.erase(found);
    entry.answers.push_back(std::move(message.body));
    entry.done.set();
}

void CCmuSession::handleQuestion(const PlatformMessage& message)
{
    const auto document = parseXml(message.body);
    const QString subject = document ? document->childText(u"TourID") : QString();
    std::lock_guard lock(mutex);
    const bool isKnown = std::ranges::find(settledQuestions, message.seq) != settledQuestions.end() ||
                         std::ranges::find(questions, message.seq, &ServerQuestion::seq) != questions.end();
    if (isKnown)
        return; // it came twice
    const auto expected = std::ranges::find_if(questions, [&subject](const ServerQuestion* question) {
        return !question->seq && question->subject == subject;
    });
    if (expected == questions.end())
        return answerQuestion(message.seq, refusedQuestion);
    (*expected)->seq = message.seq;
    (*expected)->asked.set();
}

void CCmuSession::handlePush(const PlatformMessage& message)
{
    if (message.command == tourQuestion)
        return handleQuestion(message);
    QString error;
    const auto document = parseXml(message.body, &error);
    // The first two count even when there is nothing to read in them.
    if (message.command == "SessionEndNotify")
        ending.emplace().alarmText = document ? document->childText(u"Text") : QString();
    else if (message.command == "FixedPointNotify")
        notifications.tellFixedPointsChanged();
    else if (!document)
        log.WriteLine(u"%1 cannot be read: %2"_s.arg(QString::fromUtf8(message.command), error));
    else if (message.command == "GPSInfoNotify")
        notifications.add(readPositions(*document));
    else if (message.command == "AlarmInfoNotify")
        notifications.add(readAlarm(*document));
    else if (message.command == "UpgradeInfoNotify")
        notifications.add(readUpgrade(*document));

    // Only what is in its queue is acknowledged.
    sendLater(http_makeHttp("RESPONSE", message.seq, message.command));
    if (ending) {
        std::lock_guard lock(mutex);
        outgoing.sendSome(client);
    }
}
