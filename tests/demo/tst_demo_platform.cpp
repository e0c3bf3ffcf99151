#include <QImage>
#include <QtEndian>

#include "tests/demo/plain_client.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

class DemoPlatformTest : public Test
{
    Q_OBJECT

private slots:
    void listensToThisComputerAlone();
    void signsInOnlyWhomItKnows();
    void pushesWhatWasChosen();
    void repliesAsTold();
    void streamsPicturesAndSound();
    void talksBack();
    void drawsTheMapAndKnowsIt();
};

/// Another address of it stands for the network.
void DemoPlatformTest::listensToThisComputerAlone()
{
    const DemoPlatform platform;
    for (int offset = 0; offset < 6; ++offset) {
        QTcpSocket socket;
        socket.connectToHost(u"127.0.0.2"_s, quint16(platform.port() + offset));
        QVERIFY(!socket.waitForConnected());
    }
}

void DemoPlatformTest::signsInOnlyWhomItKnows()
{
    const DemoPlatform platform;
    PlainClient client(platform);
    QVERIFY(client.login("nobody").contains("code=\"1\""));
    QVERIFY(client.login("operator", "wrong").contains("code=\"2\""));
    QVERIFY(client.login("locked").contains("code=\"3\""));
    QVERIFY(client.login().contains("code=\"0\""));
    QVERIFY(client.ask("DeviceListReq?User=operator").contains("<DomainID>"));

    PlainClient other(platform);
    const QByteArray recorded = platform.received("CU_Login").back().bytes;
    for (const QByteArray before : {"", "GET /CU_LoginNumber HTTP/1.0\r\nSeq:1\r\n\r\n"}) {
        other.send(before + recorded);
        if (!before.isEmpty())
            other.receive();
        QVERIFY(other.receive().contains("code=\"2\""));
    }
    QVERIFY(other.login().contains("<CUIP>127.0.0.1</CUIP>"));
    QVERIFY(other.ask("EnsureUserLogin?User=operator").contains("code=\"0\""));
    QVERIFY(client.receive().contains("SessionEndNotify"));
}

void DemoPlatformTest::pushesWhatWasChosen()
{
    DemoPlatform platform;
    PlainClient client(platform);
    client.login();
    platform.raiseAlarm(0, 1);
    client.ask("SubNotifyInfo?User=operator&AlarmType=2");
    platform.raiseAlarm(0, 0);
    platform.moveVehicle(0, 113.5, 25.25, 46.5, 90);

    const QByteArray push = client.receive();
    QVERIFY(push.contains("POST /GPSInfoNotify"));
    QVERIFY(push.contains("lng=\"113.5000000\" lat=\"25.2500000\" lngDir=\"E\" latDir=\"N\" Speed=\"46.5\""));
    QCOMPARE(platform.acknowledged(), 0);
    client.send("HTTP/1.0 200 OK\r\nCommand:GPSInfoNotify\r\nSeq:1\r\n\r\n");
    QTRY_COMPARE(platform.acknowledged(), 1);
}

void DemoPlatformTest::repliesAsTold()
{
    DemoPlatform platform;
    PlainClient client(platform);
    client.login();
    platform.reply("GetUserRight", {.code = 4}, 1);
    QVERIFY(client.ask("GetUserRight?User=operator").contains("code=\"4\""));
    QVERIFY(client.ask("GetUserRight?User=operator").contains("<Lever>2</Lever>"));
    QCOMPARE(platform.received("GetUserRight").size(), 2);

    platform.reply("GetUserRight", {.delay = 50ms, .document = "<Lever>9</Lever>", .cutAfter = 30});
    QCOMPARE(client.ask("GetUserRight?User=operator").size(), 30);
    QTRY_COMPARE(client.socket.state(), QAbstractSocket::UnconnectedState);

    platform.stop();
    QCOMPARE(PlainClient(platform).socket.state(), QAbstractSocket::UnconnectedState);
    platform.start();
    PlainClient again(platform);
    QVERIFY(again.login().contains("code=\"0\""));
    platform.start(); // which it has
    QVERIFY(again.ask("QueryCMUVersion?User=operator").contains("<Version>"));
}

