#include "tests/demo/office.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// What a vehicle's terminal is told: among others, an alarm above 30 km/h for a second.
QByteArray terminalForm(const Office& office, int vehicle)
{
    return "CUID=admin&PUID=" + office.id(vehicle) +
           "&MaxSpeed=30.00&MaxSpeedSecond=1&MaxSpeedPromptContent=a%26b%3D1&CarNumber=%E5%B2%ADA"
           "&Pulse=600000&TireMinute=0&TireRestMinute=0&RecordCarNumber=1&PreviewCarNumber=0&RecordGps=1"
           "&DelayTime=12&SpeedSource=0&ScramAcceleration=0&TireAlarmFrequencyMinute=0&OverParkTimeMinute=0"
           "&GpsUpdataTime=5&LockStateUpdatetime=9&ParkPeriod_StartHour=01020304"
           "&ParkPeriod_StartMin=00000000&ParkPeriod_EndHour=05060708&ParkPeriod_EndMin=3b000000"
           "&RecordLockState=1";
}
} // namespace

/// What devices are told to be, and to do. The documents stand here as docs/protocol.md has them.
class DeviceSettingsTest : public Test
{
    Q_OBJECT

private slots:
    void keepsWhatItIsTold();
    void refusesWhatIsWrong_data();
    void refusesWhatIsWrong();
    void asksForTheRight();
    void devicesDiffer();
    void restoresGroups();
    void vehicleTerminalsAreSetByForm();
    void speedLimitsRaiseAlarms();
    void locksHavePlaces();
    void goesOffLineAndReturns();
    void reportsHaveFixedPlaces();
};

void DeviceSettingsTest::keepsWhatItIsTold()
{
    Office office;
    const QByteArray other = office.get(4, "GetColorSet");
    QCOMPARE(
        office.get(0, "GetColorSet", "&ChannelMask=4"),
        "<result code=\"0\">OK</result><CH Num=\"1\"><videoId Id=\"2\"><Brightness>28</Brightness>"
        "<Chroma>31</Chroma><contrast>24</contrast><saturation>31</saturation></videoId></CH></response>");
    QVERIFY(office
                .set(0, "SetColorSet",
                     "<CH Num=\"1\"><videoId Id=\"2\"><Brightness>50</Brightness><Chroma>31</Chroma>"
                     "<contrast>24</contrast><saturation>0</saturation></videoId></CH>")
                .contains("code=\"0\">OK<"));
    office.admin.login("admin");
    const QByteArray all = office.get(0, "GetColorSet");
    QVERIFY(all.contains("<videoId Id=\"1\"><Brightness>28<"));
    QVERIFY(all.contains("<videoId Id=\"2\"><Brightness>50<"));
    QCOMPARE(office.get(4, "GetColorSet"), other);

    const QByteArray network = "<NetworkMode>2</NetworkMode><UseUPNP>1</UseUPNP><Port>8001</Port><WebPort>81"
                               "</WebPort><PPPOEuser>a&amp;b</PPPOEuser><Password>&lt;车&gt;</Password><APN/>"
                               "<DialCode/><WirelessUser/><WirelessPwd/><RouterName/><RouterPwd/>"
                               "<IPAddr>10.1.2.3</IPAddr><NetMask>255.255.0.0</NetMask><GateWay>10.1.0.1"
                               "</GateWay><Dns1>10.1.0.2</Dns1><Dns2>0.0.0.0</Dns2>";
    QVERIFY(office.set(0, "SetNetworkSet", network).contains(">OK<"));
    const QByteArray told = office.get(0, "GetNetworkSet");
    QVERIFY(told.contains("<PPPOEuser>a&amp;b</PPPOEuser><Password>&lt;车&gt;</Password>"));
    QVERIFY(told.contains("<NetworkModeMask>31</NetworkModeMask>"));
    QVERIFY(office.get(0, "GetSystemBaseInfo").contains("<IpAddr>10.1.2.3</IpAddr>"));
    // An old recorder does not know what it was not asked to keep.
    QVERIFY(office.set(6, "SetNetworkSet", network).contains(">OK<"));
    QVERIFY(!office.get(6, "GetNetworkSet").contains("APN"));
}

