#include <QDirIterator>
#include <QDropEvent>
#include <QMimeData>
#include <QScreen>
#include <QSignalSpy>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/live_tool_bar.h"
#include "program/live/popup_video.h"
#include "program/live/talk_back.h"
#include "program/state/media_path.h"
#include "program/views/dragged_node.h"
#include "support/base/time.h"
#include "support/player/sound_devices.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The live windows with their tool bar, as the live page has them.
struct Page : QWidget
{
    explicit Page(CDunmarrowApp& app) : grid(new CMngPreview(app)), toolBar(new CToolbarPreview(app, *grid))
    {
        auto layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        layout->addWidget(grid, 1);
        layout->addWidget(toolBar);
        resize(1400, 860);
        show();
    }

    bool isPlaying(int windows) const
    {
        int playing = 0;
        for (int i = 0; i < CMngPreview::Windows; ++i) {
            const LiveVideo* video = grid->GetGridWindow(i)->video();
            playing += video && video->isRunning();
        }
        return playing == windows;
    }
    CMngPreview* grid;
    CToolbarPreview* toolBar;
};
} // namespace

class LiveWindowsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void pagesShowEveryWindow();
    void windowsChangePlaces();
    void hiddenWindowsDecodeNothing();
    void alarmsBlinkWhereTheChannelIsShown();
    void droppedChannelsOpen();
    void closesByItself();
    void recordingsGoOn();
    void filesNeverMeet();
    void followsTheDeviceList();
    void comesBackWithThePlatform();
    void popupShowsOneDeviceAfterTheOther();
    void talks();
};

void LiveWindowsTest::pagesShowEveryWindow()
{
    Client client;
    Page page(client.app);
    CMngPreview& grid = *page.grid;
    const auto shown = [&grid] {
        QList<int> windows;
        for (int i = 0; i < CMngPreview::Windows; ++i) {
            if (grid.GetGridWindow(i)->isVisible())
                windows << i;
        }
        return windows;
    };
    QCOMPARE(grid.pages(), 7);
    grid.PrevPage();
    QCOMPARE(grid.page(), 0);
    for (int i = 0; i < 10; ++i)
        grid.NextPage();
    QCOMPARE(grid.page(), 6);
    QCOMPARE(shown(), QList<int>({0, 1, 2, 24})); // completed from the start
    QCOMPARE(grid.HitTestWindow(grid.GetGridWindow(0)->geometry().center()), 0);
    QCOMPARE(grid.selectedIndex(), 24);

    page.resize(1000, 600);
    QCOMPARE(grid.page(), 6);
    QCOMPARE(grid.selectedIndex(), 24);
    grid.SetSplit(4, 0); // nothing new
    QCOMPARE(grid.page(), 6);
    grid.SetSplit(10, 1);
    QCOMPARE(shown().size(), 10);
    QCOMPARE(grid.selectedIndex(), 0);
}

void LiveWindowsTest::windowsChangePlaces()
{
    Client client;
    Page page(client.app);
    CMngPreview& grid = *page.grid;
    grid.SetSplit(9, 0);
    CDlgPreview* const window = grid.GetGridWindow(2);
    const QRect place = window->geometry(), target = grid.GetGridWindow(5)->geometry();
    window->StartVideo(client.cameras[0]);

    const auto mouse = [&](QEvent::Type type, QPoint inGrid) {
        const QPoint point = window->mapFrom(&grid, inGrid);
        QMouseEvent event(type, point, window->mapToGlobal(point), Qt::LeftButton, Qt::LeftButton,
                          Qt::NoModifier);
        QCoreApplication::sendEvent(window, &event);
    };
    mouse(QEvent::MouseButtonPress, place.center());
    QCOMPARE(grid.selectedIndex(), 2);
    mouse(QEvent::MouseMove, target.center());
    mouse(QEvent::MouseButtonRelease, target.center());
    QCOMPARE(grid.GetGridWindow(5), window);
    QCOMPARE(window->geometry(), target);
    QCOMPARE(grid.GetGridWindow(2)->geometry(), place);
    QCOMPARE(grid.selectedIndex(), 5);

    // A dialog that opens takes the release.
    mouse(QEvent::MouseButtonPress, target.center());
    mouse(QEvent::MouseMove, place.center());
    QCOMPARE(window->cursor().shape(), Qt::ClosedHandCursor);
    QEvent blocked(QEvent::WindowBlocked);
    QCoreApplication::sendEvent(window, &blocked);
    QVERIFY(window->cursor().shape() != Qt::ClosedHandCursor);
    QCOMPARE(grid.GetGridWindow(5), window);

    mouse(QEvent::MouseButtonDblClick, target.center());
    QVERIFY(grid.isOneWindow());
    QVERIFY(window->width() > grid.width() - 10 && !grid.GetGridWindow(2)->isVisible());
    window->StopVideo();
    QVERIFY(!grid.isOneWindow());
    QCOMPARE(window->geometry(), target);

    // An empty window that fills the grid goes back to its place, too.
    grid.ShowOneWindow(5);
    grid.NextPage();
    QTest::mouseDClick(grid.GetSelectedWindow(), Qt::LeftButton);
    QVERIFY(!grid.isOneWindow());

    // Cameras that open side by side are all in view.
    grid.ShowOneWindow(12);
    grid.OpenChannels({client.cameras[0], client.cameras[1]});
    QVERIFY(!grid.isOneWindow() && grid.GetGridWindow(0)->isVisible());
    grid.ShowOneWindow(5);
    grid.FillPage({client.cameras[0], client.cameras[1]});
    QVERIFY(grid.GetGridWindow(1)->isVisible() && grid.GetGridWindow(1)->isPlaying());
}

