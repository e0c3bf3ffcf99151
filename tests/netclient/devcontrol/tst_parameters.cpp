#include <future>

#include "demo/demo_platform.h"
#include "netclient/devcontrol/alarm_param.h"
#include "netclient/devcontrol/car_param.h"
#include "netclient/devcontrol/device_param.h"
#include "netclient/devcontrol/display_param.h"
#include "netclient/devcontrol/measurement.h"
#include "netclient/devcontrol/network_param.h"
#include "netclient/devcontrol/stream_param.h"
#include "support/base/time.h"
#include "support/base/xml.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Result = KestriloResult;

VideoRequest device(const QString& end = u"01"_s)
{
    VideoRequest request;
    request.DomainID = u"d1"_s;
    request.PUID = DeviceId(u"44030001010000000000000000"_s + end);
    request.GUID = request.PUID.channel("102");
    request.GUName = u"后门"_s;
    return request;
}

/// Cameras 1 and 3; 2 is missing.
const std::vector<int> cameras{1, 3};

std::unique_ptr<LibInstance> signIn(const DemoPlatform& platform)
{
    auto instance = InitilLibInstance();
    const QString password = QString::fromLatin1(DemoPlatform::Password);
    if (!RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, password).signedIn)
        qWarning("not signed in");
    return instance;
}

/// Reads settings, sends them back as they are, and tells how both went.
using RoundTrip = std::function<std::pair<Result, Result>(LibInstance&)>;
template <typename Get, typename Set, typename... Channels>
RoundTrip roundTrip(Get get, Set set, Channels... channels)
{
    return [=](LibInstance& instance) {
        const auto answer = get(instance, device(), channels...);
        return std::pair(answer.result, answer ? set(instance, device(), *answer) : Result::Failed);
    };
}

QByteArray outputs(int count)
{
    QByteArray text;
    for (int i = 0; i < count; ++i)
        text += "<ARRAY Id=\"" + QByteArray::number(i) + "\">" + (i % 3 ? "0" : "1") + "</ARRAY>";
    return "<AlarmOutManager>" + text + "</AlarmOutManager>";
}
} // namespace

class ParametersTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Clock::advance(1ms); } // threads look at the clock often from now on
    void settingsGoBackAsTheyCame_data();
    void settingsGoBackAsTheyCame();
    void vehicleSettingsGoBackAsTheyCame();
    void badAnswersAreNoSettings_data();
    void badAnswersAreNoSettings();
    void devicesTellWhatTheyHave();
    void oneRequestToADeviceAtATime();
    void measurementsAndPatrols();

private:
    const Home home;
};

