#include <semaphore>
#include <set>
#include <thread>

#include <QSignalSpy>

#include "program/controls/texts.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Kind = LockOrder::Kind;
using Stage = LockOrder::Stage;

constexpr int refuses = 8, neverAnswers = 9; ///< tankers; the others obey

/// Each letter is a lock: S sealed, U unsealed. The vehicle is sealed when all are.
ELockState locks(const QString& seals)
{
    ELockState state;
    for (qsizetype i = 0; i < seals.size(); ++i)
        state.locks[size_t(i)] = {1, seals[i] == u'S' ? Sealed : Unsealed};
    state.state = seals.contains(u'U') ? Unsealed : Sealed;
    return state;
}

/// A client of tankers, without any window.
struct Desk : Client
{
    explicit Desk(int vehicles = 12) : Client({.vehicles = vehicles, .tankers = true})
    {
        app.settings.clientMode = ClientMode::Locks;
        subscribe();
    }

    DeviceId tanker(int number) const { return DeviceId(platform.devices()[size_t(number)].PUID); }
    /// "sealed", "unsealed", or nothing when it isn't known.
    QString seal(int number) const
    {
        const LockReport* report = app.locks.find(tanker(number));
        return report ? sealText(report->state.state) : QString();
    }
    void report(int number, const ELockState& state, const QDateTime& time, int kind = AlarmKind::LockState)
    {
        AlarmInfo report;
        report.kind = kind;
        report.PUID = tanker(number);
        report.lock = state;
        report.lockTime = PlatformTime::format(time);
        emit app.events.locksReported(report);
    }
    void holdCard(int number)
    {
        platform.raiseAlarm(number, AlarmKind::LockCardUsed);
        if (!QTest::qWaitFor([&] { return app.drivers.find(tanker(number)); }, 60'000))
            qWarning("no card");
    }
    void sealTanker(int number, bool sealed)
    {
        const auto command = sealed ? SetValueLock : GetValueLock;
        command(app.library, app.devices.GetDeviceNode(tanker(number))->device, {true, true, true, true}, {});
    }

    void unseal(const std::vector<int>& numbers)
    {
        std::vector<LockOrders::Target> targets;
        for (const int number : numbers)
            targets.push_back({tanker(number), {true, true, true, true}});
        app.lockOrders.give(Kind::Unseal, targets, int(targets.size()));
    }
    /// Also for the card that is held to it.
    void give(Kind kind, int number)
    {
        if (kind == Kind::Release)
            app.lockOrders.release({*app.drivers.find(tanker(number))});
        else
            app.lockOrders.give(kind, {{tanker(number), {true, true, true, true}}}, 1);
    }
    std::vector<Stage> stages() const
    {
        std::vector<Stage> stages;
        for (const LockOrder& order : app.lockOrders.all())
            stages.push_back(order.stage);
        return stages;
    }
    size_t unsealings() const { return platform.received("LkCtrlCMDUNLock").size(); }
};

void addUnsealings()
{
    QTest::addColumn<Kind>("kind");
    QTest::addColumn<QByteArray>("command");
    QTest::newRow("a vehicle") << Kind::Unseal << QByteArray("LkCtrlCMDUNLock");
    QTest::newRow("for a driver's card") << Kind::Release << QByteArray("BatchLkCtrlCMDUNLock");
}

/// Of a tanker: state 2, and so is each lock.
const QByteArray unsealed =
    "<ELState>" + QByteArray(40, '0') + "02000000" + QByteArray("01020000").repeated(4) + "</ELState>";
} // namespace

class LocksTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Clock::advance(1ms); } // whoever waits looks at it often from now on
    void believesTheNewestReport();
    void forgetsWhatNobodyTells_data();
    void forgetsWhatNobodyTells();
    void knowsWhoWasServed_data();
    void knowsWhoWasServed();
    void keepsDriversThroughAnOutage();
    void tellsWhatTheVehicleSays_data();
    void tellsWhatTheVehicleSays();
    void letsLocksMove();
    void correctsWhatWasTold();
    void whatIsDoneFailsOnlyByTheVehiclesWord_data();
    void whatIsDoneFailsOnlyByTheVehiclesWord();
    void asksUntilTheVehicleAnswers();
    void silentVehiclesHoldUpNobody();
    void sendsNothingLate();
    void oneWhoIsTooLateHoldsUpNobody();
    void sendsNothingThatWasOverruled();
    void opensNothingOnceThePlatformGoesOn_data();
    void opensNothingOnceThePlatformGoesOn();
    void tellsWhatWasNeverSent();
    void sendsNothingThatWasWithdrawn();
    void servesADriverOnce();
    void opensNothingForWhoeverLeft();
    void followsTheLastOrder();
    void servesFiftyAtOnce();
};

