#include "netclient/devcontrol/alarm_param.h"
#include "netclient/devcontrol/car_param.h"
#include "netclient/devcontrol/colours.h"
#include "netclient/devcontrol/device_param.h"
#include "netclient/devcontrol/display_param.h"
#include "netclient/devcontrol/network_param.h"
#include "netclient/devcontrol/stream_param.h"
#include "tests/demo/office.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// The client's requests and the platform's devices, which are built apart from each other.
class SettingsOfDevicesTest : public Test
{
    Q_OBJECT

private slots:
    void settingsSentBackChangeNothing_data();
    void settingsSentBackChangeNothing();

private:
    const Home home;
};

void SettingsOfDevicesTest::settingsSentBackChangeNothing_data()
{
    QTest::addColumn<int>("index");
    QTest::newRow("PAL, two disks") << 0;
    QTest::newRow("NTSC, three disks") << 1;
    QTest::newRow("more inputs than cameras") << 2;
    QTest::newRow("second streams") << 3;
    QTest::newRow("without mobile network") << 6;
    QTest::newRow("gap between cameras") << 8;
    QTest::newRow("eight cameras") << 4;
    QTest::newRow("depot") << 12;
}

void SettingsOfDevicesTest::settingsSentBackChangeNothing()
{
    QFETCH(const int, index);
    const Office office;
    const demo::Device& about = office.platform.devices()[size_t(index)];
    auto instance = InitilLibInstance();
    QVERIFY(RequestLogin(*instance, u"127.0.0.1"_s, office.platform.port(), u"admin"_s,
                         QLatin1String(DemoPlatform::Password))
                .signedIn);
    VideoRequest device;
    device.DomainID = about.PUID.first(6) + u"0000"_s;
    device.PUID = DeviceId(about.PUID);
    device.GUID = device.PUID.channel("000");
    std::vector<int> cameras, subStreams;
    for (const demo::Channel& channel : about.channels) {
        if (channel.isVideo())
            (channel.GUType == 1 ? cameras : subStreams).push_back(channel.number());
    }

    const auto roundTrip = [&](const char* command, auto get, auto set, const auto&... channels) {
        const QByteArray before = office.get(index, command);
        const auto answer = get(*instance, device, channels...);
        QVERIFY2(answer, command);
        QVERIFY2(set(*instance, device, *answer) == KestriloResult::Ok, command);
        QCOMPARE(office.get(index, command), before);
    };
    roundTrip("GetNetworkSet", &GetNetworkParam, &SetNetworkParam);
    roundTrip("GetEmailSet", &GetEmailParam, &SetEmailParam);
    roundTrip("GetMobileSet", &GetMobileParam, &SetMobileParam);
    roundTrip("GetPlatformSet", &GetPlatformParam, &SetPlatformParam);
    roundTrip("GetDDNSSet", &GetDDNS, &SetDDNS);
    roundTrip("GetICCardSet", &GetICCard, &SetICCard);
    roundTrip("GetOsdSet", &GetOsdParam, &SetOsdParam, cameras);
    roundTrip("GetVideoCoverSet", &GetVideoCover, &SetVideoCover, cameras);
    roundTrip("GetMainStreamSet", &GetMainStreamParam, &SetMainStreamParam, cameras);
    roundTrip("GetRecordSet", &GetRecordParam, &SetRecordParam, cameras);
    roundTrip("GetScheduleSet", &GetScheduleParam, &SetScheduleParam, cameras);
    roundTrip("GetMotionSet", &GetMotionParam, &SetMotionParam, cameras);
    roundTrip("GetIOAlarmSet", &GetIOAlarmParam, &SetIOAlarmParam);
    roundTrip("GetHddSet", &GetHddParam, &SetHddParam, cameras);
    roundTrip("GetPTZSet", &GetPTZParam, &SetPTZParam, cameras);
    roundTrip("GetMaintainSet", &GetMaintainParam, &SetMaintainParam);
    roundTrip("GetAbnormalSet", &GetAbnormalParam, &SetAbnormalParam);
    if (!subStreams.empty())
        roundTrip("GetSubStreamSet", &GetSubStreamParam, &SetSubStreamParam, subStreams);
    QCOMPARE(GetSystemBaseInfoParam(*instance, device)->PuID, about.PUID);
    if (about.isVehicle) {
        const Answer<CarFunSet> terminal = GetCarParam(*instance, device);
        QVERIFY(terminal);
        QCOMPARE(terminal->CarNumber, about.name);
        QCOMPARE(SetCarParam(*instance, device, *terminal), KestriloResult::Ok);
        QCOMPARE(*GetCarParam(*instance, device), *terminal);
    }
}

QTEST_MAIN(SettingsOfDevicesTest)
#include "tst_settings_of_devices.moc"
