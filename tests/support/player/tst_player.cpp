#include <thread>

#include <QGuiApplication>
#include <QPainter>
#include <QTemporaryDir>

#include "support/player/cushion.h"
#include "support/player/play_wnd.h"
#include "support/player/sound_devices.h"
#include "support/player/vxplay.h"
#include "support/records/media_frame.h"
#include "tests/support/player/camera.h"
#include "tests/testing/test.h"

extern "C" {
#include <libavutil/frame.h>
}

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr QSize cameraSize(320, 240);

/// Left half: a grey that tells the number of the picture. Right half: white.
void film(AVFrame& picture, int number)
{
    for (int y = 0; y < picture.height; ++y) {
        uint8_t* const line = picture.data[0] + y * picture.linesize[0];
        std::fill_n(line, picture.width / 2, uint8_t(40 + 5 * number));
        std::fill_n(line + picture.width / 2, picture.width / 2, uint8_t(235));
    }
    for (const int plane : {1, 2})
        std::fill_n(picture.data[plane], picture.linesize[plane] * picture.height / 2, uint8_t(128));
}

constexpr int white = 39;

/// The number of the picture of which this is a left part; -1 for black.
int numberIn(QRgb pixel)
{
    const double brightness = 16 + qGreen(pixel) * 219 / 255.0;
    return brightness < 20 ? -1 : qRound((brightness - 40) / 5);
}

class Window : public VxPlayWnd
{
public:
    explicit Window(QSize size = cameraSize) : image(size, QImage::Format_RGB32)
    {
        setSize(size);
        setShown(true);
    }

    QRgb pixel(int x, int y)
    {
        QPainter painter(&image);
        paint(painter);
        painter.end();
        return image.pixel(x, y);
    }
    int number() { return numberIn(pixel(100, 100)); }

private:
    QImage image;
};
} // namespace

class PlayerTest : public Test
{
    Q_OBJECT

private slots:
    void picturesFitTheirWindows();
    void hiddenWindowsDecodeNothingAndShowAtOnce();
    void pausedPicturesStandStill();
    void unevenFramesAreShownEvenly_data();
    void unevenFramesAreShownEvenly();
    void snapshotsHaveTheCamerasSize();
    void damagedFramesAreForgottenWithTheNextKeyPicture();
    void nothingRunsAfterTheEnd();
    void soundIsHeardWhileOpen();
    void talkSendsTheMicrophone();
};