void DemoPlatformTest::streamsPicturesAndSound()
{
    DemoPlatform platform;
    PlainClient client(platform);
    client.login();
    PlainClient signalling(platform, 2);
    const QByteArray channel = platform.devices()[0].channels[0].GUID.toLatin1();
    QVERIFY(signalling.invite("StartMediaReq", "wrong", channel).startsWith("SIP/2.0 403"));
    QVERIFY(signalling.invite("StartMediaReq", client.session, "x").startsWith("SIP/2.0 404"));

    PlainClient media(platform, 3);
    media.openStream(signalling.invite("StartMediaReq", client.session, channel));
    // Client and platform write and read the header with the same code: here it stands byte for byte.
    const QByteArray first = media.receiveFrame();
    QVERIFY(first.startsWith(QByteArray("VxFmI\1\0\0\0\0\0\0", 12)));
    QCOMPARE(qFromLittleEndian<quint32>(first.data() + 12), quint32(first.size() - 40));
    const qint64 age =
        QDateTime::currentMSecsSinceEpoch() - qFromLittleEndian<qint64>(first.data() + 16) / 1000;
    QVERIFY(age >= 0 && age < 60'000);
    QCOMPARE(first.sliced(24, 8).toHex(), "8002680119000000"); // 640 x 360, 25 a second

    int pictures = 0;
    for (int i = 1; i < 60; ++i) {
        const QByteArray frame = media.receiveFrame();
        const std::optional<VxFrameHeader> header = VxFrameHeader::read(frame);
        QVERIFY(header);
        QCOMPARE(header->number, quint32(i));
        QCOMPARE(header->type, i % 2    ? VxFrameType::Audio
                               : i % 50 ? VxFrameType::Picture
                                        : VxFrameType::KeyPicture);
        pictures += i % 2 == 0 && frame.sliced(VxFrameHeader::Size).startsWith(QByteArray("\0\0\0\1", 4));
    }
    QCOMPARE(pictures, 29);
    platform.endStreams();
    QVERIFY(signalling.receive().startsWith("BYE "));
    QCOMPARE(platform.streamCount(), 0);
}

void DemoPlatformTest::talksBack()
{
    DemoPlatform platform;
    PlainClient client(platform);
    client.login();
    PlainClient signalling(platform, 2);
    PlainClient media(platform, 3);
    media.openStream(
        signalling.invite("StartTalkReq", client.session, platform.devices()[0].channel("000").toLatin1()));
    media.send(VxFrameHeader{.type = VxFrameType::Audio, .payloadLength = 5}.bytes() + "hello");
    QVERIFY(media.receiveFrame().endsWith("hello"));
}

void DemoPlatformTest::drawsTheMapAndKnowsIt()
{
    const DemoPlatform platform;
    PlainClient client(platform, 5);
    const auto ask = [&client](const QByteArray& request) {
        const QByteArray answer = client.ask(request);
        return answer.sliced(answer.indexOf("\r\n\r\n") + 4);
    };
    const QByteArray tile = ask("Hallowel.exe?service=wms&request=getmap&BBOX=113.2,25.3,113.3,25.4"
                                "&WIDTH=256&HEIGHT=256&SRS=EPSG:4326");
    QCOMPARE(QImage::fromData(tile).size(), QSize(256, 256));

    // Readers count on a frame of 110 bytes around the address.
    const QByteArray answer = ask("Hallowel.exe?service=GLS&LON=113.2500000&LAT=25.3500000&REQUESTID=1");
    const qsizetype start = answer.indexOf("<TextDesc>") + 10;
    const QByteArray address = answer.sliced(start, answer.indexOf("</TextDesc>") - start);
    QVERIFY(address.startsWith("临溪市"));
    QCOMPARE(answer.size() - address.size(), 110);

    QVERIFY(ask("sisserver?config=BESN&searchName=school&number=10").contains("<record>4</record>"));
}

QTEST_MAIN(DemoPlatformTest)
#include "tst_demo_platform.moc"
