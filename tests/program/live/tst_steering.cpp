#include <QComboBox>
#include <QPushButton>
#include <QSignalSpy>
#include <QSlider>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/live_grid.h"
#include "program/live/preset_dlg.h"
#include "program/live/ptz_dlg.h"
#include "program/live/screen_ptz.h"
#include "program/live/video_set_dlg.h"
#include "program/live/zoom_window.h"
#include "support/base/seam.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
using Movement = CameraControl::Movement;

VideoRequest steerable(VideoRequest camera)
{
    camera.Reserve1 = 3;
    camera.UserRight |= int(DeviceRight::Steer);
    return camera;
}

QString valueOf(const QByteArray& request, const char* name)
{
    const qsizetype begin = request.indexOf('&' + QByteArray(name) + '=') + qsizetype(strlen(name)) + 2;
    return QString::fromUtf8(request.sliced(begin, request.indexOf('&', begin) - begin));
}

/// What cameras were told, in the order in which it came: "PUID number COMMAND speed".
QStringList told(const DemoPlatform& platform)
{
    QStringList all;
    for (const DemoRequest& request : platform.received("ControlPTZ"))
        all += valueOf(request.bytes, "PUID").last(4) + valueOf(request.bytes, "videoId") + u' ' +
               valueOf(request.bytes, "cmd") + u' ' + valueOf(request.bytes, "speed");
    return all;
}

QString named(const VideoRequest& camera, const QString& command)
{
    return camera.PUID.text().last(4) + QString::number(camera.GUID.channelNumber()) + u' ' + command;
}

CPngButton* buttonOf(const QWidget& window, quint32 tip)
{
    for (auto button : window.findChildren<CPngButton*>()) {
        if (button->toolTip() == LoadText(tip))
            return button;
    }
    return nullptr;
}
constexpr quint32 upTip = 332, scanTip = 335, rightTip = 336;
} // namespace

class SteeringTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Theme::apply();
        Clock::advance(1ms); // threads look at the clock often from now on
    }
    void aCameraTurnsAndComesBack();
    void aCameraStopsHoweverThePressEnds_data();
    void aCameraStopsHoweverThePressEnds();
    void stopsArriveWhenThePlatformComesBack();
    void noCameraMovesInTheEnd();
    void signingOutStopsWhatMoves();
    void camerasDontWaitForEachOther();
    void onlyThoseWhoMaySteer();
    void scanningIsTheCameras();
    void presetsHaveTheirNumber();
    void thePictureIsAPad();
    void theZoomFrameIsWhatTheWindowShows();
    void coloursAreTheCamerasOwn();
    void aSilentCameraKeepsNoOtherFromItsColours();
    void theLastColoursArriveBeforeTheSessionEnds();
};

void SteeringTest::aCameraTurnsAndComesBack()
{
    Client client;
    const std::vector<VideoRequest> all = camerasOnLine(client.app);
    const auto dome = std::ranges::find_if(all, &CameraControl::isMovable);
    QVERIFY(dome != all.end());
    const QString id = dome->GUID.text();
    const auto view = [&] { return client.platform.cameraView(id); };
    const QRectF home = view();

    CPtzDlg pad(client.app);
    pad.show();
    pad.ShowCamera(*dome);
    QTest::mousePress(buttonOf(pad, rightTip), Qt::LeftButton);
    QTRY_VERIFY(view() != home && client.platform.movingCameras() == QStringList{id});
    QTest::mouseRelease(buttonOf(pad, rightTip), Qt::LeftButton);
    QTRY_VERIFY(client.platform.movingCameras().isEmpty());
    QVERIFY(view() != home);
    client.app.cameras.send({*dome, u"ControlPTZ"_s, 50, u"GOTO_PRESET"_s, u"1"_s});
    QTRY_COMPARE(view(), home);
}