void PlayerTest::picturesFitTheirWindows()
{
    Camera camera(cameraSize, 25, 50, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    Window window({400, 200});
    VxPlaySetPlayWnd(player, &window);
    VxPlayStartPlay(player);
    VxPlayInputNetFrame(player, camera.nextPicture());
    QTRY_VERIFY(window.hasPicture());
    QCOMPARE(VxPlayGetPlayPicSize(player), cameraSize);
    QCOMPARE(numberIn(window.pixel(60, 100)), -1);
    QCOMPARE(numberIn(window.pixel(80, 100)), 0);
    QCOMPARE(numberIn(window.pixel(320, 100)), white);
    QCOMPARE(numberIn(window.pixel(340, 100)), -1);

    // Every change shows without a new frame from the camera.
    VxPlayRenderActualProportion(player, false);
    QTRY_COMPARE(numberIn(window.pixel(2, 100)), 0);

    Window zoom({160, 120});
    VxPlaySetPlayWnd(player, &zoom);
    VxPlayAdjustViewArea(player, {160, 0, 0, 0});
    QTRY_COMPARE(numberIn(window.pixel(2, 100)), white);
    QTRY_COMPARE(numberIn(zoom.pixel(2, 100)), 0);

    VxPlayOsd text;
    text.text = u"■■■■"_s;
    text.rect = {100, 50, 200, 40};
    text.height = 40;
    text.colour = Qt::red;
    VxPlaySetOsdString(player, 0, text);
    QRect drawnOver;
    VxPlayRegisterDrawFun(player, &zoom, [&](QPainter&, const QRect& picture) { drawnOver = picture; });
    QCOMPARE(window.pixel(115, 75), qRgb(255, 0, 0));
    zoom.pixel(0, 0);
    QCOMPARE(drawnOver, QRect(0, 0, 160, 120));
    VxPlayRemoveOsdstring(player, 0);
    QCOMPARE(numberIn(window.pixel(115, 75)), white);

    VxPlayDelPlayWnd(player, &zoom);
    QVERIFY(!zoom.hasPicture());
    VxPlayDestroyPlayInstance(player);
    QVERIFY(!window.hasPicture());
}

void PlayerTest::hiddenWindowsDecodeNothingAndShowAtOnce()
{
    Camera camera(cameraSize, 25, 10, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    Window window;
    window.setShown(false);
    VxPlaySetPlayWnd(player, &window);
    VxPlayStartPlay(player);
    for (int i = 0; i < 17; ++i)
        VxPlayInputNetFrame(player, camera.nextPicture());
    QTest::qWait(50);
    QVERIFY(VxPlayGetPlayPicSize(player).isEmpty());

    window.setShown(true);
    QTRY_COMPARE(window.number(), 16);

    window.setShown(false);
    for (int i = 0; i < 2; ++i) // of the same run of pictures
        VxPlayInputNetFrame(player, camera.nextPicture());
    QTRY_COMPARE(VxPlayGetCurPlayedTime(player), 0);
    QCOMPARE(window.number(), 16);
    window.setShown(true);
    QTRY_COMPARE(window.number(), 18);
}

void PlayerTest::pausedPicturesStandStill()
{
    Camera camera(cameraSize, 25, 10, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    Window window;
    VxPlaySetPlayWnd(player, &window);
    VxPlayStartPlay(player);
    VxPlayInputNetFrame(player, camera.nextPicture());
    QTRY_COMPARE(window.number(), 0);

    VxPlaySetPlayMode(player, VxPlayMode::Pause);
    for (int i = 0; i < 12; ++i)
        VxPlayInputNetFrame(player, camera.nextPicture());
    QTest::qWait(50);
    QCOMPARE(window.number(), 0);
    VxPlaySetPlayMode(player, VxPlayMode::Normal);
    QTRY_COMPARE(window.number(), 12);
}

void PlayerTest::unevenFramesAreShownEvenly_data()
{
    using Times = QList<int>;
    QTest::addColumn<int>("length");
    QTest::addColumn<Times>("taken");
    QTest::addColumn<Times>("arrived");
    QTest::addColumn<Times>("due");
    QTest::newRow("off") << 0 << Times{0, 40, 80} << Times{5, 60, 85} << Times{5, 60, 85};
    QTest::newRow("uneven") << 300 << Times{0, 40, 80, 120} << Times{5, 90, 91, 130}
                            << Times{305, 345, 385, 426};
    QTest::newRow("too late") << 300 << Times{0, 40, 80} << Times{5, 505, 506} << Times{305, 505, 545};
    QTest::newRow("all at once after a break")
        << 300 << Times{0, 4000, 4040, 8000} << Times{5, 8005, 8005, 8005} << Times{305, 8305, 8305, 8305};
    QTest::newRow("clock set back") << 300 << Times{900'000, 900'040, 10, 50} << Times{5, 45, 85, 125}
                                    << Times{305, 345, 385, 425};
}

void PlayerTest::unevenFramesAreShownEvenly()
{
    QFETCH(int, length);
    QFETCH(QList<int>, taken);
    QFETCH(QList<int>, arrived);
    Cushion cushion;
    cushion.setLength(std::chrono::milliseconds(length));
    QList<int> due;
    for (int i = 0; i < taken.size(); ++i)
        due << int(cushion.due(taken[i] * 1000LL, std::chrono::milliseconds(arrived[i])).count());
    QTEST(due, "due");
}

void PlayerTest::snapshotsHaveTheCamerasSize()
{
    Camera camera(cameraSize, 25, 10, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    QTemporaryDir folder;
    const QString path = folder.filePath(u"a.bmp"_s);
    QVERIFY(!VxPlayCapturePicture(player, path));

    Window window({80, 60});
    VxPlaySetPlayWnd(player, &window);
    VxPlayStartPlay(player);
    for (const bool shown : {true, false}) {
        window.setShown(shown);
        for (int i = 0; i < 3; ++i)
            VxPlayInputNetFrame(player, camera.nextPicture());
        const int number = shown ? 2 : 5;
        QTRY_COMPARE(VxPlayGetCurPlayedTime(player) != 0, shown);
        QTRY_VERIFY(VxPlayCapturePicture(player, path) && numberIn(QImage(path).pixel(10, 10)) == number);
        QCOMPARE(QImage(path).size(), cameraSize);
    }
    QVERIFY(!VxPlayCapturePicture(player, folder.filePath(u"missing/a.bmp"_s)));
}

void PlayerTest::damagedFramesAreForgottenWithTheNextKeyPicture()
{
    Camera camera(cameraSize, 25, 5, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    Window window;
    VxPlaySetPlayWnd(player, &window);
    VxPlayStartPlay(player);
    VxPlayInputNetFrame(player, {});
    for (int i = 0; i < 5; ++i) {
        QByteArray frame = camera.nextPicture();
        VxPlayInputNetFrame(player, frame.first(frame.size() - 1));
        std::fill(frame.begin() + VxFrameHeader::Size + i, frame.end(), char(0x5A + i));
        VxPlayInputNetFrame(player, frame);
    }
    VxPlayInputNetFrame(player, camera.nextPicture());
    QTRY_COMPARE(window.number(), 5);
}

void PlayerTest::nothingRunsAfterTheEnd()
{
    Camera camera(cameraSize, 25, 5, film);
    std::vector<QByteArray> frames;
    for (int i = 0; i < 30; ++i)
        frames.push_back(camera.nextPicture());

    // Windows close in either order while frames pour in.
    for (int round = 0; round < 20; ++round) {
        const VxPlayHandle player = VxPlayCreatePlayInstance();
        auto window = std::make_unique<Window>();
        VxPlaySetPlayWnd(player, window.get());
        VxPlayStartPlay(player);
        std::jthread stream([&, player](std::stop_token stop) {
            for (size_t i = 0; !stop.stop_requested(); ++i)
                VxPlayInputNetFrame(player, frames[i % frames.size()]);
        });
        QTRY_VERIFY(window->hasPicture());
        if (round % 2)
            window.reset();
        VxPlayDestroyPlayInstance(player);
        if (window) {
            QVERIFY(!window->hasPicture());
            QTest::qWait(1);
            QVERIFY(!window->hasPicture());
        }
    }
}

namespace {
/// Stands in for a loudspeaker or a microphone.
template <typename Function>
struct FakeDevice : SoundDevice
{
    explicit FakeDevice(Function function) { current = std::move(function); }
    ~FakeDevice() override { current = nullptr; }
    static inline Function current;
};
using Loudspeaker = FakeDevice<std::function<void(std::span<qint16>)>>;
using FakeMicrophone = FakeDevice<std::function<void(std::span<const qint16>)>>;
} // namespace

void PlayerTest::soundIsHeardWhileOpen()
{
    openLoudspeaker.provide([](auto fill) { return std::make_unique<Loudspeaker>(std::move(fill)); });
    const auto heard = [] {
        std::vector<qint16> samples(80);
        Loudspeaker::current(samples);
        return samples.back();
    };
    Camera camera(cameraSize, 25, 5, film);
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    VxPlayStartPlay(player);
    VxPlayInputNetFrame(player, camera.sound('\xA5'));
    VxPlayOpenSound(player);
    QCOMPARE(heard(), 0);
    for (int i = 0; i < 5; ++i)
        VxPlayInputNetFrame(player, camera.sound('\xA5'));
    constexpr int loud = 16896; // what the code means
    QTRY_COMPARE(heard(), loud);
    VxPlaySetPlayVolume(50);
    QCOMPARE(heard(), loud / 2);
    VxPlaySetPlayVolume(100);
    QTRY_COMPARE(heard(), 0); // played to the end
    VxPlayCloseSound(player);
    QVERIFY(!Loudspeaker::current);
    openLoudspeaker.provide({});
}

void PlayerTest::talkSendsTheMicrophone()
{
    const VxPlayHandle player = VxPlayCreatePlayInstance();
    QVERIFY(!VxPlayStartDualTalk(player, {}));

    openMicrophone.provide([](auto take) { return std::make_unique<FakeMicrophone>(std::move(take)); });
    QByteArray sent;
    QVERIFY(VxPlayStartDualTalk(player, [&](const QByteArray& frame) { sent += frame; }));
    const std::vector<qint16> spoken{0, 8, -8, 1000, -1000, 32767, -32768};
    for (int i = 0; i < 320; ++i)
        FakeMicrophone::current(std::span(spoken).subspan(size_t(i) % spoken.size(), 1));
    const auto header = VxFrameHeader::read(sent);
    QVERIFY(header && header->type == VxFrameType::Audio && header->codec == VxCodec::G711ALaw);
    QCOMPARE(sent.size(), VxFrameHeader::Size + 320);
    QCOMPARE(sent.mid(VxFrameHeader::Size, 7).toHex(), QByteArray("d5d555fa7aaa2a"));
    VxPlayStopDualTalk(player);
    QVERIFY(!FakeMicrophone::current);
    openMicrophone.provide({});
}

QTEST_MAIN(PlayerTest)
#include "tst_player.moc"