void ParametersTest::settingsGoBackAsTheyCame_data()
{
    QTest::addColumn<QByteArray>("query");    ///< of the Get, between the gateway and the domain
    QTest::addColumn<QByteArray>("answer");   ///< what the device has
    QTest::addColumn<QByteArray>("path");     ///< of the Set
    QTest::addColumn<QByteArray>("command");  ///< in its document
    QTest::addColumn<QByteArray>("expected"); ///< its parameters
    QTest::addColumn<RoundTrip>("settings");
    QTest::addColumn<Result>("silent");
    const auto row = [](const char* get, const QByteArray& query, const QByteArray& answer,
                        const QByteArray& set, const QByteArray& expected, RoundTrip settings,
                        Result silent) {
        const QList<QByteArray> names = set.split(' '); // the path and, if it differs, the command
        QTest::newRow(get) << query << answer << names.front() << names.back() << expected
                           << std::move(settings) << silent;
    };
    constexpr Result told = Result::NoDeviceAnswer;
    constexpr Result untold = Result::Failed;
    const QByteArray id = "PUID=4403000101000000000000000001";
    const QByteArray older = id + "&ChannelMask=10";
    const QByteArray newer = "ChannelMask=10&" + id;

    const QByteArray network =
        "<NetworkMode>2</NetworkMode><UseUPNP>1</UseUPNP><Port>9000</Port><WebPort>80</WebPort>"
        "<PPPOEuser>车队</PPPOEuser><Password>p&amp;1</Password><APN>apn</APN><DialCode>*99#</DialCode>"
        "<WirelessUser>u</WirelessUser><WirelessPwd>w</WirelessPwd><RouterName>r</RouterName>"
        "<RouterPwd>q</RouterPwd><IPAddr>10.0.0.8</IPAddr><NetMask>255.255.255.0</NetMask>"
        "<GateWay>10.0.0.1</GateWay><Dns1>8.8.4.4</Dns1><Dns2>1.1.1.1</Dns2>";
    row("GetNetworkSet", id,
        "<NetworkModeMask>13</NetworkModeMask><WirelessIPaddr>100.1.2.3</WirelessIPaddr>" + network,
        "SetNetworkSet", network, roundTrip(&GetNetworkParam, &SetNetworkParam), told);
    const QByteArray email =
        "<SMTP>s</SMTP><SendEmail>a@b</SendEmail><SendEmailPW>p</SendEmailPW><RecvEmail>c@d</RecvEmail>"
        "<Port>465</Port><EmailSwitch>1</EmailSwitch><SSLSwitch>2</SSLSwitch><intervaltime>3</intervaltime>";
    row("GetEmailSet", id, email, "SetEmailSet", email, roundTrip(&GetEmailParam, &SetEmailParam), untold);
    const QByteArray mobile =
        "<MobileUserName>u</MobileUserName><MobileUserPwd>p</MobileUserPwd><MobilePort>7000</MobilePort>";
    row("GetMobileSet", id, mobile, "SetMobileSet", mobile, roundTrip(&GetMobileParam, &SetMobileParam),
        untold);
    const QByteArray platform =
        "<PuID>1</PuID><PlatformAddr>a</PlatformAddr><PlatformPort>2</PlatformPort>"
        "<PlatformEnable>3</PlatformEnable><PlatformSelect>4</PlatformSelect><MediaConType>5</MediaConType>"
        "<CompressFlag>6</CompressFlag>";
    row("GetPlatformSet", id, platform, "SetPlatformSet", platform,
        roundTrip(&GetPlatformParam, &SetPlatformParam), untold);
    const QByteArray ddns =
        "<HostName>a-host-name-that-is-longer-than-the-field-of-a-page</HostName><UserName>u</UserName>"
        "<UserPW>p</UserPW><DDNSUseFlag>7</DDNSUseFlag><ServerAddr>4</ServerAddr><UseDDNS>1</UseDDNS>";
    row("GetDDNSSet", id, ddns, "SetDDNSSet", ddns, roundTrip(&GetDDNS, &SetDDNS), untold);
    const auto card = [](int number, const char* cardId, const char* locks) {
        return "<videoId Id=\"" + QByteArray::number(number) + "\"><ICCardID>" + cardId +
               "</ICCardID><ICCardLockList>" + locks + "</ICCardLockList></videoId>";
    };
    const QByteArray cards = "<CH Num=\"5\">" + card(0, "11", "101") + card(1, "", "") + card(2, "13", "1") +
                             card(3, "", "") + card(4, "15", "011");
    row("GetICCardSet", "ChannelMask=4095&" + id, cards + card(5, "16", "1") + "</CH>",
        "SetICCardSet SetELockSet", cards + "</CH>", roundTrip(&GetICCard, &SetICCard), untold);

    const QByteArray osd =
        "<PreviewTimeSet>1</PreviewTimeSet><RecordTimeSet>2</RecordTimeSet><CH Num=\"2\"><videoId Id=\"3\">"
        "<Position>4</Position><Preview>1</Preview><ChnName>一个有十二个字的摄像头名称</ChnName></videoId>"
        "<videoId Id=\"1\"><Position>0</Position><Preview>0</Preview><ChnName></ChnName></videoId></CH>";
    row("GetOsdSet", older, osd, "SetOsdSet", osd, roundTrip(&GetOsdParam, &SetOsdParam, cameras), told);
    const auto area = [](int number, const char* x) {
        return "<ARRAY Id=\"" + QByteArray::number(number) + "\"><CoverSwitch>1</CoverSwitch><x>" + x +
               "</x><y>-1</y><w>300</w><h>200</h></ARRAY>";
    };
    const QByteArray unused =
        "<ARRAY Id=\"3\"><CoverSwitch>0</CoverSwitch><x>0</x><y>0</y><w>0</w><h>0</h></ARRAY>";
    const QByteArray cover =
        "<CH Num=\"1\"><videoId Id=\"3\"><VideoCoverSwitch>1</VideoCoverSwitch><VideoCoverArea Num=\"4\">" +
        area(0, "10") + area(1, "20") + area(2, "30");
    row("GetVideoCoverSet", older, cover + "</VideoCoverArea></videoId></CH>", "SetVideoCoverSet",
        cover + unused + "</VideoCoverArea></videoId></CH>",
        roundTrip(&GetVideoCover, &SetVideoCover, cameras), told);

    const QByteArray subStream =
        "<CH Num=\"1\"><videoId Id=\"1\"><SubBitrate>40</SubBitrate><SubVideo>1</SubVideo>"
        "<SubResolution>200</SubResolution><SubFps>30</SubFps><SubAudio>2</SubAudio></videoId></CH>";
    row("GetSubStreamSet", older, subStream, "SetSubStreamSet", subStream,
        roundTrip(&GetSubStreamParam, &SetSubStreamParam, cameras), told);
    const QByteArray mainStream =
        "<CH Num=\"1\"><videoId Id=\"1\"><MainBitrate>21</MainBitrate><MainResolution>-56</MainResolution>"
        "<MainFps>25</MainFps><MainAudio>1</MainAudio></videoId></CH>";
    row("GetMainStreamSet", newer,
        "<DeviceType>18446744073709551615</DeviceType><VideoFormat>1</VideoFormat><TotalFps>120</TotalFps>" +
            mainStream,
        "SetMainStreamSet", mainStream, roundTrip(&GetMainStreamParam, &SetMainStreamParam, cameras), untold);
    const QByteArray record = "<PackTime>3</PackTime><PreRecordTime>2</PreRecordTime><CH Num=\"1\">"
                              "<videoId Id=\"3\"><ChnCloseOrOpen>1</ChnCloseOrOpen></videoId></CH>";
    row("GetRecordSet", newer, record, "SetRecordSet", record,
        roundTrip(&GetRecordParam, &SetRecordParam, cameras), untold);
    const QByteArray hours = "00ffffff" + QByteArray(48, '0') + "8000abcd";
    const QByteArray schedule =
        "<CH Num=\"1\"><videoId Id=\"1\"><NormalHour>" + hours + "</NormalHour><MotionHour>" +
        QByteArray(64, '1') + "</MotionHour><AlarmHour>" + QByteArray(64, '2') +
        "</AlarmHour><IntelligentHour>" + QByteArray(64, '3') + "</IntelligentHour></videoId></CH>";
    row("GetScheduleSet", newer, schedule, "SetScheduleSet", schedule,
        roundTrip(&GetScheduleParam, &SetScheduleParam, cameras), untold);

    const QByteArray motion =
        "<CH Num=\"1\"><videoId Id=\"3\"><Sensitivity>1</Sensitivity><ChnSwitch>2</ChnSwitch>"
        "<RecordDelayTime>3</RecordDelayTime><FullScreen>4</FullScreen><Record>5</Record>"
        "<RecordChannel>4294967295</RecordChannel><BuzzerMooTime>6</BuzzerMooTime>"
        "<ShowMessage>7</ShowMessage><SendEmail>8</SendEmail><AlarmOut>9</AlarmOut>"
        "<AlarmOutTime>10</AlarmOutTime><RegionSetting>0080" +
        QByteArray(60, '0') + "</RegionSetting>";
    row("GetMotionSet", newer,
        "<VideoFormat>1</VideoFormat><AlarmOutNum>4</AlarmOutNum>" + motion + outputs(20) + "</videoId></CH>",
        "SetMotionSet", motion + outputs(4) + "</videoId></CH>",
        roundTrip(&GetMotionParam, &SetMotionParam, cameras), untold);
    const QByteArray input =
        "<CH Num=\"1\"><videoId Id=\"7\"><IoAlarmSet>1</IoAlarmSet><AlarmOut>2</AlarmOut>"
        "<AlarmOutTime>3</AlarmOutTime><BuzzerMooTime>4</BuzzerMooTime><RecordChannel>5</RecordChannel>"
        "<RecordDelayTime>6</RecordDelayTime><ShowMessage>7</ShowMessage><SendEmail>8</SendEmail>"
        "<FullScreen>9</FullScreen><Record>10</Record>";
    row("GetIOAlarmSet", "ChannelMask=131070&" + id,
        "<AlarmInNum>8</AlarmInNum><AlarmOutNum>0</AlarmOutNum>" + input + outputs(2) + "</videoId></CH>",
        "SetIOAlarmSet", input + "<AlarmOutManager></AlarmOutManager></videoId></CH>",
        roundTrip(&GetIOAlarmParam, &SetIOAlarmParam), untold);

    row("GetHddSet", older, "<OverWrite>5</OverWrite><CH><videoId Id=\"0\"/></CH>", "SetHddSet",
        "<OverWrite>5</OverWrite>", roundTrip(&GetHddParam, &SetHddParam, cameras), told);
    const QByteArray ptz =
        "<CH Num=\"1\"><videoId Id=\"3\"><Baudrate>1</Baudrate><Protocol>2</Protocol><StopBit>3</StopBit>"
        "<Check>4</Check><DataBit>5</DataBit><EnablePtzCruise>6</EnablePtzCruise><Number>255</Number>"
        "</videoId></CH>";
    row("GetPTZSet", older, ptz, "SetPTZSet", ptz, roundTrip(&GetPTZParam, &SetPTZParam, cameras), told);
    const QByteArray maintain =
        "<automaintain>1</automaintain><maintainperiod1>2</maintainperiod1>"
        "<maintainperiod2>37</maintainperiod2><time><ARRAY Id=\"0\">23</ARRAY><ARRAY Id=\"1\">59</ARRAY>"
        "<ARRAY Id=\"2\">0</ARRAY><ARRAY Id=\"3\">1</ARRAY>";
    row("GetMaintainSet", id, maintain + "<ARRAY Id=\"4\">9</ARRAY></time>", "SetMaintainSet",
        maintain + "</time>", roundTrip(&GetMaintainParam, &SetMaintainParam), untold);
    const auto event = [](int number) {
        return "<videoId Id=\"" + QByteArray::number(number) +
               "\"><Enable>1</Enable><BuzzerMooTime>2</BuzzerMooTime><ShowMessage>3</ShowMessage>"
               "<SendEmail>4</SendEmail><AlarmOut>5</AlarmOut><AlarmOutTime>6</AlarmOutTime>" +
               outputs(2) + "</videoId>";
    };
    const QByteArray abnormal = "<CH Num=\"2\">" + event(9) + event(4) + "</CH>";
    row("GetAbnormalSet", "ChannelMask=255&" + id, "<AlarmOutNum>2</AlarmOutNum>" + abnormal,
        "SetAbnormalSet", abnormal, roundTrip(&GetAbnormalParam, &SetAbnormalParam), untold);
}

