#include <future>

#include "demo/demo_platform.h"
#include "netclient/devcontrol/locks.h"
#include "netclient/services/map_data.h"
#include "tests/testing/fast_clock.h"
#include "tests/testing/home.h"
#include "tests/testing/own_line.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
struct Client
{
    Client()
    {
        if (!RequestLogin(*library, u"127.0.0.1"_s, platform.port(), u"admin"_s,
                          QLatin1String(DemoPlatform::Password))
                 .signedIn)
            qWarning("not signed in");
        SetCmdTimeOut(*library, 5s);
        vehicle.PUID = DeviceId(platform.devices()[0].PUID);
        vehicle.GUID = vehicle.PUID.channel(DeviceId::Locks);
        vehicle.DomainID = u"1"_s;
    }

    DemoPlatform platform{{.tankers = true}};
    std::unique_ptr<LibInstance> library = InitilLibInstance();
    VideoRequest vehicle;
};

/// One that travels on the session, and one on a connection of its own.
struct Order
{
    const char* command;
    std::function<KestriloResult(Client&)> give;
};
const Order assignment{
    "SETPuMapGasStation", [](Client& client) {
        return SetPuMapGasStation(*client.library, client.vehicle, {UnsealMode::ByOperator, {}});
    }};
const Order unsealing{"LkCtrlCMDUNLock", [](Client& client) {
                          return GetValueLock(*client.library, client.vehicle, {true, true});
                      }};
} // namespace

/// What becomes of orders whose answer nobody waits for any more.
class GivenUpTest : public Test
{
    Q_OBJECT

public:
    static void initMain() { OwnLine::isolate(); }

private slots:
    void initTestCase() { Clock::advance(1ms); } // threads look at the clock often from now on
    void tellsWhatBecameOfAnOrder_data();
    void tellsWhatBecameOfAnOrder();
    void nothingArrivesLate_data();
    void nothingArrivesLate();
    void onlyWhatWasGivenUpEndsTheConnection();
    void questionsEndNoConnection();

private:
    const Home home;
};

void GivenUpTest::tellsWhatBecameOfAnOrder_data()
{
    QTest::addColumn<const Order*>("order");
    QTest::newRow("on the session") << &assignment;
    QTest::newRow("to a device") << &unsealing;
}

void GivenUpTest::tellsWhatBecameOfAnOrder()
{
    QFETCH(const Order*, order);
    Client client;
    const FastClock clock;
    const auto carriedOut = [&] { return carryOut([&] { return order->give(client); }); };
    QCOMPARE(carriedOut(), OrderEnd::Done);
    client.platform.reply(order->command, {.silent = true}, 1);
    QCOMPARE(carriedOut(), OrderEnd::Unknown);
    client.platform.reply(order->command, {.code = 1}, 1);
    QCOMPARE(carriedOut(), OrderEnd::NotDone);
    client.platform.reply(order->command, {.cutAfter = 0}, 1);
    QCOMPARE(carriedOut(), OrderEnd::Unknown);
    client.platform.stop();
    QTRY_COMPARE(carriedOut(), OrderEnd::NotDone);
}

void GivenUpTest::nothingArrivesLate_data()
{
    QTest::addColumn<bool>("ends");
    QTest::newRow("the program goes on") << false;
    QTest::newRow("the program ends") << true;
}

void GivenUpTest::nothingArrivesLate()
{
    QFETCH(bool, ends);
    if (!OwnLine::open())
        QSKIP("This machine allows no network of the test's own, whose line could be cut");
    Client client;
    QVERIFY(OwnLine::cut());
    QCOMPARE(assignment.give(client), KestriloResult::NoAnswer);
    if (ends)
        client.library.reset();
    QVERIFY(OwnLine::open());
    // The system tries again at ever longer intervals, which are seconds by now.
    QVERIFY(!QTest::qWaitFor([&] { return !client.platform.received(assignment.command).empty(); }, 3000));
}

void GivenUpTest::onlyWhatWasGivenUpEndsTheConnection()
{
    if (!OwnLine::open())
        QSKIP("This machine allows no network of the test's own, whose line could be cut");
    Client client;
    client.platform.reply(assignment.command, {.silent = true}, 1);
    auto silent = std::async(std::launch::async, [&] { return assignment.give(client); });
    QTRY_COMPARE(client.platform.received(assignment.command).size(), 1);
    QTest::qWait(300); // the system confirms what has come after a moment only
    QVERIFY(OwnLine::cut());
    SetCmdTimeOut(*client.library, 15s);
    auto patient = std::async(std::launch::async, [&] { return assignment.give(client); });
    QCOMPARE(silent.get(), KestriloResult::NoAnswer);
    QTest::qWait(300); // as long as it would take to notice
    QVERIFY(OwnLine::open());
    QCOMPARE(patient.get(), KestriloResult::Ok);
}

void GivenUpTest::questionsEndNoConnection()
{
    if (!OwnLine::open())
        QSKIP("This machine allows no network of the test's own, whose line could be cut");
    Client client;
    QVERIFY(OwnLine::cut());
    auto question = std::async(std::launch::async, [&] { return GetUserRight(*client.library); });
    QTest::qWait(100);
    CancelWaitting(*client.library);
    QVERIFY(!question.get());
    QTest::qWait(1500); // longer than an order would be left on its way
    QVERIFY(OwnLine::open());
    QCOMPARE(assignment.give(client), KestriloResult::Ok);
    QCOMPARE(client.platform.received("CU_Login").size(), 1);
}

QTEST_GUILESS_MAIN(GivenUpTest)
#include "tst_given_up.moc"
