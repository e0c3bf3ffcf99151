#pragma once

#include "program/controls/full_screen.h"
#include "program/controls/statics.h"
#include "program/shell/info_popup.h"
#include "program/shell/tool_bar.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/child_view.h"

class CAnalyseDataDlg;
class CAnalyseHotOil;
class CDlgPopupVideo;
class CDlgServerTip;
class CPageLocalParam;
class CPageRemoteParam;
class QShortcut;

/// The main window: the tool bar, the page that it chooses, and the note in the corner of the screen.
class CMainFrame : public QWidget
{
    Q_OBJECT

public:
    explicit CMainFrame(CDunmarrowApp& app);

    /// Before the user signs out: ends what the pages do and hides the window, ready for the next user.
    void leave();
    /// What the operator sees of it: the page that covers the screen, or all.
    QWidget* frontWindow();

signals:
    /// The operator ends the program.
    void closed();

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void followEvents();
    void showTrouble();
    void onToolBar(CToolBarDlg::Command command);
    /// False when the operator was asked and keeps it.
    bool closeVideoOf(CPage::Number page);
    void showPlaybackMenu();
    /// Asks whether to sign out or to end the program, in the words of those texts and with what that would
    /// cut short, and what becomes of changes that are not saved.
    bool mayEnd(Deliveries::End end, quint32 question, quint32 caption);
    void ToggleFullScreen();
    void openAnalysis();
    void openHotOil();

    CDunmarrowApp& app;
    CToolBarDlg* toolBar;
    CColorStatic* trouble; ///< tells below the tool bar what is wrong with the connection
    CChildView* view;      ///< owns the windows that open while a page covers the screen
    CDlgInfo info;
    CDlgPopupVideo* popupVideo;
    CPageLocalParam* localParam;
    CDlgServerTip* serverTip;
    CAnalyseDataDlg* analysis = nullptr; ///< once it was wanted, as the next
    CAnalyseHotOil* hotOil = nullptr;
    CPageRemoteParam* remoteParam;
    CFullScreenHelper fullScreen;
    QShortcut* leaveFullScreen;
    bool isDisconnected = false; ///< until the devices are loaded anew
    QString refusal;             ///< why the platform, though it is back, does not tell them
    bool lacksPushes = false;
};