void LocksTest::believesTheNewestReport()
{
    Desk desk;
    const QDateTime now = PlatformTime::fromUtc(Clock::now());
    desk.report(1, locks(u"UUUU"_s), now);
    desk.report(1, {}, now.addSecs(1)); // nothing that could be read
    QCOMPARE(desk.seal(1), LoadText(105));
    QVERIFY(!desk.app.locks.isAsked(desk.tanker(1)));

    // An older one was held up, or the vehicle's clock was set back: it is asked, and its answer counts.
    desk.sealTanker(1, true);
    QTRY_COMPARE(desk.seal(1), LoadText(104));
    desk.report(1, locks(u"UUUU"_s), now.addDays(1));
    desk.report(1, locks(u"UUUU"_s), now);
    QVERIFY(desk.app.locks.isAsked(desk.tanker(1)));
    QTRY_COMPARE(desk.seal(1), LoadText(104));
    desk.report(1, locks(u"UUUU"_s), now.addSecs(60));
    QCOMPARE(desk.seal(1), LoadText(105));

    // A report overtakes an answer that says otherwise: the vehicle is asked once more.
    const size_t before = desk.platform.received("GetELockState").size();
    QVERIFY(desk.app.locks.ask(desk.tanker(1)));
    desk.report(1, locks(u"USSS"_s), now.addSecs(61));
    QTRY_COMPARE(desk.seal(1), LoadText(104));
    QCOMPARE(desk.platform.received("GetELockState").size(), before + 2);

    // Nobody can tell which of two is true: the last answer, or a report that came before it.
    desk.platform.reply("GetELockState", {.delay = 500ms}, 1);
    QVERIFY(desk.app.locks.ask(desk.tanker(1)));
    QTRY_COMPARE(desk.platform.received("GetELockState").size(), before + 3);
    desk.platform.reply("GetELockState", {.code = 1});
    desk.report(1, locks(u"USSS"_s), now.addSecs(62));
    QTRY_VERIFY(desk.seal(1).isEmpty());
    // Nor when one seems older, whoever asks once more.
    desk.report(1, locks(u"SSSS"_s), now);
    desk.report(1, locks(u"UUUU"_s), now.addDays(-1));
    QVERIFY(desk.app.locks.ask(desk.tanker(1)));
    QTRY_VERIFY(desk.seal(1).isEmpty());
}

void LocksTest::forgetsWhatNobodyTells_data()
{
    QTest::addColumn<std::function<void(Desk&)>>("gap");
    const auto add = [](const char* name, const std::function<void(Desk&)>& gap) {
        QTest::newRow(name) << gap;
    };
    add("off line", [](Desk& desk) { desk.platform.raiseAlarm(1, AlarmKind::DeviceOffLine); });
    add("connection lost", [](Desk& desk) { desk.platform.stop(); });
    add("nothing was pushed", [](Desk& desk) {
        desk.platform.reply("SubNotifyInfo", {.code = 1}, 1);
        desk.app.intake.subscribe();
    });
    add("signed out", [](Desk& desk) { desk.app.SignOut(); });
}

