#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include <QObject>

#include "netclient/export.h"
#include "netclient/result.h"
#include "support/records/alarm_info.h"
#include "support/records/gps_info.h"
#include "support/records/upgrade_info.h"

class Calls;
class Library;

/// One client of the platform: its session, streams and talk. The program keeps one for its whole run and
/// hands it to every function of the library; all of them may be called on any thread, and those that ask
/// the platform block until it answers, at most the command time-out; the time that long answers take to
/// arrive does not count. Keep them off the GUI thread.
///
/// What the platform pushes waits in queues. A signal tells that a queue was empty and no longer is; take
/// records until there are none. Signals come from the library's threads: connect them with a receiver.
class KESTRILO_EXPORT LibInstance : public QObject
{
    Q_OBJECT

public:
    LibInstance();
    /// Ends everything at once, whatever the platform does. No other function may be running any more.
    ~LibInstance() override;

signals:
    void alarmsWaiting();      ///< GetAlarmInfo
    void positionsWaiting();   ///< GetGpsInfo
    void upgradesWaiting();    ///< GetUpdateInfo
    void fixedPointsChanged(); ///< the platform's petrol stations were changed

private:
    friend Library& libraryOf(LibInstance& instance);
    std::unique_ptr<Library> library;
};

KESTRILO_EXPORT std::unique_ptr<LibInstance> InitilLibInstance();

/// Longest wait for an answer: 5 to 15 seconds (more counts as 10), 2 before the first call.
KESTRILO_EXPORT void SetCmdTimeOut(LibInstance& instance, std::chrono::milliseconds timeOut);

/// Ends every wait that is now in progress, with KestriloResult::NoAnswer.
KESTRILO_EXPORT void CancelWaitting(LibInstance& instance);

/// Ends the requests of one asker, and no others, before their answers come.
class KESTRILO_EXPORT Cancellation
{
public:
    Cancellation();
    /// No scope may be left.
    ~Cancellation();

    /// Ends those that run now, and all later ones as soon as they begin. Any thread may call it.
    void cancel();

    /// As long as it lives, what its thread asks can be cancelled.
    class KESTRILO_EXPORT Scope
    {
    public:
        explicit Scope(const Cancellation& cancellation);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        Calls* const before;
    };

private:
    const std::unique_ptr<Calls> calls;
};

// --- Signing in ---

/// Steps and verdicts of a login, in the order in which they happen.
enum class LoginStatus : quint32
{
    Started = 0x80000001,
    Connecting = 0x80000002,
    UnknownAddress = 0x8000000a,
    NotConnected = 0x80000003,
    RequestSent = 0x80000004,
    NoAnswer = 0x80000005,    ///< of a later sign-in by itself
    SocketError = 0x80000000, ///< of a later sign-in by itself
    UnreadableAnswer = 6,
    UnknownUser = 0x80000007,
    WrongPassword = 0x80000008,
    UserLocked = 0x80000009,
    AccountExpired = 0x8000800a,
    AddressNotAllowed = 0x8000800b,
    UserLimit = 0x8000800c, ///< LoginAnswer::UserNum tells how many
    NoRight = 0x80008001,
    Refused = 0x8000800d
};

struct LoginAnswer
{
    bool signedIn = false;
    QString DomainID; ///< where the user belongs
    QString CUIP;     ///< another client on which this user is signed in, or "NULL"; see GrabLogin
    int UserNum = 0;
};

/// Signs in. From then on the session is kept alive, and regained by itself after a loss: AlarmInfo tells of
/// both. Fails at once while already signed in.
KESTRILO_EXPORT LoginAnswer RequestLogin(LibInstance& instance, const QString& address, quint16 port,
                                         const QString& user, const QString& password);
/// The oldest login status not taken yet.
KESTRILO_EXPORT std::optional<LoginStatus> GetLoginFlag(LibInstance& instance);
/// Ends this user's session on the other client.
KESTRILO_EXPORT bool GrabLogin(LibInstance& instance);
/// Also ends a talk. Does nothing when not signed in.
KESTRILO_EXPORT void RequestLogout(LibInstance& instance);
/// From the login until the logout or the end by the server; a lost connection changes nothing.
KESTRILO_EXPORT bool IsLoggedIn(LibInstance& instance);

/// Where the signed-in user belongs; empty when nobody is.
KESTRILO_EXPORT QString GetLoginDomainID(LibInstance& instance);
KESTRILO_EXPORT QString GetLoginAreaID(LibInstance& instance);

/// 1 administrator, 2 operator, 3 guest; nothing without an answer.
KESTRILO_EXPORT std::optional<int> GetUserRight(LibInstance& instance);
/// Port of the platform's file server, 21 unless the login named another.
KESTRILO_EXPORT quint16 GetFtpPort(LibInstance& instance);

/// Dotted form of a server's address; nothing when it does not resolve.
KESTRILO_EXPORT std::optional<QString> DoaminPrase(const QString& address);

// --- What the platform pushes ---

/// Bits for SubNotifyInfo.
enum NotifyKind : int
{
    NotifyAlarms = 1,
    NotifyPositions = 2,
    NotifyUpgrades = 8
};
/// Chooses what is pushed, in place of the choice before. To be asked again after
/// AlarmKind::ConnectionRegained.
KESTRILO_EXPORT KestriloResult SubNotifyInfo(LibInstance& instance, int kinds);

KESTRILO_EXPORT std::optional<AlarmInfo> GetAlarmInfo(LibInstance& instance);
/// Every position in order. When more than 100,000 wait, only the newest of each vehicle stays.
KESTRILO_EXPORT std::optional<PuGpsInfo_t> GetGpsInfo(LibInstance& instance);
KESTRILO_EXPORT std::optional<PuUpgradeInfo_t> GetUpdateInfo(LibInstance& instance);
