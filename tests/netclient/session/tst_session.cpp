#include <future>

#include "demo/demo_platform.h"
#include "netclient/services/devices.h"
#include "netclient/session/push_reader.h"
#include "netclient/session/record_queue.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/slow_line.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
QByteArray positionOf(int vehicle, int time)
{
    return "<GPSInfo PUID=\"V" + QByteArray::number(vehicle) + "\" Time=\"" + QByteArray::number(time) +
           "\" lng=\"114.5\" lat=\"22.5\" lngDir=\"E\" latDir=\"N\" Speed=\"46.5\" Heading=\"271\" "
           "Mileage=\"1000\" ACC=\"1\" Status=\"A\"/>";
}

QByteArray alarm(const QByteArray& text)
{
    return "<PUID>V1</PUID><AlarmType>256</AlarmType><AlarmText>" + text + "</AlarmText>";
}
} // namespace

class SessionTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Clock::advance(1ms); } // threads look at the clock often from now on
    void loginTellsEachStepAndVerdict_data();
    void loginTellsEachStepAndVerdict();
    void loginsWithoutAServerSaySo();
    void manyThreadsGetTheirOwnAnswers();
    void longAnswersAreWaitedFor();
    void lostConnectionsAreRegained_data();
    void lostConnectionsAreRegained();
    void theServersEndIsFinal();
    void anotherClientIsNotPushedOut();
    void forgottenSessionsAreWaitedFor();
    void nothingWaitsForAHangingServer();
    void pushesArriveOnceAndInOrder();
    void laggingProgramsMissNoVehicle();
    void positionsHoldOnlyNumbers();

private:
    static bool signIn(LibInstance& instance, const DemoPlatform& platform)
    {
        return RequestLogin(instance, u"127.0.0.1"_s, platform.port(), u"operator"_s,
                            QString::fromLatin1(DemoPlatform::Password))
            .signedIn;
    }
    /// Lets time pass until so many logins have reached the platform.
    static void awaitLogins(const DemoPlatform& platform, size_t count)
    {
        const auto begin = Clock::steady();
        while (platform.received("CU_Login").size() < count && Clock::steady() - begin < 60s) {
            Clock::advance(20ms);
            QTest::qWait(1);
        }
    }
    static std::optional<AlarmInfo> nextAlarm(LibInstance& instance)
    {
        std::optional<AlarmInfo> alarm;
        [&] { QTRY_VERIFY(alarm || (alarm = GetAlarmInfo(instance))); }();
        return alarm;
    }

    const Home home;
};

void SessionTest::loginTellsEachStepAndVerdict_data()
{
    using enum LoginStatus;
    QTest::addColumn<int>("code");
    QTest::addColumn<LoginStatus>("verdict");
    QTest::newRow("unknown user") << 1 << UnknownUser;
    QTest::newRow("wrong password") << 2 << WrongPassword;
    QTest::newRow("locked") << 3 << UserLocked;
    QTest::newRow("full") << 4 << UserLimit;
    QTest::newRow("expired") << 6 << AccountExpired;
    QTest::newRow("address") << 7 << AddressNotAllowed;
    QTest::newRow("no right") << 1403 << NoRight;
    QTest::newRow("other") << 99 << Refused;
}

void SessionTest::loginTellsEachStepAndVerdict()
{
    QFETCH(int, code);
    QFETCH(LoginStatus, verdict);
    DemoPlatform platform;
    platform.reply("CU_Login", {.code = code}, 1);
    const auto instance = InitilLibInstance();
    QVERIFY(!signIn(*instance, platform));
    using enum LoginStatus;
    for (const LoginStatus expected : {Started, Connecting, RequestSent, verdict})
        QCOMPARE(GetLoginFlag(*instance), expected);
    QCOMPARE(GetLoginFlag(*instance), std::nullopt);
    QVERIFY(!IsLoggedIn(*instance));
    QVERIFY(signIn(*instance, platform));
    QVERIFY(!signIn(*instance, platform)); // already
}

void SessionTest::loginsWithoutAServerSaySo()
{
    const auto instance = InitilLibInstance();
    using enum LoginStatus;
    QVERIFY(!RequestLogin(*instance, u"127.0.0.1"_s, 1, u"u"_s, u"p"_s).signedIn);
    for (const LoginStatus expected : {Started, Connecting, NotConnected})
        QCOMPARE(GetLoginFlag(*instance), expected);
    QVERIFY(!RequestLogin(*instance, u"no.such.host.invalid"_s, 1, u"u"_s, u"p"_s).signedIn);
    for (const LoginStatus expected : {Started, Connecting, UnknownAddress})
        QCOMPARE(GetLoginFlag(*instance), expected);
}