void LocksTest::forgetsWhatNobodyTells()
{
    QFETCH(std::function<void(Desk&)>, gap);
    Desk desk;
    desk.report(1, locks(u"SSSS"_s), Clock::now());
    desk.platform.reply("GetELockState", {.silent = true});
    QVERIFY(desk.app.locks.ask(desk.tanker(2)));
    std::set<DeviceId> told;
    connect(&desk.app.locks, &VehicleLocks::changed, &desk.app,
            [&told](const DeviceId& vehicle) { told.insert(vehicle); });
    gap(desk);
    QTRY_VERIFY(desk.seal(1).isEmpty());
    QVERIFY(told.contains(desk.tanker(1)));
}

void LocksTest::knowsWhoWasServed_data()
{
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("now");
    QTest::addColumn<bool>("expected");
    QTest::newRow("nothing changed") << u"USSS"_s << u"USSS"_s << false;
    QTest::newRow("another one was sealed") << u"USSS"_s << u"SSSS"_s << false;
    QTest::newRow("one was opened") << u"USSS"_s << u"USUS"_s << true;
    QTest::newRow("none is sealed, though he came to none that was") << u"UUUU"_s << u"UUUU"_s << true;
    QTest::newRow("some are sealed, he came to none that was") << u"UUUU"_s << u"SUUU"_s << false;
}

void LocksTest::knowsWhoWasServed()
{
    QFETCH(QString, before);
    QFETCH(QString, now);
    QFETCH(bool, expected);
    LockSelection sealed{};
    for (qsizetype i = 0; i < before.size(); ++i)
        sealed[size_t(i)] = before[i] == u'S';
    QCOMPARE(isServed(sealed, locks(now)), expected);
    QVERIFY(!isServed(sealed, {}));
}

/// One driver is served while his vehicle is off line; nobody tells it but the vehicle, later.
void LocksTest::keepsDriversThroughAnOutage()
{
    Desk desk;
    for (const int number : {1, 2}) {
        desk.sealTanker(number, true);
        desk.holdCard(number);
        desk.platform.raiseAlarm(number, AlarmKind::DeviceOffLine);
    }
    const auto& drivers = desk.app.drivers.all();
    QTRY_VERIFY(drivers.size() == 2 && drivers[0].isFromBefore && drivers[1].isFromBefore);
    desk.platform.reply("GetELockState", {.document = unsealed}, 1); // the first one is by now
    desk.platform.raiseAlarm(1, AlarmKind::DeviceOnLine);
    QTRY_COMPARE(drivers.size(), 1);
    desk.platform.raiseAlarm(2, AlarmKind::DeviceOnLine);
    QTRY_COMPARE(desk.seal(2), LoadText(104));
    QVERIFY(drivers[0].isFromBefore);
    desk.platform.raiseAlarm(2, AlarmKind::LockCardUsed); // he is still there
    QTRY_VERIFY(!drivers[0].isFromBefore);
}

void LocksTest::tellsWhatTheVehicleSays_data()
{
    QTest::addColumn<int>("tanker");
    QTest::addColumn<DemoReply>("answer");
    QTest::addColumn<DemoReply>("state");
    QTest::addColumn<Stage>("expected");
    const DemoReply told, lost{.cutAfter = 0}, idle{.document = QByteArray()}, unknown{.code = 1};
    const DemoReply idleAndLost{.document = QByteArray(), .cutAfter = 0};
    const DemoReply ofAllTogether{.document = "<ELState>" + QByteArray(40, '0') + "02000000</ELState>"};
    QTest::newRow("done") << 1 << DemoReply() << told << Stage::Done;
    QTest::newRow("done, of each lock we know nothing") << 1 << DemoReply() << ofAllTogether << Stage::Done;
    QTest::newRow("done, the answer was lost") << 1 << lost << told << Stage::Done;
    QTest::newRow("OK, but nothing happened") << 1 << idle << told << Stage::NotDone;
    QTest::newRow("OK, but who knows") << 1 << idle << unknown << Stage::NotKnown;
    QTest::newRow("no answer at all") << 1 << idleAndLost << unknown << Stage::NotKnown;
    QTest::newRow("refused") << refuses << DemoReply() << told << Stage::NotDone;
    QTest::newRow("refused, that is all we know") << refuses << DemoReply() << unknown << Stage::NotDone;
}

