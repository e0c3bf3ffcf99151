#pragma once

#include <memory>

#include "program/shell/login_dialog.h"
#include "program/shell/main_frame.h"
#include "program/shell/splash.h"

/// Leads from the login window over the splash to the main window, and back when the user is to change. One
/// of them is visible at a time.
class WindowSequence : public QObject
{
    Q_OBJECT

public:
    /// Shows the login window.
    explicit WindowSequence(CDunmarrowApp& app);
    ~WindowSequence() override;

    /// The program was started a second time: brings its window to the front.
    void raise();
    /// The system shuts down: ends the program as its close box does, but asks and tells nothing.
    void endAtOnce();

signals:
    /// The operator ended the program; everything is saved and signed out.
    void ended();

private:
    void showLogin(const Words& reason = {});
    void showSplash();
    void CheckServerVersion();
    /// Whether the operator leaves for a newer client.
    bool offersNewClient(const Answer<QString>& offered);
    void showMain();

    void SwitchUser(const Words& reason = {});
    void ExitApplication();
    void leaveSession(std::function<void()> next);

    CDunmarrowApp& app;
    std::unique_ptr<CLoginDlg> login;
    std::unique_ptr<CSplashDlg> splash;
    std::unique_ptr<CSplashDlg> leaving; ///< tells of a session whose end takes a while
    std::unique_ptr<CMainFrame> frame;   ///< from the first login on
    BackgroundRequest versionQuery;
    std::function<void()> afterSession;
    bool mayTell = true; ///< until the system shuts down
};
