#include "program/shell/window_sequence.h"

#include <QApplication>
#include <QFileInfo>

#include "program/controls/spreadsheet.h"
#include "program/controls/texts.h"
#include "program/shell/program_version.h"
#include "program/state/helpers.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Questions and messages belong to the window that goes.
void dismissDialogs()
{
    while (QWidget* menu = QApplication::activePopupWidget())
        menu->close();
    while (QWidget* dialog = QApplication::activeModalWidget())
        dialog->hide();
}

/// Takes a window away that may be the one that is just telling us something.
template <typename Window>
void retire(std::unique_ptr<Window>& window)
{
    if (Window* old = window.release()) {
        old->hide();
        old->deleteLater();
    }
}

/// Why a session ended: in the platform's words, or by what the client found when it signed in again.
QString reasonOf(const AlarmInfo& end, const EditionLanguageEntry& edition)
{
    if (!end.otherClient.isEmpty())
        return LoadText(1414) + end.otherClient;
    return end.loginStatus ? GetErrorText(end.loginStatus, edition.LoginReport) : end.alarmText;
}

void bringToFront(QWidget* window)
{
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}
} // namespace

WindowSequence::WindowSequence(CDunmarrowApp& app) : app(app)
{
    QApplication::setQuitOnLastWindowClosed(false);
    beginExport.provide([&app](const QString& path) {
        return app.deliveries.begin(fillText(LoadText(2747), {QFileInfo(path).fileName()}),
                                    Deliveries::End::Program);
    });
    connect(&app, &CDunmarrowApp::userSwitched, this, [this] { SwitchUser(); });
    connect(&app.events, &EventDispatcher::sessionEnded, this, [this](const AlarmInfo& notice) {
        if (!afterSession) // else the operator is leaving anyway
            SwitchUser([notice, &app = this->app] { return reasonOf(notice, app.edition()); });
    });
    connect(&app, &CDunmarrowApp::signedOut, this, [this] {
        leaving.reset();
        if (const auto then = std::exchange(afterSession, nullptr))
            then();
    });
    connect(&app.initialQuery, &InitialQuery::serversKnown, this, [this] { splash->SetText(LoadText(22)); });
    connect(&app.initialQuery, &InitialQuery::finished, this, &WindowSequence::showMain);
    const auto tellTrouble = [this](const QString& text) {
        if (splash)
            splash->SetTrouble(text);
    };
    connect(&app.deviceTree, &DeviceTree::failed, this, [&app, tellTrouble](KestriloResult result) {
        tellTrouble(GetErrorText(quint32(result), app.edition().ErrorReport));
    });
    connect(&app.deviceTree, &DeviceTree::foundEmpty, this, [tellTrouble] { tellTrouble(LoadText(1423)); });
    connect(&app.events, &EventDispatcher::connectionLost, this,
            [tellTrouble] { tellTrouble(LoadText(1401)); });
    connect(&app.events, &EventDispatcher::connectionRegained, this, [tellTrouble] { tellTrouble({}); });
    showLogin();
}

WindowSequence::~WindowSequence()
{
    beginExport.provide({});
}

void WindowSequence::raise()
{
    if (login)
        bringToFront(login.get());
    else if (splash)
        bringToFront(splash.get());
    else if (leaving)
        leaving->raise();
    else if (frame && frame->isVisible())
        bringToFront(frame->frontWindow());
}

void WindowSequence::endAtOnce()
{
    mayTell = false;
    ExitApplication();
}

void WindowSequence::showLogin(const Words& reason)
{
    login = std::make_unique<CLoginDlg>(app, reason);
    connect(login.get(), &QDialog::accepted, this, &WindowSequence::showSplash);
    connect(login.get(), &QDialog::rejected, this, &WindowSequence::ExitApplication);
    bringToFront(login.get());
}

void WindowSequence::showSplash()
{
    retire(login);
    splash = std::make_unique<CSplashDlg>(app.edition().title);
    splash->SetText(LoadText(21));
    connect(splash.get(), &CSplashDlg::left, this, [this] { SwitchUser(); });
    bringToFront(splash.get());
    CheckServerVersion();
}

void WindowSequence::CheckServerVersion()
{
    versionQuery.start([&library = app.library] { return GetCMUVersionInfo(library); },
                       [this](const Answer<QString>& offered) {
                           if (!frame) {
                               frame = std::make_unique<CMainFrame>(app);
                               connect(frame.get(), &CMainFrame::closed, this,
                                       &WindowSequence::ExitApplication);
                           }
                           if (!offersNewClient(offered))
                               app.initialQuery.start();
                       });
}

bool WindowSequence::offersNewClient(const Answer<QString>& offered)
{
    if (offered.result == KestriloResult::NoAnswer || offered.result == KestriloResult::Refused) {
        const QString source = LoadText(229);
        const QString text = LoadText(offered.result == KestriloResult::NoAnswer ? 232 : 233);
        app.log.AddOperationLog(LogType::Operation, source, text);
        emit app.events.alarmRow(PlatformTime::format(Clock::now()), source, text, {});
        return false;
    }
    if (!IsNewerVersion(*offered, GetFileVersionText()))
        return false;
    const bool update = showMessage(LoadText(27), LoadText(23), MessageKind::Question);
    if (!splash)
        return true; // the session ended meanwhile
    if (!update)
        return false;
    const QString page = u"http://%1/cmu"_s.arg(app.login.server);
    if (!openOnDesktop(page)) {
        showMessage(LoadText(1416) + page, LoadText(1209), MessageKind::Notice);
        return !splash;
    }
    ExitApplication();
    return true;
}

void WindowSequence::showMain()
{
    retire(splash);
    frame->setWindowState(Qt::WindowMaximized);
    bringToFront(frame.get());
}

void WindowSequence::SwitchUser(const Words& reason)
{
    leaveSession([this, reason] { showLogin(reason); });
}

void WindowSequence::ExitApplication()
{
    leaveSession([this] { emit ended(); });
}

void WindowSequence::leaveSession(std::function<void()> next)
{
    afterSession = std::move(next);
    dismissDialogs();
    versionQuery.cancel();
    app.initialQuery.stop(); // it, and alarms, would go on while a message is read
    retire(login);
    retire(splash);
    if (frame) {
        frame->leave();
        if (QString error; !WriteSysConfig(app.settings, &error)) {
            if (mayTell)
                showMessage(LoadText(1407) + error, LoadText(1209), MessageKind::Notice);
            else
                qWarning("The settings are not saved: %s", qPrintable(error));
        }
    }
    // What was ordered may take seconds to arrive: nobody is to think that the program is gone.
    leaving = std::make_unique<CSplashDlg>(app.edition().title, false);
    leaving->SetText(fillText(LoadText(1287), {LoadText(51)}));
    QTimer::singleShot(500ms, leaving.get(), [window = leaving.get()] {
        if (!QApplication::activeModalWidget()) // an export may have told how it ended
            window->show();
    });
    app.SignOut();
}
