#include "demo/demo_platform.h"
#include "netclient/devcontrol/upgrade.h"
#include "support/base/time.h"
#include "support/http/ftp.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Result = KestriloResult;

struct Client
{
    explicit Client(const DemoOptions& options = {}) : platform(options)
    {
        const QString password = QString::fromLatin1(DemoPlatform::Password);
        if (!RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"admin"_s, password).signedIn)
            qWarning("not signed in");
    }
    VideoRequest device(int index) const
    {
        VideoRequest request;
        request.PUID = DeviceId(platform.devices()[size_t(index)].PUID);
        request.GUID = request.PUID.channel(DeviceId::Node);
        return request;
    }

    DemoPlatform platform;
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
};
} // namespace

class UpgradeTest : public Test
{
    Q_OBJECT

private slots:
    void readsWhatDevicesTell();
    void devicesInstallWhatTheyFetch();
    void silenceIsNoRefusal(); // last: it moves the clock

private:
    const Home home;
};

void UpgradeTest::readsWhatDevicesTell()
{
    Client client;
    const auto ask = [&client](const QByteArray& document) {
        client.platform.reply("GetPuUpgradeInfo", {.document = document});
        return GetPuUpgradeInfo(*client.instance, client.device(0));
    };
    const QByteArray rest = "<DeviceType>D</DeviceType><PacketType>P</PacketType>";
    const auto whole =
        ask("<SoftVer>" + QByteArray(40, 'v') + "</SoftVer><UpgradeState>12</UpgradeState>" + rest);
    QCOMPARE(whole.result, Result::Ok);
    QCOMPARE(whole->SoftVer, QString(31, u'v'));
    QCOMPARE(whole->DeviceType + whole->PacketType, u"DP"_s);
    QCOMPARE(whole->UpgradeState, 12);
    QCOMPARE(ask("<SoftVer/><UpgradeState>abc</UpgradeState>" + rest)->UpgradeState, 0);
    QCOMPARE(ask("<SoftVer/>" + rest).result, Result::Failed);

    const auto upgrade = [&client](const QByteArray& document) {
        client.platform.reply("PUUpgrade", {.document = document});
        return SetPuUpgrade(*client.instance, client.device(0), u"ftp://a:b&c@d/"_s);
    };
    QCOMPARE(upgrade({}), Result::Ok);
    QVERIFY(client.platform.received("PUUpgrade")
                .at(0)
                .bytes.contains("<FilePath>ftp://a:b&amp;c@d/</FilePath>"));
    client.platform.reply("PUUpgrade", {.code = 1});
    QCOMPARE(SetPuUpgrade(*client.instance, client.device(0), {}), Result::RefusedByDevice);
    VideoRequest ofOtherPlatform = client.device(0);
    ofOtherPlatform.DomainType = 2;
    QVERIFY(!GetPuVersionInfo(*client.instance, ofOtherPlatform)->Number.isEmpty());
    QVERIFY(client.platform.received("GetPuVersionInfo").at(0).bytes.contains("&CSGIP=NULL&CSGPORT=0&"));
}