void LiveWindowsTest::hiddenWindowsDecodeNothing()
{
    Client client;
    Page page(client.app);
    page.grid->OpenChannel(client.cameras[0]);
    const LiveVideo* video = page.grid->GetSelectedWindow()->video();
    const auto isDecoding = [video] { return VxPlayGetCurPlayedTime(video->player()) != 0; };
    QTRY_VERIFY_WITH_TIMEOUT(isDecoding(), firstPicture);
    page.grid->NextPage();
    QTRY_VERIFY(!isDecoding());
    page.grid->PrevPage();
    QTRY_VERIFY(isDecoding());
    page.showMinimized();
    QTRY_VERIFY(!isDecoding());
    QVERIFY(video->isRunning());
    page.showNormal();
    QTRY_VERIFY(isDecoding());

    page.grid->OnShowPage(false);
    QVERIFY(!page.grid->HasOpenVideo());
    QTRY_COMPARE(client.platform.streamCount(), 0);
}

void LiveWindowsTest::alarmsBlinkWhereTheChannelIsShown()
{
    Client client;
    Page page(client.app);
    CMngPreview& grid = *page.grid;
    const DeviceId channel = client.cameras[0].GUID;
    for (const int window : {0, 3})
        grid.GetGridWindow(window)->StartVideo(client.cameras[0]);
    grid.GetGridWindow(1)->StartVideo(client.cameras[1]);
    // Of the frames around the first, which is selected, and the last.
    const auto colours = [&grid] {
        const QImage image = grid.grab().toImage();
        return QList{image.pixelColor(grid.GetGridWindow(0)->geometry().topLeft() - QPoint(1, 1)),
                     image.pixelColor(grid.GetGridWindow(3)->geometry().bottomRight() + QPoint(1, 1))};
    };
    const QList calm{QColor(Theme::accent), QColor(Theme::video)};
    const QList alarmed{QColor(Theme::alarm), QColor(Theme::alarm)};
    QCOMPARE(colours(), calm);
    emit client.app.events.channelAlarmChanged(channel, true);
    QVERIFY(grid.GetGridWindow(3)->HasAlarm() && !grid.GetGridWindow(1)->HasAlarm());
    QTRY_COMPARE(colours(), alarmed);
    QTRY_COMPARE(colours(), calm);
    QTRY_COMPARE(colours(), alarmed);
    emit client.app.events.channelAlarmChanged(channel, false);
    QTRY_COMPARE(colours(), calm);

    // Its end is missed, with the connection.
    emit client.app.events.channelAlarmChanged(channel, true);
    emit client.app.events.connectionLost(client.app.devices.TakeOnlineNodes());
    QVERIFY(!grid.GetGridWindow(3)->HasAlarm());
}

