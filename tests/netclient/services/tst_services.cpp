/*
 * Runs the client's service calls against a demo platform in the same process and checks both
 * directions: the requests that reach the platform and the values read from its answers. A test
 * builds a Client, which signs in as it is constructed, can script an answer under a command's
 * name with reply, makes the call, and looks up the requests with received. Without a script the
 * platform answers by itself, which thePlatformAnswersEverything goes through. Qt Test runs the
 * slots in the order declared, and the one that moves the shared Clock has to stay last.
 */
#include <future>

#include "demo/demo_platform.h"
#include "netclient/devcontrol/locks.h"
#include "netclient/devcontrol/ptz.h"
#include "netclient/services/devices.h"
#include "netclient/services/logs.h"
#include "netclient/services/map_data.h"
#include "netclient/services/recordings.h"
#include "netclient/services/servers.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr char16_t vehicle[] = u"4403000101000000000000000001";

/// A signed-in client and a channel behind no gateway.
struct Client
{
    // The outcome of the sign-in is kept in login and not checked here; a test that needs the
    // user's domain reads it from there.
    explicit Client(const QString& user = u"operator"_s)
    {
        const QString password = QString::fromLatin1(DemoPlatform::Password);
        login = RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), user, password);
        channel.DomainID = u"d1"_s;
        channel.PUID = DeviceId(vehicle);
        channel.GUID = channel.PUID.channel("102");
        channel.Reserve1 = 3;
    }

    DemoPlatform platform;
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
    LoginAnswer login;
    VideoRequest channel;
};

/// The first vehicle of the platform that has locks, by its own node.
VideoRequest lockedVehicle(const Client& client)
{
    // The empty PUID marks that nothing was found yet, so later vehicles are passed over. If none
    // has locks, the request comes back empty.
    VideoRequest request;
    for (const demo::Device& device : client.platform.devices()) {
        if (device.hasLocks && request.PUID.isEmpty()) {
            request.PUID = DeviceId(device.PUID);
            request.GUID = request.PUID.channel(DeviceId::Node);
        }
    }
    return request;
}

using Call = std::function<void(LibInstance&, const VideoRequest&)>;

QDateTime time(const QString& text)
{
    return PlatformTime::parse(text);
}
} // namespace

class ServicesTest : public Test
{
    Q_OBJECT

private slots:
    void requestsFollowTheProtocol_data();
    void requestsFollowTheProtocol();
    void textsCannotAddRequests();
    void deviceListsOfAnySize();
    void fencesKeepTheirPoints();
    void stationsAndAssignments();
    void alarmRowsByType();
    void serversAndVersions();
    void thePlatformAnswersEverything();
    void devicesAreReachedThroughTheirDomain_data();
    void devicesAreReachedThroughTheirDomain();
    void deviceCommandsRunSideBySide();
    void nobodyCommandsDevicesUnseen();
    void movementsNeedNoAnswer();
    void silenceHidesFewPositions(); // last: it moves the clock

private:
    const Home home;
};