void ParametersTest::settingsGoBackAsTheyCame()
{
    const QByteArray get = QTest::currentDataTag();
    QFETCH(QByteArray, query);
    QFETCH(QByteArray, answer);
    QFETCH(QByteArray, path);
    QFETCH(QByteArray, command);
    QFETCH(QByteArray, expected);
    QFETCH(RoundTrip, settings);
    QFETCH(Result, silent);
    DemoPlatform platform;
    const auto instance = signIn(platform);

    platform.reply(get, {.document = answer}, 1);
    platform.reply(path, {.document = ""}, 1);
    QCOMPARE(settings(*instance), std::pair(Result::Ok, Result::Ok));
    QVERIFY(platform.received(get).front().bytes.startsWith(
        "GET /" + get + "?CUID=operator&CSGIP=NULL&CSGPORT=0&" + query + "&DomainID=d1 HTTP/1.0\r\n"));
    const QByteArray sent = platform.received(path).front().bytes;
    const QByteArray root = "<POST command=\"" + command +
                            "\"><CUID>operator</CUID><PUID>4403000101000000000000000001</PUID><parameters>" +
                            expected + "</parameters></POST>";
    QCOMPARE(writeXmlMessage(*parseXml(sent.sliced(sent.indexOf("\r\n\r\n") + 4))),
             writeXmlMessage(*parseXml(root)));

    platform.reply(get, {.code = 3}, 1);
    QCOMPARE(settings(*instance).first, Result::Failed);
    platform.reply(get, {.document = answer}, 1);
    platform.reply(path, {.code = 3}, 1);
    QCOMPARE(settings(*instance), std::pair(Result::Ok, Result::Failed));
    platform.reply(get, {.cutAfter = 20}, 1);
    QCOMPARE(settings(*instance).first, silent);
}

