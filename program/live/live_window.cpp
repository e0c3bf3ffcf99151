#include "program/live/live_window.h"

#include <QFile>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/screen_ptz.h"
#include "program/live/zoom_window.h"
#include "program/state/media_path.h"
#include "program/views/dragged_node.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr std::array<std::chrono::milliseconds, CDlgPreview::Cushions> cushions{0ms,    300ms,  400ms, 500ms,
                                                                                1000ms, 2000ms, 5000ms};

QString nameOf(const VideoRequest& channel)
{
    return channel.GUName.contains(channel.PUName) ? channel.GUName : channel.PUName + u' ' + channel.GUName;
}

} // namespace

CDlgPreview::CDlgPreview(CDunmarrowApp& app) : CDlgPreview(app, new VideoView(app)) {}

CDlgPreview::CDlgPreview(CDunmarrowApp& app, VideoView* view)
    : GridWindow(view), app(app), view(view), hand(app.cameras)
{
    setAcceptDrops(true);
    connect(view, &VideoView::stateChanged, this, &CDlgPreview::updateStrip);
    const std::array<std::pair<QString, void (CDlgPreview::*)()>, Buttons> commands{
        {{u"Preview_Pause.png"_s, &CDlgPreview::TogglePlayMode},
         {u"Preview_Zoom.png"_s, &CDlgPreview::ToggleZoom},
         {u"Preview_Record.png"_s, &CDlgPreview::ToggleRecord},
         {u"Preview_Capture.png"_s, &CDlgPreview::Snapshot},
         {u"Preview_Close.png"_s, &CDlgPreview::StopVideo}}};
    for (int i = 0; i < Buttons; ++i) {
        const auto& [image, command] = commands[size_t(i)];
        buttons[size_t(i)] = addButton(image);
        connect(buttons[size_t(i)], &CPngButton::clicked, this, command);
    }
    figures.setInterval(1500);
    connect(&figures, &QTimer::timeout, this, [this] {
        ++figure;
        updateStrip();
    });
    closing.setInterval(1000);
    connect(&closing, &QTimer::timeout, this, &CDlgPreview::countDown);
    connect(&app.cameras, &CameraControl::steered, this, [this](const DeviceId& camera) {
        if (camera == GetVideoRequest().GUID)
            keepOpen();
    });
    connect(&app, &CDunmarrowApp::settingsChanged, this,
            [this, closeTime = app.settings.AutoCloseTime]() mutable {
                const SysConfig& settings = this->app.settings;
                ShowStrip(settings.ShowCaption);
                if (std::exchange(closeTime, settings.AutoCloseTime) != settings.AutoCloseTime && isPlaying())
                    beginCountdown();
            });
    ShowStrip(app.settings.ShowCaption);
    ReloadTexts();
    updateButtons();
}

CDlgPreview::~CDlgPreview() = default;

// --- The channel ---

void CDlgPreview::StartVideo(const VideoRequest& channel)
{
    // The window tells of its channel once it has the new one: a grid that shows it alone goes on doing so.
    const bool wasPlaying = endVideo();
    if (!view->open(channel)) {
        closeZoom();
        if (wasPlaying)
            emit channelChanged();
        return;
    }
    if (zoom)
        zoom->Attach(video()->player());
    connect(view->video(), &LiveVideo::recordingChanged, this, [this] {
        updateButtons();
        beginCountdown();
    });
    connect(view->video(), &LiveVideo::began, this, &CDlgPreview::beginCountdown);
    SetCushion(UsualCushion);
    applySound();
    figures.start();
    updateButtons();
    emit channelChanged();
}

void CDlgPreview::StopVideo()
{
    closeZoom();
    if (endVideo())
        emit channelChanged();
}

bool CDlgPreview::endVideo()
{
    if (!isPlaying())
        return false;
    if (zoom)
        zoom->Detach();
    view->close();
    paused = false;
    cushionChoice = UsualCushion;
    SetAlarm(false);
    figures.stop();
    closing.stop();
    updateButtons();
    return true;
}

void CDlgPreview::SetVideoRequest(const VideoRequest& channel)
{
    view->setChannel(channel);
    if (!channel.State)
        SetAlarm(false); // its end may have been missed
    updateStrip();
}

// --- What the operator does ---

void CDlgPreview::TogglePlayMode()
{
    if (!isPlaying())
        return;
    paused = !paused;
    VxPlaySetPlayMode(video()->player(), paused ? VxPlayMode::Pause : VxPlayMode::Normal);
    updateButtons();
}

