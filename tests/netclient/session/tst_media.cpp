#include <future>

#include <QTcpServer>
#include <QTcpSocket>

#include "demo/demo_platform.h"
#include "netclient/services/devices.h"
#include "netclient/session/talk.h"
#include "support/net/media_frames.h"
#include "support/records/media_frame.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// A signed-in client, and a camera of the platform.
struct Client
{
    Client()
    {
        const QString password = QString::fromLatin1(DemoPlatform::Password);
        if (!RequestLogin(*instance, u"127.0.0.1"_s, platform.port(), u"operator"_s, password).signedIn)
            qWarning("not signed in");
        const demo::Device& device = platform.devices().at(0);
        camera.PUID = DeviceId(device.PUID);
        camera.GUID = DeviceId(device.channels.at(0).GUID);
    }

    DemoPlatform platform;
    const std::unique_ptr<LibInstance> instance = InitilLibInstance();
    VideoRequest camera;
};

/// Counts what a stream delivers.
struct Frames
{
    std::atomic<int> pictures = 0;
    std::atomic<int> sounds = 0;
    std::atomic<bool> beginsWithKey = false;

    VideoDataCallback callback()
    {
        return [this](const QByteArray& frame) {
            const auto header = VxFrameHeader::read(frame);
            if (!header || frame.size() != VxFrameHeader::Size + qsizetype(header->payloadLength))
                qWarning("not a whole frame");
            else if (header->type == VxFrameType::Audio)
                ++sounds;
            else if (pictures++ == 0)
                beginsWithKey = header->type == VxFrameType::KeyPicture;
        };
    }
};

QByteArray frame(char type, const QByteArray& payload)
{
    VxFrameHeader header;
    header.type = VxFrameType(type);
    header.payloadLength = quint32(payload.size());
    return header.bytes() + payload;
}

/// Headers and body of an accepted invitation.
QByteArray mediaAnswer(quint16 port)
{
    const QByteArray body = "<response><MediaPort>" + QByteArray::number(port) +
                            "</MediaPort><StreamID>0000000000000007</StreamID></response>";
    return "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

/// The packets of a frame, as a media server sends them over UDP.
QList<QByteArray> packets(quint32 number, const QByteArray& frame, qsizetype size = 30)
{
    QList<QByteArray> all;
    const auto count = quint16((frame.size() + size - 1) / size);
    for (quint16 i = 0; i < count; ++i) {
        ByteWriter packet;
        packet.write("VxPk");
        packet.write(quint64(7));
        packet.write(number);
        packet.write(i);
        packet.write(count);
        packet.write(QByteArrayView(frame).sliced(i * size, std::min(size, frame.size() - i * size)));
        all << packet.bytes();
    }
    return all;
}
} // namespace

class MediaTest : public Test
{
    Q_OBJECT

private slots:
    void streamsBothWays_data();
    void streamsBothWays();
    void streamsStartAgain();
    void closingOneStreamLeavesTheOthers();
    void refusalsHaveReasons_data();
    void refusalsHaveReasons();
    void serversThatNeverStopAreLeft();
    void talksBack();
    void packetsBecomeFrames();

private:
    const Home home;
};

void MediaTest::streamsBothWays_data()
{
    QTest::addColumn<MediaTransport>("transport");
    QTest::newRow("TCP") << MediaTransport::Tcp;
    QTest::newRow("UDP") << MediaTransport::Udp;
}

