#include <atomic>
#include <map>

#include <QAbstractEventDispatcher>
#include <QElapsedTimer>

#include "netclient/session/library.h"
#include "program/controls/texts.h"
#include "program/state/map_choice.h"
#include "program/state/notification_intake.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {
DeviceId device(int number)
{
    return DeviceId(u"4403000101%1"_s.arg(number, 18, 10, QChar(u'0')));
}

/// Background requests may outlive a test: what they use lasts as long as the process.
LibInstance& clientLibrary()
{
    static LibInstance& library = *InitilLibInstance().release();
    return library;
}
std::atomic<int> questions = 0; ///< for addresses

/// Everything between the client library and the windows, with a small fleet: vehicles 1 to 200, each with
/// one camera, and device 1000, which is no vehicle.
struct Shell
{
    Shell()
    {
        for (int number = 1; number <= 200; ++number)
            addDevice(number, 1);
        addDevice(1000, 0);
        pushes().clear();
        questions = 0;
        intake.setReady(true);

        QObject::connect(&fleet, &FleetState::positionShown, [this](const GIS_CAR_PIN& pin, bool live) {
            pins.push_back(pin);
            shown.append(u"%1 %2%3"_s.arg(pin.label, pin.address, live ? u""_s : u" asked"_s));
        });
        QObject::connect(&dispatcher, &EventDispatcher::alarmRow,
                         [this](const QString&, const QString& source, const QString& text) {
                             told.append(u"row %1: %2"_s.arg(source, text));
                         });
        QObject::connect(&dispatcher, &EventDispatcher::vehicleEvent,
                         [this](const QString&, const DeviceId&, const QString& text) {
                             told.append("event "_L1 + text);
                         });
        QObject::connect(&dispatcher, &EventDispatcher::notice, [this](const QString& text) {
            told.append("notice "_L1 + text.section(u'\n', 1).replace(u'\n', u'|'));
        });
        QObject::connect(&dispatcher, &EventDispatcher::carStateChanged, [this] { told.append(u"map"_s); });
        QObject::connect(&dispatcher, &EventDispatcher::locateVehicle, [this] { told.append(u"locate"_s); });
        QObject::connect(&dispatcher, &EventDispatcher::showPopupVideo,
                         [this](const DeviceId&, int channels) { told.append(u"video %1"_s.arg(channels)); });
        QObject::connect(&linkage, &AlarmLinkage::RequestAlarmRecord, [this](const DeviceId&, int channels) {
            told.append(u"record %1"_s.arg(channels));
        });
        QObject::connect(&linkage, &AlarmLinkage::blink, [this] { told.append(u"blink"_s); });
        playSound.provide([this](const QString& path) { told.append(path.section(u'/', -1)); });
    }
    ~Shell() { playSound.provide({}); }

    void addDevice(int number, int category)
    {
        DEVICE_NODE node;
        node.kind = DeviceNodeKind::Device;
        node.device.PUID = device(number);
        node.device.GUID = device(number).channel(DeviceId::Node);
        node.device.PUName = u"car %1"_s.arg(number);
        node.device.PuCategory = category;
        node.device.UserRight = int(DeviceRight::Alarms);
        node.device.State = true;
        devices.AddNode(node);
        node.kind = DeviceNodeKind::Channel;
        node.device.GUID = device(number).channel("001");
        node.device.GUName = u"front"_s;
        node.device.GUType = ChannelType::Video;
        devices.AddNode(node);
    }

    static PuGpsInfo_t position(int number, double lng = 114, double lat = 22)
    {
        PuGpsInfo_t position;
        position.PUID = device(number);
        position.lng = lng;
        position.lat = lat;
        position.status = 'A';
        return position;
    }

