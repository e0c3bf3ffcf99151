#include "program/controls/png_button.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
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
} // namespace

const std::vector<Stop> stops = {
    {"live-page", livePage},  {"playback", playback},    {"about", about},
    {"questions", questions}, {"alarm-note", alarmNote},
};
