// The pages of recordings and pictures, and the picture windows of the live page.

#include <QTest>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/child_preview.h"
#include "program/playback/map_playback.h"
#include "program/playback/page_pic_playback.h"
#include "program/playback/page_playback.h"
#include "program/playback/track_colours.h"
#include "program/views/child_view.h"
#include "tests/tour/tour.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The first camera of the platform's first vehicle, which is recorded every day. In the program's list the
/// vehicles stand as the platform answered.
VideoRequest firstCamera(const Tour& tour)
{
    // The lookup below needs the fleet, so this waits until the tree has nodes; a stop can then
    // begin right after signing in.
    tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
    for (const DEVICE_NODE& node :
         tour.app.devices.GetDeviceNodes(DeviceId(tour.platform->devices().front().PUID))) {
        // Nodes of other channel types are passed over; the first video channel in the order of
        // the list wins.
        if (node.device.GUType == ChannelType::Video)
            return node.device;
    }
    // A vehicle without a video channel gives an empty request, which the callers use without
    // checking it.
    return {};
}

/// Chooses something in the tree, yesterday in the calendar, and searches: again when a busy platform was
/// late with its answer.
void search(SearchPane& pane, const DeviceId& what, const std::function<bool()>& hasFound,
            const std::function<bool()>& isUnderWay = {})
{
    // The least time between two searches. Tour::waitFor() gives up after 600 s, so a search is
    // made about twenty times at most.
    constexpr auto patience = 30s;
    // OpenSelected() takes no arguments: the date and the choice must stand in the pane before it
    // is called.
    pane.calendar().SetSelectedDate(PlatformDay::today().addDays(-1));
    pane.tree().select(what);
    // Empty until the first search, which is therefore made at the first look and not after 30 s.
    std::optional<std::chrono::steady_clock::time_point> asked;
    Tour::waitFor("what is searched for", [&] {
        const auto now = std::chrono::steady_clock::now();
        // Searches again only if nothing is found, no answer is reported as arriving, and the last
        // search is over 30 s old. Asked at 0 s, a look at 29 s merely checks; the first look
        // after 30 s asks again.
        if (!hasFound() && !(isUnderWay && isUnderWay()) && (!asked || now - *asked > patience)) {
            pane.OpenSelected();
            asked = now;
        }
        // Looked at once more after the search, so that a result which is there at once ends the
        // wait.
        return hasFound();
    });
}

// Takes the page of recordings from empty through found and playing to the download dialog. It
// hands the page back closed and in Track mode, with the live page in front.
void recordPage(Tour& tour)
{
    const VideoRequest camera = firstCamera(tour);
    tour.find<CChildView>()->ShowPage(CPage::RecordPlayback);
    auto page = tour.find<CPagePlayback>();
    auto frame = tour.find<CMainFrame>();
    page->SetMode(CPagePlayback::Recordings);
    tour.picture(u"record-empty"_s, frame);
    search(page->left(), camera.PUID.channel(DeviceId::Node),
           [page] { return page->group().state() == RecordGroup::State::Ready; });
    tour.picture(u"record-found"_s, frame);
    page->bar().button(CToolbarPlayBack::Play)->click();
    // Compared with the start of the recordings, not with the clock: for a span from 00:00:00 the
    // picture is taken once playback has passed 00:00:03.
    tour.waitFor("playback", [page] { return page->group().time() > page->group().span().first.addSecs(3); });
    tour.picture(u"record-playing"_s, frame);

    page->bar().button(CToolbarPlayBack::Download)->click();
    auto dialog = tour.find<CRecFileDownDlg>();
    tour.picture(u"record-download"_s, dialog);
    dialog->close();
    page->ClosePage();
    // track() sets no mode before its first search, so it relies on the page being left in this
    // one.
    page->SetMode(CPagePlayback::Track);
    tour.find<CChildView>()->ShowPage(CPage::Live);
}

// Clicks the buttons below the pane that bear the text with this number. Comparing with LoadText()
// makes it work in whichever language the program runs. Without a match nothing is clicked and
// nothing is reported.
void chooseTab(QWidget& pane, quint32 text)
{
    for (CPngButton* tab : pane.findChildren<CPngButton*>()) {
        if (tab->text() == LoadText(text))
            tab->click();
    }
}