void MediaTest::streamsBothWays()
{
    Client client;
    QFETCH(MediaTransport, transport);
    client.camera.Transport = transport;
    Frames frames;
    const VideoHandle stream = CreateVideoInstance(*client.instance, client.camera, frames.callback());
    const auto route = QueryPuRealRoute(*client.instance, client.camera, stream);
    QVERIFY(route);
    QCOMPARE(RealVideoPreviewStart(stream, *route), KestriloResult::Ok);
    QTRY_VERIFY(frames.pictures > 30 && frames.sounds > 10);
    QVERIFY(frames.beginsWithKey);
    QVERIFY(GetMediaState(stream));
    QTRY_VERIFY(GetMediaInfo(stream).frameRate >= 20);
    QVERIFY(GetMediaInfo(stream).bytes > 10'000);

    RealVideoPreviewStop(stream);
    const int received = frames.pictures;
    QTRY_COMPARE(client.platform.streamCount(), 0);
    QCOMPARE(frames.pictures, received);
    QVERIFY(!GetMediaState(stream));
    QCOMPARE(GetMediaInfo(stream).frameRate, 0);
    QCOMPARE(Reconnect(stream), KestriloResult::NoAnswer);
}

void MediaTest::streamsStartAgain()
{
    Client client;
    Frames frames;
    const VideoHandle stream = CreateVideoInstance(*client.instance, client.camera, frames.callback());
    QCOMPARE(Reconnect(stream), KestriloResult::Ok);
    QTRY_VERIFY(frames.pictures > 0);
    for (const auto& trouble : std::initializer_list<std::function<void()>>{
             [&client] { client.platform.endStreams(); }, [&client] { client.platform.cutStreams(); },
             [&client] {
                 client.platform.sendRawMedia("nonsense, at least as long as the header of a frame");
             }}) {
        trouble();
        QTRY_COMPARE(client.platform.streamCount(), 0);
        const int before = frames.pictures;
        QCOMPARE(Reconnect(stream), KestriloResult::Ok);
        QTRY_VERIFY(frames.pictures > before);
    }
    client.platform.stallStreams(true);
    QCOMPARE(Reconnect(stream), KestriloResult::Ok);
    QCOMPARE(GetMediaInfo(stream).bytes, 0); // figures begin anew, too
}

void MediaTest::closingOneStreamLeavesTheOthers()
{
    Client client;
    Frames running;
    const VideoHandle other = CreateVideoInstance(*client.instance, client.camera, running.callback());
    QCOMPARE(Reconnect(other), KestriloResult::Ok);
    client.platform.reply("RealVideoStartReq", {.silent = true}, 1);
    const VideoHandle stream = CreateVideoInstance(*client.instance, client.camera, {});
    auto start = std::async(std::launch::async,
                            [&] { return QueryPuRealRoute(*client.instance, client.camera, stream).result; });
    QTRY_COMPARE(client.platform.received("RealVideoStartReq").size(), 2);
    client.platform.reply("GetUserRight", {.delay = 100ms}, 1);
    auto request = std::async(std::launch::async, [&] { return GetUserRight(*client.instance); });
    QTRY_COMPARE(client.platform.received("GetUserRight").size(), 1);

    CancelVideoInstance(stream);
    QCOMPARE(start.get(), KestriloResult::NoAnswer);
    QCOMPARE(request.get(), 2);
    const int before = running.pictures;
    QTRY_VERIFY(running.pictures > before);
    QCOMPARE(Reconnect(stream), KestriloResult::NoAnswer);
}

void MediaTest::refusalsHaveReasons_data()
{
    QTest::addColumn<int>("status");
    QTest::addColumn<KestriloResult>("result");
    QTest::newRow("no right") << 403 << KestriloResult::Refused;
    QTest::newRow("unknown") << 404 << KestriloResult::NoMediaRoute;
    QTest::newRow("off line") << 480 << KestriloResult::NoDeviceAnswer;
    QTest::newRow("full") << 486 << KestriloResult::NoFreeStream;
    QTest::newRow("busy") << 503 << KestriloResult::NoFreeStream;
    QTest::newRow("other") << 500 << KestriloResult::Failed;
}

void MediaTest::refusalsHaveReasons()
{
    Client client;
    QFETCH(int, status);
    client.platform.reply("StartMediaReq", {.code = status});
    const VideoHandle stream = CreateVideoInstance(*client.instance, client.camera, {});
    QTEST(Reconnect(stream), "result");
    QCOMPARE(RealVideoPreviewStart(stream, {}), KestriloResult::NoMediaServer);
}

void MediaTest::serversThatNeverStopAreLeft()
{
    // It answers each invitation with the same message again and again, and reads nothing more.
    QTcpServer server;
    QVERIFY(server.listen(QHostAddress::LocalHost));
    Client client;
    const MediaRoute route{u"127.0.0.1"_s, u"MDU1"_s, server.serverPort(), {}, 0, {}, {}, 0};
    const auto start = [&](const VideoHandle& stream, const QByteArray& answer, const QByteArray& endless) {
        auto result = std::async(std::launch::async, [=] { return RealVideoPreviewStart(stream, route); });
        server.waitForNewConnection(5000);
        const std::unique_ptr<QTcpSocket> socket(server.nextPendingConnection());
        socket->waitForReadyRead(5000);
        const QByteArray invitation = socket->readAll();
        const qsizetype id = invitation.indexOf("Call-ID:");
        const QByteArray headers =
            invitation.sliced(id, invitation.indexOf('\r', id) - id) + "\r\nCSeq: 1 INVITE\r\n";
        socket->setReadBufferSize(1);
        socket->write(answer + (answer.isEmpty() ? "" : headers + mediaAnswer(server.serverPort())));
        // Sockets hold some megabytes by themselves.
        constexpr int messagesAtOnce = 1000;
        for (int i = 0; i < 1000 && socket->state() == QAbstractSocket::ConnectedState; ++i) {
            socket->write((endless + headers + "Content-Length: 0\r\n\r\n").repeated(messagesAtOnce));
            while (socket->bytesToWrite() > 0 && socket->waitForBytesWritten(5000)) {
            }
        }
        const bool wasLeft = socket->state() != QAbstractSocket::ConnectedState;
        return std::pair(result.get(), wasLeft);
    };
    const VideoHandle waiting = CreateVideoInstance(*client.instance, client.camera, {});
    QCOMPARE(start(waiting, {}, "SIP/2.0 100 Trying\r\n"), std::pair(KestriloResult::NoAnswer, true));
    const VideoHandle running = CreateVideoInstance(*client.instance, client.camera, {});
    QCOMPARE(start(running, "SIP/2.0 200 OK\r\n", "INVITE sip:x SIP/2.0\r\n"),
             std::pair(KestriloResult::Ok, true));
}

void MediaTest::talksBack()
{
    Client client;
    VideoRequest device = client.camera;
    device.GUID = client.camera.GUID.channel(DeviceId::Node);
    std::mutex mutex;
    QList<TalkState> states;
    std::atomic<int> echoes = 0;
    const QByteArray voice = frame('A', QByteArray(320, '\x55'));
    StartVoiceTalk(
        *client.instance, device,
        [&](const QByteArray& heard) { echoes += heard.endsWith(QByteArray(320, '\x55')); },
        [&](TalkState state) {
            std::lock_guard lock(mutex);
            states << state;
        });
    for (int i = 0; i < 200 && echoes < 5; ++i) {
        SendVoiceData(*client.instance, voice);
        QTest::qWait(20);
    }
    QVERIFY(echoes >= 5);
    StopVoiceTalk(*client.instance);
    SendVoiceData(*client.instance, voice);
    QCOMPARE(states, QList<TalkState>({TalkState::Calling, TalkState::Talking, TalkState::Ended}));
}

void MediaTest::packetsBecomeFrames()
{
    const QByteArray key = frame('I', QByteArray(100, 'k'));
    const QByteArray picture = frame('P', QByteArray(100, 'p'));
    const QByteArray sound = frame('A', QByteArray(10, 's'));
    const auto read = [](const QList<QByteArray>& arriving) {
        MediaPacketReader reader(7);
        QByteArray types;
        for (const QByteArray& packet : arriving) {
            reader.add(packet);
            while (const auto frame = reader.next())
                types += frame->at(4);
        }
        return types + QByteArray::number(reader.lostPackets());
    };
    constexpr quint32 first = 0xFFFFFFFE; // numbers wrap around
    QList<QByteArray> sent;
    for (quint32 i = 0; i < 10; ++i)
        sent << packets(first + i, i % 6 == 0 ? key : i % 2 ? sound : picture);
    QCOMPARE(read(sent), QByteArray("IAPAPAIAPA0"));

    QList<QByteArray> mixed = sent;
    std::swap(mixed[1], mixed[7]); // the second frame overtakes a part of the first
    mixed.insert(3, mixed[2]);     // twice
    mixed.insert(9, "VxPk too short");
    QCOMPARE(read(mixed), QByteArray("IAPAPAIAPA0"));

    QList<QByteArray> lossy = sent;
    lossy.removeAt(8); // of the third frame: pictures rest until the next key picture, sound goes on
    QCOMPARE(read(lossy), QByteArray("IAAAIAPA1"));
}

QTEST_MAIN(MediaTest) // the platform draws its pictures
#include "tst_media.moc"