    static AlarmInfo alarm(int kind, int number = 1, bool begins = true)
    {
        AlarmInfo alarm;
        alarm.kind = kind;
        alarm.PUID = device(number);
        alarm.GUID = device(number).channel("001");
        alarm.sourceName = u"source"_s;
        alarm.alarmText = u"text"_s;
        alarm.time = Clock::now();
        alarm.begins = begins;
        return alarm;
    }

    /// As if the platform had pushed them.
    void push(std::vector<PuGpsInfo_t> positions) { pushes().add(std::move(positions)); }
    void push(AlarmInfo alarm) { pushes().add(std::move(alarm)); }
    Notifications& pushes() { return libraryOf(clientLibrary()).notifications; }

    const Home home;
    CManageList devices;
    SysConfig settings;
    OperationLog log;
    FleetState fleet{devices,
                     settings,
                     {[](double lng, double lat) {
                          ++questions;
                          return u"(%1 %2)"_s.arg(lng).arg(lat);
                      },
                      [](const VideoRequest& vehicle) -> std::optional<QString> {
                          return u"Driver: Anna\r\n车牌号：  京%1\r\nno colon\r\nPhone:\r\n"_s.arg(
                              vehicle.PUName);
                      }}};
    AlarmLinkage linkage{devices, settings, log};
    EventDispatcher dispatcher{devices, settings};
    NotificationIntake intake{clientLibrary(), fleet, linkage, dispatcher};

    std::vector<GIS_CAR_PIN> pins;
    QStringList shown;
    QStringList told;
};
} // namespace

class NotificationsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void vehicles();
    void singleMapShowsCoordinates();
    void offLineVehicles();
    void alarms_data();
    void alarms();
    void alarmProjects();
    void keepsWhatComesEarly();
    void lostAndRegained();
    void calmPace();
    void catchesUp();
    void asksForPushesUntilItGetsThem();
    void mapServer();
};

void NotificationsTest::initTestCase()
{
    QVERIFY(setLanguageFile(Folders::data() + "/Language/ENG/ENG.xml"_L1));
}

void NotificationsTest::vehicles()
{
    Shell shell;
    shell.fleet.setRemarkKeys(RemarkKeys::of(ReadFactoryConfig()));
    shell.push({Shell::position(1000), Shell::position(999), Shell::position(1)});
    // At once, without waiting for its address; unknown devices and those that are no vehicles are left out.
    QTRY_VERIFY(!shell.shown.isEmpty());
    QCOMPARE(shell.shown.front(), u"car 1 "_s);
    QVERIFY(shell.pins.front().address.isNull());
    const auto known = [&] { return shell.fleet.GetCachedAddress(device(1).channel("001")); };
    QTRY_COMPARE(known()->address, u"(114 22)"_s);
    QTRY_COMPARE(known()->base.plate, u"京car 1"_s);
    QCOMPARE(known()->base.driver, u"Anna"_s);
    QCOMPARE(known()->base.telephone, QString());
    QVERIFY(!shell.fleet.GetCachedAddress(device(999)));

    QTRY_COMPARE(shell.fleet.waiting(), 0u);
    QCOMPARE(shell.shown.last(), u"car 1 (114 22)"_s);

    // The same place again asks nothing, a new one does; a position without a fix has no address.
    shell.shown.clear();
    PuGpsInfo_t west = Shell::position(1, 30, 10);
    west.lngDir = 'W';
    west.latDir = 'S';
    shell.push({Shell::position(1), west});
    QTRY_COMPARE(shell.shown, QStringList({u"car 1 (114 22)"_s, u"car 1 (114 22)"_s, u"car 1 (-30 -10)"_s}));
    QCOMPARE(questions, 2);
    PuGpsInfo_t lost = Shell::position(1, 31, 10);
    lost.status = 'V';
    shell.push({lost});
    QTRY_COMPARE(shell.shown.last(), u"car 1 "_s);

    // What the program asked for counts only for vehicles that sent nothing yet.
    shell.shown.clear();
    shell.fleet.QueueGpsJob(Shell::position(1, 50, 50));
    shell.fleet.QueueGpsJob(Shell::position(2, 0, 0));
    shell.fleet.QueueGpsJob(Shell::position(3, 50, 50));
    QTRY_VERIFY(shell.shown.contains("car 3 (50 50) asked"_L1));
    QVERIFY(shell.shown.contains("car 2  asked"_L1));
    QCOMPARE(shell.shown.filter(u"car 1"_s), QStringList());
    QVERIFY(!shell.fleet.GetCachedAddress(device(2))->gps.isValid());
}