void SessionTest::manyThreadsGetTheirOwnAnswers()
{
    DemoPlatform platform;
    const auto instance = InitilLibInstance();
    QVERIFY(signIn(*instance, platform));
    // One command is always answered late, between the answers to others and pushes.
    platform.reply("GetUserRight", {.delay = 3ms});
    QCOMPARE(SubNotifyInfo(*instance, NotifyPositions), KestriloResult::Ok);
    std::vector<std::future<bool>> threads;
    for (int i = 0; i < 8; ++i) {
        threads.push_back(std::async(std::launch::async, [&, i] {
            bool right = true;
            for (int j = 0; j < 20; ++j) {
                right = right && (i % 2 ? GetUserRight(*instance) == 2 : !GetDeviceList(*instance)->empty());
                platform.pushPositions();
            }
            return right;
        }));
    }
    for (auto& thread : threads)
        QVERIFY(thread.get());
}

void SessionTest::longAnswersAreWaitedFor()
{
    DemoPlatform platform;
    platform.reply("DeviceListReq", {.document = "<Pad>" + QByteArray(3'500'000, 'x') + "</Pad><GU/>"});
    const SlowLine line(platform.port(), 1'000'000);
    const auto instance = InitilLibInstance(); // waits for 2 seconds
    QVERIFY(RequestLogin(*instance, u"127.0.0.1"_s, line.port(), u"operator"_s, u"demo"_s).signedIn);
    auto devices = std::async(std::launch::async, [&] { return GetDeviceList(*instance); });
    QTRY_COMPARE(platform.received("DeviceListReq").size(), 1);
    QTest::qWait(200);
    QCOMPARE(GetUserRight(*instance), 2);
    QCOMPARE(devices.get()->size(), 1);

    platform.reply("GetUserRight", {.silent = true});
    QElapsedTimer timer;
    timer.start();
    QCOMPARE(GetUserRight(*instance), std::nullopt);
    QVERIFY(timer.elapsed() < 5000);
}

void SessionTest::lostConnectionsAreRegained_data()
{
    using Trouble = std::function<void(DemoPlatform&)>;
    QTest::addColumn<Trouble>("trouble");
    QTest::newRow("cut") << Trouble([](DemoPlatform& platform) {
        platform.stop();
        platform.start();
    });
    QTest::newRow("silent") << Trouble([](DemoPlatform& platform) {
        platform.reply("CU_HeartBeat", {.silent = true});
        Clock::advance(16s);
        QTRY_COMPARE(platform.received("CU_HeartBeat").size(), 1);
        Clock::advance(30s);
    });
    QTest::newRow("wrong length") << Trouble([](DemoPlatform& platform) {
        platform.sendRaw("POST /GPSInfoNotify HTTP/1.0\r\nSeq:1\r\nContent-Length:50000000\r\n\r\n<POST/>");
        for (int i = 0; i < 8; ++i) { // within a minute, though more and more arrives
            platform.push("GPSInfoNotify", positionOf(1, i));
            QTest::qWait(5);
            Clock::advance(5s);
        }
        Clock::advance(10s); // in one go: what passes after the loss belongs to the first pause
    });
    QTest::newRow("nonsense") << Trouble(
        [](DemoPlatform& platform) { platform.sendRaw("X\r\nContent-Length:-5\r\n\r\n"); });
}

void SessionTest::lostConnectionsAreRegained()
{
    QFETCH(std::function<void(DemoPlatform&)>, trouble);
    DemoPlatform platform;
    const auto instance = InitilLibInstance();
    QVERIFY(signIn(*instance, platform));
    // The next two logins fail, too.
    platform.reply("CU_Login", {.cutAfter = 0}, 2);
    trouble(platform);
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionLost);
    QVERIFY(IsLoggedIn(*instance));
    QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms), KestriloResult::SendFailed);

    // Each pause is longer than the one before.
    for (const auto pause : {1s, 2s, 4s}) {
        const size_t attempts = platform.received("CU_Login").size();
        const auto begin = Clock::steady();
        awaitLogins(platform, attempts + 1);
        QVERIFY(Clock::steady() - begin > pause / 2); // it began a little earlier
    }
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionRegained);
    QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms), KestriloResult::Ok);
    QCOMPARE(platform.signedIn(), 1); // the old session was taken over
    QVERIFY(!GetAlarmInfo(*instance));
}