void SteeringTest::aCameraStopsHoweverThePressEnds_data()
{
    using End = std::function<void(CPtzDlg&, CPngButton*, const VideoRequest& other)>;
    QTest::addColumn<End>("end");
    QTest::newRow("let go elsewhere") << End(
        [](CPtzDlg& pad, CPngButton*, const VideoRequest&) { QTest::mouseRelease(&pad, Qt::LeftButton); });
    QTest::newRow("another camera") << End([](CPtzDlg& pad, CPngButton* button, const VideoRequest& other) {
        pad.ShowCamera(other);
        QTest::mouseRelease(button, Qt::LeftButton);
    });
    QTest::newRow("no camera") << End(
        [](CPtzDlg& pad, CPngButton*, const VideoRequest&) { pad.ShowCamera({}); });
    QTest::newRow("hidden") << End([](CPtzDlg& pad, CPngButton*, const VideoRequest&) { pad.hide(); });
    QTest::newRow("missed") << End([](CPtzDlg& pad, CPngButton*, const VideoRequest&) {
        QMouseEvent move(QEvent::MouseMove, {}, {}, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
        QApplication::sendEvent(&pad, &move);
    });
}

void SteeringTest::aCameraStopsHoweverThePressEnds()
{
    using End = std::function<void(CPtzDlg&, CPngButton*, const VideoRequest& other)>;
    QFETCH(End, end);
    Client client;
    CPtzDlg pad(client.app);
    pad.show();
    const VideoRequest camera = steerable(client.cameras[0]);
    pad.ShowCamera(camera);
    CPngButton* up = buttonOf(pad, upTip);
    QTest::mousePress(up, Qt::LeftButton);
    QTRY_COMPARE(told(client.platform), QStringList{named(camera, u"TU 50"_s)});
    end(pad, up, steerable(client.cameras[1]));
    QTRY_COMPARE(told(client.platform),
                 (QStringList{named(camera, u"TU 50"_s), named(camera, u"STOP 50"_s)}));
}

void SteeringTest::stopsArriveWhenThePlatformComesBack()
{
    Client client;
    CameraControl& cameras = client.app.cameras;
    const VideoRequest camera = steerable(client.cameras[0]);
    cameras.press(camera, Movement::Left, 20);
    QTRY_COMPARE(told(client.platform).size(), 1);
    client.platform.stop();
    cameras.release();
    for (int i = 0; i < 100; ++i) { // none of them comes later
        cameras.press(camera, Movement::Right, 20);
        cameras.release();
    }
    QTest::qWait(300);
    client.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(told(client.platform).size() > 1, 10'000);
    QTest::qWait(300);
    const QStringList all = told(client.platform);
    QCOMPARE(all.last(), named(camera, u"STOP 20"_s));
    QVERIFY(!all.contains(named(camera, u"PR 20"_s)));
}

/// Short presses on pad and pictures, while the platform comes and goes, windows close and others are
/// selected.
void SteeringTest::noCameraMovesInTheEnd()
{
    Client client;
    std::vector<VideoRequest> domes = camerasOnLine(client.app);
    std::erase_if(domes, [](const VideoRequest& camera) { return !CameraControl::isMovable(camera); });
    QCOMPARE_GE(domes.size(), 2);
    CMngPreview grid(client.app);
    grid.resize(800, 600);
    grid.SetScreenPtz(true);
    grid.show();
    CPtzDlg pad(client.app);
    pad.show();
    const auto moving = [&client] { return client.platform.movingCameras(); };
    for (int i = 0; i < 100; ++i) {
        const VideoRequest& dome = domes[size_t(i) % domes.size()];
        if (i % 25 == 10)
            client.platform.stop();
        if (i % 25 == 20)
            client.platform.start();
        if (i % 2) {
            pad.show();
            pad.ShowCamera(dome);
            QTest::mousePress(buttonOf(pad, rightTip), Qt::LeftButton);
            QTest::qWait(i % 7);
            i % 3 ? pad.hide() : QTest::mouseRelease(&pad, Qt::LeftButton);
        } else {
            grid.OpenChannel(dome);
            CDlgPreview* window = grid.GetSelectedWindow();
            QTest::mousePress(window, Qt::LeftButton, {}, {window->width() / 2, window->height() - 3});
            QTest::qWait(i % 5);
            if (i % 4)
                window->StopVideo();
            QTest::mouseRelease(grid.GetGridWindow(1), Qt::LeftButton);
        }
    }
    client.platform.start();
    QTRY_VERIFY_WITH_TIMEOUT(client.platform.signedIn() == 1 && moving().isEmpty(), 20'000);

    pad.show();
    QTest::mousePress(buttonOf(pad, rightTip), Qt::LeftButton);
    QTRY_VERIFY(!moving().isEmpty());
    QSignalSpy out(&client.app, &CDunmarrowApp::signedOut);
    client.app.SignOut();
    QVERIFY(out.wait(5000));
    // Told, not still: a platform without time for a moment may read the end of the session first.
    const QString last = named(domes[99 % domes.size()], {});
    QTRY_COMPARE(told(client.platform).filter(last).last(), last + u"STOP 50"_s);
}

void SteeringTest::signingOutStopsWhatMoves()
{
    Client client;
    const VideoRequest camera = steerable(client.cameras[0]);
    QSignalSpy out(&client.app, &CDunmarrowApp::signedOut);
    client.app.cameras.press(camera, Movement::ZoomIn, 90);
    client.app.SignOut();
    QVERIFY(out.wait(5000));
    QCOMPARE(told(client.platform).value(1), named(camera, u"STOP 90"_s));
}

void SteeringTest::camerasDontWaitForEachOther()
{
    Client client;
    client.platform.reply("QueryCSGRoute", {.silent = true});
    VideoRequest slow = steerable(client.cameras[0]);
    slow.DomainType = 1; // behind a gateway
    const VideoRequest quick = steerable(client.cameras[1]);
    CameraControl& cameras = client.app.cameras;
    cameras.send({slow, u"ControlPTZ"_s, 1, u"GOTO_PRESET"_s, u"1"_s});
    QStringList expected;
    for (int i = 0; i < 10; ++i) {
        cameras.send({quick, u"ControlPTZ"_s, i, u"GOTO_PRESET"_s, u"1"_s});
        expected += named(quick, u"GOTO_PRESET %1"_s.arg(i));
    }
    QTRY_COMPARE_WITH_TIMEOUT(told(client.platform), expected, 4000);
}

void SteeringTest::onlyThoseWhoMaySteer()
{
    Client client;
    CPtzDlg pad(client.app);
    pad.show();
    VideoRequest camera = client.cameras[0];
    camera.Reserve1 = 0;
    pad.ShowCamera(camera);
    CPngButton* up = buttonOf(pad, upTip);
    QVERIFY(!up->isEnabled()); // a fixed camera

    camera.Reserve1 = 1;
    camera.UserRight &= ~int(DeviceRight::Steer);
    pad.ShowCamera(camera);
    QSignalSpy refused(&client.app.cameras, &CameraControl::refused);
    QTest::mousePress(up, Qt::LeftButton);
    QCOMPARE(refused.size(), 0);
    QTest::mouseRelease(up, Qt::LeftButton);
    QCOMPARE(refused.size(), 1);
    QVERIFY(!client.app.cameras.send({camera, u"SetPresetPTZ"_s, 1, {}, u"1"_s}));
    QCOMPARE(refused.size(), 2);
    QTest::qWait(100);
    QVERIFY(told(client.platform).isEmpty());
}

void SteeringTest::scanningIsTheCameras()
{
    Client client;
    CPtzDlg pad(client.app);
    pad.show();
    CPngButton* scan = buttonOf(pad, scanTip);
    const VideoRequest first = steerable(client.cameras[0]), second = steerable(client.cameras[1]);
    QStringList expected;
    const auto click = [&](const VideoRequest& camera, const QString& command) {
        pad.ShowCamera(camera);
        QTest::mouseClick(scan, Qt::LeftButton);
        expected += named(camera, command + " 50"_L1);
        return QTest::qWaitFor([&] { return told(client.platform) == expected; });
    };
    QVERIFY(click(first, u"AUTO_START"_s) && scan->IsSelected());
    QVERIFY(click(second, u"AUTO_START"_s));
    QVERIFY(click(first, u"AUTO_STOP"_s) && !scan->IsSelected());
    pad.ShowCamera(second);
    QVERIFY(scan->IsSelected());

    // What moves the camera otherwise ends it.
    QTest::mouseClick(buttonOf(pad, upTip), Qt::LeftButton);
    QVERIFY(!scan->IsSelected());
    // What never reaches the camera does not begin.
    client.platform.stop();
    QTest::mouseClick(buttonOf(pad, upTip), Qt::LeftButton);
    QTest::mouseClick(scan, Qt::LeftButton);
    QTRY_VERIFY(!scan->IsSelected());
}

void SteeringTest::presetsHaveTheirNumber()
{
    Client client;
    CPresetDlg presets(client.app, [] { return 70; });
    presets.show();
    presets.ShowCamera(steerable(client.cameras[0]));
    presets.findChildren<QComboBox*>().front()->setCurrentIndex(254);
    for (const quint32 tip : {173, 174, 175})
        QTest::mouseClick(buttonOf(presets, tip), Qt::LeftButton);
    QTRY_COMPARE(client.platform.received("DelPresetPTZ").size(), 1);
    QCOMPARE(valueOf(client.platform.received("ControlPTZ").at(0).bytes, "param"), u"255"_s);
    QCOMPARE(valueOf(client.platform.received("SetPresetPTZ").at(0).bytes, "presetIndex"), u"255"_s);

    QSignalSpy lost(&client.app.cameras, &CameraControl::lost);
    client.platform.stop();
    QTest::mouseClick(buttonOf(presets, 174), Qt::LeftButton);
    QTRY_COMPARE(lost.size(), 1);
}

void SteeringTest::thePictureIsAPad()
{
    const QRect picture(10, 14, 900, 450);
    const auto at = [&](double x, double y) {
        return screenMove(picture, picture.topLeft() + QPoint(int(900 * x), int(450 * y)));
    };
    QVERIFY(!at(0.5, 0.5) && !at(-0.01, 0.5) && !at(0.5, 1));
    struct
    {
        double x, y;
        Movement movement;
        int speed;
    } const moves[] = {{0, 0, Movement::UpLeft, 80},    {0.5, 0.01, Movement::Up, 80},
                       {0.5, 0.32, Movement::Up, 20},   {0.99, 0.01, Movement::UpRight, 80},
                       {0.01, 0.5, Movement::Left, 80}, {0.99, 0.5, Movement::Right, 80},
                       {0.7, 0.5, Movement::Right, 20}, {0.01, 0.99, Movement::DownLeft, 80},
                       {0.5, 0.99, Movement::Down, 80}, {0.99, 0.99, Movement::DownRight, 80}};
    for (const auto& [x, y, movement, speed] : moves) {
        QVERIFY(at(x, y));
        QCOMPARE(at(x, y)->movement, movement);
        QCOMPARE(at(x, y)->speed, speed);
    }

    Client client;
    CMngPreview grid(client.app);
    grid.resize(800, 600);
    grid.show();
    const VideoRequest camera = steerable(client.cameras[0]);
    grid.OpenChannel(camera);
    CDlgPreview* window = grid.GetSelectedWindow();
    const auto press = [&] {
        QTest::mousePress(window, Qt::LeftButton, {}, {window->width() / 2, window->height() - 3});
        QTest::mouseRelease(window, Qt::LeftButton);
    };
    press();
    grid.SetScreenPtz(true);
    press();
    QTRY_COMPARE(told(client.platform),
                 (QStringList{named(camera, u"TD 80"_s), named(camera, u"STOP 80"_s)}));
}

void SteeringTest::theZoomFrameIsWhatTheWindowShows()
{
    ZoomArea area;
    area.setPercent(50); // before there is a picture
    QCOMPARE(area.margins({1280, 720}), QMargins());
    area.setSize({200, 100});
    QCOMPARE(area.rect(), QRect(50, 25, 100, 50));
    QCOMPARE(area.margins({1280, 720}), QMargins(320, 180, 320, 180));
    area.beginDrag();
    area.drag({-1000, 10});
    QCOMPARE(area.rect(), QRect(0, 35, 100, 50));
    area.setSize({400, 200});
    QCOMPARE(area.rect(), QRect(0, 70, 200, 100));
    area.setPercent(0);
    QCOMPARE(area.percent(), 10);

    Client client;
    CMngPreview grid(client.app);
    grid.resize(1000, 700);
    grid.SetSplit(1, 0);
    grid.show();
    CDlgPreview* window = grid.GetSelectedWindow();
    const auto picture = [window] {
        return window->findChild<VideoView*>()->grab().toImage().scaled(64, 36).convertToFormat(
            QImage::Format_RGB32);
    };
    /// How much two pictures differ, from 0 to 255.
    const auto difference = [](const QImage& a, const QImage& b) {
        int sum = 0;
        for (int y = 0; y < a.height(); ++y) {
            for (int x = 0; x < a.width(); ++x)
                sum += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y)));
        }
        return sum / (a.width() * a.height());
    };
    /// What is seen once nothing changes any more.
    const auto still = [&picture] {
        QImage last, next = picture();
        do {
            last = std::exchange(next, {});
            QTest::qWait(400);
            next = picture();
        } while (next != last);
        return last;
    };
    grid.OpenChannel(client.cameras[0]);
    const auto hasPicture = [window] { return VxPlayGetPlayPicSize(window->video()->player()).isValid(); };
    QTRY_VERIFY_WITH_TIMEOUT(hasPicture(), firstPicture);
    window->TogglePlayMode(); // else the scene moves
    const QImage whole = still();

    window->ToggleZoom();
    auto zoom = window->findChild<CPreviewCDlg*>();
    QVERIFY(zoom && zoom->isVisible());
    QTest::qWait(300); // for its first picture
    zoom->findChild<QSlider*>()->setValue(70);
    QTRY_VERIFY(difference(whole, picture()) > 5);
    const QImage cut = still();
    zoom->resize(500, 400); // the frame keeps its place
    QVERIFY(difference(cut, still()) < difference(cut, whole) / 3);

    zoom->close(); // as a window manager does it
    QTRY_VERIFY(!window->findChild<CPreviewCDlg*>());
    QVERIFY(difference(whole, still()) < 3);
}