void NotificationsTest::singleMapShowsCoordinates()
{
    Shell shell;
    shell.settings.clientMode = ClientMode::SingleMap;
    PuGpsInfo_t lost = Shell::position(2);
    lost.status = 'V';
    shell.push({Shell::position(1, 114.5), lost});
    QTRY_COMPARE(shell.shown.filter(u"car 2"_s).value(0), u"car 2 114.00000000  22.00000000"_s);
    QCOMPARE(shell.shown.front(), u"car 1 E114.50000000  N22.00000000"_s);
    QCOMPARE(questions, 0);
}

void NotificationsTest::offLineVehicles()
{
    Shell shell;
    shell.push({Shell::position(2), Shell::position(1), Shell::position(1), Shell::position(3)});
    shell.push(Shell::alarm(AlarmKind::DeviceOffLine, 1));
    QTRY_VERIFY(shell.shown.contains("car 3 "_L1));
    QCOMPARE(shell.shown.filter(u"car 1"_s), QStringList());
    QTRY_COMPARE(shell.told.value(0), u"row source: car 1text"_s);
    QVERIFY(!shell.devices.FindNodeById(device(1).channel("001"))->device.State);

    // On line again, its next position and alarm count.
    shell.push(Shell::alarm(AlarmKind::DeviceOnLine, 1));
    shell.push({Shell::position(1)});
    shell.push(Shell::alarm(AlarmKind::Motion, 1));
    QTRY_VERIFY(shell.shown.contains("car 1 "_L1));
    QTRY_VERIFY(shell.told.contains("event fronttext"_L1));
}

void NotificationsTest::alarms_data()
{
    QTest::addColumn<AlarmInfo>("alarm");
    QTest::addColumn<int>("clientMode");
    QTest::addColumn<QStringList>("expected");

    const auto row = [](const char* name, const AlarmInfo& alarm, const QStringList& expected,
                        int clientMode = ClientMode::Ordinary) {
        QTest::newRow(name) << alarm << clientMode << expected;
    };
    const QStringList usual{u"map"_s, u"locate"_s, u"Alarm.wav"_s};

    row("motion", Shell::alarm(273),
        QStringList{u"blink"_s, u"row car 1: fronttext"_s, u"event fronttext"_s} + usual);
    row("motion ends", Shell::alarm(257, 1, false),
        {u"row car 1: fronttext\u00A0(ended)"_s, u"event fronttext\u00A0(ended)"_s});
    row("disk fault ends", Shell::alarm(276, 1, false),
        {u"row source: text\u00A0(ended)"_s, u"event Disk fault\u00A0(ended)"_s});
    row("motion of an unknown device", Shell::alarm(257, 999), {});
    row("video loss", Shell::alarm(274), QStringList{u"row source: text"_s, u"event Video loss"_s} + usual);
    row("vehicle alarm", Shell::alarm(1536), QStringList{u"blink"_s, u"event text"_s} + usual);
    row("vehicle alarm of an unknown device", Shell::alarm(1536, 999), {});
    row("vehicles close together", Shell::alarm(1840), QStringList{u"blink"_s, u"event ,-text"_s} + usual);
    row("vehicles close together, off line", Shell::alarm(1840, 999), {u"event ,-text"_s});
    row("device on line", Shell::alarm(0), {u"row source: car 1text"_s});
    row("ignored", Shell::alarm(512), {});
    row("lock alarm of the other edition", Shell::alarm(1650), {});
    row("lock alarm", Shell::alarm(1650), QStringList{u"blink"_s, u"event text"_s} + usual,
        ClientMode::Locks);

    AlarmInfo endless = Shell::alarm(1536);
    endless.alarmText.fill(u'x', 1'000'000);
    row("endless text", endless, QStringList{u"blink"_s, "event "_L1 + QString(127, u'x')} + usual);
    AlarmInfo endlessName = Shell::alarm(1792);
    endlessName.ICOwnName.fill(u'x', 1'000'000);
    row("endless name", endlessName,
        QStringList{u"blink"_s, "event "_L1 + QString(127, u'x') + "-text"_L1} + usual);

    AlarmInfo card = Shell::alarm(1664);
    card.ICCardID = u"12340"_s;
    row("lock card", card, QStringList{u"blink"_s, u"event text Unseal card(12340)"_s} + usual,
        ClientMode::Locks);
    card.ICCardType = 1;
    row("lock card that asks the platform", card, {u"blink"_s}, ClientMode::Locks);
}