void LiveWindowsTest::droppedChannelsOpen()
{
    Client client;
    Page page(client.app);
    CDlgPreview* window = page.grid->GetGridWindow(3);
    const auto drop = [window](const DeviceId& node) {
        const std::unique_ptr<QMimeData> data(dragNode(node));
        QDragEnterEvent enter({5, 5}, Qt::CopyAction, data.get(), Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(window, &enter);
        if (!enter.isAccepted())
            return false;
        QDropEvent event({5, 5}, Qt::CopyAction, data.get(), Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(window, &event);
        return true;
    };
    QVERIFY(!drop(client.cameras[0].PUID.channel(DeviceId::Node)));
    QVERIFY(drop(client.cameras[0].GUID));
    QVERIFY(page.grid->IsOpen(client.cameras[0].GUID));
    QTRY_VERIFY(window->video()->isRunning());
    QVERIFY(drop(client.cameras[1].GUID));
    QVERIFY(!page.grid->IsOpen(client.cameras[0].GUID));
    QTRY_VERIFY(window->video()->isRunning());
    QTRY_COMPARE(client.platform.streamCount(), 1); // the one before has ended
}

void LiveWindowsTest::closesByItself()
{
    Client client;
    client.app.settings.AutoCloseTime = 2;
    Page page(client.app);
    int began = 0;
    for (const int index : {0, 1}) {
        page.grid->GetGridWindow(index)->StartVideo(client.cameras[size_t(index)]);
        connect(page.grid->GetGridWindow(index)->video(), &LiveVideo::began, this, [&began] { ++began; });
    }
    QTRY_COMPARE_WITH_TIMEOUT(began, 2, firstPicture);
    QString note;
    connect(&client.app, &CDunmarrowApp::note, this, [&note](NoteKind, const QString& text) { note = text; });
    Clock::advance(110s);
    QTest::qWait(1200);
    QVERIFY(page.grid->HasOpenVideo());
    // Whoever steers a camera wants to see it.
    VideoRequest steered = client.cameras[0];
    steered.Reserve1 = 3;
    steered.UserRight |= int(DeviceRight::Steer);
    client.app.cameras.press(steered, CameraControl::Up, 50);
    Clock::advance(20s);
    QTRY_VERIFY(!page.grid->GetGridWindow(1)->isPlaying());
    QTest::qWait(1200);
    client.app.cameras.release();
    Clock::advance(110s);
    QTest::qWait(1200);
    QVERIFY(page.grid->GetGridWindow(0)->isPlaying());

    began = 0;
    page.grid->GetGridWindow(1)->StartVideo(client.cameras[1]);
    connect(page.grid->GetGridWindow(1)->video(), &LiveVideo::began, this, [&began] { ++began; });
    QTRY_COMPARE_WITH_TIMEOUT(began, 1, firstPicture);
    const auto setMinutes = [&client](int minutes) {
        client.app.settings.AutoCloseTime = minutes;
        emit client.app.settingsChanged();
    };
    setMinutes(0); // never
    Clock::advance(20s);
    QTest::qWait(1200);
    QVERIFY(page.grid->HasOpenVideo());
    setMinutes(1);
    Clock::advance(60s);
    QTRY_VERIFY(!page.grid->HasOpenVideo());
    QCOMPARE(note.count(LoadText(396)), 2); // a note for both
}

/// Until the operator ends them: not the closing time, a look at the map, or other cameras.
void LiveWindowsTest::recordingsGoOn()
{
    Client client;
    QTemporaryDir folder;
    client.app.settings.Record = folder.path();
    client.app.settings.AutoCloseTime = 1;
    Page page(client.app);
    CMngPreview& grid = *page.grid;
    VideoRequest camera = client.cameras[0];
    camera.UserRight = int(DeviceRight::Record);
    CDlgPreview* const recorded = grid.GetGridWindow(1);
    recorded->StartVideo(camera);
    QTRY_VERIFY_WITH_TIMEOUT(VxPlayGetPlayPicSize(recorded->video()->player()).isValid(), firstPicture);
    recorded->ToggleRecord();
    const LiveVideo* video = recorded->video();

    Clock::advance(61s);
    grid.OpenChannels({client.cameras[1], client.cameras[2]});
    QTRY_VERIFY(grid.GetGridWindow(2)->isPlaying());
    grid.FillPage({client.cameras[1], client.cameras[2]});
    QTest::qWait(1200);
    grid.SelectWindow(1);
    grid.OpenChannel(client.cameras[3]); // as a double click does
    QCOMPARE(grid.selectedIndex(), 2);
    QCOMPARE(grid.GetSelectedWindow()->GetVideoRequest().GUID, client.cameras[3].GUID);
    const std::unique_ptr<QMimeData> data(dragNode(client.cameras[3].GUID));
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, data.get(), Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(recorded, &enter);
    QVERIFY(!enter.isAccepted());
    grid.OnShowPage(false);
    QVERIFY(!grid.GetGridWindow(0)->isPlaying() && !grid.GetGridWindow(2)->isPlaying());
    QCOMPARE(recorded->video(), video);
    QVERIFY(recorded->isRecording());

    grid.OnShowPage(true);
    recorded->ToggleRecord();
    QTRY_VERIFY(!recorded->isRecording());
    QVERIFY(recorded->isPlaying());
    Clock::advance(61s);
    QTRY_VERIFY(!recorded->isPlaying());
}

void LiveWindowsTest::filesNeverMeet()
{
    Client client;
    QTemporaryDir folder;
    client.app.settings.Capture = client.app.settings.Record = folder.path();
    client.app.settings.FileType = RecordFileType::Avi;
    Page page(client.app);
    VideoRequest camera = client.cameras[0];
    camera.UserRight = int(DeviceRight::Record);
    page.grid->OpenChannel(camera);
    QTRY_VERIFY_WITH_TIMEOUT(
        VxPlayGetPlayPicSize(page.grid->GetSelectedWindow()->video()->player()).isValid(), firstPicture);
    int saved = 0;
    connect(&client.app, &CDunmarrowApp::note, this, [&saved](NoteKind kind, const QString& path) {
        saved += kind == NoteKind::Snapshot && QImage(path).size() == QSize(640, 360);
    });
    CDlgPreview* window = page.grid->GetSelectedWindow();
    for (int i = 0; i < 3; ++i)
        window->Snapshot();
    QTRY_COMPARE(saved, 3);

    const auto recordings = [&folder] {
        QStringList files;
        QDirIterator all(folder.path(), {u"*.avi"_s}, QDir::Files, QDirIterator::Subdirectories);
        while (all.hasNext())
            files << all.next();
        return files;
    };
    for (int i = 1; i <= 2; ++i) {
        window->ToggleRecord();
        QVERIFY(window->video()->isRecording());
        QTest::qWait(300);
        window->ToggleRecord();
        QTRY_VERIFY(!window->video()->isRecording());
        QCOMPARE(recordings().size(), i);
    }
    window->ToggleRecord();
    window->StopVideo(); // completes it in the background
    QTRY_COMPARE(recordings().size(), 3);
    const QString day = recordings().constFirst().section(u'/', -4, -2);
    QVERIFY2(day.startsWith("Hand/"_L1 + camera.GUID.text() + "/20"_L1), qPrintable(day));

    // Names that the platform sends stay inside the folder.
    const QString odd = NewMediaPath(folder.path(), DeviceId(u"../../x"_s), u"avi"_s);
    QVERIFY(QDir::cleanPath(odd).startsWith(folder.path() + "/Hand/"_L1));
}

void LiveWindowsTest::followsTheDeviceList()
{
    Client client;
    Page page(client.app);
    const VideoRequest& camera = client.cameras[0];
    page.grid->OpenChannel(camera);
    QTRY_VERIFY_WITH_TIMEOUT(page.isPlaying(1), firstPicture);
    const LiveVideo* video = page.grid->GetSelectedWindow()->video();

    const auto setOnLine = [&](bool onLine) {
        client.app.devices.SetDeviceState(camera.PUID, onLine);
        emit client.app.events.deviceStateChanged(client.app.devices.GetDeviceNodes(camera.PUID), onLine);
    };
    client.platform.stallStreams(true);
    setOnLine(false);
    QTRY_COMPARE_WITH_TIMEOUT(video->state(), LiveVideo::State::OffLine, 10'000);
    client.platform.stallStreams(false);
    setOnLine(true);
    QTRY_VERIFY(video->isRunning());

    client.app.devices.RemoveAll();
    emit client.app.deviceTree.loaded();
    QVERIFY(!page.grid->HasOpenVideo());
}

void LiveWindowsTest::comesBackWithThePlatform()
{
    Client client;
    Page page(client.app);
    page.grid->OpenChannel(client.cameras[0]);
    QTRY_VERIFY_WITH_TIMEOUT(page.isPlaying(1), firstPicture);
    const LiveVideo* video = page.grid->GetSelectedWindow()->video();
    client.platform.stop();
    QTRY_COMPARE_WITH_TIMEOUT(video->state(), LiveVideo::State::OffLine, 30'000);
    QSignalSpy loaded(&client.app.deviceTree, &DeviceTree::loaded);
    client.platform.start();
    QVERIFY(loaded.wait(30'000));
    QVERIFY(video->state() != LiveVideo::State::OffLine); // it doesn't wait for its next look
    QTRY_VERIFY_WITH_TIMEOUT(video->isRunning(), firstPicture);
}

void LiveWindowsTest::popupShowsOneDeviceAfterTheOther()
{
    Client client;
    QWidget frame;
    CDlgPopupVideo popup(client.app, &frame);
    const auto video = popup.findChild<CMapDlgPreview*>();
    const auto list = popup.findChild<QTreeWidget*>();
    const auto third = std::ranges::find(
        client.cameras, 3, [](const VideoRequest& camera) { return camera.GUID.channelNumber(); });
    const DeviceId vehicle = third->PUID;
    DeviceId other; // a station, whose cameras have sub-streams
    for (const VideoRequest& device : client.app.devices.GetVideoRequests(true)) {
        if (device.PuCategory != 1)
            other = device.PUID;
    }

    popup.ShowDevice(vehicle, 0b0101, true);
    QCOMPARE(video->paneCount(), 2);
    QVERIFY(video->title().contains(LoadText(284))); // only main streams
    QVERIFY(popup.screen()->availableGeometry().contains(popup.frameGeometry()));
    QTRY_VERIFY(video->pane(1)->video()->isRunning());
    popup.ShowDevice(other, 0xF, true);
    QCOMPARE(list->topLevelItemCount(), 2);
    QCOMPARE(video->pane(0)->channel().PUID, vehicle);
    list->scrollTo(list->model()->index(1, 1));                       // as after a click on its state
    QCOMPARE(list->visualRect(list->model()->index(1, 0)).left(), 0); // the plate stays whole
    // Further alarms leave the row under the mouse where it is.
    list->setMaximumHeight(60);
    popup.layout()->activate();
    list->scrollToBottom();
    const QTreeWidgetItem* read = list->itemAt(0, 0);
    QCOMPARE(read, list->topLevelItem(1));
    const DeviceId last = client.cameras.back().PUID;
    QVERIFY(last != vehicle && last != other);
    popup.ShowDevice(last, 0xF, true);
    QCOMPARE(list->topLevelItemCount(), 3);
    QCOMPARE(list->itemAt(0, 0), read);
    popup.RemoveAlarm(last);

    popup.ShowDevice(other, 0xF, false);
    QCOMPARE(video->pane(0)->channel().PUID, other);
    QCOMPARE(video->paneCount(), 3);
    QCOMPARE(video->pane(0)->channel().GUType, ChannelType::SubStream);
    popup.ShowDevice(other, 0xF, true);
    list->itemDoubleClicked(list->topLevelItem(1), 0);

    client.app.library.disconnect(&client.app.intake); // the platform will seem to be silent for a minute
    Clock::advance(61s);
    QTRY_COMPARE(list->topLevelItemCount(), 1);
    QCOMPARE(video->pane(0)->channel().PUID, vehicle);

    // A camera without the stream preferred shows the other one.
    DeviceNodes nodes;
    for (const DEVICE_NODE& node : client.app.devices.GetDeviceNodes(other)) {
        if (node.device.GUType != ChannelType::SubStream || node.device.GUID.channelNumber() != 2)
            nodes.add(node);
    }
    client.app.devices.Replace(nodes);
    popup.ShowDevice(other, 0xF, false);
    QCOMPARE(video->paneCount(), 3);
    QCOMPARE(video->pane(1)->channel().GUType, ChannelType::Video);
    QCOMPARE(video->pane(1)->channel().GUID.channelNumber(), 2);
    QCOMPARE(video->pane(2)->channel().GUType, ChannelType::SubStream);

    // The next one in the list has gone off line.
    client.app.devices.SetDeviceState(vehicle, false);
    popup.RemoveAlarm(other);
    QVERIFY(!popup.isVisible() && !video->isOpen());
    // A stream that was just being opened may still reach the platform, and end there at once.
    QVERIFY(waitForBackground(60s));
    QVERIFY(QTest::qWaitFor([&client] { return client.platform.streamCount() == 0; }, 60'000));
}

void LiveWindowsTest::talks()
{
    Client client;
    QStringList notes;
    connect(&client.app, &CDunmarrowApp::note, this,
            [&notes](NoteKind, const QString& text) { notes << text; });
    TalkBack talk(client.app);
    const auto first = *client.app.devices.GetDeviceNode(client.cameras.front().PUID);
    const auto second = *client.app.devices.GetDeviceNode(client.cameras.back().PUID);
    const auto says = [](const DEVICE_NODE& device, quint32 text) {
        return device.device.PUName + ": "_L1 + LoadText(text);
    };
    talk.start(first.device);
    QTRY_COMPARE(notes, QStringList({says(first, 254), says(first, 1421)})); // without a microphone
    const auto before = openMicrophone.provide([](const auto&) { return std::make_unique<SoundDevice>(); });
    talk.start(second.device);
    QCOMPARE(notes.last(), says(first, 256));
    QTRY_COMPARE(notes.last(), says(second, 255));
    QCOMPARE(talk.partner().PUID, second.device.PUID);
    client.platform.endStreams(); // the driver hangs up
    QTRY_COMPARE(notes.last(), says(second, 256));
    QVERIFY(talk.partner().PUID.isEmpty());
    openMicrophone.provide(before);
}

QTEST_MAIN(LiveWindowsTest)
#include "tst_live_windows.moc"
