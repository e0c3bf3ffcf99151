#pragma once

#include <deque>
#include <functional>
#include <map>
#include <thread>

#include "netclient/session/calls.h"
#include "netclient/session/log_file.h"
#include "netclient/session/notifications.h"
#include "netclient/session/outbox.h"
#include "support/base/xml.h"
#include "support/codec/platform_message.h"
#include "support/net/tcp_client.h"

/// The number of one request: from the time of day, and growing.
int MakeSequenceNumber();

struct Credentials
{
    QString host;
    quint16 port = 0;
    QString user;
    QString password;
};

/// What the server told at the login, and where it is.
struct SessionInfo
{
    QString user;
    Endpoint server;
    QString SessionID;
    QString DomainID;
    QString AreaID;
    quint16 FtpPort = 21;
};

/// What the server is expected to ask back about.
struct ServerQuestion
{
    QString subject;             ///< the id of what a request has changed
    std::optional<int> seq = {}; ///< once it has come
    WakeEvent asked = {};
    bool sent = false; ///< the answer
    WakeEvent settled = {};
};

/// One user's session with the central server, from the login to the logout. Keeps itself alive and, when the
/// connection is lost, signs in again. One thread does all reading and writing; the others hand it their
/// requests and wait.
class CCmuSession
{
public:
    /// Begins to sign in.
    CCmuSession(Credentials credentials, std::chrono::milliseconds timeOut, Notifications& notifications,
                CLogFile& log);
    ~CCmuSession();

    /// Blocks until the first login has succeeded or failed, or until end is set.
    LoginAnswer waitForLogin(const WakeEvent& end);
    /// Signs out, without waiting long for a server that does not answer. Any thread may call it.
    void end();

    /// Neither signed in nor trying to be.
    bool isOver() const { return over; }
    bool IsLoggedIn() const { return loggedIn; }
    /// False from the loss of the connection until it is regained.
    bool isConnected() const;
    SessionInfo info() const;

    struct Reply
    {
        KestriloResult result = KestriloResult::NoAnswer;
        QByteArray body = {};
        bool isSent = false; ///< whole: the server may have done it, even without an answer
    };
    /// The arguments of http_makeHttp, and how to know the answer.
    struct Request
    {
        QByteArrayView method;
        QByteArrayView command;
        QByteArrayView query;
        QByteArrayView body;
        QByteArray answerName;                               ///< when it is not the command
        std::function<bool(const QByteArray& body)> isMeant; ///< when there may be several answers
    };
    /// One request and its answer. Each answer that is not meant starts the wait anew.
    Reply request(const Request& request, std::chrono::milliseconds timeOut, const WakeEvent& end);

    // --- Questions that the server asks back, such as for the steps of a tour that a request has changed ---

    /// Listens from now on for a question about this subject; all others are refused at once.
    void expect(ServerQuestion& question);
    /// Waits for the question and answers it: Ok once the answer has been sent.
    KestriloResult reply(ServerQuestion& question, const QByteArray& document,
                         std::chrono::milliseconds timeOut, const WakeEvent& end);
    /// Refuses the question, should it have come without an answer.
    void forget(ServerQuestion& question);

private:
    struct Waiting
    {
        QByteArray command; ///< of the answer
        bool isOne = true;  ///< only the first answer counts
        std::deque<QByteArray> answers = {};
        WakeEvent done = {}; ///< there is an answer, or none will come any more
        bool isOver = false; ///< none will
        bool isSent = false; ///< when none will: whole
    };
    enum class Event
    {
        Answered,
        DeadlineReached,
        ConnectionLost,
        EndedByServer,
        Stopped
    };
    enum class Verdict
    {
        SignedIn,
        NotNow,
        Refused
    };

    void run();
    void stayConnected();
    bool regain();
    Verdict signIn(bool again);
    Verdict readVerdict(const XmlElement& answer, bool again);
    /// One question of a login; entry gets the answer.
    Event ask(int seq, const QueryText& query, Waiting& entry, std::chrono::milliseconds deadline);
    /// Reads and writes until something happens.
    Event converse(std::chrono::milliseconds deadline, const Waiting* awaited = nullptr);
    std::optional<Event> receive();
    /// The next answer, if it comes in time.
    std::optional<QByteArray> awaitAnswer(Waiting& entry, std::chrono::milliseconds timeOut,
                                          const WakeEvent& end);
    /// How long answers have been arriving so far.
    std::chrono::milliseconds arrivalTime() const;
    void handleAnswer(PlatformMessage message);
    void handlePush(const PlatformMessage& message);
    void handleQuestion(const PlatformMessage& message);
    void answerQuestion(int seq, const QByteArray& document); ///< under the lock
    /// Sends what waits; false when the connection is of no use any more. Under the lock.
    bool sendWaiting();
    void endRequests(); ///< under the lock
    void disconnect();
    void sendLogout();
    void sendLater(const QByteArray& message);

    const Credentials credentials;
    const std::chrono::milliseconds timeOut;
    Notifications& notifications;
    CLogFile& log;

    // Only the session's thread uses these.
    CTcpClient client;
    TextMessageReader reader;
    /// When the last whole message came or the next one began: bytes alone are no sign of life, since a
    /// message may announce more than ever comes.
    std::chrono::milliseconds heard{0};
    std::chrono::milliseconds lastBeat{0};
    std::optional<std::chrono::milliseconds> unanswered; ///< when a login last got no answer, since a success
    std::optional<AlarmInfo> ending; ///< why the session is over, when the operator did not end it

    mutable std::mutex mutex; ///< guards what follows, up to the next empty line
    SessionInfo about;
    LoginAnswer login;
    bool connected = false; ///< requests are accepted
    Outbox outgoing;
    std::map<int, Waiting*> waiting; ///< by the number of the request
    std::vector<ServerQuestion*> questions;
    std::deque<int> settledQuestions; ///< the latest: a question may come twice
    std::vector<ServerQuestion*> unsentReplies;
    std::optional<std::chrono::milliseconds> answerBegan; ///< of the answer that is still arriving
    std::chrono::milliseconds longAnswers{0};             ///< how long those before took, together

    std::atomic<bool> loggedIn = false;
    std::atomic<bool> over = false;
    WakeEvent loginDone;
    WakeEvent somethingToSend;
    WakeEvent stopped;
    std::once_flag joined;
    std::thread thread;
};