void LocksTest::tellsWhatTheVehicleSays()
{
    QFETCH(int, tanker);
    QFETCH(DemoReply, answer);
    QFETCH(DemoReply, state);
    QFETCH(Stage, expected);
    Desk desk;
    desk.sealTanker(tanker, true);
    desk.platform.reply("LkCtrlCMDUNLock", answer);
    desk.platform.reply("GetELockState", state);
    desk.unseal({tanker});
    QTRY_COMPARE(desk.stages(), std::vector{expected});
}

/// How they stood right after the order says nothing, if nobody answers later.
void LocksTest::letsLocksMove()
{
    Desk desk;
    desk.sealTanker(1, true);
    desk.platform.reply("LkCtrlCMDUNLock", {.document = QByteArray()}, 1);
    desk.platform.reply("GetELockState", {.delay = 500ms, .code = 1});
    desk.unseal({1});
    QTRY_COMPARE(desk.stages(), std::vector{Stage::Checking});
    desk.report(1, locks(u"SSSS"_s), {});
    QTRY_COMPARE(desk.stages(), std::vector{Stage::NotKnown});

    // Nothing that it says later tells what came of the order: it is left in peace.
    QVERIFY(desk.app.lockOrders.all().front().watch);
    Clock::advance(1min);
    desk.report(1, locks(u"UUUU"_s), {});
    QCOMPARE(desk.stages(), std::vector{Stage::NotKnown});
    QVERIFY(!desk.app.lockOrders.all().front().watch);
}

/// The connection is lost before the answer comes. Nobody is told that it failed, and later the vehicle says.
void LocksTest::correctsWhatWasTold()
{
    Desk desk;
    desk.sealTanker(1, true);
    desk.platform.reply("LkCtrlCMDUNLock", {.document = QByteArray(), .cutAfter = 0}, 1);
    desk.platform.reply("GetELockState", {.code = 1});
    desk.unseal({1});
    QTRY_COMPARE(desk.stages(), std::vector{Stage::NotKnown});
    const std::vector<Failure>& failures = desk.app.failures.unread();
    QCOMPARE(failures.size(), 1); // no window shows it
    QVERIFY(failures[0].text().contains(LoadText(2574)));
    desk.report(1, locks(u"SSSS"_s), {}); // the order may still be on its way
    QCOMPARE(desk.stages(), std::vector{Stage::NotKnown});
    Clock::advance(30s);
    desk.report(1, locks(u"SSSS"_s), {}); // or somebody has sealed it since
    QCOMPARE(desk.stages(), std::vector{Stage::NotKnown});
    QCOMPARE(failures.size(), 1);

    QSignalSpy notes(&desk.app, &CDunmarrowApp::note);
    desk.sealTanker(1, false);
    QTRY_COMPARE(desk.stages(), std::vector{Stage::Done});
    QCOMPARE(notes.size(), 1);
    QCOMPARE(notes[0][1].toString(), fillText(LoadText(2570), {LoadText(105), 1, 1}));

    // What was refused isn't done when somebody else unseals it much later.
    desk.sealTanker(refuses, true);
    desk.unseal({refuses});
    QTRY_COMPARE(desk.stages(), std::vector{Stage::NotDone});
    Clock::advance(2min);
    desk.report(refuses, locks(u"UUUU"_s), Clock::now().addDays(1));
    QCOMPARE(desk.stages(), std::vector{Stage::NotDone});
}

void LocksTest::whatIsDoneFailsOnlyByTheVehiclesWord_data()
{
    QTest::addColumn<Kind>("kind");
    QTest::addColumn<QString>("otherwise");
    QTest::addColumn<int>("alarm");
    QTest::newRow("unsealed") << Kind::Unseal << u"SSSS"_s << int(AlarmKind::LockSilent);
    QTest::newRow("sealed") << Kind::Seal << u"USSS"_s << int(AlarmKind::LockSealingFailed);
}