void ServicesTest::requestsFollowTheProtocol_data()
{
    QTest::addColumn<Call>("call");
    QTest::addColumn<QByteArray>("command");
    QTest::addColumn<QByteArray>("values"); // in the request line or in the form
    // The command names the row, scripts the answer and finds the request, so it must be the name
    // sent to the platform, not that of the function.
    const auto row = [](const char* command, const char* values, Call call) {
        QTest::newRow(command) << std::move(call) << QByteArray(command) << QByteArray(values);
    };
    const auto start = time(u"2026-03-01 07:30:00"_s), end = time(u"2026-03-02 00:00:00"_s);
    // The ampersand in the area's id must go out as %26, or the platform would read b as a
    // parameter of its own.
    row("DeviceListReq", "User=operator&AreaID=a%26b",
        [](auto& client, auto&) { GetDeviceList(client, u"a&b"_s, DeviceNodeKind::Area); });
    // Positions are asked for by a vehicle's node: the channel ending 102 is replaced by 910, and
    // an id without a channel gets 910 appended.
    row("GetEndGpsInfo", "User=operator&GUID=4403000101000000000000000001910,x910",
        [](auto& client, auto& channel) {
            GetEndGpsInfo(client, {channel.GUID, DeviceId(u"x")});
        });
    row("QueryGuidRemark", "User=operator&GUID=4403000101000000000000000001102",
        [](auto& client, auto& channel) { QueryGuidRemark(client, channel); });
    row("GetPURegCMUInfo", "User=operator&PUID=4403000101000000000000000001",
        [](auto& client, auto& channel) { GetFtpIP(client, channel); });
    row("VodServerQueryReq",
        "User=operator&PUID=4403000101000000000000000001&GUID=4403000101000000000000000001102&DomainID=d1",
        [](auto& client, auto& channel) { VodServerQuery(client, channel); });
    row("PreLineListReq", "User=operator&AreaID=a1",
        [](auto& client, auto&) { QueryGPSSpecialityInfo(client, SpecialityKind::PreLines, u"a1"_s, true); });
    row("GETGasStationInfo", "User=operator&DomainID=d1",
        [](auto& client, auto&) { GetGasStationList(client, u"d1"_s); });
    // Here the caller hands over a finished parameter list, so its separators go out as they are.
    row("BatchLkCtrlCMDUNLock", "User=operator&PUID=1&ICCardID=2&PUID=3&ICCardID=4",
        [](auto& client, auto&) { BatchCMDUNLock(client, u"PUID=1&ICCardID=2&PUID=3&ICCardID=4"_s); });
    row("DomeCtrlQuery", "User=operator&GUID=4403000101000000000000000001102&DomainID=d1",
        [](auto& client, auto& channel) { DomeCtrlRequest(client, channel.DomainID, channel.GUID); });
    // An empty user name is sent as NULL. The page {10, 20} becomes nMaxNum=10 and Pos=20.
    row("QueryLoginLog",
        "User=NULL&StartTime=2026-03-01 07:30:00&EndTime=2026-03-02 00:00:00&nMaxNum=10&Right=1&Pos=20",
        [=](auto& client, auto&) {
            QueryCenterLoginLog(client, {}, start, end, 1, {10, 20});
        });
    row("QueryCUUserInfo", "User=operator&DomainID=d1&nMaxNum=50&Right=1&Pos=0",
        [](auto& client, auto&) { QueryCUUserInfo(client, u"d1"_s, 1, {}); });
    row("QueryCenterActionLog",
        "User=operator&StartTime=2026-03-01 07:30:00&EndTime=2026-03-02 00:00:00&AlarmID=7&TouchType=2&"
        "ActionType=256&SubActionType=1&nMaxNum=100&Pos=0",
        [=](auto& client, auto&) {
            QueryCenterActionLog(client, {start, end, u"7"_s, TouchType::ByCentre, 256, 1}, {100, 0});
        });
    // The subtype is text, so 010 keeps its leading zero. The two empty filters at the end leave
    // no parameter behind.
    row("QueryAlarmEventLog",
        "User=operator&StartTime=2026-03-01 07:30:00&EndTime=2026-03-02 00:00:00&SessionID=5&AlarmType=4&"
        "PUID=4403000101000000000000000001&AlarmSubType=010&nMaxNum=50&Pos=50",
        [=](auto& client, auto& channel) {
            QueryCenterAlarmLog(client, {start, end, 4, u"010"_s, channel.PUID, {}, {}}, {50, 50}, 5);
        });
}

void ServicesTest::requestsFollowTheProtocol()
{
    QFETCH(Call, call);
    QFETCH(QByteArray, command);
    Client client;
    // The empty answer lets the call return; its result is ignored, since only the request is of
    // interest.
    client.platform.reply(command, {.document = ""});
    call(*client.instance, client.channel);
    const auto received = client.platform.received(command);
    QCOMPARE(received.size(), 1);
    const QByteArray bytes = received[0].bytes;
    // A form carries its values after the blank line, a GET between the question mark and the
    // protocol. In "GET /X?A=1 HTTP/1.0" the question mark is at 6 and the space before HTTP at
    // 10, so 3 characters from 7 are taken: A=1.
    const bool isForm = bytes.startsWith("POST");
    const QByteArray values =
        isForm ? bytes.mid(bytes.indexOf("\r\n\r\n") + 4)
               : bytes.mid(bytes.indexOf('?') + 1, bytes.indexOf(" HTTP") - bytes.indexOf('?') - 1);
    QTEST(values, "values");
}

