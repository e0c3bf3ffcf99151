#include <QImage>
#include <QRect>

#include "tests/demo/office.h"
#include "tests/testing/test.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

/// Watches a camera. Every frame must be one that decoders take.
class Watcher
{
public:
    Watcher(const DemoPlatform& platform, const QByteArray& session, const QString& GUID)
        : signalling(platform, 2), media(platform, 3)
    {
        media.openStream(signalling.invite("StartMediaReq", session, GUID.toLatin1()));
        context = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_H264));
        context->err_recognition = AV_EF_EXPLODE;
        context->flags = AV_CODEC_FLAG_LOW_DELAY;
        avcodec_open2(context, nullptr, nullptr);
        picture = av_frame_alloc();
    }
    ~Watcher()
    {
        av_frame_free(&picture);
        avcodec_free_context(&context);
    }

    /// Takes the next picture; false when it can't be decoded.
    bool next()
    {
        while (true) {
            const QByteArray frame = media.receiveFrame();
            const std::optional<VxFrameHeader> header = VxFrameHeader::read(frame);
            if (!header)
                return false;
            if (header->type == VxFrameType::Audio)
                continue;
            QByteArray bytes = frame.sliced(VxFrameHeader::Size);
            const int size = int(bytes.size());
            bytes.append(AV_INPUT_BUFFER_PADDING_SIZE, '\0');
            AVPacket* packet = av_packet_alloc();
            packet->data = reinterpret_cast<uint8_t*>(bytes.data());
            packet->size = size;
            const bool isDecoded =
                avcodec_send_packet(context, packet) == 0 && avcodec_receive_frame(context, picture) == 0;
            av_packet_free(&packet);
            return isDecoded;
        }
    }
    /// Mean brightness of a part of the picture of 640 x 360, 16 for black.
    double light(const QRect& part) const
    {
        qint64 sum = 0;
        for (int y = part.top(); y <= part.bottom(); ++y) {
            for (int x = part.left(); x <= part.right(); ++x)
                sum += picture->data[0][y * picture->linesize[0] + x];
        }
        return double(sum) / (part.width() * part.height());
    }
    /// Looks on until it is so.
    template <typename Condition>
    bool sees(Condition condition)
    {
        for (int i = 0; i < 1000; ++i) {
            if (!next())
                return false;
            if (condition())
                return true;
        }
        return false;
    }

private:
    PlainClient signalling, media;
    AVCodecContext* context;
    AVFrame* picture;
};

} // namespace

/// What is seen of commands and settings in a camera's own pictures.
class LiveCamerasTest : public Test
{
    Q_OBJECT

private slots:
    void turnsUntilItIsStopped();
    void obeysOnlyWhoMaySteer();
    void picturesFollowCommands();
    void photographsShowWhatItSaw();
    void raisesTheAlarmAboveItsLimit();
};

void LiveCamerasTest::turnsUntilItIsStopped()
{
    const Office office;
    const int depot = int(office.platform.devices().size()) - 1;
    const QString camera = office.platform.devices().back().camera(1);
    const auto control = [&](const QByteArray& word, const QByteArray& parameter = "0") {
        office.steer(depot, "ControlPTZ",
                     "&videoId=1&ptzlevel=1&ptzId=1&speed=50&cmd=" + word + "&param=" + parameter +
                         "&guType=0");
    };
    const QRectF home(0, 0, 640, 360);
    QCOMPARE(office.platform.cameraView(camera), home);
    control("PR");
    QTRY_COMPARE(office.platform.movingCameras(), QStringList{camera});
    QTRY_VERIFY(office.platform.cameraView(camera).left() > 20);
    control("STOP");
    QTRY_VERIFY(office.platform.movingCameras().isEmpty());
    const QRectF aside = office.platform.cameraView(camera);
    QTest::qWait(50);
    QCOMPARE(office.platform.cameraView(camera), aside);

    office.steer(depot, "SetPresetPTZ", "&videoId=1&ptzId=1&presetIndex=7&guType=0");
    control("GOTO_PRESET", "1");
    QTRY_COMPARE(office.platform.cameraView(camera), home);
    control("GOTO_PRESET", "7");
    QTRY_COMPARE(office.platform.cameraView(camera), aside);
    // It stops at the end of its scene, but was not told to.
    control("ZIN");
    QTRY_VERIFY(office.platform.cameraView(camera).width() < 120);
    QCOMPARE(office.platform.movingCameras().size(), 1);
    control("STOP");
}

void LiveCamerasTest::obeysOnlyWhoMaySteer()
{
    const Office office;
    const int depot = int(office.platform.devices().size()) - 1;
    const QByteArray turn = "&videoId=2&ptzlevel=1&ptzId=2&speed=50&cmd=PL&param=0&guType=0";
    office.steer(depot, "ControlPTZ", turn, "guest");
    office.steer(0, "ControlPTZ", turn); // a fixed camera
    office.steer(depot, "ControlPTZ", turn);
    QTRY_COMPARE(office.platform.received("ControlPTZ").size(), 3);
    QCOMPARE(office.platform.movingCameras(), QStringList{office.platform.devices().back().camera(2)});
}

