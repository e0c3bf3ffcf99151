#include <QRegularExpression>

#include "tests/demo/plain_client.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// The texts of all elements of a name.
QStringList all(const QByteArray& document, const QString& name)
{
    const QRegularExpression element(u"<%1>([^<]*)</%1>"_s.arg(name));
    QStringList found;
    for (const QRegularExpressionMatch& match : element.globalMatch(QString::fromUtf8(document)))
        found.append(match.captured(1));
    return found;
}

QByteArray span(int daysAgo, int days = 1)
{
    const QDate day = QDateTime::currentDateTimeUtc().addSecs(8 * 3600).date().addDays(-daysAgo);
    return "StartTime=" + day.toString(Qt::ISODate).toLatin1() +
           " 00:00:00&EndTime=" + day.addDays(days - 1).toString(Qt::ISODate).toLatin1() + " 23:59:59";
}

} // namespace

class PastTest : public Test
{
    Q_OBJECT

private slots:
    void pagesThroughManyAlarms();
    void keepsWhatHappens();
    void showsOnlyAdministratorsWhatOthersDid();
    void listsWhatRecordersHold();
    void tankersHaveTheirLayBys();
};

void PastTest::pagesThroughManyAlarms()
{
    const DemoPlatform platform({.alarmsADay = 15'000});
    PlainClient client(platform);
    client.login();
    const auto page = [&](const QByteArray& filter, int pos, int most = 50) {
        return client.post("QueryAlarmEventLog", "User=operator&" + filter +
                                                     "&nMaxNum=" + QByteArray::number(most) +
                                                     "&Pos=" + QByteArray::number(pos));
    };

    // A day, page by page.
    QStringList times, rows;
    do {
        rows = all(page(span(3), int(times.size())), u"AlarmTime"_s);
        times += rows;
    } while (rows.size() == 50);
    QVERIFY2(times.size() > 15'000, qPrintable(QString::number(times.size())));
    QVERIFY(std::is_sorted(times.begin(), times.end()));
    // The middle of a week, out of turn.
    QCOMPARE(all(page(span(8, 7), 60'000), u"AlarmTime"_s).size(), 50);

    // Pages say the same as the whole, whether they follow each other or not.
    const QByteArray filter = span(8, 7) + "&AlarmType=4&AlarmSubType=00000000000000100000000000000000";
    const QStringList parked = all(page(filter, 0, 200), u"ParkTime"_s);
    QCOMPARE(all(page(filter, 0, 10), u"ParkTime"_s) + all(page(filter, 10, 10), u"ParkTime"_s),
             parked.first(20));
    QCOMPARE(all(page(filter, 17, 3), u"ParkTime"_s), parked.sliced(17, 3));
    for (const QString& minutes : parked)
        QVERIFY(minutes.toInt() >= 15 && minutes.toInt() < 60);
}

void PastTest::keepsWhatHappens()
{
    DemoPlatform platform({.alarmsADay = 0});
    PlainClient client(platform);
    client.login();
    platform.raiseAlarm(0, 1536);
    platform.raiseAlarm(0, 1536, false);
    platform.raiseAlarm(0, 257, true, "001");
    platform.raiseAlarm(0, 257, false, "001");
    const QByteArray today = span(0, 2), device = platform.devices()[0].PUID.toLatin1();
    const QByteArray alarms = client.post("QueryAlarmEventLog", "User=operator&" + today + "&PUID=" + device +
                                                                    "&AlarmSubType=11&nMaxNum=50&Pos=0");
    QCOMPARE(all(alarms, u"AlarmType"_s),
             QStringList({u"4"_s, u"1"_s, u"1"_s})); // the panic button has no end

    const auto command = [&](const QByteArray& name, const QByteArray& more) {
        return PlainClient(platform, 1)
            .ask(name + "?CUID=operator&PUID=" + device + "&videoId=1&guType=0" + more);
    };
    QVERIFY(command("RemoteRetCapPic", {}).contains("code=\"0\""));
    QVERIFY(PlainClient(platform, 1)
                .ask("IoControl?CUID=operator&PUID=" + device + "&videoId=1&guType=3&status=FALSE")
                .contains("code=\"0\""));
    PlainClient(platform, 1)
        .send("GET /SetPresetPTZ?CUID=operator&PUID=" + device +
              "&videoId=1&guType=0&presetIndex=7 HTTP/1.0\r\nSeq:7\r\n\r\n");
    QTRY_COMPARE(platform.received("SetPresetPTZ").size(), 1);
    const QString now =
        QDateTime::currentDateTimeUtc().addSecs(8 * 3600 - 30).toString(u"yyyy-MM-dd HH:mm:ss"_s);
    const QByteArray actions =
        client.post("QueryCenterActionLog", "User=operator&StartTime=" + now.toLatin1() +
                                                "&EndTime=2099-01-01 00:00:00&TouchType=1&nMaxNum=50&Pos=0");
    QCOMPARE(all(actions, u"ActionType"_s).last(3), QStringList({u"4"_s, u"2"_s, u"8"_s}));
    QCOMPARE(all(actions, u"ActionParm"_s).last(), u"7"_s);
}

void PastTest::showsOnlyAdministratorsWhatOthersDid()
{
    const DemoPlatform platform;
    PlainClient admin(platform), guest(platform);
    admin.login("admin");
    guest.login("guest");
    const auto users = [](PlainClient& client, const QByteArray& right) {
        return client.post("QueryCUUserInfo", "nMaxNum=200&Pos=0&Right=" + right);
    };
    QVERIFY(all(users(admin, "0"), u"User"_s).contains(u"operator"_s));
    QCOMPARE(all(users(admin, "1"), u"User"_s), QStringList(u"admin"_s));
    QCOMPARE(all(users(guest, "2"), u"User"_s), QStringList(u"guest"_s));
    QVERIFY(users(guest, "0").contains("code=\"4\""));

    const auto logins = [](PlainClient& client, const QByteArray& user, int most, const QString& from) {
        return client.post("QueryLoginLog", "User=" + user + '&' + span(9, 8) + "&Right=0&nMaxNum=" +
                                                QByteArray::number(most) + "&Pos=" + from.toLatin1());
    };
    QVERIFY(logins(guest, "NULL", 10, u"0"_s).contains("code=\"4\""));
    QCOMPARE(all(logins(guest, "guest", 100, u"0"_s), u"User"_s).size(), 16);
    // The next page begins after the ID of the last record; records keep their IDs.
    const QStringList whole = all(logins(admin, "operator", 100, u"0"_s), u"ID"_s);
    const QStringList first = all(logins(admin, "operator", 5, u"0"_s), u"ID"_s);
    const QStringList rest =
        all(logins(admin, "operator", 100, QString::number(first.last().toInt() + 1)), u"ID"_s);
    QCOMPARE(first + rest, whole);
}

void PastTest::listsWhatRecordersHold()
{
    const DemoPlatform platform({.alarmsADay = 0}); // which cut hours into pieces
    PlainClient client(platform);
    client.login();
    const QString today = QDateTime::currentDateTimeUtc().addSecs(8 * 3600).toString(u"yyyy-MM-dd"_s);
    const QString yesterday = QDate::fromString(today, Qt::ISODate).addDays(-1).toString(Qt::ISODate);
    const auto files = [&](int device, const QByteArray& more, const QString& from, const QString& to) {
        return PlainClient(platform, 1)
            .ask("GetFileList?CUID=operator&PUID=" + platform.devices()[size_t(device)].PUID.toLatin1() +
                 "&videoId=1&guType=0&nMaxNum=6000&startTime=" + from.toLatin1() +
                 "&endTime=" + to.toLatin1() + more);
    };
    // All that touch the span, whole, of the types asked for.
    const auto morning = [&](const QByteArray& types) {
        return all(files(0, "&listKind=0&recordType=" + types, yesterday + u":08-10-00"_s,
                         yesterday + u":08-50-00"_s),
                   u"StartTime"_s);
    };
    QCOMPARE(morning("1"), QStringList(yesterday + u":08-00-00"_s));
    QCOMPARE(morning("4"), QStringList());

    const QString longAgo = QDate::fromString(today, Qt::ISODate).addDays(-30).toString(Qt::ISODate);
    const auto days = [&](int device) {
        return all(files(device, "&listKind=2&recordType=7", longAgo + u":00-00-00"_s,
                         yesterday + u":23-59-59"_s),
                   u"StartTime"_s)
            .size();
    };
    QCOMPARE(days(0), 14);
    QVERIFY(days(1) < 14 && days(1) > 10);
    QVERIFY(files(10, "&listKind=0&recordType=7", longAgo + u":00-00-00"_s, today + u":00-00-00"_s)
                .contains("code=\"1\""));
}

void PastTest::tankersHaveTheirLayBys()
{
    const DemoPlatform platform({.vehicles = 6, .tankers = true});
    PlainClient client(platform);
    client.login();
    for (const demo::Device& tanker : platform.devices()) {
        if (!tanker.isVehicle)
            continue;
        const QByteArray log = client.post(
            "QueryAlarmEventLog", "User=operator&" + span(5, 5) + "&PUID=" + tanker.PUID.toLatin1() +
                                      "&AlarmType=4&AlarmSubType=000000000000001&nMaxNum=1000&Pos=0");
        const QStringList lng = all(log, u"Longitude"_s), lat = all(log, u"Latitude"_s);
        QMap<QString, int> visits;
        for (qsizetype i = 0; i < lng.size(); ++i)
            ++visits[lng[i] + lat[i]];
        QCOMPARE(visits.size(), 2);
        QVERIFY(visits.first() > 3 && visits.last() > 3);
    }
}

QTEST_GUILESS_MAIN(PastTest)
#include "tst_past.moc"