/// A day's track on the map, with its speed and its positions; then beside recordings.
void track(Tour& tour)
{
    const VideoRequest camera = firstCamera(tour);
    tour.find<CChildView>()->ShowPage(CPage::RecordPlayback);
    auto page = tour.find<CPagePlayback>();
    auto frame = tour.find<CMainFrame>();
    CBottomPlayBack& pane = page->bottom();
    // One less than the 86,400 seconds of a day. The search below ends on exactly this number of
    // rows, so a part of the track is not taken for the whole.
    constexpr int positions = 86'399; // until 23:59:59
    // The second condition keeps search() from asking again while rows are still arriving, even if
    // that takes longer than 30 s.
    search(
        page->left(), camera.PUID.channel(DeviceId::Node),
        [&pane] { return pane.positions().rowCount() == positions; },
        [&pane] { return pane.positions().addresses().isArriving(); });
    tour.waitUntilStill("the map", *page);
    tour.picture(u"track-whole"_s, frame);

    page->bar().button(CToolbarPlayBack::Play)->click();
    const QDateTime morning = PlatformDay::at(PlatformDay::today().addDays(-1), QTime(8, 30));
    // Sought while the track plays and paused afterwards: the map has to stop moving, or
    // waitUntilStill() below would not find two equal pictures.
    page->track().SeekTrack(morning);
    page->bar().button(CToolbarPlayBack::Pause)->click();
    chooseTab(pane, 1397);
    tour.waitUntilStill("the map", *page);
    tour.picture(u"track-speed"_s, frame);
    chooseTab(pane, 1521);
    // Addresses are looked up just until the sixth row has one in its last column, then stopped;
    // waiting for those of 86,399 rows would take far too long.
    pane.positions().addresses().start();
    tour.waitFor("addresses", [&pane] {
        const GpsList& list = pane.positions();
        return !list.index(5, list.columnCount() - 1).data().toString().isEmpty();
    });
    pane.positions().addresses().stop();
    tour.picture(u"track-positions"_s, frame);
    chooseTab(pane, 1394);
    tour.picture(u"track-alarms"_s, frame);
    chooseTab(pane, 1512);

    page->bar().button(CToolbarPlayBack::Colours)->click();
    auto colours = tour.find<CDlgLocus>();
    tour.picture(u"track-colours"_s, colours);
    colours->close();

    // With recordings beside the track, the search ends when the group is ready, not by the number
    // of positions.
    page->SetMode(CPagePlayback::TrackAndRecordings);
    search(page->left(), camera.PUID.channel(DeviceId::Node),
           [page] { return page->group().state() == RecordGroup::State::Ready; });
    // The same moment as on the track before, 08:30; the picture follows once playback has passed
    // 08:30:03.
    page->group().seek(morning);
    tour.waitFor("playback", [&] { return page->group().time() > morning.addSecs(3); });
    // Watches the map alone: the page also holds the running video, which keeps changing.
    tour.waitUntilStill("the map", page->track());
    tour.picture(u"track-and-recordings"_s, frame);
    page->ClosePage();
    page->SetMode(CPagePlayback::Track);
    tour.find<CChildView>()->ShowPage(CPage::Live);
}

/// Recordings beside the map, as a click on a track opens them.
void besideTheMap(Tour& tour)
{
    const VideoRequest camera = firstCamera(tour);
    // Made here and not looked up with find(), so it lives until the end of this function, with
    // the main window as its parent.
    CMapDlgPlayBack window(tour.app, tour.find<CMainFrame>());
    // The result is used unchecked, so the vehicle of the camera must be known to the device list.
    window.SetChannel(tour.app.devices.GetDeviceNode(camera.PUID)->device);
    const QDateTime time = PlatformDay::at(PlatformDay::today().addDays(-1), QTime(10, 0));
    window.PlayRecords(time);
    tour.waitFor("recordings", [&window, time] { return window.group().time() > time.addSecs(2); });
    tour.picture(u"map-recordings"_s, &window);
    window.close();
}

void picturePage(Tour& tour)
{
    const VideoRequest camera = firstCamera(tour);
    tour.find<CChildView>()->ShowPage(CPage::PicturePlayback);
    auto page = tour.find<CPagePicPlayback>();
    auto frame = tour.find<CMainFrame>();
    const PicturePages& pages = page->strip().pages();
    // Page 1 is used below, so a single page is not enough. Here the camera itself is chosen, by
    // its GUID, where the other pages use an id made from PUID.
    search(page->left(), camera.GUID, [&pages] { return pages.count() > 1; });
    const auto isReady = [&](int number) {
        return std::ranges::all_of(
            pages.page(number), [page](const DayPicture& picture) { return page->day().isReady(picture); });
    };
    tour.waitFor("pictures", [&] { return page->day().isReady(pages.page(1).front()); });
    // A point in the strip's own coordinates, 78 + 60 + 140 = 278 from the left and 60 from the
    // top. It has to follow any change in how the strip is laid out.
    QTest::mouseClick(&page->strip(), Qt::LeftButton, {}, {78 + 60 + 140, 60});
    tour.waitFor("a page", [&] { return isReady(1); });
    tour.waitUntilStill("thumbnails", *page);
    tour.picture(u"picture-page"_s, frame);

    auto thumbnails = tour.find<CViewPlayBackPic>();
    // Half of the centre lies in the upper left quarter: in a view of 800 by 600 the click falls
    // at about (200, 150).
    QTest::mouseDClick(thumbnails, Qt::LeftButton, {}, thumbnails->rect().center() / 2);
    tour.waitUntilStill("a large picture", *page);
    tour.picture(u"picture-large"_s, frame);
    page->ClosePage();
    tour.find<CChildView>()->ShowPage(CPage::Live);
}

void pictureWindows(Tour& tour)
{
    const VideoRequest camera = firstCamera(tour);
    auto middle = tour.find<CChildPreview>();
    middle->SetLayout(CChildPreview::Layout::Pictures);
    CMngPicture& grid = middle->pictureGrid();
    std::vector<VideoRequest> cameras;
    // Gathers the video channels of the vehicle to which the first camera belongs, so that the
    // windows are filled from one vehicle.
    for (const DEVICE_NODE& node : tour.app.devices.GetDeviceNodes(camera.PUID)) {
        if (node.device.GUType == ChannelType::Video)
            cameras.push_back(node.device);
    }
    grid.OpenChannels(cameras);
    // The first window tells that pictures have begun to arrive; the wait for stillness below
    // covers the other windows.
    tour.waitFor("a picture", [&grid] { return !grid.GetGridWindow(0)->shownTime().isEmpty(); });
    tour.waitUntilStill("pictures", grid);
    tour.picture(u"live-pictures"_s, tour.find<CMainFrame>());
    grid.CloseAll();
    middle->SetLayout(CChildPreview::Layout::Map);
}
} // namespace

const std::vector<Stop> playbackStops = {{"record-page", recordPage},
                                         {"track", track},
                                         {"map-recordings", besideTheMap},
                                         {"picture-page", picturePage},
                                         {"live-pictures", pictureWindows}};
