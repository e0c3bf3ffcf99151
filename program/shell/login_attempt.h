#pragma once

#include <QTimer>

#include "program/state/dunmarrow_app.h"

/// Signs in, one attempt at a time, and tells how it goes. On success the program's login record is filled.
class LoginAttempt : public QObject
{
    Q_OBJECT

public:
    explicit LoginAttempt(CDunmarrowApp& app);

    void start(const QString& server, quint16 port, const QString& user, const QString& password);
    bool isRunning() const { return request.isRunning(); }

    /// Answers heldElsewhere().
    void takeOver();
    void giveUp();

signals:
    /// What it is doing, or at last why the platform refuses.
    void statusChanged(const Words& text);
    /// The user is signed in on another client, at this address.
    void heldElsewhere(const QString& address);
    void finished(bool signedIn);

private:
    struct Outcome
    {
        LoginAnswer answer;
        LoginRecord record;
    };
    void showStatus();
    void tell(LoginStatus status, const QString& addition = {});
    void finish(const Outcome& outcome);

    CDunmarrowApp& app;
    BackgroundRequest request;
    QTimer statusTimer;
    LoginStatus last = LoginStatus::Started;
};