void ParametersTest::vehicleSettingsGoBackAsTheyCame()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const QByteArray needed =
        "<MaxSpeed>80.5</MaxSpeed><MaxSpeedSecond>10</MaxSpeedSecond><MaxSpeedPromptContent>减速 a&amp;b=c"
        "</MaxSpeedPromptContent><CarNumber>\"\"</CarNumber><Pulse>4</Pulse><TireMinute>5</TireMinute>"
        "<TireRestMinute>6</TireRestMinute><RecordCarNumber>1</RecordCarNumber><PreviewCarNumber>0"
        "</PreviewCarNumber><RecordGps>1</RecordGps><DelayTime>12</DelayTime><SpeedSource>1</SpeedSource>"
        "<ScramAcceleration>7</ScramAcceleration><TireAlarmFrequencyMinute>8</TireAlarmFrequencyMinute>";
    platform.reply("GetCarFunSet",
                   {.document = needed + "<OverParkTimeMinute>9</OverParkTimeMinute>"
                                         "<GpsUpdataTime>10</GpsUpdataTime>"
                                         "<LockStateUpdatetime>11</LockStateUpdatetime>"
                                         "<ParkPeriod_StartHour>160c0000</ParkPeriod_StartHour>"
                                         "<ParkPeriod_StartMin>1e000000</ParkPeriod_StartMin>"
                                         "<ParkPeriod_EndHour>170d0000</ParkPeriod_EndHour>"
                                         "<ParkPeriod_EndMin>3b010000</ParkPeriod_EndMin>"
                                         "<RecordLockState>1</RecordLockState>"});
    const auto terminal = GetCarParam(*instance, device());
    QVERIFY(terminal);
    QVERIFY(
        platform.received("GetCarFunSet")
            .at(0)
            .bytes.startsWith("GET /GetCarFunSet?CUID=operator&PUID=4403000101000000000000000001&DomainID=d1 "
                              "HTTP/1.0\r\n"));
    QCOMPARE(terminal->CarNumber, QString());
    QCOMPARE(terminal->MaxSpeed, 80.5);
    QCOMPARE(terminal->ParkPeriod_StartHour, (std::array<quint8, 4>{22, 12, 0, 0}));

    platform.reply("SetCarFunSet", {.document = ""}, 1);
    QCOMPARE(SetCarParam(*instance, device(), *terminal), Result::Ok);
    const QByteArray sent = platform.received("SetCarFunSet").at(0).bytes;
    QVERIFY(sent.startsWith("POST /SetCarFunSet HTTP/1.0\r\n"));
    QCOMPARE(sent.sliced(sent.indexOf("\r\n\r\n") + 4),
             "CUID=operator&PUID=4403000101000000000000000001&MaxSpeed=80.50&MaxSpeedSecond=10"
             "&MaxSpeedPromptContent=减速 a%26b=c&CarNumber=\"\"&Pulse=4&TireMinute=5&TireRestMinute=6"
             "&RecordCarNumber=1&PreviewCarNumber=0&RecordGps=1&DelayTime=12&SpeedSource=1"
             "&ScramAcceleration=7&TireAlarmFrequencyMinute=8&OverParkTimeMinute=9&GpsUpdataTime=10"
             "&LockStateUpdatetime=11&ParkPeriod_StartHour=160c0000&ParkPeriod_StartMin=1e000000"
             "&ParkPeriod_EndHour=170d0000&ParkPeriod_EndMin=3b010000&RecordLockState=1");

    platform.reply("GetCarFunSet", {.document = QByteArray(needed).replace("80.5", " 80km/h")});
    QCOMPARE(GetCarParam(*instance, device())->MaxSpeed, 80);
    platform.reply("GetCarFunSet", {.document = QByteArray(needed).replace("Pulse", "Other")});
    QCOMPARE(GetCarParam(*instance, device()).result, Result::Failed);
    platform.reply("GetCarFunSet", {.code = 1, .document = needed});
    QCOMPARE(GetCarParam(*instance, device()).result, Result::Failed);
    platform.reply("SetCarFunSet", {.code = 1});
    QCOMPARE(SetCarParam(*instance, device(), *terminal), Result::Failed);
    QCOMPARE(GetCarParam(*instance, {}).result, Result::Failed);
}