void DeviceSettingsTest::refusesWhatIsWrong_data()
{
    QTest::addColumn<QByteArray>("parameters");
    QTest::addColumn<QByteArray>("why");

    const QByteArray right = "<Position>1</Position><Preview>1</Preview><ChnName>门</ChnName></videoId></CH>";
    const QByteArray times = "<PreviewTimeSet>1</PreviewTimeSet><RecordTimeSet>0</RecordTimeSet>";
    QTest::newRow("order") << QByteArray("<RecordTimeSet>0</RecordTimeSet><PreviewTimeSet>1</PreviewTimeSet>")
                           << QByteArray("PreviewTimeSet comes here");
    QTest::newRow("no cameras") << times << QByteArray("CH is missing");
    QTest::newRow("count") << times + "<CH Num=\"2\"><videoId Id=\"1\">" + right << QByteArray("Num is not");
    QTest::newRow("unknown camera") << times + "<CH Num=\"1\"><videoId Id=\"9\">" + right
                                    << QByteArray("has no number");
    QTest::newRow("value")
        << times + "<CH Num=\"1\"><videoId Id=\"1\"><Position>-1</Position><Preview>1</Preview>"
                   "<ChnName/></videoId></CH>"
        << QByteArray("no number from 0");
    QTest::newRow("more") << times + "<CH Num=\"1\"><videoId Id=\"1\">" + right + "<Position>1</Position>"
                          << QByteArray("too many");
    QTest::newRow("no document") << QByteArray("<") << QByteArray("POST");
}

void DeviceSettingsTest::refusesWhatIsWrong()
{
    Office office;
    QFETCH(const QByteArray, parameters);
    QFETCH(const QByteArray, why);
    const QByteArray before = office.get(0, "GetOsdSet");
    const QByteArray answer = office.set(0, "SetOsdSet", parameters);
    QVERIFY(answer.contains("code=\"1\""));
    QVERIFY2(answer.contains(why), answer);
    QCOMPARE(office.get(0, "GetOsdSet"), before);
}

void DeviceSettingsTest::asksForTheRight()
{
    Office office;
    const QByteArray overwrite = "<OverWrite>0</OverWrite>";
    QVERIFY(office.get(0, "GetHddSet", {}, "operator").contains("<OverWrite>1<"));
    QVERIFY(office.get(0, "GetHddSet", {}, "guest").contains("code=\"4\""));
    QVERIFY(office.set(0, "SetHddSet", overwrite, "operator").contains("code=\"4\""));
    QVERIFY(office.get(0, "GetHddSet").contains("<OverWrite>1<"));
    QVERIFY(office.set(0, "SetHddSet", overwrite).contains(">OK<"));
    QVERIFY(office.get(0, "GetHddSet").contains("<OverWrite>0<"));
    QVERIFY(office.get(0, "PUReboot", {}, "guest").contains("code=\"4\""));

    const QByteArray stations =
        "<POST command=\"SETPuMapGasStation\"><AuthMode>1</AuthMode><PUID>" + office.id(0) + "</PUID></POST>";
    QVERIFY(office.oper.post("SETPuMapGasStation", stations).contains("code=\"4\""));
    QVERIFY(office.admin.post("SETPuMapGasStation", stations).contains(">OK<"));
}

void DeviceSettingsTest::devicesDiffer()
{
    Office office;
    QVERIFY(office.get(0, "GetMainStreamSet").contains("<VideoFormat>0<"));
    QVERIFY(office.get(1, "GetMainStreamSet").contains("<VideoFormat>1<"));
    QVERIFY(office.get(1, "GetHddSet", "&ChannelMask=2").contains("<CH Num=\"3\"><videoId Id=\"0\">"));
    // Camera 3 is missing; the device has inputs that no camera has a number for.
    QVERIFY(office.get(8, "GetRecordSet", "&ChannelMask=30").contains("<CH Num=\"3\">"));
    QVERIFY(office.get(8, "GetRecordSet", "&ChannelMask=8").contains("<CH Num=\"0\">"));
    QVERIFY(office.get(8, "GetIOAlarmSet", "&ChannelMask=131070").contains("<CH Num=\"16\">"));
}

void DeviceSettingsTest::restoresGroups()
{
    Office office;
    const auto restore = [&office](const QByteArray& flags) {
        const QByteArrayList names = {"Display", "Record", "Network", "Alarm", "Device", "System", "Advance"};
        QByteArray parameters;
        for (qsizetype i = 0; i < names.size(); ++i)
            parameters += '<' + names[i] + "Set_flag>" + flags[i] + "</" + names[i] + "Set_flag>";
        return office.set(0, "SetDefaultSet", parameters, "admin", "SetMaintainSet");
    };
    QVERIFY(office.set(0, "SetHddSet", "<OverWrite>5</OverWrite>").contains(">OK<"));
    QVERIFY(restore("1000000").contains(">OK<"));
    QVERIFY(office.get(0, "GetOsdSet").contains("<ChnName>CH1</ChnName>"));
    QVERIFY(office.get(0, "GetHddSet").contains("<OverWrite>5<"));
    QVERIFY(restore("0000100").contains(">OK<"));
    QVERIFY(office.get(0, "GetHddSet").contains("<OverWrite>1<"));
}