void CDlgPreview::ToggleRecord()
{
    if (!isPlaying())
        return;
    if (video()->isRecording())
        return view->video()->stopRecord();
    if (!GetVideoRequest().may(DeviceRight::Record)) {
        showMessage(LoadText(1234), LoadText(1209), MessageKind::Notice);
        return;
    }
    const auto tell = [app = QPointer(&app), name = nameOf(GetVideoRequest())] {
        if (app)
            app->failures.tell(name, 1408);
    };
    view->video()->startRecord(app.settings.Record, VxPlayFileType(app.settings.FileType), tell);
}

void CDlgPreview::Snapshot()
{
    if (!isPlaying())
        return;
    runInBackground([app = QPointer(&app), player = video()->player(), channel = GetVideoRequest(),
                     folder = app.settings.Capture] {
        const QString path = TakeSnapshotPath(folder, channel.GUID);
        const bool isSaved = !path.isEmpty() && VxPlayCapturePicture(player, path);
        if (!path.isEmpty() && !isSaved)
            QFile::remove(path);
        callOnGuiThread([=] {
            if (app && isSaved)
                app->ShowNote(NoteKind::Snapshot, path);
            else if (app)
                app->failures.tell(nameOf(channel), 153);
        });
    });
}

void CDlgPreview::ToggleZoom()
{
    if (zoom || !isPlaying())
        return closeZoom();
    zoom = std::make_unique<CPreviewCDlg>(this);
    constexpr QSize usual(240, 180);
    zoom->resize(usual);
    const QRect picture(view->mapToGlobal(QPoint()), view->size());
    const QPoint corner = picture.bottomRight() - QPoint(usual.width(), usual.height());
    const QRect screenArea = screen()->availableGeometry();
    zoom->move(std::max(corner.x(), screenArea.left()), std::max(corner.y(), screenArea.top()));
    zoom->Attach(video()->player());
    connect(zoom.get(), &QDialog::finished, this, &CDlgPreview::closeZoom, Qt::QueuedConnection);
    connect(zoom.get(), &CPreviewCDlg::adjusted, this, &CDlgPreview::keepOpen);
    zoom->show();
    keepOpen();
    updateButtons();
}

void CDlgPreview::closeZoom()
{
    if (!zoom)
        return;
    zoom.reset();
    updateButtons();
}

void CDlgPreview::SetCushion(int choice)
{
    cushionChoice = choice;
    if (isPlaying())
        VxPlaySetCushionRange(video()->player(), cushions.at(size_t(choice)));
}

// --- What the grid tells ---

void CDlgPreview::SetSound(bool on)
{
    if (std::exchange(soundOn, on) != on)
        applySound();
}

void CDlgPreview::SetAdvising(bool advises)
{
    view->setAdvice(advises ? 1510 : 0);
}

void CDlgPreview::applySound()
{
    if (!isPlaying())
        return;
    if (soundOn && GetVideoRequest().may(DeviceRight::Sound))
        VxPlayOpenSound(video()->player());
    else
        VxPlayCloseSound(video()->player());
}

void CDlgPreview::ReloadTexts()
{
    view->reloadTexts();
    updateButtons();
}

void CDlgPreview::updateButtons()
{
    const std::array<quint32, Buttons> tips{quint32(paused ? 152 : 147), 148,
                                            quint32(isRecording() ? 154 : 149), 150, 151};
    for (size_t i = 0; i < Buttons; ++i) {
        buttons[i]->setEnabled(isPlaying());
        buttons[i]->setToolTip(LoadText(tips[i]));
    }
    buttons[PlayMode]->SetPngImage(paused ? u"Preview_Play.png"_s : u"Preview_Pause.png"_s);
    buttons[Zoom]->SetSelected(bool(zoom));
    buttons[Record]->SetSelected(isRecording());
    updateStrip();
}

// --- Closing by itself ---

/// Not while it records; the whole time begins anew after that.
void CDlgPreview::beginCountdown()
{
    closing.stop();
    const std::chrono::minutes longest(app.settings.AutoCloseTime);
    if (longest <= 0min || isRecording())
        return;
    closesAt = Clock::steady() + longest;
    closing.start();
}

void CDlgPreview::keepOpen()
{
    if (closing.isActive())
        beginCountdown();
}

void CDlgPreview::countDown()
{
    if (app.cameras.isHeld(GetVideoRequest().GUID))
        keepOpen();
    if (Clock::steady() < closesAt)
        return updateStrip();
    const QString channel = nameOf(GetVideoRequest());
    StopVideo();
    emit closedByItself(channel);
}

// --- The strip ---