/// A colleague moves the locks right afterwards, or a report from before is shown late.
void LocksTest::whatIsDoneFailsOnlyByTheVehiclesWord()
{
    QFETCH(Kind, kind);
    QFETCH(QString, otherwise);
    QFETCH(int, alarm);
    Desk desk;
    desk.give(kind, 1);
    QTRY_COMPARE(desk.stages(), std::vector{Stage::Done});
    const QDateTime last = desk.app.locks.find(desk.tanker(1))->time;
    for (const int seconds : {0, 1}) {
        desk.report(1, locks(otherwise), last.addSecs(seconds));
        QCOMPARE(desk.stages(), std::vector{Stage::Done});
    }
    desk.report(2, locks(otherwise), last.addSecs(2), alarm);
    QVERIFY(desk.app.failures.unread().empty());

    desk.report(1, locks(otherwise), last.addSecs(2), alarm);
    QCOMPARE(desk.stages(), std::vector{Stage::NotDone});
    QCOMPARE(desk.app.failures.unread().size(), 1);
}

/// It obeys, but its report is lost, and so is its answer to the question after that.
void LocksTest::asksUntilTheVehicleAnswers()
{
    Desk desk;
    for (const int number : {1, 2})
        desk.sealTanker(number, true);
    desk.holdCard(2);
    for (const char* command : {"LkCtrlCMDUNLock", "BatchLkCtrlCMDUNLock"})
        desk.platform.reply(command, {.document = QByteArray()});
    desk.platform.reply("GetELockState", {.code = 1});
    desk.give(Kind::Unseal, 1);
    desk.give(Kind::Release, 2);
    QTRY_COMPARE(desk.stages(), (std::vector{Stage::NotKnown, Stage::NotKnown}));
    desk.platform.reply("GetELockState", {.document = unsealed});
    QTRY_VERIFY(desk.app.drivers.all().empty());
    QTRY_COMPARE(desk.stages(), std::vector{Stage::Done}); // whoever was served needs no answer
}

/// However many are asked again and again, there is room for questions to others.
void LocksTest::silentVehiclesHoldUpNobody()
{
    Desk desk(40);
    desk.platform.reply("LkCtrlCMDUNLock", {.document = QByteArray()});
    desk.platform.reply("GetELockState", {.silent = true});
    desk.unseal({1});
    QTRY_COMPARE(desk.platform.received("GetELockState").size(), 1);
    std::vector<std::shared_ptr<void>> watches;
    for (int number = 10; watches.size() < 20; ++number) {
        if (desk.app.devices.GetDeviceNode(desk.tanker(number))->device.State)
            watches.push_back(desk.app.locks.watch(desk.tanker(number)));
    }
    const auto questions = [&desk] { return desk.platform.received("GetELockState").size(); };
    QTRY_COMPARE(questions(), 12);
    Clock::advance(11s);
    QTRY_COMPARE(questions(), 21);
    QCOMPARE(desk.stages(), std::vector{Stage::NotKnown});
    Clock::advance(11s);
    QTRY_VERIFY(questions() > 21);
    QTest::qWait(500);
    QCOMPARE(questions(), 21 + 6);
}