void ParametersTest::badAnswersAreNoSettings_data()
{
    QTest::addColumn<QByteArray>("command");
    QTest::addColumn<QByteArray>("answer");
    QTest::addColumn<std::function<Result(LibInstance&)>>("get");
    const auto row = [](const char* name, const char* command, const char* answer, auto get,
                        auto... channels) {
        QTest::newRow(name) << QByteArray(command) << QByteArray(answer)
                            << std::function<Result(LibInstance&)>([=](LibInstance& instance) {
                                   return get(instance, device(), channels...).result;
                               });
    };
    row("one value of eleven is missing", "GetSystemBaseInfo",
        "<PuID/><TvSystem/><DeviceType/><MacAddr/><SoftwareVer/><HardwareVer/><IEVer/><IpAddr/><MobilePort/>"
        "<Port/>",
        &GetSystemBaseInfoParam);
    row("a value of the whole device is missing", "GetOsdSet", "<PreviewTimeSet>1</PreviewTimeSet>",
        &GetOsdParam, cameras);
    row("a number too large", "GetPTZSet", "<CH><videoId Id=\"1\"><Baudrate>256</Baudrate></videoId></CH>",
        &GetPTZParam, cameras);
    row("a number below 0", "GetSubStreamSet", "<CH><videoId Id=\"1\"><SubFps>-1</SubFps></videoId></CH>",
        &GetSubStreamParam, cameras);
    row("no number", "GetSubStreamSet", "<CH><videoId Id=\"1\"><SubFps>x</SubFps></videoId></CH>",
        &GetSubStreamParam, cameras);
    row("no covers", "GetVideoCoverSet", "<CH><videoId Id=\"1\"/></CH>", &GetVideoCover, cameras);
    row("no alarm outputs", "GetMotionSet",
        "<VideoFormat>0</VideoFormat><AlarmOutNum>1</AlarmOutNum><CH><videoId Id=\"1\"/></CH>",
        &GetMotionParam, cameras);
    row("no list", "GetScheduleSet", "", &GetScheduleParam, cameras);
    row("an empty list", "GetScheduleSet", "<CH/>", &GetScheduleParam, cameras);
    row("no rule", "GetAIRule", "<No>1</No>", &GetAIRule);
}