QString CDlgPreview::mediaFigure() const
{
    const MediaInfo info = video()->info();
    switch (figure % 4) {
    case 0:
        return fillText(u"%s:%d"_s, {LoadText(183), info.frameRate});
    case 1:
        return fillText(u"%s:%d"_s, {LoadText(184), info.lostPackets});
    case 2:
        return fillText(u"%s:%dkbps"_s, {LoadText(185), info.bitRate / 1024});
    default:
        return fillText(u"%s:%dkb"_s, {LoadText(186), info.bytes / 1024});
    }
}

void CDlgPreview::writeStrip(StripWriter& strip) const
{
    if (isRecording() && !HasAlarm())
        strip.drawRecordingDot();
    if (!isPlaying())
        return strip.write(LoadText(145) + QString::number(index() + 1), nameColour());
    strip.write(nameOf(GetVideoRequest()), nameColour());
    if (view->hasTrouble())
        return strip.write(view->said(), Theme::warning);
    const QString news = paused                                                       ? LoadText(1420)
                         : video()->isRunning() && !view->isWaiting() && showsFigures ? mediaFigure()
                                                                                      : view->said();
    if (!closing.isActive())
        return strip.write(news, Theme::secondText);

    // Where it is too narrow for both, the countdown comes in its last seconds.
    const int left = int(std::chrono::ceil<std::chrono::seconds>(closesAt - Clock::steady()).count());
    const QString countdown = fillText(LoadText(191), {left});
    const int widestNews = strip.widthOf(LoadText(185) + ":99999kbps"_L1);
    const bool hasRoom = widestNews + strip.widthOf(countdown) <= strip.room();
    if (hasRoom || left > 30)
        strip.write(news, Theme::secondText);
    if (hasRoom || left <= 30)
        strip.write(countdown, Theme::secondText);
}

// --- The mouse ---

void CDlgPreview::SetScreenPtz(bool on)
{
    steersInPicture = on;
    setMouseTracking(on);
    view->setMouseTracking(on);
    view->unsetCursor();
    SetMovable(!on);
}

bool CDlgPreview::steer(const QMouseEvent* event)
{
    if (!steersInPicture || event->button() != Qt::LeftButton)
        return false;
    const auto move = screenMove(view->geometry(), event->position().toPoint());
    if (move)
        hand.press(this, GetVideoRequest(), move->movement, move->speed);
    return move.has_value();
}

void CDlgPreview::mousePressEvent(QMouseEvent* event)
{
    GridWindow::mousePressEvent(event);
    steer(event);
}

void CDlgPreview::mouseMoveEvent(QMouseEvent* event)
{
    GridWindow::mouseMoveEvent(event);
    if (!steersInPicture || event->buttons())
        return;
    const auto move = screenMove(view->geometry(), event->position().toPoint());
    if (move && CameraControl::isMovable(GetVideoRequest()))
        view->setCursor(screenCursor(move->movement));
    else
        view->unsetCursor();
}

/// Short presses that follow each other quickly steer, too.
void CDlgPreview::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!steer(event))
        GridWindow::mouseDoubleClickEvent(event);
}

/// Another page of the grid, or another one of the program. A change of layout hides it for a moment only.
void CDlgPreview::hideEvent(QHideEvent* event)
{
    GridWindow::hideEvent(event);
    QTimer::singleShot(0, this, [this] {
        if (!isVisible())
            closeZoom();
    });
}

void CDlgPreview::contextMenuEvent(QContextMenuEvent* event)
{
    if (!isPlaying())
        return;
    QMenu menu(this);
    const auto add = [&](quint32 text, quint32 checkedText, bool isChecked, auto command) {
        QAction* action = menu.addAction(LoadText(isChecked ? checkedText : text), this, command);
        action->setCheckable(true);
        action->setChecked(isChecked);
    };
    add(155, 163, paused, &CDlgPreview::TogglePlayMode);
    menu.addAction(LoadText(156), this, &CDlgPreview::Snapshot);
    add(158, 165, video()->isRecording(), &CDlgPreview::ToggleRecord);
    menu.addAction(LoadText(159), this, &CDlgPreview::StopVideo);
    add(160, 166, showsFigures, [this] {
        showsFigures = !showsFigures;
        updateStrip();
    });
    if (isFullView()) {
        menu.addSeparator();
        add(161, 167, app.settings.ShowCaption, &CDlgPreview::toggleTitles);
        menu.addAction(LoadText(162), this, &CDlgPreview::toggleFullScreen);
    }
    menu.exec(event->globalPos());
}

void CDlgPreview::dragEnterEvent(QDragEnterEvent* event)
{
    const auto channel = draggedNode(event->mimeData(), app.devices);
    event->setAccepted(channel && channel->State && channel->isVideo() && !isRecording());
}

void CDlgPreview::dropEvent(QDropEvent* event)
{
    if (const auto channel = draggedNode(event->mimeData(), app.devices))
        StartVideo(*channel);
}