void DeviceSettingsTest::vehicleTerminalsAreSetByForm()
{
    Office office;
    const QByteArray form = terminalForm(office, 0);
    QVERIFY(office.admin.post("SetCarFunSet", form).contains(">OK<"));
    const QByteArray told =
        office.admin.ask("GetCarFunSet?CUID=admin&PUID=" + office.id(0) + "&DomainID=4499000000");
    for (const char* part : {"<MaxSpeed>30.00<", ">a&amp;b=1<", "<CarNumber>岭A<", "<DelayTime>12<",
                             "<ParkPeriod_EndMin>3b000000<"})
        QVERIFY2(told.contains(part), part);
    QVERIFY(office.oper.post("SetCarFunSet", form).contains("code=\"4\""));
    QVERIFY(office.admin.post("SetCarFunSet", QByteArray(form).replace("DelayTime=12", "DelayTime=13"))
                .contains("no number from 0 to 12"));
}

void DeviceSettingsTest::speedLimitsRaiseAlarms()
{
    Office office({.vehicles = 80, .lively = true});
    PlainClient alarms(office.platform);
    alarms.login("admin");
    alarms.ask("SubNotifyInfo?User=admin&AlarmType=1");
    QByteArrayList slow;
    for (int vehicle = 0; vehicle < 80; vehicle += 4) { // those that don't rest at night
        slow.append(office.id(vehicle));
        QVERIFY(office.admin.post("SetCarFunSet", terminalForm(office, vehicle)).contains(">OK<"));
    }
    // Now and then somebody drives too fast for the road; hardly ever that many in five minutes. At some
    // hours it takes four until enough are on their way.
    const QDeadlineTimer end(5min);
    QSet<QByteArray> caught;
    while (caught.size() < 5) {
        const QByteArray push = alarms.receive();
        QVERIFY(!push.isEmpty() && !end.hasExpired());
        alarms.send("HTTP/1.0 200 OK\r\nSeq:7\r\n\r\n"); // else the platform soon ends the session
        const QByteArray id = push.mid(push.indexOf("<PUID>") + 6, 28);
        if (push.contains("<AlarmType>1537<") && push.contains("<IsBegin>1<") && slow.contains(id))
            caught.insert(id);
    }
}

void DeviceSettingsTest::locksHavePlaces()
{
    Office office({.tankers = true});
    const auto place = [](int number, const QByteArray& id) {
        return "<videoId Id=\"" + QByteArray::number(number) + "\"><LockFlag>1</LockFlag><LockId>" + id +
               "</LockId></videoId>";
    };
    const QByteArray moved = "<CH Num=\"2\">" + place(7, "A10002") + place(0, "A10004") + "</CH>";
    QVERIFY(office.set(0, "SetELockSet", moved, "operator").contains("code=\"4\""));
    QVERIFY(office.get(0, "GetELockSet").contains(place(1, "A10002")));
    QVERIFY(office.set(0, "SetELockSet", moved).contains(">OK<"));
    const QByteArray held = office.get(0, "GetELockSet");
    QVERIFY(held.contains(place(0, "A10004")) && held.contains(place(7, "A10002")));
    QVERIFY(!held.contains("B20001") && office.get(0, "SearchELockID").contains("B20001"));
}

void DeviceSettingsTest::goesOffLineAndReturns()
{
    Office office;
    office.admin.ask("SubNotifyInfo?User=admin&AlarmType=1");
    const auto isPushed = [&office](int type) {
        return office.admin.receive().contains("<AlarmType>" + QByteArray::number(type) + "<");
    };
    QVERIFY(office.get(0, "NotifyPULogOut", "&LogOut=1").contains(">OK<"));
    QVERIFY(isPushed(1));
    QVERIFY(
        office.oper.ask("NotifyPuOnline?User=operator&PUID=" + office.id(0) + "&Mode=1").contains(">OK<"));
    QVERIFY(isPushed(0));
    // A restart takes a few seconds.
    QVERIFY(office.get(0, "PUReboot").contains(">OK<"));
    QVERIFY(isPushed(1));
    QVERIFY(isPushed(0));
}

void DeviceSettingsTest::reportsHaveFixedPlaces()
{
    Office office;
    const int depot = int(office.platform.devices().size()) - 1;
    const QByteArray notes = office.get(depot, "GetScoutNotes", "&videoId=0&queryDate=2026-12-04&guType=0");
    QVERIFY2(notes.contains("<content>2026-12-04 08:00:00 2026-12-04 00:00:00 4; 2026-12-04 14:00:00 "),
             notes);
    const QByteArray points = office.get(depot, "GetPatrolStatus", "&videoId=0&nSelected=0&guType=0");
    const QString first = QString::fromUtf8(points.mid(points.indexOf("<content>") + 9)).section(u';', 0, 0);
    QCOMPARE(first.size(), 65);
    QVERIFY(u"567"_s.contains(first[43]));
    QVERIFY(PlainClient(office.platform, 1)
                .ask("GetAIRule?CUID=operator&CSGIP=NULL&CSGPORT=0&GUID=" + office.id(0) +
                     "001&DomainID=4499000000")
                .contains("AIType=\"TriWire\" x1="));
}

QTEST_MAIN(DeviceSettingsTest)
#include "tst_device_settings.moc"
