#include "demo/demo_platform.h"
#include "netclient/devcontrol/colours.h"
#include "netclient/devcontrol/device_control.h"
#include "netclient/devcontrol/ptz.h"
#include "support/base/time.h"
#include "tests/testing/home.h"
#include "tests/testing/slow_line.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Result = KestriloResult;
using Call = std::function<Result(LibInstance&, const VideoRequest&)>;

VideoRequest output()
{
    VideoRequest channel;
    channel.DomainID = u"d1"_s;
    channel.DomainType = 2; // of another platform
    channel.PUID = DeviceId(u"4403000101000000000000000001"_s);
    channel.GUID = DeviceId(u"4403000101000000000000000001312"_s);
    return channel;
}

std::unique_ptr<LibInstance> signIn(quint16 port)
{
    auto instance = InitilLibInstance();
    const QString password = QString::fromLatin1(DemoPlatform::Password);
    if (!RequestLogin(*instance, u"127.0.0.1"_s, port, u"operator"_s, password).signedIn)
        qWarning("not signed in");
    return instance;
}
} // namespace

class DeviceControlTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Clock::advance(1ms); } // threads look at the clock often from now on
    void commandsFollowTheProtocol_data();
    void commandsFollowTheProtocol();
    void coloursAreThoseOfTheCamera();
    void movementsArriveInTheirOrder();

private:
    const Home home;
};

void DeviceControlTest::commandsFollowTheProtocol_data()
{
    QTest::addColumn<QByteArray>("command");
    QTest::addColumn<QByteArray>("message"); ///< with a number in place of its own
    QTest::addColumn<Call>("call");
    QTest::addColumn<Result>("silent");
    const auto row = [](const char* command, const QByteArray& message, Result silent, Call call) {
        QTest::newRow(command) << QByteArray(command) << message << std::move(call) << silent;
    };
    const QByteArray user = "CUID=operator&CSGIP=NULL&CSGPORT=0&PUID=4403000101000000000000000001&";
    const QByteArray end = " HTTP/1.0\r\nSeq:#\r\n\r\n";
    row("IoControl", "GET /IoControl?" + user + "videoId=12&status=TRUE&guType=3&DomainID=d1" + end,
        Result::NoAnswer, [](LibInstance& l, const VideoRequest& d) { return IoControl(l, d, true); });
    row("PUReboot", "GET /PUReboot?PUID=4403000101000000000000000001&CUID=operator&DomainID=d1" + end,
        Result::NoDeviceAnswer, &PUReboot);
    row("NotifyPULogOut", "GET /NotifyPULogOut?" + user + "DomainID=d1&LogOut=1" + end, Result::NoAnswer,
        &NotifyPULogOut);
    row("NotifyPuOnline", "GET /NotifyPuOnline?User=operator&PUID=4403000101000000000000000001&Mode=2" + end,
        Result::NoAnswer, [](LibInstance& l, const VideoRequest& d) { return NotifyPUOnline(l, d, 2); });
    row("PUMessage",
        "<POST command=\"PUMessage\"><CUID>operator</CUID><PUID>4403000101000000000000000001</PUID>"
        "<DomainID>d1</DomainID><Message>绕行 A&amp;B</Message><Purpose>3</Purpose></POST>",
        Result::NoDeviceAnswer,
        [](LibInstance& l, const VideoRequest& d) { return SetPUMessage(l, d, u"绕行 A&B"_s, 3); });
}

void DeviceControlTest::commandsFollowTheProtocol()
{
    QFETCH(QByteArray, command);
    QFETCH(QByteArray, message);
    QFETCH(Call, call);
    QFETCH(Result, silent);
    DemoPlatform platform;
    const auto instance = signIn(platform.port());

    platform.reply(command, {.document = ""}, 1);
    QCOMPARE(call(*instance, output()), Result::Ok);
    QByteArray sent = platform.received(command).at(0).bytes;
    if (const qsizetype number = sent.indexOf("Seq:") + 4; !message.startsWith('<'))
        sent.replace(number, sent.indexOf('\r', number) - number, "#");
    else
        sent = sent.sliced(sent.indexOf("<POST"));
    QCOMPARE(sent, message);

    platform.reply(command, {.code = 1}, 1);
    QCOMPARE(call(*instance, output()), Result::Failed);
    platform.reply(command, {.silent = true}, 1);
    QCOMPARE(call(*instance, output()), silent);
}

void DeviceControlTest::coloursAreThoseOfTheCamera()
{
    DemoPlatform platform;
    const auto instance = signIn(platform.port());
    const VideoRequest camera = output(); // number 12

    // Only the camera's own values count, whatever else the device tells.
    const QByteArray others = "<videoId Id=\"1\"><Brightness>1</Brightness></videoId>";
    const auto answer = [&](const QByteArray& channels) {
        platform.reply("GetColorSet", {.document = channels}, 1);
        return GetColorParam(*instance, camera);
    };
    const auto colours = answer("<CH>" + others +
                                "<videoId Id=\"12\"><Brightness>40</Brightness><Chroma>7</Chroma>"
                                "<contrast>63</contrast></videoId></CH>");
    QVERIFY(colours);
    QCOMPARE(*colours, (VxPlat_SoleColorSet_t{7, 40, 63, 0}));
    QVERIFY(platform.received("GetColorSet").at(0).bytes.contains("&ChannelMask=4096&DomainID=d1 "));
    for (const QByteArray& wrong : {QByteArray(), "<CH>" + others + "</CH>",
                                    QByteArray("<CH><videoId Id=\"12\"><Chroma>256</Chroma></videoId></CH>")})
        QCOMPARE(answer(wrong).result, Result::Failed);

    platform.reply("SetColorSet", {.document = ""}, 1);
    QCOMPARE(SetColorParam(*instance, camera, *colours), Result::Ok);
    QVERIFY(platform.received("SetColorSet")
                .at(0)
                .bytes.endsWith("<parameters><CH Num=\"1\"><videoId Id=\"12\"><Brightness>40</Brightness>"
                                "<Chroma>7</Chroma><contrast>63</contrast><saturation>0</saturation>"
                                "</videoId></CH></parameters></POST>"));
    platform.reply("SetColorSet", {.code = 4}, 1);
    QCOMPARE(SetColorParam(*instance, camera, *colours), Result::Failed);
}

/// A short click: else the camera turns until somebody steers it again.
void DeviceControlTest::movementsArriveInTheirOrder()
{
    const DemoPlatform platform;
    const LateLine line(platform.port());
    const auto instance = signIn(line.port());
    VideoRequest camera = output();
    camera.DomainID = u"1"_s.repeated(8000); // more than a system takes that nobody reads from
    for (const QString& movement : {u"TU"_s, u"STOP"_s})
        QCOMPARE(DomeControl(*instance, {camera, u"ControlPTZ"_s, 50, movement, u"0"_s}), Result::Ok);
    QTRY_COMPARE(platform.received("ControlPTZ").size(), 2);
    QVERIFY(platform.received("ControlPTZ").back().bytes.contains("cmd=STOP"));
}

QTEST_GUILESS_MAIN(DeviceControlTest)
#include "tst_device_control.moc"