void NotificationsTest::alarms()
{
    QFETCH(AlarmInfo, alarm);
    QFETCH(int, clientMode);
    QFETCH(QStringList, expected);

    Shell shell;
    shell.settings.clientMode = clientMode;
    shell.settings.AlarmSound = AlarmSoundOn;
    if (const auto event = shell.linkage.handle(alarm)) {
        shell.dispatcher.add(*event);
        shell.dispatcher.DispatchEvents();
    }
    QCOMPARE(shell.told, expected);
}

void NotificationsTest::alarmProjects()
{
    Shell shell;
    QByteArray file = "<?xml version=\"1.0\" encoding=\"utf-8\"?><Config command=\"0\">"
                      "<Project><ProName>Default</ProName></Project>"
                      "<Project><ProName>%1</ProName><nOpenVideo>1</nOpenVideo><nRecord>1</nRecord>"
                      "<nAlarm>1</nAlarm><WndShow0>1</WndShow0><WndShow2>1</WndShow2></Project>"
                      "<AlarmProjSet ID=\"30\" Param=\"1\"/><AlarmProjSet ID=\"40\" Param=\"1\"/>"
                      "<AlarmProjSet ID=\"49\" Param=\"1\"/><AlarmProjSet ID=\"5\" Param=\"77\"/></Config>";
    writeFile(Folders::settings() + "/AlarmSet.db"_L1, file.replace("%1", toGbk(u"录像"_s)));
    const AlarmSet set = ReadAlarmSet();
    QCOMPARE(set.projects[1].ProName, u"录像"_s);
    QCOMPARE(set.projects[1].channels(), 5);

    // Each alarm has the project of the row that bears its name.
    const auto has = [&](int kind, int clientMode) { return set.projectOf(kind, clientMode).nRecord; };
    QVERIFY(has(257, 1) && has(273, 1) && !has(256, 1));
    QVERIFY(has(AlarmKind::CameraCovered, 1) && !has(AlarmKind::CameraCovered, ClientMode::Locks));
    QVERIFY(has(1650, ClientMode::Locks) && !has(1651, ClientMode::Locks) && !has(1649, ClientMode::Locks));
    QVERIFY(has(AlarmKind::LockCardUsed, ClientMode::Locks));
    QVERIFY(!has(1541, 1)); // names a project that does not exist

    shell.linkage.setProjects(set);
    shell.push(Shell::alarm(257));
    QTRY_VERIFY(shell.told.contains("video 5"_L1));
    QCOMPARE(shell.told,
             QStringList({u"record 5"_s, u"blink"_s, u"row car 1: fronttext"_s, u"event fronttext"_s,
                          u"notice car 1|fronttext"_s, u"map"_s, u"video 5"_s}));

    // Without a file alarms still show where they are and sound.
    QFile::remove(Folders::settings() + "/AlarmSet.db"_L1);
    const ALARM_PROJECT standard = ReadAlarmSet().projectOf(257, 1);
    QVERIFY(standard.Locked && standard.nSound && !standard.nOpenVideo && !standard.nAlarm);
}