void ServicesTest::textsCannotAddRequests()
{
    Client client;
    // A line break would add a header line to the request. Text with one, or with a zero
    // character, must make the call fail before anything is sent, as the checks on received show.
    for (const QString& trick : {u"a\r\nSeq:1"_s, u"a"_s + QChar(0)}) {
        QCOMPARE(GetDeviceList(*client.instance, trick).result, KestriloResult::Failed);
        QCOMPARE(BatchCMDUNLock(*client.instance, trick), KestriloResult::Failed);
    }
    // Length alone is a reason to refuse as well, though these letters are all allowed.
    QCOMPARE(BatchCMDUNLock(*client.instance, QString(10'240, u'a')), KestriloResult::Failed);
    QVERIFY(client.platform.received("DeviceListReq").empty());
    QVERIFY(client.platform.received("BatchLkCtrlCMDUNLock").empty());
}

void ServicesTest::deviceListsOfAnySize()
{
    Client client;
    QByteArray nodes = "<AreaName>East</AreaName><Area><AreaID>a2</AreaID><AreaName>Below</AreaName></Area>";
    constexpr int devices = 3000;
    // Each round adds a device and one channel of it, 6000 nodes in all. The ids have 28 digits,
    // 24 fixed ones and a number from 1000 to 3999; three more make them the GUID of the device or
    // its channel.
    for (int i = 0; i < devices; ++i) {
        const QByteArray id = QByteArray("440300010100000000000000") + QByteArray::number(1000 + i);
        nodes += "<GU><DomainID>d1</DomainID><DomainType>1</DomainType><GUID>" + id + "000</GUID><PUID>" +
                 id + "</PUID><PUName>B" + QByteArray::number(i) +
                 " &amp; Co</PUName><GUType>0</GUType><State>1</State></GU>";
        // The channel gives no State, which must read as off. Its Extra element has a child of its
        // own that the reader must pass over without losing its place.
        nodes += "<GU><GUID>" + id + "001</GUID><GUName>Door</GUName><PUID>" + id +
                 "</PUID><GUType>1</GUType><HasDome>1</HasDome><UserRight>1104</UserRight><Extra><x/></"
                 "Extra></GU>";
    }
    client.platform.reply("DeviceListReq", {.document = nodes});
    const auto answer = GetDeviceList(*client.instance, u"a1"_s, DeviceNodeKind::Area);
    QVERIFY(answer);
    QCOMPARE(answer->size(), 1 + 2 * devices);
    QCOMPARE(answer->front().kind, DeviceNodeKind::Area);
    QCOMPARE(answer->front().AreaID, u"a2"_s);

    // The area is node 0, device i is node 1 + 2i and its channel the one after. The last device,
    // i = 2999, is therefore at 5999 and its channel at 6000, the end of the list.
    const DEVICE_NODE& device = (*answer)[2 * devices - 1];
    QCOMPARE(device.kind, DeviceNodeKind::Device);
    // The device itself names no area; it gets the name at the top of the answer, not that of the
    // area a2 listed before it.
    QCOMPARE(device.AreaName, u"East"_s);
    QCOMPARE(device.device.PUName, u"B2999 & Co"_s);
    QCOMPARE(device.device.PuCategory, 1);
    QVERIFY(device.device.State);
    const DEVICE_NODE& camera = answer->back();
    QCOMPARE(camera.kind, DeviceNodeKind::Channel);
    QCOMPARE(camera.device.GUName, u"Door"_s);
    QCOMPARE(camera.device.PUID, device.device.PUID);
    QVERIFY(camera.device.isVideo() && camera.device.HasDome && !camera.device.State);
    QVERIFY(camera.device.may(DeviceRight::Sound) && !camera.device.may(DeviceRight::Seal));

    client.platform.reply("DeviceListReq", {.code = 1});
    QCOMPARE(GetDeviceList(*client.instance).result, KestriloResult::Failed);
    // An element left open makes the whole answer unreadable; the part before the break is not
    // returned.
    client.platform.reply("DeviceListReq", {.document = "<GU><GUID>1</GUID>"});
    QCOMPARE(GetDeviceList(*client.instance).result, KestriloResult::UnreadableAnswer);
    // These elements are well-formed, but there are more of them than the reader accepts.
    client.platform.reply("DeviceListReq", {.document = QByteArray("<GU/>").repeated(500'001)});
    QCOMPARE(GetDeviceList(*client.instance).result, KestriloResult::UnreadableAnswer);
}

void ServicesTest::fencesKeepTheirPoints()
{
    Client client;
    const QByteArray points =
        "<Point lat=\"22\" lng=\"114\" latOffset=\"0.1\" lngOffset=\"0.2\" radius=\"500.9\"/>"
        "<Point lat=\"23\" lng=\"115\"/>";
    const auto fence = [&](const char* id, const char* attributes) {
        return "<enclosureInfo><SpecialityID>" + QByteArray(id) + "</SpecialityID><SetParam><UsePoints " +
               attributes + ">" + points + "</UsePoints></SetParam></enclosureInfo>";
    };
    // The same two points go into all three fences and num is only a claim: 1 takes the first
    // point, 9 no more than the two there are, and -1 none.
    client.platform.reply("EnclosureListReq",
                          {.document = "<Domain><SubArea AreaID=\"a1\"/><SubArea AreaID=\"a2\"/></Domain>" +
                                       fence("1", "num=\"1\" type=\"0\"") +
                                       fence("2", "num=\"9\" type=\"2\"") +
                                       fence("3", "num=\"-1\" type=\"1\"")});
    const auto info = QueryGPSSpecialityInfo(*client.instance, SpecialityKind::Enclosures);
    QVERIFY(info);
    QCOMPARE(info->areas, std::vector({u"a1"_s, u"a2"_s}));
    QCOMPARE(info->enclosures.size(), 3);
    const GIS_ENCLOSURE& circle = info->enclosures[0];
    QCOMPARE(circle.points.size(), 1);
    // The fraction of 500.9 is dropped, not rounded.
    QCOMPARE(circle.radius, 500);
    QCOMPARE(circle.points[0].lngOffset, 0.2);
    const GIS_ENCLOSURE& polygon = info->enclosures[1];
    QCOMPARE(polygon.kind, EnclosureKind::Polygon);
    QCOMPARE(polygon.points.size(), 2); // no more than there are
    // The polygon's first point names a radius too, but it is not taken over.
    QCOMPARE(polygon.radius, 0);
    QVERIFY(info->enclosures[2].points.empty());

    // Without an id the user's own domain and area are asked for.
    const QByteArray request = client.platform.received("EnclosureListReq").at(0).bytes;
    QVERIFY(request.contains("User=operator&DomainID=" + client.login.DomainID.toUtf8() + "&AreaID="));
}

void ServicesTest::stationsAndAssignments()
{
    Client client;
    client.platform.reply(
        "GETGasStationInfo",
        {.document =
             "<Area><AreaID>a2</AreaID><AreaName>South</AreaName></"
             "Area><fixedPointInfo><SpecialityName>Harbour"
             "</SpecialityName><Identifier>G7</Identifier><lng>114.5</lng><UseIC><LockCard>L</LockCard>"
             "<UnLockCard>U</UnLockCard></UseIC><FixedType>0</FixedType></fixedPointInfo>"});
    const auto nodes = GetGasStationList(*client.instance, u"a1"_s, StationNodeKind::Area);
    QCOMPARE(nodes->size(), 2);
    QCOMPARE(nodes->front().AreaName, u"South"_s);
    const StationNode& station = nodes->back();
    // The station's own data names no area, so it gets the one asked for.
    QCOMPARE(station.AreaID, u"a1"_s);
    QCOMPARE(station.station.Identifier, u"G7"_s);
    QCOMPARE(station.station.UnLockCard, u"U"_s);
    QCOMPARE(station.station.MapLevel, 14); // unless told

    client.platform.reply(
        "GETPuMapGasStation",
        {.document = "<AuthMode>3</AuthMode><Identifier>G7</Identifier><Identifier>G8</Identifier>"});
    const auto assignment = GetPuMapGasStation(*client.instance, client.channel);
    QCOMPARE(assignment->mode, UnsealMode::AtStations);
    QCOMPARE(assignment->stations, std::vector({u"G7"_s, u"G8"_s}));
    client.platform.reply("SETPuMapGasStation", {.document = ""});
    // What was read is sent back unchanged, so the document below must repeat the mode and the
    // stations in their order. AuthMode 3 is AtStations both ways.
    QCOMPARE(SetPuMapGasStation(*client.instance, client.channel, *assignment), KestriloResult::Ok);
    const QByteArray document = client.platform.received("SETPuMapGasStation").at(0).bytes;
    QVERIFY(
        document.endsWith("<POST command=\"SETPuMapGasStation\"><DomainID>d1</DomainID><AuthMode>3</AuthMode>"
                          "<PUID>4403000101000000000000000001</PUID><Identifier>G7</Identifier>"
                          "<Identifier>G8</Identifier></POST>"));
}

void ServicesTest::alarmRowsByType()
{
    Client client;
    // Hex text of 26 bytes: four zeros, the letters K1 with 14 zeros after them, the number 2 with
    // its lowest byte first, and two bytes for one lock.
    const QByteArray state =
        QByteArray(8, '0') + QByteArray("K1").toHex() + QByteArray(28, '0') + "02000000" + "1102";
    const auto row = [](int type, const QByteArray& elements) {
        return "<AlarmEventLog><PUID>p</PUID><AlarmType>" + QByteArray::number(type) + "</AlarmType>" +
               elements + "</AlarmEventLog>";
    };
    // Six rows are sent for a page of five, so the last one has to be dropped.
    client.platform.reply(
        "QueryAlarmEventLog",
        {.document =
             "<Num>900</Num><SessionID>12</SessionID>" +
             row(7, "<AlarmSubType>1</AlarmSubType><ELState>nonsense</ELState>") +
             row(7, "<AlarmSubType>1</AlarmSubType><ELState>" + state + "</ELState>") +
             row(30,
                 "<PUID1>a</PUID1><PUName1>A</PUName1><Latitude1>22</Latitude1><Longitude1>114</Longitude1>"
                 "<PUID2>b</PUID2><PUName2>B</PUName2><Latitude2>0</Latitude2><Longitude2>0</Longitude2>") +
             row(100, "<IsLogin>1</IsLogin><PUIpAddr>10.0.0.1</PUIpAddr>") +
             row(4, "<ParkTime>12</ParkTime><Status>A</Status><Latitude>nan</Latitude>") + row(4, "")});
    const auto answer = QueryCenterAlarmLog(*client.instance, {}, {5, 0});
    QVERIFY(answer);
    QCOMPARE(answer->SessionID, 12);
    const auto& rows = answer->rows;
    QCOMPARE(rows.size(), 5); // as many as asked for, whatever "Num" says
    // A lock state that cannot be read leaves the default and does not cost the row.
    QCOMPARE(rows[0].lock.state, 0);
    QCOMPARE(rows[1].lock.identification, u"K1"_s);
    QCOMPARE(rows[1].lock.state, 2);
    QCOMPARE(rows[1].lock.locks[0].type, 1);
    QCOMPARE(rows[1].lock.locks[0].state, 2);
    QCOMPARE(rows[2].vehicles[1].PUName, u"B"_s);
    // Latitude and longitude 0 are no position, so the second vehicle is marked V; the first, with
    // 22 and 114, is A.
    QCOMPARE(rows[2].vehicles[1].position.Status, 'V');
    QCOMPARE(rows[2].position.Status, 'A');
    // For a row about two vehicles PUID1 goes before the plain PUID, which is p in each row.
    QCOMPARE(rows[2].PUID.text(), u"a"_s);
    // This row of type 100 brings no subtype of its own; IsLogin takes its place.
    QCOMPARE(rows[3].AlarmSubType, 1);
    QCOMPARE(rows[4].ParkTime, 12);
    // The row claims A, but its latitude is not a number and there is no longitude, so V is
    // expected.
    QCOMPARE(rows[4].position.Status, 'V');
}

void ServicesTest::serversAndVersions()
{
    Client client;
    client.platform.reply("MapServerListReq",
                          {.document = "<MapServer><MapIP>10.0.0.2</MapIP><MapPort>80</MapPort>"
                                       "<MapParam>113.7,22.4,114.7,22.9</MapParam></MapServer><MapServer/>"});
    const auto maps = MapServerList(*client.instance);
    QCOMPARE(maps->size(), 2);
    QCOMPARE(maps->front().lat2, 22.9);
    client.platform.reply("QueryCMUVersion", {.code = 1});
    // Code 1 means Refused here, while the device list turns the same code into Failed.
    QCOMPARE(GetCMUVersionInfo(*client.instance).result, KestriloResult::Refused);
    client.platform.reply(
        "VodServerQueryReq",
        {.document = "<Num>1</Num><VodServer><VodServerPort>9100</VodServerPort></VodServer>"});
    // The port returned is one above the port in the answer, 9101 for 9100.
    QCOMPARE(VodServerQuery(*client.instance, client.channel)->at(0).VodServerPort, 9101);
    client.platform.reply("QueryGuidRemark", {.document = "<Remark>Driver:Li\nPhone:1</Remark>"});
    // A bare line feed in the remark comes out as carriage return and line feed.
    QCOMPARE(*QueryGuidRemark(*client.instance, client.channel), u"Driver:Li\r\nPhone:1"_s);
}

void ServicesTest::thePlatformAnswersEverything()
{
    Client client(u"admin"_s);
    LibInstance& instance = *client.instance;
    SetCmdTimeOut(instance, 10s); // the platform makes up its past when first asked
    const VideoRequest device = lockedVehicle(client);
    VideoRequest camera = device;
    camera.GUID = device.PUID.channel("001");
    const QDateTime now = QDateTime::currentDateTimeUtc(), yesterday = now.addDays(-1);

    const auto root = GetDeviceList(instance);
    QVERIFY(root && root->size() > 1);
    // Twenty ids go into one request, as silenceHidesFewPositions shows with 100 in five, so 45
    // need three and the answers are put together again. An id that is repeated gets a position
    // each time.
    const auto positions = GetEndGpsInfo(instance, std::vector<DeviceId>(45, device.PUID));
    QVERIFY(positions && positions->size() == 45 && positions->back().lng > 70);
    QVERIFY(QueryGuidRemark(instance, device)->contains(u"\r\n"_s));
    QCOMPARE(*GetFtpIP(instance, device), u"127.0.0.1"_s);
    QVERIFY(!QueryMduInfo(instance)->empty() && !QueryMsuInfo(instance)->empty());
    QVERIFY(!GetCMUVersionInfo(instance)->isEmpty());
    QCOMPARE(MapServerList(instance)->at(0).CMUIP, u"127.0.0.1"_s);
    QVERIFY(!QueryGPSSpecialityInfo(instance, SpecialityKind::Enclosures)->enclosures.empty());
    QVERIFY(!QueryGPSSpecialityInfo(instance, SpecialityKind::PreLines)->preLines.empty());
    QVERIFY(!GetGasStationList(instance)->empty());
    QVERIFY(!QueryGasStationTime(instance)->isEmpty());
    const StationAssignment assignment{UnsealMode::AtStations, {u"G1"_s}};
    QCOMPARE(SetPuMapGasStation(instance, device, assignment), KestriloResult::Ok);
    QCOMPARE(GetPuMapGasStation(instance, device)->mode, UnsealMode::AtStations);
    QVERIFY(!VodServerQuery(instance, camera)->empty());
    QVERIFY(!QueryCUUserInfo(instance, client.login.DomainID, 1, {})->empty());
    QVERIFY(!QueryCenterLoginLog(instance, {}, yesterday, now, 1, {})->empty());
    QVERIFY(!QueryCenterActionLog(instance, {yesterday, now, {}, TouchType::All, 0, 0}, {})->empty());
    const auto alarms = QueryCenterAlarmLog(instance, {yesterday, now, -1, {}, {}, {}, {}}, {20, 0});
    QCOMPARE(alarms->rows.size(), 20);
    QVERIFY(!alarms->rows.front().AlarmTime.isEmpty());

    const auto files =
        QueryGuFileLists(instance, camera, FileListKind::Files, 7, yesterday.addDays(-1), yesterday);
    QVERIFY(files && files->size() > 10);
    QVERIFY(files->front().start < files->front().end);
    QCOMPARE(RemoteRetCapPic(instance, {}, camera), KestriloResult::Ok);

    // The braces clear the selection, so only lock 1 takes part in the commands.
    LockSelection locks{};
    locks[1] = true;
    QCOMPARE(SetValueLock(instance, device, locks), KestriloResult::Ok);
    QCOMPARE(QueryRealTimeLockState(instance, device)->state.locks[1].state, 1);
    // Despite its name this is a command that changes the locks: after SetValueLock lock 1 is in
    // state 1, after GetValueLock in state 2.
    QCOMPARE(GetValueLock(instance, device, locks), KestriloResult::Ok);
    QCOMPARE(QueryRealTimeLockState(instance, device)->state.locks[1].state, 2);
    // The set is read first and written back with entry 5 changed, since the call takes a set and
    // not a single entry.
    ELockSet set = *GetElectronicLockID(instance, device);
    set[5] = {5, true, u"B20006"_s};
    QCOMPARE(SetElectronicLockID(instance, device, set), KestriloResult::Ok);
    QCOMPARE(SearchElectronicLockID(instance, device)->at(5).LockId, u"B20006"_s);
}

void ServicesTest::devicesAreReachedThroughTheirDomain_data()
{
    QTest::addColumn<int>("domainType");
    QTest::addColumn<QByteArray>("gateway");
    // How the gateway is named depends on the domain type: NULL for 0, the address from the route
    // query for 1, nothing for 2. The route's port 7000 is sent as 7001.
    QTest::newRow("own") << 0 << QByteArray("CSGIP=NULL&CSGPORT=0&");
    QTest::newRow("gateway") << 1 << QByteArray("CSGIP=10.0.0.8&CSGPORT=7001&");
    QTest::newRow("other platform") << 2 << QByteArray("CSGIP=&CSGPORT=0&");
}

void ServicesTest::devicesAreReachedThroughTheirDomain()
{
    QFETCH(int, domainType);
    QFETCH(QByteArray, gateway);
    Client client;
    client.channel.DomainType = domainType;
    client.platform.reply("QueryCSGRoute", {.document = "<CSGIP>10.0.0.8</CSGIP><CSGPORT>7000</CSGPORT>"}, 1);
    client.platform.reply("GetELockSet", {.document = "<CH Num=\"0\"/>"});
    QVERIFY(GetElectronicLockID(*client.instance, client.channel));
    const QByteArray request = client.platform.received("GetELockSet").at(0).bytes;
    QVERIFY(request.startsWith("GET /GetELockSet?CUID=operator&" + gateway +
                               "PUID=4403000101000000000000000001&DomainID=d1 HTTP/1.0\r\nSeq:"));
    if (domainType == 1) {
        // The route is asked for again with the next command. When that fails, the command ends as
        // NoGatewayRoute, which tells it from a device that did not answer.
        client.platform.reply("QueryCSGRoute", {.code = 5});
        QCOMPARE(SetValueLock(*client.instance, client.channel, {}), KestriloResult::NoGatewayRoute);
    }
}

void ServicesTest::deviceCommandsRunSideBySide()
{
    Client client;
    const VideoRequest device = lockedVehicle(client);
    // 500 ms for each of ten commands make 5000 ms in a row; staying below that shows that they
    // overlapped.
    client.platform.reply("GetELockState", {.delay = 500ms});
    QElapsedTimer timer;
    timer.start();
    std::vector<std::future<bool>> commands;
    for (int i = 0; i < 10; ++i) {
        // With launch::async each call gets a thread; a deferred one would run only in get, one
        // after the other. The futures wait in their destructors, so client outlives the threads
        // even when a check returns early.
        commands.push_back(std::async(
            std::launch::async, [&] { return bool(QueryRealTimeLockState(*client.instance, device)); }));
    }
    for (auto& command : commands)
        QVERIFY(command.get());
    QVERIFY(timer.elapsed() < 5000); // which they take one after another
}

void ServicesTest::nobodyCommandsDevicesUnseen()
{
    Client client;
    const VideoRequest device = lockedVehicle(client);
    client.platform.reply("LkCtrlCMDLock", {.code = 1}, 1);
    QCOMPARE(SetValueLock(*client.instance, device, {}), KestriloResult::Failed);
    // When the answer breaks off, the command was sent but its outcome is unknown, hence a result
    // other than the Failed of a plain refusal.
    client.platform.reply("LkCtrlCMDLock", {.cutAfter = 30}, 1);
    QCOMPARE(SetValueLock(*client.instance, device, {}), KestriloResult::NoDeviceAnswer);

    RequestLogout(*client.instance);
    QCOMPARE(SetValueLock(*client.instance, device, {}), KestriloResult::Failed);
    QCOMPARE(GetElectronicLockID(*client.instance, device).result, KestriloResult::Failed);
    QCOMPARE(DomeControl(*client.instance, {device, u"ControlPTZ"_s, 5, u"TU"_s, u"0"_s}),
             KestriloResult::Failed);
    // These two are from before the sign-out; the calls after it failed without sending anything.
    QCOMPARE(client.platform.received("LkCtrlCMDLock").size(), 2);
    QVERIFY(client.platform.received("ControlPTZ").empty());
}

void ServicesTest::movementsNeedNoAnswer()
{
    Client client;
    client.channel.DomainType = 2; // cameras name no gateway there, unlike all other commands
    QCOMPARE(DomeControl(*client.instance, {client.channel, u"ControlPTZ"_s, 5, u"TU"_s, u"0"_s}),
             KestriloResult::Ok);
    QCOMPARE(DomeControl(*client.instance, {client.channel, u"SetPresetPTZ"_s, 5, {}, u"12"_s}),
             KestriloResult::Ok);
    QCOMPARE(DomeControl(*client.instance, {client.channel, u"GOTO_PRESET"_s, 5, {}, u"12"_s}),
             KestriloResult::Failed);
    // The calls return without waiting for an answer, so the requests may arrive later; the check
    // is repeated until the second one is there.
    QTRY_COMPARE(client.platform.received("SetPresetPTZ").size(), 1);
    const QByteArray head =
        "?CUID=operator&CSGIP=NULL&CSGPORT=0&PUID=4403000101000000000000000001&videoId=2&";
    QVERIFY(client.platform.received("ControlPTZ")
                .at(0)
                .bytes.startsWith("GET /ControlPTZ" + head +
                                  "ptzlevel=3&ptzId=2&speed=5&cmd=TU&param=0&guType=1&DomainID=d1 HTTP/1.0"));
    // For a preset the last argument, 12, becomes presetIndex, and the speed 5 is not sent.
    QVERIFY(client.platform.received("SetPresetPTZ")
                .at(0)
                .bytes.startsWith("GET /SetPresetPTZ" + head +
                                  "ptzId=2&presetIndex=12&guType=1&DomainID=d1 HTTP/1.0"));
    // No answer is needed, but a platform that cannot be reached is still reported.
    client.platform.stop();
    QCOMPARE(DomeControl(*client.instance, {client.channel, u"ControlPTZ"_s, 5, u"STOP"_s, u"0"_s}),
             KestriloResult::Failed);
}

void ServicesTest::silenceHidesFewPositions()
{
    Clock::advance(1ms); // threads look at the clock often from now on
    Client client;
    const std::vector<DeviceId> vehicles(100, lockedVehicle(client).PUID); // five requests
    // Leaves the first requests unanswered, as many as silent says, and calls atSilence once for
    // each as it arrives. The call itself runs in another thread, because this one has to watch
    // for requests and move the clock.
    const auto ask = [&](int silent, const std::function<void()>& atSilence) {
        client.platform.reply("GetEndGpsInfo", {.silent = true}, silent);
        // The platform still counts the requests of earlier rounds, so only those beyond this
        // number are new.
        size_t requests = client.platform.received("GetEndGpsInfo").size();
        auto positions =
            std::async(std::launch::async, [&] { return GetEndGpsInfo(*client.instance, vehicles); });
        while (positions.wait_for(1ms) != std::future_status::ready) {
            if (client.platform.received("GetEndGpsInfo").size() > requests) {
                // One request is counted per turn, so that several arriving together are still
                // handled one by one. Once silent is used up, the requests are answered and need
                // no action.
                ++requests;
                if (silent-- > 0)
                    atSilence();
            }
        }
        return positions.get();
    };
    // Moves the clock on past the wait for an answer, so the test need not sit through it.
    const auto waitInVain = [] { Clock::advance(2s); };
    // One unanswered request costs its 20 vehicles and no more: 100 - 20 = 80. The call still
    // succeeds.
    QCOMPARE(ask(1, waitInVain)->size(), 80);
    const size_t before = client.platform.received("GetEndGpsInfo").size();
    QCOMPARE(ask(INT_MAX, waitInVain).result, KestriloResult::NoAnswer);
    QCOMPARE(client.platform.received("GetEndGpsInfo").size(), before + 3); // enough to know
    // Cancelling gives up the whole call, not just the request that waits: one was sent, and the
    // other four never were.
    QCOMPARE(ask(1, [&] { CancelWaitting(*client.instance); }).result, KestriloResult::NoAnswer);
    QCOMPARE(client.platform.received("GetEndGpsInfo").size(), before + 4);
}

QTEST_GUILESS_MAIN(ServicesTest)
#include "tst_services.moc"
