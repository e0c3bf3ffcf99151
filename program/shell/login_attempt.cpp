#include "program/shell/login_attempt.h"

#include "program/controls/texts.h"
#include "program/state/helpers.h"

using namespace std::chrono_literals;

LoginAttempt::LoginAttempt(CDunmarrowApp& app) : app(app)
{
    statusTimer.setInterval(100ms);
    connect(&statusTimer, &QTimer::timeout, this, &LoginAttempt::showStatus);
}

void LoginAttempt::start(const QString& server, quint16 port, const QString& user, const QString& password)
{
    last = LoginStatus::Started;
    statusTimer.start();
    request.start(
        [&library = app.library, server, port, user, password] {
            Outcome outcome{RequestLogin(library, server, port, user, password), {}};
            if (outcome.answer.signedIn)
                outcome.record = {DoaminPrase(server).value_or(server),
                                  port,
                                  user,
                                  GetUserRight(library).value_or(0),
                                  outcome.answer.DomainID,
                                  GetFtpPort(library)};
            return outcome;
        },
        [this](const Outcome& outcome) { finish(outcome); });
}

void LoginAttempt::showStatus()
{
    auto status = GetLoginFlag(app.library);
    if (!status)
        return;
    while (const auto next = GetLoginFlag(app.library))
        status = next;
    last = *status;
    // How many users there are comes with the answer.
    if (last != LoginStatus::UserLimit)
        tell(last);
}

void LoginAttempt::tell(LoginStatus status, const QString& addition)
{
    emit statusChanged([&app = app, status, addition] {
        return GetErrorText(quint32(status), app.edition().LoginReport) + addition;
    });
}

void LoginAttempt::finish(const Outcome& outcome)
{
    statusTimer.stop();
    showStatus();
    if (!outcome.answer.signedIn) {
        if (last == LoginStatus::UserLimit)
            tell(last, QString::number(outcome.answer.UserNum));
        else if (last == LoginStatus::RequestSent)
            tell(LoginStatus::NoAnswer);
        emit finished(false);
        return;
    }
    app.login = outcome.record;
    app.log.setUser(app.login.user);
    if (const QString& address = outcome.answer.CUIP; !address.isEmpty() && address != u"NULL")
        emit heldElsewhere(address);
    else
        emit finished(true);
}

void LoginAttempt::takeOver()
{
    request.start([&library = app.library] { return GrabLogin(library); },
                  [this](bool taken) {
                      if (taken) {
                          emit finished(true);
                          return;
                      }
                      emit statusChanged([] { return LoadText(17); });
                      giveUp();
                  });
}

void LoginAttempt::giveUp()
{
    request.start(
        [&library = app.library] {
            RequestLogout(library);
            return false;
        },
        [this](bool) {
            app.login = {};
            app.log.setUser({});
            emit finished(false);
        });
}