/// Two vehicles that never answer hold up the third for so long that nobody stands at its locks any more.
void LocksTest::sendsNothingLate()
{
    Desk desk;
    desk.platform.reply("LkCtrlCMDUNLock", {.silent = true}, 1);
    desk.platform.reply("GetELockState", {.code = 1});
    desk.unseal({1, 2});
    QTRY_COMPARE(desk.unsealings(), 1);
    Clock::advance(16s);
    QTRY_COMPARE(desk.stages(), (std::vector{Stage::NotKnown, Stage::TooLate}));
    QCOMPARE(desk.unsealings(), 1);

    // While vehicles answer, the others may wait for longer.
    desk.platform.reply("LkCtrlCMDUNLock", {.delay = 1s});
    desk.unseal({1, 2, 3});
    for (const size_t sent : {2, 3}) {
        QTRY_COMPARE(desk.unsealings(), sent);
        Clock::advance(8s);
    }
    QTRY_COMPARE(desk.unsealings(), 4);

    // It is looked at the clock once more when there is a connection.
    const VideoRequest vehicle = desk.app.devices.GetDeviceNode(desk.tanker(1))->device;
    const auto isTooLate = [] { return false; };
    QCOMPARE(carryOut([&] { return GetValueLock(desk.app.library, vehicle, {true}, isTooLate); }),
             OrderEnd::NotDone);
    QCOMPARE(desk.unsealings(), 4);
}

/// Those who wait for the same answer haven't waited equally long.
void LocksTest::oneWhoIsTooLateHoldsUpNobody()
{
    Desk desk;
    for (const int number : {1, 2, 3}) {
        desk.sealTanker(number, true);
        desk.holdCard(number);
    }
    desk.platform.reply("BatchLkCtrlCMDUNLock", {.silent = true}, 1);
    desk.give(Kind::Release, 1);
    QTRY_COMPARE(desk.platform.received("BatchLkCtrlCMDUNLock").size(), 1);
    desk.give(Kind::Release, 2);
    Clock::advance(8s);
    desk.give(Kind::Release, 3);
    desk.platform.reply("CU_HeartBeat", {.delay = 1s});
    Clock::advance(3s);
    QTRY_COMPARE(desk.stages().back(), Stage::Sent);
    Clock::advance(6s);
    QTRY_COMPARE(desk.seal(3), LoadText(105));
    QTRY_COMPARE(desk.stages().back(), Stage::TooLate);
    QCOMPARE(desk.seal(2), LoadText(104));
}

/// While the platform is asked for a sign of life, other things are ordered, and a colleague serves drivers.
void LocksTest::sendsNothingThatWasOverruled()
{
    Desk desk;
    std::vector<WaitingDriver> drivers;
    for (const int number : {1, 2, 3}) {
        desk.sealTanker(number, true);
        desk.holdCard(number);
        drivers.push_back(*desk.app.drivers.find(desk.tanker(number)));
    }
    desk.platform.reply("CU_HeartBeat", {.delay = 1s});
    desk.app.lockOrders.release(drivers);
    desk.give(Kind::Seal, 1);
    for (const QString& seals : {u"UUUU"_s, u"SSSS"_s})
        desk.report(2, locks(seals), {});
    QTRY_COMPARE(desk.seal(3), LoadText(105));
    const auto batches = desk.platform.received("BatchLkCtrlCMDUNLock");
    QCOMPARE(batches.size(), 1);
    QCOMPARE(batches[0].bytes.count("PUID="), 1);
    QCOMPARE(desk.unsealings(), 0);
}

void LocksTest::opensNothingOnceThePlatformGoesOn_data()
{
    addUnsealings();
}

