#include <QComboBox>
#include <QPushButton>
#include <QTest>

#include "program/controls/png_button.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
/// Signs in as a user whom the platform refuses.
void pictureOfRefusal(Tour& tour, const QString& picture, const QString& user)
{
    auto login = tour.find<CLoginDlg>();
    auto button = login->findChild<QPushButton*>();
    auto userBox = login->findChildren<QComboBox*>().last();
    const QString before = userBox->currentText();
    userBox->setEditText(user);
    button->click();
    tour.waitFor("a verdict", [button] { return button->isEnabled(); });
    tour.picture(picture, login);
    userBox->setEditText(before);
}

void login(Tour& tour)
{
    tour.picture(u"login"_s, tour.find<CLoginDlg>());
    pictureOfRefusal(tour, u"login-unknown-user"_s, u"nobody"_s);
    pictureOfRefusal(tour, u"login-wrong-address"_s, u"elsewhere"_s);
}

void splash(Tour& tour)
{
    tour.platform->reply("DeviceListReq", {.code = 4});
    tour.find<CLoginDlg>()->findChild<QPushButton*>()->click();
    auto splash = tour.find<CSplashDlg>();
    tour.waitFor("a refusal", [&tour] { return !tour.platform->received("DeviceListReq").empty(); });
    tour.picture(u"splash"_s, splash);
    QTest::keyClick(splash, Qt::Key_Escape);
    tour.platform->reply("DeviceListReq", {}, 0);
    tour.find<CLoginDlg>();
}

CPngButton* toolButton(const Tour& tour, CToolBarDlg::Command command)
{
    return tour.find<CToolBarDlg>()->button(command);
}

void livePage(Tour& tour)
{
    tour.picture(u"live-page"_s, tour.find<CMainFrame>());
}

void playback(Tour& tour)
{
    tour.pictureOfPopup(u"playback-menu"_s, [&] { toolButton(tour, CToolBarDlg::Playback)->click(); });
}

void about(Tour& tour)
{
    tour.pictureOfPopup(u"about"_s, [&] { toolButton(tour, CToolBarDlg::About)->click(); });
}

void questions(Tour& tour)
{
    tour.pictureOfPopup(u"question-log-out"_s, [&] { toolButton(tour, CToolBarDlg::Logout)->click(); });
    tour.pictureOfPopup(u"question-exit"_s, [&] { tour.find<CMainFrame>()->close(); });
}

void alarmNote(Tour& tour)
{
    tour.app.ShowNote(NoteKind::Alarm, u"2026-03-07 09:41:05\n京A·31906\n超速"_s);
    auto note = tour.find<CDlgInfo>();
    tour.picture(u"alarm-note"_s, note);
    note->Close();
}

void connectionLost(Tour& tour)
{
    tour.platform->stop();
    tour.waitFor("the loss of the connection", [&tour] { return !tour.app.intake.isReady(); });
    tour.picture(u"connection-lost"_s, tour.find<CMainFrame>());
    tour.platform->start();
    tour.waitFor("the connection", [&tour] { return tour.app.intake.isReady(); });
}

void sessionEnded(Tour& tour)
{
    const bool chinese = tour.app.settings.languageIndex == 0;
    tour.platform->endSessions(chinese ? u"系统将于12:00维护，请稍后重新登录。"_s
                                       : u"Maintenance at 12:00. Log in again later."_s);
    tour.picture(u"login-session-ended"_s, tour.find<CLoginDlg>());
    tour.signIn();
}
} // namespace

const std::vector<Stop> loginStops = {{"login", login}, {"splash", splash}};

const std::vector<Stop> stops = {
    {"live-page", livePage},         {"playback", playback},    {"about", about},
    {"questions", questions},        {"alarm-note", alarmNote}, {"connection-lost", connectionLost},
    {"session-ended", sessionEnded},
};