void SteeringTest::coloursAreTheCamerasOwn()
{
    Client client({.vehicles = 8}, u"admin"_s);
    DemoPlatform& platform = client.platform;
    CVideoSetDlg panel(client.app);
    const QList<QSlider*> sliders = panel.findChildren<QSlider*>();
    const auto answer = [&](const VideoRequest& camera, int brightness, std::chrono::milliseconds delay) {
        const QByteArray number = QByteArray::number(camera.GUID.channelNumber());
        platform.reply("GetColorSet",
                       {.delay = delay,
                        .document = "<CH><videoId Id=\"" + number + "\"><Brightness>" +
                                    QByteArray::number(brightness) + "</Brightness></videoId></CH>"},
                       1);
    };
    const auto brightness = [&] { return sliders[1]->isEnabled() ? sliders[1]->value() : -1; };

    // Nothing is asked for while nobody looks; grey until the values are there.
    panel.ShowCamera(client.cameras[0]);
    QTest::qWait(100);
    QVERIFY(platform.received("GetColorSet").empty());
    answer(client.cameras[0], 11, 300ms);
    panel.show();
    QCOMPARE(brightness(), -1);
    QTRY_COMPARE(brightness(), 11);

    // All values go to the camera, whatever is selected by then.
    platform.reply("SetColorSet", {.delay = 300ms}, 1);
    sliders[1]->setValue(20);
    answer(client.cameras[1], 33, 0ms);
    panel.ShowCamera(client.cameras[1]);
    QTRY_COMPARE(brightness(), 33);
    const QByteArray sent = platform.received("SetColorSet").at(0).bytes;
    QVERIFY(sent.contains("<PUID>" + client.cameras[0].PUID.text().toLatin1()));
    QVERIFY(sent.contains("<Brightness>20</Brightness><Chroma>0</Chroma>"));

    // After a failure the panel shows what the camera has.
    platform.reply("SetColorSet", {.code = 4}, 1);
    answer(client.cameras[1], 34, 0ms);
    sliders[1]->setValue(50);
    QTRY_COMPARE(brightness(), 34);
    QCOMPARE(client.app.failures.unread().size(), 1U);

    // Who cannot be read is no longer waited for: the panel says so, and offers to ask again.
    auto button = panel.findChild<QPushButton*>();
    platform.reply("GetColorSet", {.code = 4}, 1);
    panel.ShowCamera(client.cameras[2]);
    QTRY_COMPARE(button->text(), LoadText(2512));
    QCOMPARE(brightness(), -1);
    answer(client.cameras[2], 35, 0ms);
    button->click();
    QTRY_COMPARE(brightness(), 35);
    QCOMPARE(button->text(), LoadText(1036));
}