/// It stands still, and what is sent to it arrives all the same.
void LocksTest::opensNothingOnceThePlatformGoesOn()
{
    QFETCH(Kind, kind);
    QFETCH(QByteArray, command);
    Desk desk;
    desk.sealTanker(1, true);
    desk.holdCard(1);
    SetCmdTimeOut(desk.app.library, 5s);
    auto standstill = desk.platform.standStill();
    desk.give(kind, 1);
    const auto isTold = [&desk] {
        Clock::advance(50ms); // looked at every 10 ms
        return !desk.app.lockOrders.all().back().isUnderWay();
    };
    const bool wasTold = QTest::qWaitFor(isTold, 60'000);
    standstill.reset();
    QVERIFY(wasTold);
    QVERIFY(!QTest::qWaitFor([&] { return !desk.platform.received(command).empty(); }, 1000));
    QCOMPARE(desk.stages(), std::vector{Stage::NotDone});

    desk.give(kind, 1);
    QTRY_COMPARE(desk.seal(1), LoadText(105));
}

/// There is no way to the vehicle: it isn't asked what it did, and its locks stay ticked.
void LocksTest::tellsWhatWasNeverSent()
{
    Desk desk;
    DEVICE_NODE remote = *desk.app.devices.FindNodeById(desk.tanker(1).channel(DeviceId::Locks));
    remote.device.DomainType = 1; // behind a gateway
    desk.app.devices.RemoveAll();
    desk.app.devices.AddNode(remote);
    desk.platform.reply("QueryCSGRoute", {.code = 1});
    int sent = 0;
    connect(&desk.app.lockOrders, &LockOrders::sent, &desk.app, [&sent] { ++sent; });
    desk.unseal({1});
    QTRY_COMPARE(desk.stages(), std::vector{Stage::NotDone});
    QCOMPARE(sent, 0);
    QVERIFY(desk.platform.received("GetELockState").empty());
}

void LocksTest::sendsNothingThatWasWithdrawn()
{
    Desk desk;
    desk.platform.reply("LkCtrlCMDUNLock", {.delay = 2s}, 1);
    // Silent vehicles hold all threads for requests.
    constexpr int threads = 32;
    std::counting_semaphore<> answers(0);
    for (int i = 0; i < threads; ++i)
        runInBackground([&answers] { answers.acquire(); });
    desk.unseal({1, 2, 3});
    QTRY_COMPARE(desk.unsealings(), 1);
    answers.release(threads);
    QCOMPARE(desk.app.deliveries.names(Deliveries::End::Session).size(), 3); // named before the session ends
    desk.app.lockOrders.withdraw();
    QCOMPARE(desk.stages(), (std::vector{Stage::Sent, Stage::Withdrawn, Stage::Withdrawn}));
    QCOMPARE(desk.app.failures.unread().size(), 2);
    QVERIFY(desk.app.deliveries.names(Deliveries::End::Session).isEmpty());
    QTRY_COMPARE(desk.stages().front(), Stage::Done);
    QCOMPARE(desk.unsealings(), 1);

    // While a thread is about to send it: either it goes out, or it was withdrawn.
    for (int i = 0; i < 20; ++i) {
        const size_t before = desk.unsealings();
        desk.unseal({1});
        std::this_thread::sleep_for(std::chrono::microseconds(300 * i));
        desk.app.lockOrders.withdraw();
        const bool isWithdrawn = desk.stages().front() == Stage::Withdrawn;
        QTRY_VERIFY(!desk.app.lockOrders.all().front().isUnderWay());
        QCOMPARE(desk.unsealings(), before + !isWithdrawn);
    }
}

void LocksTest::servesADriverOnce()
{
    Desk desk;
    for (const int number : {1, 2})
        desk.sealTanker(number, true);
    desk.holdCard(1);
    desk.platform.reply("BatchLkCtrlCMDUNLock", {.delay = 500ms});
    for (int click = 0; click < 3; ++click)
        desk.app.lockOrders.release(desk.app.drivers.all());
    QTRY_VERIFY(desk.app.drivers.all().empty());
    desk.holdCard(2); // goes out after all that was ordered before
    desk.app.lockOrders.release(desk.app.drivers.all());
    QTRY_VERIFY(desk.app.drivers.all().empty());
    QCOMPARE(desk.platform.received("BatchLkCtrlCMDUNLock").size(), 2);
}

/// His order waits; meanwhile a colleague serves him, and seals the vehicle again.
void LocksTest::opensNothingForWhoeverLeft()
{
    Desk desk;
    for (const int number : {1, 2}) {
        desk.sealTanker(number, true);
        desk.holdCard(number);
    }
    desk.platform.reply("BatchLkCtrlCMDUNLock", {.silent = true}, 1);
    for (const int number : {1, 2})
        desk.give(Kind::Release, number);
    QCOMPARE(desk.stages(), (std::vector{Stage::Sent, Stage::Waiting}));
    desk.sealTanker(2, false);
    QTRY_VERIFY(!desk.app.drivers.find(desk.tanker(2)));
    QCOMPARE(desk.stages(), std::vector{Stage::Sent});
}

/// A driver's card waits for another one's; meanwhile his vehicle is sealed.
void LocksTest::followsTheLastOrder()
{
    Desk desk;
    for (const int number : {1, 2}) {
        desk.sealTanker(number, true);
        desk.holdCard(number);
    }
    desk.platform.reply("BatchLkCtrlCMDUNLock", {.delay = 1s}, 1);
    desk.app.lockOrders.release({*desk.app.drivers.find(desk.tanker(1))});
    desk.app.lockOrders.release({*desk.app.drivers.find(desk.tanker(2))});
    desk.app.lockOrders.give(Kind::Seal, {{desk.tanker(2)}}, 1);
    QTRY_VERIFY(!desk.app.drivers.find(desk.tanker(1)));
    const auto isUnderWay = [](const LockOrder& order) { return order.isUnderWay(); };
    QTRY_VERIFY(std::ranges::none_of(desk.app.lockOrders.all(), isUnderWay));
    QCOMPARE(desk.stages(), (std::vector{Stage::Withdrawn, Stage::Done}));
    QCOMPARE(desk.seal(2), LoadText(104));
    QCOMPARE(desk.platform.received("BatchLkCtrlCMDUNLock").size(), 1);

    // He is served as soon as it is sealed. That doesn't make a failure of the sealing.
    desk.platform.reply("LkCtrlCMDLock", {.delay = 1s}, 1);
    desk.app.lockOrders.give(Kind::Seal, {{desk.tanker(2)}}, 1);
    desk.app.lockOrders.release(desk.app.drivers.all());
    QCOMPARE(desk.stages(), (std::vector{Stage::Sent, Stage::Waiting}));
    QTRY_VERIFY(desk.app.drivers.all().empty());
    QTRY_VERIFY(desk.stages().empty());
}

/// The answer for the first fifty is lost. They were served all the same, but for those that refuse. Nobody
/// may unseal another one: that isn't even asked for.
void LocksTest::servesFiftyAtOnce()
{
    Desk desk(60);
    desk.platform.reply("GetELockState", {.code = 1}); // some stand open
    for (const VideoRequest& vehicle : desk.app.devices.GetVideoRequests()) {
        AlarmEvent card;
        card.alarm.PUID = vehicle.PUID;
        card.alarm.ICCardID = u"77 & 1"_s;
        card.alarm.lock = locks(u"SSSS"_s);
        if (vehicle.isVehicle() && vehicle.State)
            emit desk.app.events.lockControl(card);
    }
    const size_t all = desk.app.drivers.all().size();
    QVERIFY(all > 50);
    desk.platform.reply("BatchLkCtrlCMDUNLock", {.delay = 60s}, 1);
    desk.app.lockOrders.release(desk.app.drivers.all());
    QTRY_COMPARE(desk.platform.received("BatchLkCtrlCMDUNLock").size(), 1);
    Clock::advance(12s);
    const auto isUnderWay = [](const LockOrder& order) { return order.isUnderWay(); };
    QTRY_VERIFY(std::ranges::none_of(desk.app.lockOrders.all(), isUnderWay));
    const auto batches = desk.platform.received("BatchLkCtrlCMDUNLock");
    QCOMPARE(batches.size(), 2);
    QCOMPARE(batches[0].bytes.count("ICCardID=77%20%26%201"), 50);
    QCOMPARE(batches[1].bytes.count("ICCardID="), qsizetype(all - 51));
    QTRY_VERIFY(desk.app.drivers.all().size() < 10);
    QCOMPARE(desk.app.drivers.all().size(), desk.app.lockOrders.all().size());
}

QTEST_MAIN(LocksTest)
#include "tst_locks.moc"