void SessionTest::theServersEndIsFinal()
{
    DemoPlatform platform;
    const auto instance = InitilLibInstance();
    QVERIFY(signIn(*instance, platform));
    platform.endSessions(u"Maintenance"_s);
    const auto notice = nextAlarm(*instance);
    QCOMPARE(notice->kind, AlarmKind::SessionEnded);
    QCOMPARE(notice->alarmText, u"Maintenance"_s);
    QVERIFY(!IsLoggedIn(*instance));
    QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms), KestriloResult::Failed);
    Clock::advance(60s);
    QTest::qWait(50);
    QCOMPARE(platform.received("CU_Login").size(), 1);
    QVERIFY(signIn(*instance, platform));

    // Nor does a user come back who was locked while the connection was lost.
    platform.reply("CU_Login", {.code = 3}, 1);
    platform.stop();
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionLost);
    platform.start();
    Clock::advance(1s);
    QCOMPARE(nextAlarm(*instance)->loginStatus, quint32(LoginStatus::UserLocked));
    QVERIFY(!IsLoggedIn(*instance));

    // Nor one whose session the server ends while it is being regained.
    QVERIFY(signIn(*instance, platform));
    platform.stop();
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionLost);
    platform.start();
    platform.reply("CU_Login", {.delay = 1h}, 1);
    const size_t logins = platform.received("CU_Login").size();
    Clock::advance(1s);
    QTRY_COMPARE(platform.received("CU_Login").size(), logins + 1);
    platform.endSessions(u"Maintenance"_s);
    QCOMPARE(nextAlarm(*instance)->alarmText, u"Maintenance"_s);
    QVERIFY(!IsLoggedIn(*instance));

    // Nor when the reason cannot be read.
    QVERIFY(signIn(*instance, platform));
    platform.push("SessionEndNotify", "<no document");
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::SessionEnded);
}

void SessionTest::anotherClientIsNotPushedOut()
{
    DemoPlatform platform;
    const auto first = InitilLibInstance();
    const auto second = InitilLibInstance();
    QVERIFY(signIn(*first, platform));
    platform.stop();
    QCOMPARE(nextAlarm(*first)->kind, AlarmKind::ConnectionLost);
    platform.start();
    QVERIFY(signIn(*second, platform));
    Clock::advance(1s);
    const auto end = nextAlarm(*first);
    QCOMPARE(end->kind, AlarmKind::SessionEnded);
    QCOMPARE(end->otherClient, u"127.0.0.1"_s);
    QTRY_COMPARE(platform.signedIn(), 1);
    QVERIFY(IsLoggedIn(*second));

    // The operator may take the session over.
    const LoginAnswer login = RequestLogin(*first, u"127.0.0.1"_s, platform.port(), u"operator"_s, u"demo"_s);
    QCOMPARE(login.CUIP, u"127.0.0.1"_s);
    QVERIFY(GrabLogin(*first));
    QCOMPARE(nextAlarm(*second)->kind, AlarmKind::SessionEnded);
    QVERIFY(IsLoggedIn(*first));
}

void SessionTest::forgottenSessionsAreWaitedFor()
{
    DemoPlatform platform;
    const auto instance = InitilLibInstance();
    const auto forgotten = InitilLibInstance(); // stands for a login whose answer never arrived
    QVERIFY(signIn(*instance, platform));
    platform.stop();
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionLost);
    platform.start();
    QVERIFY(signIn(*forgotten, platform));
    platform.reply("CU_Login", {.cutAfter = 0}, 1);
    awaitLogins(platform, 4);
    QTRY_COMPARE(platform.received("CU_Logout").size(), 1);
    RequestLogout(*forgotten);
    awaitLogins(platform, 5);
    QCOMPARE(nextAlarm(*instance)->kind, AlarmKind::ConnectionRegained);
}