void ParametersTest::badAnswersAreNoSettings()
{
    QFETCH(QByteArray, command);
    QFETCH(QByteArray, answer);
    QFETCH(std::function<Result(LibInstance&)>, get);
    DemoPlatform platform;
    const auto instance = signIn(platform);
    platform.reply(command, {.document = answer});
    QCOMPARE(get(*instance), Result::Failed);
}

void ParametersTest::devicesTellWhatTheyHave()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);

    platform.reply("GetSystemBaseInfo",
                   {.document = "<a><PuID>p</PuID><TvSystem>257</TvSystem></a><DeviceType>d</DeviceType>"
                                "<MacAddr/><SoftwareVer/><HardwareVer/><IEVer/><IpAddr/>"
                                "<MobilePort>none</MobilePort><Port>8080x</Port><WebPort> 80</WebPort>"});
    const auto info = GetSystemBaseInfoParam(*instance, device());
    QCOMPARE(*info, (SystemBaseInfo{u"p"_s, 1, u"d"_s, {}, {}, {}, {}, {}, 0, 8080, 80}));

    // Only cameras that were asked for, and only those that the device told.
    platform.reply("GetOsdSet", {.document = "<PreviewTimeSet>1</PreviewTimeSet><RecordTimeSet>0"
                                             "</RecordTimeSet><CH><videoId Id=\"2\"/><videoId Id=\"3\"/>"
                                             "<videoId Id=\"3\"><Position>4</Position></videoId></CH>"});
    const auto osd = GetOsdParam(*instance, device(), cameras);
    QCOMPARE(osd->channels, (std::vector<VxPlat_SoleOsdSet_t>{{3, 4, 0, {}}}));
    platform.reply("GetOsdSet", {.document = "<PreviewTimeSet>1</PreviewTimeSet><RecordTimeSet>0"
                                             "</RecordTimeSet>"});
    QVERIFY(GetOsdParam(*instance, device(), cameras)->channels.empty());

    // A schedule that ends in the middle of its third day.
    platform.reply("GetScheduleSet", {.document = "<CH><videoId Id=\"1\"><NormalHour>00000001000000020003"
                                                  "</NormalHour></videoId></CH>"});
    QCOMPARE(GetScheduleParam(*instance, device(), cameras)->channels.front().NormalHour,
             (WeekHours{1, 2, 3, 0, 0, 0, 0, 0}));

    QByteArray disks;
    for (int i = 0; i < 20; ++i)
        disks += "<videoId Id=\"" + QByteArray::number(i) + "\"><HddState>2</HddState></videoId>";
    platform.reply("GetHddSet", {.document = "<OverWrite>1</OverWrite><CH>" + disks + "</CH>"});
    const auto hdd = GetHddParam(*instance, device(), cameras);
    QCOMPARE(hdd->disks.size(), size_t(16));
    QCOMPARE(hdd->disks.back(), (VxPlat_SoleHddInfo_t{15, 2, 0, 0, 0}));

    platform.reply("GetAIRule",
                   {.document = "<a><AIRule AIType=\"TriWire\" x1=\"1\" y1=\"2\" x2=\"-3\" x3=\"9\">"
                                "<No>4</No></AIRule></a><AIRule AIType=\"triwire\" x1=\"1\"/>"});
    const auto rules = GetAIRule(*instance, device());
    QCOMPARE(rules->size(), size_t(2));
    QCOMPARE(rules->front(), (AIRuleRecord{4, AIRuleType::TriWire, {{{1, 2}, {-3, 0}}}}));
    QCOMPARE(rules->back(), AIRuleRecord());
    QVERIFY(platform.received("GetAIRule")
                .at(0)
                .bytes.contains("&GUID=4403000101000000000000000001102&DomainID=d1 "));
}

