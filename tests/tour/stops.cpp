/*
 * Takes pictures of the login, the live page, its menus, and the questions and notes of the
 * program. Each stop brings the program into one state, takes its picture through Tour, and mostly
 * undoes what it changed, because the stops share one running program. Several steer the platform
 * of the tour, which refuses a request, stops its media or ends the sessions, and then put it back
 * in order. openWindows() stands outside the unnamed namespace, since the steering stops use it
 * too. The two tables at the end give the stops their names, with those of the login apart from
 * the rest.
 */
#include <algorithm>

#include <QComboBox>
#include <QPushButton>
#include <QTest>

#include "program/controls/png_button.h"
#include "program/controls/statics.h"
#include "program/controls/texts.h"
#include "program/live/child_preview.h"
#include "program/live/popup_video.h"
#include "support/base/text.h"
#include "tests/program/live/cameras.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
/// Signs in as a user whom the platform refuses.
void pictureOfRefusal(Tour& tour, const QString& picture, const QString& user)
{
    auto login = tour.find<CLoginDlg>();
    auto button = login->findChild<QPushButton*>();
    // The boxes are told apart by their order: the last one holds the user.
    auto userBox = login->findChildren<QComboBox*>().last();
    // Put back at the end, because Tour::signIn() and splash() just press the button with whatever
    // the box holds.
    const QString before = userBox->currentText();
    userBox->setEditText(user);
    button->click();
    // The button being usable again is taken as the sign that the attempt has ended.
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
    // The refusal must be in place before the login, or the list of devices would be answered and
    // the splash would go on.
    tour.platform->reply("DeviceListReq", {.code = 4});
    tour.find<CLoginDlg>()->findChild<QPushButton*>()->click();
    auto splash = tour.find<CSplashDlg>();
    tour.waitFor("a refusal", [&tour] { return !tour.platform->received("DeviceListReq").empty(); });
    tour.picture(u"splash"_s, splash);
    QTest::keyClick(splash, Qt::Key_Escape);
    // The ordinary answer is put back, so that the next login gets its list of devices.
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

/// What a newcomer sees, on a smaller screen.
void firstMap(Tour& tour)
{
    auto frame = tour.find<CMainFrame>();
    const QSize before = frame->size();
    frame->resize(1600, 900);
    // Resizing makes the map draw anew, so the picture waits for it to settle.
    tour.waitUntilStill("the map", tour.find<CChildPreview>()->map());
    tour.picture(u"first-map"_s, frame);
    frame->resize(before);
}

/// The first cameras that are on line.
std::vector<VideoRequest> cameras(const Tour& tour, size_t count)
{
    std::vector<VideoRequest> found = camerasOnLine(tour.app);
    // Only ever shortens the list: a plain resize to 25 with 9 cameras on line would add 16 empty
    // requests.
    found.resize(std::min(found.size(), count));
    return found;
}

} // namespace

// Shows the live page with this many windows and returns when video plays in each. At least that
// many cameras must be on line, or the wait for a window without one fails. The caller stops the
// video and brings the map back.
CMngPreview* openWindows(const Tour& tour, int count)
{
    auto frame = tour.find<CChildPreview>();
    frame->SetLayout(CChildPreview::Layout::Video);
    CMngPreview* grid = &frame->grid();
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    // The windows must exist before cameras are opened in them.
    grid->SetSplit(count, 0);
    grid->OpenChannels(cameras(tour, size_t(count)));
    for (int i = 0; i < count; ++i) {
        tour.waitFor("video", [grid, i] {
            const LiveVideo* video = grid->GetGridWindow(i)->video();
            // A window may have no video yet; a played time other than 0 shows that its player has
            // really begun.
            return video && VxPlayGetCurPlayedTime(video->player()) != 0;
        });
    }
    return grid;
}

