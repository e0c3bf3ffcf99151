#include "program/shell/main_frame.h"

#include <QCloseEvent>
#include <QMenu>
#include <QShortcut>
#include <QVBoxLayout>
#include <QWindow>

#include "program/alarmlog/page_local_param.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/devconfig/page_remote_param.h"
#include "program/fleet/analyse_data.h"
#include "program/fleet/analyse_hot_oil.h"
#include "program/live/page_preview.h"
#include "program/live/popup_video.h"
#include "program/pages.h"
#include "program/shell/about.h"
#include "program/shell/server_tip.h"
#include "program/state/helpers.h"
#include "program/views/popup_window.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

CMainFrame::CMainFrame(CDunmarrowApp& app)
    : app(app),
      toolBar(new CToolBarDlg),
      trouble(new CColorStatic),
      view(new CChildView),
      info(app.failures),
      popupVideo(new CDlgPopupVideo(app, view)),
      localParam(new CPageLocalParam(this)),
      serverTip(new CDlgServerTip(app, view)),
      remoteParam(new CPageRemoteParam(this)),
      fullScreen(view)
{
    setWindowTitle(app.edition().title);
    setWindowIcon(QIcon(Folders::data() + "/App.ico"_L1));
    setFocusPolicy(Qt::StrongFocus); // otherwise the first button has the focus at the start
    auto layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(toolBar);
    layout->addWidget(trouble);
    layout->addWidget(view, 1);
    trouble->SetTextColor(Theme::warning);
    trouble->SetBkColor(Theme::well);
    trouble->setAlignment(Qt::AlignCenter);
    trouble->setFixedHeight(24);
    trouble->hide();

    connect(toolBar, &CToolBarDlg::pressed, this, &CMainFrame::onToolBar);
    connect(view, &CChildView::toggleFullScreen, this, &CMainFrame::ToggleFullScreen);
    connect(view, &CChildView::pageShown, this, [this](int number) {
        toolBar->button(CToolBarDlg::LivePage)->SetSelected(number == CPage::Live);
        toolBar->button(CToolBarDlg::Playback)->SetSelected(number != CPage::Live);
    });
    addPages(*view, app);
    connect(static_cast<CPagePreview*>(view->page(CPage::Live)), &CPagePreview::unsealingAwaited, toolBar,
            &CToolBarDlg::SetWaitingVehicles);
    addSettingsPages(*localParam, app);
    addDevicePages(*remoteParam, app);
    view->ShowPage(CPage::Live);
    followEvents();

    leaveFullScreen = new QShortcut(
        Qt::Key_Escape, this,
        [this] {
            info.Close();
            ToggleFullScreen();
        },
        Qt::ApplicationShortcut);
    leaveFullScreen->setEnabled(false);
    const auto onKey = [this](Qt::Key key, auto command) {
        (new QShortcut(key, this, command, Qt::ApplicationShortcut))->setAutoRepeat(false);
    };
    onKey(Qt::Key_F1, [] {
        if (!ShowHelpManual())
            showMessage(LoadText(1405), LoadText(1209), MessageKind::Notice);
    });
    // F2, on every page
    addAction(static_cast<CPagePreview*>(view->page(CPage::Live))->bottom().lists().exportAction());
    onKey(Qt::Key_F3, [this] { openAnalysis(); });
    onKey(Qt::Key_F4, [this] { openHotOil(); });
}

void CMainFrame::followEvents()
{
    connect(&app, &CDunmarrowApp::note, &info, &CDlgInfo::ShowMessage);
    connect(&app.failures, &Failures::told, &info, [this] {
        if (isVisible()) // else the login window tells them
            info.TellFailures();
    });
    connect(&app.events, &EventDispatcher::notice, &info,
            [this](const QString& text) { info.ShowMessage(NoteKind::Alarm, text); });
    connect(
        &app.events, &EventDispatcher::showPopupVideo, popupVideo,
        [this](const DeviceId& vehicle, int channels) { popupVideo->ShowDevice(vehicle, channels, true); });
    connect(&app.intake, &NotificationIntake::stationsChanged, serverTip, [this] {
        if (this->app.settings.clientMode == ClientMode::Locks) // others show no stations
            serverTip->ShowTip();
    });
    connect(&app, &CDunmarrowApp::popupVideo, popupVideo, [this](const DeviceId& vehicle, int channels) {
        popupVideo->ShowDevice(vehicle, channels, false);
    });

    connect(&app, &CDunmarrowApp::deviceSetUp, remoteParam, &CPageRemoteParam::OpenDevice);

    const auto follow = [this](auto sender, auto signal, bool& state, bool value) {
        connect(sender, signal, this, [this, &state, value] {
            state = value;
            showTrouble();
        });
    };
    follow(&app.events, &EventDispatcher::connectionLost, isDisconnected, true);
    follow(&app.deviceTree, &DeviceTree::loaded, isDisconnected, false);
    const auto refuse = [this](const QString& why) {
        refusal = why;
        showTrouble();
    };
    connect(&app.events, &EventDispatcher::connectionLost, this, [refuse] { refuse({}); });
    connect(&app.deviceTree, &DeviceTree::foundEmpty, this, [refuse] { refuse(LoadText(1423)); });
    connect(&app.deviceTree, &DeviceTree::failed, this, [refuse, &app = app](KestriloResult result) {
        refuse(GetErrorText(quint32(result), app.edition().ErrorReport));
    });
    follow(&app.intake, &NotificationIntake::subscriptionFailed, lacksPushes, true);
    follow(&app.intake, &NotificationIntake::subscribed, lacksPushes, false);
}

