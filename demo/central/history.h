#pragma once

#include <deque>

#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

/// The centre's logs: what happens now, and a past that is made up the same way every time it is asked for.
class History
{
public:
    explicit History(const Fleet& fleet);

    void addAlarm(int device, int alarmType, bool begins, const QByteArray& channel);
    void addLogin(const QString& user, const QString& address, bool isLogin);

    Answer alarms(const Values& filter) const;
    Answer actions(const Values& filter) const;
    Answer logins(const Values& filter) const;

private:
    struct Alarm
    {
        qint64 time; ///< seconds since 1970
        int device;
        int alarmType; ///< as in pushes
        bool begins;
        QByteArray channel;
        double lng, lat;
    };
    struct Login
    {
        qint64 time;
        QString user;
        QString address;
        bool isLogin;
    };
    Alarm pastAlarm(qint64 number) const;
    bool matches(const Alarm& alarm, const Values& filter) const;
    QByteArray row(const Alarm& alarm) const;

    const Fleet& fleet;
    qint64 started; ///< seconds since 1970; before it the past is made up
    std::deque<Alarm> recentAlarms;
    std::deque<Login> recentLogins;
};

} // namespace demo