void NotificationsTest::keepsWhatComesEarly()
{
    Shell shell;
    shell.intake.setReady(false);
    shell.push({Shell::position(1)});
    shell.push(Shell::alarm(1536));
    bool stationsChanged = false;
    connect(&shell.intake, &NotificationIntake::stationsChanged, [&] { stationsChanged = true; });
    shell.pushes().tellFixedPointsChanged();
    QTest::qWait(1);
    QVERIFY(shell.shown.isEmpty() && shell.told.isEmpty() && !stationsChanged);

    shell.intake.setReady(true);
    QTRY_VERIFY(shell.shown.contains("car 1 "_L1) && shell.told.contains("event text"_L1));
    QVERIFY(stationsChanged);
}

void NotificationsTest::lostAndRegained()
{
    Shell shell;
    std::vector<DEVICE_NODE> wentOffLine;
    bool regained = false;
    connect(&shell.dispatcher, &EventDispatcher::connectionLost,
            [&](const std::vector<DEVICE_NODE>& nodes) { wentOffLine = nodes; });
    connect(&shell.dispatcher, &EventDispatcher::connectionRegained, [&] { regained = true; });
    shell.push({Shell::position(1)});
    QTRY_VERIFY(shell.fleet.GetCachedAddress(device(1)));

    // What was waiting is out of date, the notice itself is not.
    for (int i = 0; i < 5; ++i)
        shell.push(Shell::alarm(0, 5));
    shell.push(Shell::alarm(AlarmKind::ConnectionLost));
    shell.push(Shell::alarm(AlarmKind::ConnectionRegained));
    shell.push(Shell::alarm(1536));
    QTRY_VERIFY(regained);
    QCOMPARE(shell.told, QStringList({u"row Platform connection: Connection lost. Reconnecting."_s,
                                      u"row Platform connection: Connected again."_s}));
    QCOMPARE(wentOffLine.size(), 402u);
    QVERIFY(!shell.fleet.GetCachedAddress(device(1)));

    // The rest waits until the devices are loaded anew.
    QVERIFY(!shell.intake.isReady());
    shell.intake.setReady(true);
    QTRY_VERIFY(shell.told.contains("event text"_L1));

    QString reason;
    connect(&shell.dispatcher, &EventDispatcher::sessionEnded, [&](const AlarmInfo& notice) {
        reason = notice.alarmText;
        shell.intake.reset(); // as signing out does
    });
    AlarmInfo end = Shell::alarm(AlarmKind::SessionEnded);
    end.alarmText = u"taken over"_s;
    shell.push(end);
    QTRY_COMPARE(reason, u"taken over"_s);
}

void NotificationsTest::calmPace()
{
    Shell shell;
    int turn = 0; // of the event loop: what is shown together has the same
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake, this, [&] { ++turn; });
    std::map<std::pair<DeviceId, double>, int> positions; // when each was first shown
    connect(&shell.fleet, &FleetState::positionShown, [&](const GIS_CAR_PIN& pin) {
        positions.try_emplace({pin.gps.PUID, pin.gps.lng}, turn);
    });
    std::vector<int> events;
    QElapsedTimer sinceFirst;
    connect(&shell.dispatcher, &EventDispatcher::alarmRow, [&] {
        if (events.empty())
            sinceFirst.start();
        events.push_back(turn);
    });

    shell.push({Shell::position(1), Shell::position(1, 115), Shell::position(2), Shell::position(3),
                Shell::position(4), Shell::position(5), Shell::position(6)});
    for (int i = 0; i < 3; ++i)
        shell.push(Shell::alarm(AlarmKind::DeviceOnLine, 10 + i));
    QTRY_COMPARE(positions.size(), 7u);
    QTRY_COMPARE(events.size(), 3u);
    disconnect(QAbstractEventDispatcher::instance(), nullptr, this, nullptr);

    // The operator sees one event at a time, five positions, and a vehicle's positions one after the other.
    QVERIFY(events[0] < events[1] && events[1] < events[2]);
    QVERIFY(sinceFirst.elapsed() > 250); // of 400 ms, whatever the timers do
    const auto shownAt = [&](int number, double lng) { return positions.at({device(number), lng}); };
    QVERIFY(shownAt(1, 114) < shownAt(1, 115));
    QCOMPARE(shownAt(5, 114), shownAt(1, 115));
    QVERIFY(shownAt(5, 114) < shownAt(6, 114));
}