void CMainFrame::showTrouble()
{
    // After a lost connection the platform may be back, but without its devices.
    trouble->setText(!isDisconnected ? LoadText(1406) : refusal.isEmpty() ? LoadText(1401) : refusal);
    trouble->setVisible(isDisconnected || lacksPushes);
}

QWidget* CMainFrame::frontWindow()
{
    return fullScreen.IsFullScreen() ? static_cast<QWidget*>(view) : this;
}

void CMainFrame::leave()
{
    if (fullScreen.IsFullScreen())
        ToggleFullScreen();
    view->ClosePages();
    view->ShowPage(CPage::Live);
    info.ResetContent();
    popupVideo->close();
    localParam->ClosePage();
    remoteParam->ClosePage();
    isDisconnected = lacksPushes = false;
    showTrouble();
    hide();
}

void CMainFrame::onToolBar(CToolBarDlg::Command command)
{
    switch (command) {
    case CToolBarDlg::LivePage:
        closeVideoOf(CPage::RecordPlayback);
        view->ShowPage(CPage::Live);
        break;
    case CToolBarDlg::Playback:
        showPlaybackMenu();
        break;
    case CToolBarDlg::About:
        CAboutDlg(app.edition(), this).exec();
        break;
    case CToolBarDlg::Logout:
        if (mayEnd(Deliveries::End::Session, 54, 51))
            app.SwitchUser();
        break;
    case CToolBarDlg::Settings:
        localParam->present();
        break;
    case CToolBarDlg::LockControl:
        static_cast<CPagePreview*>(view->page(CPage::Live))->ToggleLockControl();
        break;
    case CToolBarDlg::FuelTheft:
        openHotOil();
        break;
    }
}

void CMainFrame::openAnalysis()
{
    if (!analysis)
        analysis = new CAnalyseDataDlg(app, view);
    showCentred(*analysis);
}

void CMainFrame::openHotOil()
{
    if (!app.login.isAdministrator())
        return;
    if (!hotOil)
        hotOil = new CAnalyseHotOil(app, view);
    showCentred(*hotOil);
}

bool CMainFrame::closeVideoOf(CPage::Number number)
{
    CPage* page = view->page(number);
    if (!page->HasOpenVideo())
        return true;
    if (app.settings.AutoCloseVideo && !showMessage(LoadText(678), LoadText(1209), MessageKind::Question))
        return false;
    page->StopAllVideo();
    return true;
}

void CMainFrame::showPlaybackMenu()
{
    QMenu menu;
    menu.addAction(LoadText(58));
    const QAction* pictures = menu.addAction(LoadText(59));
    const CPngButton* button = toolBar->button(CToolBarDlg::Playback);
    const QAction* chosen = menu.exec(button->mapToGlobal(QPoint(0, button->height())));
    if (!chosen)
        return;
    if (!closeVideoOf(CPage::Live))
        return; // live video ends with its page
    if (chosen == pictures)
        closeVideoOf(CPage::RecordPlayback);
    if (isVisible()) // the session may have ended during a question
        view->ShowPage(chosen == pictures ? CPage::PicturePlayback : CPage::RecordPlayback);
}

bool CMainFrame::mayEnd(Deliveries::End end, quint32 question, quint32 caption)
{
    if (!showMessage(app.deliveries.question(end, question), LoadText(caption), MessageKind::Question))
        return false;
    // What isn't saved keeps its window open. The session may have ended by itself during the question.
    return PopupWindow::closeAllExcept(nullptr) && isVisible();
}

void CMainFrame::ToggleFullScreen()
{
    const bool full = !fullScreen.IsFullScreen();
    view->shownPage()->SetFullView(full);
    full ? fullScreen.Enter() : fullScreen.Leave();
    leaveFullScreen->setEnabled(full);
}

bool CMainFrame::event(QEvent* event)
{
    if (event->type() == ReloadTextsMessage)
        setWindowTitle(app.edition().title);
    return QWidget::event(event);
}

void CMainFrame::showEvent(QShowEvent* event)
{
    const bool locks = app.settings.clientMode == ClientMode::Locks;
    toolBar->button(CToolBarDlg::LockControl)->setVisible(locks);
    toolBar->button(CToolBarDlg::FuelTheft)->setVisible(locks && app.login.isAdministrator());
    setFocus();
    info.TellFailures(); // what failed while the devices were loaded
    QWidget::showEvent(event);
}

void CMainFrame::closeEvent(QCloseEvent* event)
{
    event->ignore();
    if (mayEnd(Deliveries::End::Program, 26, 25))
        emit closed();
}

void CMainFrame::resizeEvent(QResizeEvent* event)
{
    // The smallest window has 1024 x 600 pixels together with its frame, whose size is known by now.
    const QMargins frame = windowHandle() ? windowHandle()->frameMargins() : QMargins();
    setMinimumSize(QSize(1024, 600).shrunkBy(frame));
    QWidget::resizeEvent(event);
}