namespace {
void closeWindows(const Tour& tour)
{
    auto frame = tour.find<CChildPreview>();
    frame->grid().StopAllVideo();
    frame->SetLayout(CChildPreview::Layout::Map);
}

void liveWindows(Tour& tour)
{
    for (const int count : {1, 4, 9, 25}) {
        openWindows(tour, count);
        tour.picture(u"live-%1"_s.arg(count), tour.find<CMainFrame>());
        closeWindows(tour);
    }
}

void liveMenus(Tour& tour)
{
    CMngPreview* grid = openWindows(tour, 4);
    // Direct children only, so that buttons nested deeper do not shift the places 0 and 1 used
    // below.
    const auto buttons = tour.find<CToolbarPreview>()->findChildren<CPngButton*>(Qt::FindDirectChildrenOnly);
    tour.pictureOfPopup(u"live-layouts"_s, [&] { buttons[0]->click(); });
    tour.pictureOfPopup(u"live-buffer-menu"_s, [&] { buttons[1]->click(); });
    tour.pictureOfPopup(u"live-window-menu"_s, [grid] {
        CDlgPreview* window = grid->GetSelectedWindow();
        const QPoint middle = window->rect().center();
        // The event carries the point twice, within the window and on the screen. It is sent
        // directly and handled before sendEvent() returns, so it may live on the stack.
        QContextMenuEvent event(QContextMenuEvent::Mouse, middle, window->mapToGlobal(middle));
        QCoreApplication::sendEvent(window, &event);
    });
    closeWindows(tour);
}

void lostVideo(Tour& tour)
{
    CMngPreview* grid = openWindows(tour, 4);
    tour.platform->stopMedia();
    // Each window is waited for, as they may notice the loss at different times.
    for (int i = 0; i < 4; ++i)
        tour.waitFor("lost video", [grid, i] { return !grid->GetGridWindow(i)->video()->isRunning(); });
    tour.picture(u"live-lost"_s, tour.find<CMainFrame>());
    // Started again before the windows are closed, so that later stops have video.
    tour.platform->startMedia();
    closeWindows(tour);
}

void alarmVideo(Tour& tour)
{
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    const auto open = [&tour] { emit tour.app.events.showPopupVideo(cameras(tour, 1).front().PUID, 0xF); };
    open();
    auto popup = tour.find<CDlgPopupVideo>();
    const VideoView* first = popup->findChild<CMapDlgPreview*>()->pane(0);
    // The popup may close before its video comes on a slow machine, so each look without video
    // asks for it again.
    tour.waitFor("video", [first, open] {
        if (!first->video())
            open(); // it closes after a minute
        return first->video() && VxPlayGetCurPlayedTime(first->video()->player()) != 0;
    });
    tour.picture(u"alarm-video"_s, popup);
    popup->close();
}

void playback(Tour& tour)
{
    tour.pictureOfPopup(u"playback-menu"_s, [&] { toolButton(tour, CToolBarDlg::Playback)->click(); });
}

void about(Tour& tour)
{
    tour.pictureOfPopup(u"about"_s, [&] { toolButton(tour, CToolBarDlg::About)->click(); });
}

/// Messages that are still on their way.
std::vector<std::shared_ptr<void>> unfinished(Tour& tour)
{
    // The entries returned by begin() are kept for the caller: a message counts as on its way
    // while its entry is held. At most nine are begun.
    std::vector<std::shared_ptr<void>> begun;
    for (const VideoRequest& vehicle : tour.app.devices.GetVideoRequests()) {
        if (begun.size() < 9)
            begun.push_back(tour.app.deliveries.begin(fillText(LoadText(2743), {vehicle.PUName})));
    }
    return begun;
}

void questions(Tour& tour)
{
    tour.pictureOfPopup(u"question-log-out"_s, [&] { toolButton(tour, CToolBarDlg::Logout)->click(); });
    // pictureOfPopup() closes the question without an answer, so the window stays and can be
    // closed again below.
    tour.pictureOfPopup(u"question-exit"_s, [&] { tour.find<CMainFrame>()->close(); });
    // Not used by name afterwards, but it must live until the second question is closed, or there
    // would be nothing unfinished to ask about.
    const auto begun = unfinished(tour);
    tour.pictureOfPopup(u"question-unfinished"_s, [&] { tour.find<CMainFrame>()->close(); });
}

void alarmNote(Tour& tour)
{
    tour.app.ShowNote(NoteKind::Alarm, u"2026-03-07 09:41:05\n京A·31906\n超速"_s);
    auto note = tour.find<CDlgInfo>();
    tour.picture(u"alarm-note"_s, note);
    note->Close();
}

/// More than a note has room for, and one of a name without end.
void failures(Tour& tour)
{
    const std::vector<VideoRequest> vehicles = tour.app.devices.GetVideoRequests();
    tour.app.failures.tell(vehicles[0].PUName.repeated(10), LoadText(1516));
    // Vehicles 1 to 8 at most, which with the long name above makes nine failures. The first
    // vehicle must exist.
    for (size_t i = 1; i < std::min<size_t>(vehicles.size(), 9); ++i)
        tour.app.failures.tell(vehicles[i].PUName, LoadText(238));
    auto note = tour.find<CDlgInfo>();
    tour.picture(u"failures-note"_s, note);
    note->Close();
}

void connectionLost(Tour& tour)
{
    tour.platform->stop();
    tour.waitFor("the note of it", [frame = tour.find<CMainFrame>()] {
        // The note is known by its text and by being visible, as a hidden label with the same text
        // would not tell of the loss.
        const auto notes = frame->findChildren<CColorStatic*>();
        return std::ranges::any_of(notes, [](const CColorStatic* note) {
            return note->isVisible() && note->text() == LoadText(1401);
        });
    });
    tour.picture(u"connection-lost"_s, tour.find<CMainFrame>());
    tour.platform->start();
    // Starting the platform is not enough: the stop ends only when the program is connected again,
    // as the next ones need it.
    tour.waitFor("the connection", [&tour] { return tour.app.intake.isReady(); });
}

void sessionEnded(Tour& tour)
{
    const bool chinese = tour.app.settings.languageIndex == 0;
    // Taken while the session still lasts, for the failure told after it has ended.
    const QString vehicle = tour.app.devices.GetVideoRequests().front().PUName;
    tour.platform->endSessions(chinese ? u"系统将于12:00维护，请稍后重新登录。"_s
                                       : u"Maintenance at 12:00. Log in again later."_s);
    auto login = tour.find<CLoginDlg>();
    tour.app.failures.tell(fillText(LoadText(2744), {vehicle}), LoadText(2742));
    tour.picture(u"login-session-ended"_s, login);
    // Signs in again, so the tour ends this stop with a main window as it began.
    tour.signIn();
}
} // namespace

const std::vector<Stop> loginStops = {{"login", login}, {"splash", splash}};

const std::vector<Stop> stops = {
    {"live-page", livePage},         {"first-map", firstMap},  {"live-windows", liveWindows},
    {"live-menus", liveMenus},       {"live-lost", lostVideo}, {"alarm-video", alarmVideo},
    {"playback", playback},          {"about", about},         {"questions", questions},
    {"alarm-note", alarmNote},       {"failures", failures},   {"connection-lost", connectionLost},
    {"session-ended", sessionEnded},
};