void ParametersTest::oneRequestToADeviceAtATime()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const auto later = [&](auto call) { return std::async(std::launch::async, std::move(call)); };
    for (const char* command : {"GetMobileSet", "SetEmailSet", "SetHddSet"})
        platform.reply(command, {.document = "<MobileUserName/><MobileUserPwd/><MobilePort/>"});

    platform.reply("GetNetworkSet", {.silent = true});
    auto first = later([&] { return GetNetworkParam(*instance, device()).result; });
    QTRY_COMPARE(platform.received("GetNetworkSet").size(), size_t(1));
    auto second = later([&] { return SetEmailParam(*instance, device(), {}); });
    QVERIFY(GetMobileParam(*instance, device(u"02"_s))); // another device isn't held up
    QCOMPARE(platform.received("SetEmailSet").size(), size_t(0));
    Clock::advance(2s);
    QCOMPARE(first.get(), Result::NoDeviceAnswer);
    QCOMPARE(second.get(), Result::Ok);

    // Who waits for a turn can be told not to.
    first = later([&] { return GetNetworkParam(*instance, device()).result; });
    QTRY_COMPARE(platform.received("GetNetworkSet").size(), size_t(2));
    second = later([&] { return SetHddParam(*instance, device(), {}); });
    QVERIFY(GetMobileParam(*instance, device(u"02"_s)));
    RequestLogout(*instance);
    QVERIFY(first.get() != Result::Ok);
    QVERIFY(second.get() != Result::Ok);
    QCOMPARE(platform.received("SetHddSet").size(), size_t(0));
}