void NotificationsTest::catchesUp()
{
    Shell shell;
    // 200 vehicles, 20 positions each, and 300 events: minutes at the calm pace.
    std::vector<PuGpsInfo_t> positions;
    for (int step = 0; step < 20; ++step) {
        for (int number = 1; number <= 200; ++number)
            positions.push_back(Shell::position(number, 100 + step));
    }
    shell.push(positions);
    for (int i = 0; i < 300; ++i)
        shell.push(Shell::alarm(0, 1 + i % 200));
    QTRY_COMPARE(shell.told.size(), 300);
    const auto newest = [&](int number) {
        const auto pin = shell.fleet.GetCachedAddress(device(number));
        return pin ? pin->gps.lng : 0;
    };
    QTRY_COMPARE(newest(200), 119.0);
    for (int number = 1; number <= 200; ++number)
        QCOMPARE(newest(number), 119.0);
    // In order: no vehicle ever goes back.
    std::unordered_map<DeviceId, double> last;
    for (const GIS_CAR_PIN& pin : shell.pins) {
        QVERIFY(pin.gps.lng >= last[pin.gps.PUID]);
        last[pin.gps.PUID] = pin.gps.lng;
    }
}

void NotificationsTest::asksForPushesUntilItGetsThem()
{
    Shell shell;
    int failures = 0;
    connect(&shell.intake, &NotificationIntake::subscriptionFailed, [&] { ++failures; });
    shell.intake.subscribe(); // nobody is signed in
    QTRY_VERIFY(failures >= 2);
}

void NotificationsTest::mapServer()
{
    SysConfig settings;
    settings.SwitchMap = 7;
    std::atomic<int> asked = 0;
    MapChoice choice(settings, [&](const QString& host, int port, int) {
        constexpr int answersAt = 7; // in the second round of tries
        return ++asked == answersAt && host == "10.0.0.9"_L1 && port == 8090;
    });
    const auto editions = ReadFactoryConfig();
    choice.setEdition(FindEdition(editions, ClientMode::Ordinary, 0));
    QCOMPARE(choice.options().addressService, 1);

    double west = 0;
    connect(&choice, &MapChoice::areaChosen, [&](const MAP_SERVER_INFO& area) { west = area.lng1; });
    Clock::advance(1ms); // no long pauses from now on
    choice.OnMapServerList(
        {{u"10.0.0.8"_s, u"10.0.0.1"_s, 80, 1, 2, 3, 4}, {u"10.0.0.9"_s, u"10.0.0.2"_s, 8090, 5, 6, 7, 8}},
        u"10.0.0.2"_s);
    QCOMPARE(west, 5.0);
    QTRY_COMPARE(choice.options().serverUrl, u"http://10.0.0.9:8090/Hallowel.exe"_s);

    choice.ApplyMapType(0);
    QCOMPARE(choice.options().mapType, 0);
    QCOMPARE(choice.options().addressService, 0);
    choice.OnMapServerList({}, u"10.0.0.2"_s);
    QCOMPARE(choice.options().serverUrl, QString());
}

QTEST_GUILESS_MAIN(NotificationsTest)
#include "tst_notifications.moc"
