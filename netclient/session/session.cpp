#include "netclient/session/session.h"

#include "netclient/session/request.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

LibInstance::LibInstance() : library(std::make_unique<Library>(*this)) {}

LibInstance::~LibInstance() = default;

Library& libraryOf(LibInstance& instance)
{
    return *instance.library;
}

std::unique_ptr<LibInstance> InitilLibInstance()
{
    return std::make_unique<LibInstance>();
}

void SetCmdTimeOut(LibInstance& instance, std::chrono::milliseconds timeOut)
{
    libraryOf(instance).timeOut = timeOut > 15s ? 10s : std::max(timeOut, std::chrono::milliseconds(5s));
}

void CancelWaitting(LibInstance& instance)
{
    libraryOf(instance).calls.cancel();
}

LoginAnswer RequestLogin(LibInstance& instance, const QString& address, quint16 port, const QString& user,
                         const QString& password)
{
    Library& library = libraryOf(instance);
    library.notifications.beginLogin();
    const auto session = library.beginSession({address, port, user, password});
    if (!session)
        return {};
    const Call call({&library.calls});
    const LoginAnswer answer = session->waitForLogin(call.end());
    if (!answer.signedIn)
        session->end();
    return answer;
}

std::optional<LoginStatus> GetLoginFlag(LibInstance& instance)
{
    return libraryOf(instance).notifications.takeLoginStatus();
}

bool GrabLogin(LibInstance& instance)
{
    return bool(SessionRequest(instance, "EnsureUserLogin").addUser().ask());
}

void RequestLogout(LibInstance& instance)
{
    Library& library = libraryOf(instance);
    library.setTalk(nullptr);
    library.endSession();
    library.notifications.clear();
}

bool IsLoggedIn(LibInstance& instance)
{
    return libraryOf(instance).session() != nullptr;
}

QString GetLoginDomainID(LibInstance& instance)
{
    const auto session = libraryOf(instance).session();
    return session ? session->info().DomainID : QString();
}

QString GetLoginAreaID(LibInstance& instance)
{
    const auto session = libraryOf(instance).session();
    return session ? session->info().AreaID : QString();
}

std::optional<int> GetUserRight(LibInstance& instance)
{
    const Answer<XmlElement> answer = SessionRequest(instance, "GetUserRight").addUser().ask();
    if (!answer)
        return {};
    return answer->childText(u"Lever").toInt();
}

quint16 GetFtpPort(LibInstance& instance)
{
    const auto session = libraryOf(instance).session();
    return session ? session->info().FtpPort : SessionInfo().FtpPort;
}

std::optional<QString> DoaminPrase(const QString& address)
{
    const WakeEvent nobodyCancels;
    return resolveHost(address, Clock::steady() + 10s, nobodyCancels);
}

KestriloResult SubNotifyInfo(LibInstance& instance, int kinds)
{
    return SessionRequest(instance, "SubNotifyInfo").addUser().add("AlarmType", kinds).ask().result;
}

std::optional<AlarmInfo> GetAlarmInfo(LibInstance& instance)
{
    return libraryOf(instance).notifications.alarms.take();
}

std::optional<PuGpsInfo_t> GetGpsInfo(LibInstance& instance)
{
    return libraryOf(instance).notifications.positions.take();
}

std::optional<PuUpgradeInfo_t> GetUpdateInfo(LibInstance& instance)
{
    return libraryOf(instance).notifications.upgrades.take();
}