void UpgradeTest::devicesInstallWhatTheyFetch()
{
    Client client({.vehicles = 24, .firmwareServer = true});
    const DemoPlatform& platform = client.platform;
    LibInstance& library = *client.instance;
    const FtpAccount account{u"127.0.0.1"_s, GetFtpPort(library), u"puUpdate"_s, u"demo"_s};
    QVERIFY(account.port != 21);
    QCOMPARE(ListFtpFolder(account, u"Vx"_s).entries.size(), 2);
    const FtpListing files = ListFtpFolder(account, u"Vx/VR4"_s);
    QCOMPARE(files.entries.at(0).name, u"VR4_4.2.1.bin"_s);
    QVERIFY(!files.entries.at(0).isFolder && files.error.isEmpty());
    QVERIFY(!ListFtpFolder(account, u"Vx/none"_s).error.isEmpty());
    FtpAccount stranger = account;
    stranger.password.clear();
    QVERIFY(!ListFtpFolder(stranger, u"Vx"_s).error.isEmpty());

    QCOMPARE(SubNotifyInfo(library, NotifyUpgrades), Result::Ok);
    std::vector<int> small;
    for (int i = 0; i < 24; ++i) {
        if (i % 12 != 7 && platform.firmwareType(i) == "VR4"_L1)
            small.push_back(i);
    }
    std::map<DeviceId, std::vector<PuUpgradeInfo_t>> told;
    const auto hasEnded = [&](int device, int result) {
        while (const auto progress = GetUpdateInfo(library))
            told[progress->GUID].push_back(*progress);
        const auto& all = told[client.device(device).PUID];
        return !all.empty() && all.back().UpgradeResult == result;
    };
    const auto upgrade = [&](int device, const QString& path) {
        return SetPuUpgrade(library, client.device(device), ftpAddress(account, path));
    };
    client.platform.setFirmwarePace(1'000'000);
    QCOMPARE(upgrade(small[0], u"Vx/VR4/VR4_4.3.0.bin"_s), Result::Ok);
    QCOMPARE(upgrade(small[0], u"Vx/VR4/VR4_4.3.0.bin"_s), Result::RefusedByDevice); // it is busy
    QCOMPARE(upgrade(small[1], u"Vx/VR4/VR4_4.2.8.bin"_s), Result::Ok);
    QCOMPARE(upgrade(small[2], u"Vx/VR8/VR8_2.1.0.bin"_s), Result::Ok);
    QCOMPARE(upgrade(small[3], u"Vx/VR4/none.bin"_s), Result::Ok);
    QCOMPARE(GetPuUpgradeInfo(library, client.device(small[0]))->UpgradeState, 1);
    client.platform.setFirmwarePace(20'000);
    for (const int device : {small[4], small[5]})
        QCOMPARE(upgrade(device, {}), Result::Ok);
    QCOMPARE(SetPuUpgrade(library, client.device(small[4]), {}), Result::Ok);
    constexpr int upgraded = 0, failed = 1, wrong = 2, lost = 3, cancelled = 6;
    QTRY_VERIFY(hasEnded(small[4], cancelled));
    QTRY_VERIFY_WITH_TIMEOUT(hasEnded(small[1], failed), 20'000);
    QTRY_VERIFY_WITH_TIMEOUT(hasEnded(small[2], wrong), 20'000);
    QTRY_VERIFY_WITH_TIMEOUT(hasEnded(small[3], lost), 20'000);
    QTRY_VERIFY_WITH_TIMEOUT(hasEnded(small[0], upgraded), 40'000);
    QCOMPARE(platform.firmwareVersion(small[0]), u"4.3.0"_s);
    const auto& steps = told[client.device(small[0]).PUID];
    QVERIFY(std::ranges::is_sorted(steps.begin(), steps.end() - 2, {}, &PuUpgradeInfo_t::UpgradeSchedule));
    QVERIFY(steps.size() > 10);
    client.platform.stopFirmwareServer();
    QTRY_VERIFY_WITH_TIMEOUT(hasEnded(small[5], lost), 20'000);
    QCOMPARE(platform.firmwareVersion(small[1]), small[1] % 3 ? u"4.2.1"_s : u"4.1.7"_s);
}

void UpgradeTest::silenceIsNoRefusal()
{
    Clock::advance(1ms); // threads look at the clock often from now on
    Client client;
    for (const char* command : {"GetPuUpgradeInfo", "PUUpgrade"})
        client.platform.reply(command, {.silent = true});
    QCOMPARE(GetPuUpgradeInfo(*client.instance, client.device(0)).result, Result::NoDeviceAnswer);
    QCOMPARE(SetPuUpgrade(*client.instance, client.device(0), {}), Result::NoDeviceAnswer);
}

QTEST_GUILESS_MAIN(UpgradeTest)
#include "tst_upgrade.moc"