void ParametersTest::measurementsAndPatrols()
{
    DemoPlatform platform;
    const auto instance = signIn(platform);
    const QByteArray start = "CUID=operator&CSGIP=NULL&CSGPORT=0&PUID=4403000101000000000000000001&";
    const auto sent = [&](const QByteArray& command) {
        const QByteArray line = platform.received(command).back().bytes.split('\r').front();
        return line.sliced(line.indexOf(start) + start.size());
    };

    platform.reply("GetLatestRemoteMeasure", {.document = ""});
    QCOMPARE(GetLatestRemoteMeasure(*instance, device()), Result::Ok);
    VideoRequest ofOtherPlatform = device();
    ofOtherPlatform.DomainType = 2;
    QCOMPARE(GetLatestRemoteSemaphore(*instance, ofOtherPlatform), Result::Ok);
    QCOMPARE(sent("GetLatestRemoteMeasure"), "GUID=4403000101000000000000000001102&DomainID=d1 HTTP/1.0");
    platform.reply("GetLatestRemoteMeasure", {.document = "25 °C"}, 1); // any answer counts
    QCOMPARE(GetLatestRemoteMeasure(*instance, device()), Result::Ok);
    platform.reply("GetLatestRemoteMeasure", {.cutAfter = 0});
    QCOMPARE(GetLatestRemoteMeasure(*instance, device()), Result::NoAnswer);

    platform.reply("OperateRemoteControl", {.document = ""}, 1);
    QCOMPARE(OperateRemoteControlDevice(*instance, device(), 2), Result::Ok);
    QCOMPARE(sent("OperateRemoteControl"),
             "GUID=4403000101000000000000000001102&bState=2&DomainID=d1 HTTP/1.0");
    platform.reply("OperateRemoteControl", {.code = 4}, 1);
    QCOMPARE(OperateRemoteControlDevice(*instance, device(), 2), Result::Failed);

    platform.reply("GetScoutNotes", {.document = "<content>2026-03-01 07:30:00,2026-03-01 07:29:00,1;\n"
                                                 "2026-03-01 08:30:00,2026-03-01 08:30:00,9;</content>"});
    const auto notes = QueryScoutNodes(*instance, device(), u"2026-03-01"_s);
    QCOMPARE(sent("GetScoutNotes"), "videoId=2&queryDate=2026-03-01&guType=1&DomainID=d1 HTTP/1.0");
    QCOMPARE(*notes, (std::vector<ScoutNote_t>{
                         {u"后门"_s, u"提前巡更"_s, u"2026-03-01 07:30:00"_s, u"2026-03-01 07:29:00"_s},
                         {u"后门"_s, {}, u"2026-03-01 08:30:00"_s, u"2026-03-01 08:30:00"_s}}));

    platform.reply("GetPuLog", {.document = "<parameters><logInfo><channel>2</channel><alarmType>3"
                                            "</alarmType><log_time>2026-03-01 07:30:00</log_time></logInfo>"
                                            "<other/><logInfo><channel>9</channel><alarmType>5</alarmType>"
                                            "<log_time>t</log_time></logInfo></parameters>"});
    const auto log = QueryPuAlarmInfo(*instance, device(), u"a"_s, u"b"_s, 1, 20);
    QCOMPARE(sent("GetPuLog"), "videoId=2&startLogDate=a&endLogDate=b&s_num=1&e_num=20&guType=1&logType=2"
                               "&DomainID=d1 HTTP/1.0");
    QCOMPARE(*log, (std::vector<PuLogEntry_t>{{u"2026-03-01 07:30:00"_s, u"第二通道:发生视频移动告警"_s},
                                              {u"t"_s, {}}}));

    platform.reply("GetPatrolStatus", {.document = "<content>x;07,2026-03-01 07:30:00,2026-03-01 08:30:00,6,"
                                                   "note;</content>"});
    const auto points = QueryScoutStates(*instance, device(), 3);
    QCOMPARE(sent("GetPatrolStatus"), "videoId=2&nSelected=3&guType=1&DomainID=d1 HTTP/1.0");
    QCOMPARE(*points,
             (std::vector<PatrolState_t>{{u"2026-03-01 07:30:00"_s, u"2026-03-01 08:30:00"_s, u"已巡更"_s,
                                          u"note"_s, u"4403000101000000000000000001207"_s}}));
    platform.reply("GetPatrolStatus", {.document = ""});
    QVERIFY(QueryScoutStates(*instance, device(), 3)->empty());
}

QTEST_GUILESS_MAIN(ParametersTest)
#include "tst_parameters.moc"
