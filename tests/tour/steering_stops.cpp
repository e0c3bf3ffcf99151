// What is done with the camera of a live window, and preview plans.

#include <QPushButton>
#include <QSlider>
#include <QTest>
#include <QTreeWidget>

#include "program/alarmlog/page_local_param.h"
#include "program/alarmlog/pre_project.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/page_preview.h"
#include "program/live/zoom_window.h"
#include "support/base/text.h"
#include "tests/program/live/cameras.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
// Finds the first button of the given class with the text of this number and throws if there is
// none, so a renamed or missing button ends the stop with its number in the message. Hidden
// buttons are found too.
template <typename Button>
Button* buttonOf(const QWidget* window, quint32 text)
{
    for (auto button : window->findChildren<Button*>()) {
        if (button->text() == LoadText(text))
            return button;
    }
    throw Tour::Failure("no button " + std::to_string(text));
}

/// The pane below the tree for a camera that can be moved, the picture as a pad, and the digital zoom.
void steering(Tour& tour)
{
    CMngPreview* grid = openWindows(tour, 4);
    CameraPane& pane = tour.find<CPagePreview>()->left().camera();
    VideoRequest camera = grid->GetSelectedWindow()->GetVideoRequest();
    // Set on a copy, so the pane treats the camera as one that can be moved while the request of
    // the live window stays as it is.
    camera.Reserve1 = 1;
    pane.ShowCamera(camera);
    tour.picture(u"camera-ptz"_s, &pane);
    buttonOf<CPngButton>(&pane, 178)->click();
    tour.picture(u"camera-presets"_s, &pane);
    buttonOf<CPngButton>(&pane, 1387)->click();
    // The button becoming usable is the sign that the colours have arrived.
    tour.waitFor("colours", [&pane] { return buttonOf<QPushButton>(&pane, 1036)->isEnabled(); });
    tour.picture(u"camera-colours"_s, &pane);
    buttonOf<CPngButton>(&pane, 755)->click();
    // The refusal needs a platform that the tour can tell what to answer; without one this part is
    // passed over.
    if (tour.platform) {
        // Kept as a pointer before the refusal: its text then changes from 1036 to 2512, and a
        // search for 1036 would throw.
        const QPushButton* button = buttonOf<QPushButton>(&pane, 1036);
        // Arranged before the colours are opened again, so that the request made by the click
        // below meets the refusal.
        tour.platform->reply("GetColorSet", {.code = 4}, 1);
        buttonOf<CPngButton>(&pane, 1387)->click();
        tour.waitFor("a refusal", [button] { return button->text() == LoadText(2512); });
        tour.picture(u"camera-colours-failed"_s, &pane);
        buttonOf<CPngButton>(&pane, 755)->click();
    }

    grid->GetSelectedWindow()->ToggleZoom();
    auto zoom = tour.find<CPreviewCDlg>();
    QTest::qWait(500); // for its first picture
    zoom->findChild<QSlider*>()->setValue(60);
    // Time for the picture to be drawn at the new zoom.
    QTest::qWait(500);
    tour.picture(u"zoom"_s, zoom);
    tour.picture(u"zoom-live"_s, tour.find<CMainFrame>());
    // Video off and the map back, as openWindows() found the page or as later stops may expect it.
    grid->StopAllVideo();
    tour.find<CChildPreview>()->SetLayout(CChildPreview::Layout::Map);
}

/// Two plans, one of which runs; the page and the editor that make them.
void plans(Tour& tour)
{
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    auto live = tour.find<CPagePreview>();
    buttonOf<CPngButton>(&live->left(), 1385)->click();
    tour.picture(u"plans-none"_s, &live->left());

    const std::vector<VideoRequest> cameras = camerasOnLine(tour.app);
    PlanStep step{fillText(LoadText(1280), {1}), 10, 6, {}};
    // Up to six windows; with fewer cameras on line the step gets fewer.
    for (size_t i = 0; i < std::min<size_t>(6, cameras.size()); ++i)
        step.windows.push_back({cameras[i].GUID.text(), cameras[i].GUName, cameras[i].PUName});
    const bool chinese = tour.app.settings.languageIndex == 0;
    // The first plan has three equal steps and the second has one. The editor below needs the
    // first to have at least two.
    tour.app.plans.save({{chinese ? u"早班巡视"_s : u"Morning round"_s, {step, step, step}},
                         {chinese ? u"夜班巡视"_s : u"Night round"_s, {step}}});
    auto tree = tour.find<CProjectTree>();
    // Sent by hand for the first plan under the first heading, as a double click of the user would
    // start it.
    emit tree->itemDoubleClicked(tree->topLevelItem(0)->child(0), 0);
    const CMngPicture& pictures = live->middle().pictureGrid();
    tour.waitFor("pictures", [&pictures] { return !pictures.GetGridWindow(0)->shownTime().isEmpty(); });
    tour.picture(u"plans-running"_s, tour.find<CMainFrame>());

    tour.find<CToolBarDlg>()->button(CToolBarDlg::Settings)->click();
    auto window = tour.find<CPageLocalParam>();
    auto page = window->findChild<CPreProject*>();
    window->SelectPage(page);
    // The last tree of the page is taken for the list of steps, and item 1 is its second step. A
    // tree added after it would change what is picked.
    auto steps = page->findChildren<QTreeWidget*>().last();
    steps->setCurrentItem(steps->topLevelItem(1));
    tour.picture(u"settings-plans"_s, window);
    tour.pictureOfPopup(u"settings-plan-step"_s, [&] { buttonOf<QPushButton>(window, 629)->click(); });
    window->close();
    // Saving an empty list removes both plans, so the tour leaves none behind.
    tour.app.plans.save({});
    live->middle().SetLayout(CChildPreview::Layout::Map);
    buttonOf<CPngButton>(&live->left(), 196)->click();
}
} // namespace

const std::vector<Stop> steeringStops = {{"steering", steering}, {"plans", plans}};