void SessionTest::nothingWaitsForAHangingServer()
{
    DemoPlatform platform;
    auto instance = InitilLibInstance();
    QElapsedTimer timer;
    timer.start();

    // A login without an answer, cancelled.
    platform.reply("CU_Login", {.silent = true}, 1);
    auto login = std::async(std::launch::async, [&] { return signIn(*instance, platform); });
    QTRY_COMPARE(platform.received("CU_Login").size(), 1);
    CancelWaitting(*instance);
    QVERIFY(!login.get());

    // A request without an answer, cancelled; then one that the logout ends.
    QVERIFY(signIn(*instance, platform));
    platform.reply("SubNotifyInfo", {.silent = true});
    platform.reply("CU_Logout", {.silent = true});
    for (const size_t number : {1, 2}) {
        auto request = std::async(std::launch::async, [&] { return SubNotifyInfo(*instance, 3); });
        QTRY_COMPARE(platform.received("SubNotifyInfo").size(), number);
        number == 1 ? CancelWaitting(*instance) : RequestLogout(*instance);
        QCOMPARE(request.get(), KestriloResult::NoAnswer);
    }

    QVERIFY(signIn(*instance, platform));
    platform.hang(true);
    instance.reset();
    QVERIFY(timer.elapsed() < 1900); // less than one command time-out, with two farewells of 300 ms
    platform.hang(false);
}

void SessionTest::pushesArriveOnceAndInOrder()
{
    DemoPlatform platform;
    const auto instance = InitilLibInstance();
    std::atomic<int> raised = 0;
    connect(
        instance.get(), &LibInstance::positionsWaiting, instance.get(), [&raised] { ++raised; },
        Qt::DirectConnection);
    QVERIFY(signIn(*instance, platform));
    QCOMPARE(SubNotifyInfo(*instance, NotifyAlarms | NotifyPositions | NotifyUpgrades), KestriloResult::Ok);
    constexpr int count = 500;
    for (int i = 0; i < count; ++i) {
        platform.push("GPSInfoNotify", positionOf(i % 7, 2 * i) + positionOf(i % 7, 2 * i + 1));
        if (i % 100 == 0)
            platform.push("AlarmInfoNotify", alarm(QByteArray::number(i)));
    }
    platform.push("UpgradeInfoNotify", "<GUID>V1</GUID><UpgradeResult>4</UpgradeResult>");
    platform.push("AlarmInfoNotify", "<no document");
    QTRY_COMPARE(platform.acknowledged(), count + 5 + 2);

    for (int i = 0; i < 2 * count; ++i) {
        const auto record = GetGpsInfo(*instance);
        QVERIFY(record && record->time == i);
        QCOMPARE(record->PUID.text(), u"V%1"_s.arg(i / 2 % 7));
    }
    QVERIFY(!GetGpsInfo(*instance));
    QCOMPARE(raised, 1); // nobody took anything meanwhile
    for (int i = 0; i < count; i += 100)
        QCOMPARE(GetAlarmInfo(*instance)->alarmText, QString::number(i));
    QVERIFY(!GetAlarmInfo(*instance));
    QCOMPARE(GetUpdateInfo(*instance)->UpgradeResult, 4);
}

void SessionTest::laggingProgramsMissNoVehicle()
{
    constexpr int vehicles = 1000, rounds = 101;
    RecordQueue<PuGpsInfo_t> queue;
    for (int round = 0; round < rounds; ++round) {
        std::vector<PuGpsInfo_t> records(vehicles);
        for (int vehicle = 0; vehicle < vehicles; ++vehicle) {
            records[size_t(vehicle)].PUID = DeviceId(QString::number(vehicle));
            records[size_t(vehicle)].time = round;
        }
        queue.push(std::move(records));
    }
    for (int vehicle = 0; vehicle < vehicles; ++vehicle) {
        const auto record = queue.take();
        QVERIFY(record && record->time == rounds - 1);
        QCOMPARE(record->PUID.text(), QString::number(vehicle));
    }
    QVERIFY(!queue.take());
}

void SessionTest::positionsHoldOnlyNumbers()
{
    const auto positions =
        readPositions(*parseXml("<POST><GPSInfo PUID=\"V1\" lng=\"114\" lat=\"22\" Speed=\"nan\" "
                                "Heading=\"1e30\" Temperature=\"-inf\" "
                                "Status=\"A\"/><GPSInfo PUID=\"V2\" lng=\"nan\" lat=\"22\" Status=\"A\"/>"
                                "<GPSInfo PUID=\"V3\" lng=\"1e300\" lat=\"22\" Status=\"A\"/></POST>"));
    QCOMPARE(positions.size(), 3);
    QVERIFY(positions[0].isValid());
    QCOMPARE(positions[0].speed, 0);
    QCOMPARE(positions[0].heading, 0);
    QCOMPARE(positions[0].temperature, 0);
    for (const PuGpsInfo_t& nowhere : {positions[1], positions[2]}) {
        QVERIFY(!nowhere.isValid());
        QCOMPARE(nowhere.lng, 0);
    }
}

QTEST_GUILESS_MAIN(SessionTest)
#include "tst_session.moc"