void LiveCamerasTest::picturesFollowCommands()
{
    const Office office;
    const int depot = int(office.platform.devices().size()) - 1;
    const demo::Device& device = office.platform.devices().back();
    Watcher exit(office.platform, office.oper.session, device.camera(2));
    QVERIFY(exit.next());
    const QRect box(70, 120, 40, 30); // the window of the gate's hut, dark
    const double before = exit.light(box);

    // A cover over the hut: there, and nowhere else.
    const auto cover = [&](const QByteArray& on) {
        QByteArray areas;
        for (int i = 0; i < 4; ++i)
            areas += "<ARRAY Id=\"" + QByteArray::number(i) + "\"><CoverSwitch>" + (i ? "0" : on) +
                     "</CoverSwitch><x>44</x><y>160</y><w>110</w><h>160</h></ARRAY>";
        return office.set(depot, "SetVideoCoverSet",
                          "<CH Num=\"1\"><videoId Id=\"2\"><VideoCoverSwitch>1</VideoCoverSwitch>"
                          "<VideoCoverArea Num=\"4\">" +
                              areas + "</VideoCoverArea></videoId></CH>");
    };
    QVERIFY(cover("1").contains(">OK<"));
    QVERIFY(exit.sees([&] { return exit.light(box) < 20; }));
    QVERIFY(exit.light({50, 110, 80, 80}) < 20);
    QVERIFY(exit.light({150, 10, 80, 60}) > 100);
    QVERIFY(cover("0").contains(">OK<"));
    QVERIFY(exit.sees([&] { return std::abs(exit.light(box) - before) < 8; }));

    // Brightness changes everything but the caption.
    const QRect sky(300, 10, 200, 60);
    const double day = exit.light(sky);
    QVERIFY(office
                .set(depot, "SetColorSet",
                     "<CH Num=\"1\"><videoId Id=\"2\"><Brightness>8</Brightness><Chroma>31</Chroma>"
                     "<contrast>24</contrast><saturation>31</saturation></videoId></CH>")
                .contains(">OK<"));
    QVERIFY(exit.sees([&] { return exit.light(sky) < day - 40; }));

    // Turned to the left, a hall stands where the sky was.
    const double dusk = exit.light(sky);
    office.steer(depot, "ControlPTZ", "&videoId=2&ptzlevel=1&ptzId=2&speed=100&cmd=TDPL&param=0&guType=0");
    QVERIFY(exit.sees([&] { return std::abs(exit.light(sky) - dusk) > 8; }));
}

void LiveCamerasTest::photographsShowWhatItSaw()
{
    const Office office;
    const int depot = int(office.platform.devices().size()) - 1;
    const QByteArray camera = office.platform.devices().back().camera(2).toLatin1();
    const auto control = [&](const QByteArray& preset) {
        office.steer(depot, "ControlPTZ",
                     "&videoId=2&ptzlevel=1&ptzId=2&speed=0&cmd=GOTO_PRESET&param=" + preset + "&guType=0");
    };
    control("3"); // towards the pumps
    QTRY_COMPARE(office.platform.cameraView(QString::fromLatin1(camera)).width(), 400);
    QVERIFY(office.get(depot, "RemoteRetCapPic", "&videoId=2&guType=0&VodServerID=1").contains(">OK<"));
    control("1");
    PlainClient storage(office.platform, 4);
    QVERIFY(storage
                .post("VodPictureReq", "SessionID=" + office.admin.session +
                                           "&DomainID=449900&SourceKind=1&Source=1&VodDomainID=449900&GUID=" +
                                           camera + "&After=")
                .contains("code=\"0\""));
    const QImage picture = QImage::fromData(storage.receiveFrame().sliced(VxFrameHeader::Size), "JPEG");
    QCOMPARE(picture.size(), QSize(640, 360));
    const QColor roof = picture.pixelColor(544, 8); // blue; above the lorries that pass
    QVERIFY(roof.red() < 90 && roof.blue() > 120);
}

void LiveCamerasTest::raisesTheAlarmAboveItsLimit()
{
    constexpr int vehicles = 30; // of six, all may stand for a quarter of an hour
    Office office{{.vehicles = vehicles, .lively = true}};
    office.guest.ask("SubNotifyInfo?User=guest&AlarmType=1");
    for (int vehicle = 0; vehicle < vehicles; ++vehicle) {
        office.platform.raiseAlarm(vehicle, 0); // some are off line
        const QByteArray told =
            office.admin.ask("GetCarFunSet?CUID=admin&PUID=" + office.id(vehicle) + "&DomainID=x");
        QVERIFY(told.contains("<MaxSpeed>120.00<"));
        QByteArray form = "CUID=admin&PUID=" + office.id(vehicle);
        // Everything as it was told, but for the limit.
        for (const QByteArray& part : told.mid(told.indexOf("</result>") + 9).split('<')) {
            const qsizetype end = part.indexOf('>');
            if (end > 0 && !part.startsWith('/'))
                form += '&' + part.first(end) + '=' + part.sliced(end + 1);
        }
        form.replace("MaxSpeed=120.00", "MaxSpeed=5.00").replace("MaxSpeedSecond=5", "MaxSpeedSecond=0");
        QVERIFY(office.admin.post("SetCarFunSet", form).contains(">OK<"));
    }
    // Other things happen, too, and one or two may be too fast for their road.
    for (int caught = 0; caught < 3;) {
        const QByteArray push = office.guest.receive();
        QVERIFY(!push.isEmpty());
        caught += push.contains("<AlarmType>1537<") && push.contains("<IsBegin>1<");
    }
}

QTEST_MAIN(LiveCamerasTest)
#include "tst_live_cameras.moc"