void SteeringTest::aSilentCameraKeepsNoOtherFromItsColours()
{
    Client client({.vehicles = 8}, u"admin"_s);
    std::vector<VideoRequest> cameras; // one of each vehicle
    for (const VideoRequest& camera : client.cameras) {
        if (cameras.empty() || cameras.back().PUID != camera.PUID)
            cameras.push_back(camera);
    }
    CVideoSetDlg panel(client.app);
    panel.show();
    QSlider* brightness = panel.findChildren<QSlider*>()[1];
    const auto change = [&](size_t camera, int value) {
        panel.ShowCamera(cameras[camera]);
        const bool isReady = QTest::qWaitFor([brightness] { return brightness->isEnabled(); });
        brightness->setValue(value);
        return isReady;
    };
    client.platform.reply("SetColorSet", {.silent = true}, 1);
    QVERIFY(change(0, 40) && change(1, 41) && change(2, 42));
    for (const size_t camera : {1, 2})
        QTRY_COMPARE(GetColorParam(client.app.library, cameras[camera])->Brightness, 40 + camera);
}

void SteeringTest::theLastColoursArriveBeforeTheSessionEnds()
{
    Client client({.vehicles = 8}, u"admin"_s);
    CVideoSetDlg panel(client.app);
    panel.ShowCamera(client.cameras[0]);
    panel.show();
    QSlider* brightness = panel.findChildren<QSlider*>()[1];
    QTRY_VERIFY(brightness->isEnabled());
    client.platform.reply("SetColorSet", {.delay = 200ms});
    for (const int value : {40, 41, 42})
        brightness->setValue(value);
    QSignalSpy signedOut(&client.app, &CDunmarrowApp::signedOut);
    client.app.SignOut();
    QTRY_COMPARE(signedOut.size(), 1);
    QVERIFY(client.platform.received("SetColorSet").back().bytes.contains("<Brightness>42</Brightness>"));
    QVERIFY(client.app.failures.unread().empty());
}

QTEST_MAIN(SteeringTest)
#include "tst_steering.moc"
