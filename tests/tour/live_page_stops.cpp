// The device tree of the live page and the lists below the windows.

#include <QCompleter>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QTest>

#include "mappage/gis_map_page.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/page_preview.h"
#include "program/views/device_search.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
/// The live page, with a vehicle open in its tree.
struct Page
{
    explicit Page(const Tour& tour)
        : tour(tour),
          frame(tour.find<CMainFrame>()),
          page(tour.find<CPagePreview>()),
          tree(page->left().tree())
    {
        tour.waitFor("the fleet", [&tour] { return !tour.app.deviceTree.nodes().empty(); });
        for (const VideoRequest& device : tour.app.devices.GetVideoRequests(true)) {
            if (device.PuCategory == 1 && !vehicle.isValid())
                vehicle = tree.devices().find(device.GUID);
        }
        camera = vehicle.model()->index(0, 0, vehicle.model()->index(0, 0, vehicle));
        tree.setCurrentIndex(camera);
    }

    void pictureOfMenu(const QString& name, const QModelIndex& index) const
    {
        tour.pictureOfPopup(name, [&] {
            tree.scrollTo(index);
            const QPoint place = tree.visualRect(index).center();
            QContextMenuEvent event(QContextMenuEvent::Mouse, place, tree.viewport()->mapToGlobal(place));
            QCoreApplication::sendEvent(tree.viewport(), &event);
        });
    }

    void waitForMap() const { tour.waitUntilStill("the whole map", page->middle().map()); }

    /// Ticks the whole fleet, or nothing.
    void showFleet(bool show) const
    {
        DeviceModel& model = tree.devices();
        model.setData(model.index(0, 0), show ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    }

    const Tour& tour;
    CMainFrame* frame;
    CPagePreview* page;
    CDeviceTreeCtrl& tree;
    QPersistentModelIndex vehicle;
    QPersistentModelIndex camera;
};

void tree(Tour& tour)
{
    const Page live(tour);
    tour.picture(u"tree"_s, live.frame);
    live.pictureOfMenu(u"tree-menu-area"_s, live.vehicle.parent());
    live.pictureOfMenu(u"tree-menu-vehicle"_s, live.vehicle);
    live.pictureOfMenu(u"tree-menu-cameras"_s, live.camera.parent());
    live.pictureOfMenu(u"tree-menu-camera"_s, live.camera);

    auto text = live.page->left().findChild<DeviceSearch*>()->findChild<QLineEdit*>();
    QApplication::setActiveWindow(live.frame);
    text->setFocus();
    text->setText(u"岭A"_s);
    QTest::keyClick(text, Qt::Key_Return);
    tour.waitFor("matches", [] { return QApplication::activePopupWidget(); });
    tour.picture(u"tree-search"_s, QApplication::activePopupWidget());
    QApplication::activePopupWidget()->close();
    text->setText(u"?"_s);
    QTest::keyClick(text, Qt::Key_Return);
    tour.picture(u"tree-no-match"_s, &live.page->left());
    text->clear();
}

void lists(Tour& tour)
{
    const Page live(tour);
    CBottomPreview& bottom = live.page->bottom();
    const auto alarms = static_cast<CSortListCtrl*>(bottom.lists().widget(CBottomChildPreview::Alarms));
    for (int i = 0; i < 3; ++i) {
        tour.platform->raiseAlarm(i, AlarmKind::VehicleAlarm + i);
        tour.platform->raiseAlarm(i, AlarmKind::Motion, true, "001");
    }
    tour.waitFor("an alarm", [alarms] { return alarms->topLevelItemCount() > 2; });
    CMngPreview* grid = openWindows(tour, 4);
    emit tour.app.events.channelAlarmChanged(grid->GetGridWindow(1)->GetVideoRequest().GUID, true);
    tour.picture(u"live-alarm"_s, live.frame);
    grid->StopAllVideo();
    live.page->middle().SetLayout(CChildPreview::Layout::Map);
    const char* const names[] = {"vehicles", "alarms", "events"};
    const auto tabs = bottom.findChildren<CPngButton*>();
    for (size_t i = 0; i < std::size(names); ++i) {
        tabs[qsizetype(i)]->click();
        tour.picture(u"list-"_s + QLatin1StringView(names[i]), &bottom);
    }
    tabs[0]->click();
}

void panes(Tour& tour)
{
    const Page live(tour);
    CMngPreview* grid = openWindows(tour, 9);
    live.page->middle().SetLayout(CChildPreview::Layout::VideoAndMap);
    CGisMapPage* map = live.page->middle().map().page();
    GisSetMapCenter(map, {113.25, 25.35});
    GisSetCurLevel(map, 13);
    live.waitForMap();
    CBottomPreview& bottom = live.page->bottom();
    bottom.findChildren<CPngButton*>()[0]->click();
    live.showFleet(true);
    QTest::qWait(1000); // every vehicle has driven on
    tour.picture(u"video-and-map"_s, live.frame);
    live.showFleet(false);
    grid->StopAllVideo();

    const auto showLists = [&tour](bool show) {
        tour.app.settings.ShowBottom = show;
        emit tour.app.settingsChanged();
    };
    showLists(false);
    QCursor::setPos(bottom.mapToGlobal(bottom.rect().center()));
    bottom.findChildren<CPngButton*>()[1]->click();
    tour.waitFor("the list", [&bottom] { return bottom.lists().height() == 130; });
    tour.picture(u"list-slid-out"_s, live.frame);
    showLists(true);
    live.page->middle().SetLayout(CChildPreview::Layout::Map);
}

/// The whole fleet on the map, and one vehicle from near.
void map(Tour& tour)
{
    const Page live(tour);
    live.showFleet(true);
    const DeviceId vehicle = live.tree.devices().id(live.vehicle).device();
    tour.waitFor("an address", [&] {
        const auto pin = tour.app.fleet.GetCachedAddress(vehicle);
        return pin && !pin->address.isEmpty();
    });
    CGisMapPage* page = live.page->middle().map().page();
    tour.picture(u"map-fleet"_s, live.frame);

    GisSetCurLevel(page, 16);
    CGisSorvan& gis = page->GetMap();
    // Its class is known only inside of the map page.
    const QList<QWidget*> children = gis.findChildren<QWidget*>();
    const QWidget* popup =
        *std::ranges::find_if(children, [](const QWidget* child) { return child->inherits("MapPopup"); });
    const auto rest = [&] {
        emit live.tree.clicked(live.vehicle); // an alarm may have taken the map elsewhere
        const auto pin = tour.app.fleet.GetCachedAddress(vehicle);
        const PointD place(pin->gps.signedLng(), pin->gps.signedLat());
        const QPointF pixel = gis.PJtoDev(gis.BLtoPJ(place)) / gis.devicePixelRatioF();
        QTest::mouseMove(&gis, QPoint(5, gis.height() / 2));
        QTest::mouseMove(&gis, pixel.toPoint());
        return QTest::qWaitFor([popup] { return popup->isVisible(); }, 500);
    };
    tour.waitFor("the pop-up", rest);
    tour.picture(u"map-popup"_s, live.frame);

    emit tour.app.events.carStateChanged(vehicle, CarState::Alarm, LoadText(559));
    tour.waitFor("the pop-up", rest);
    tour.picture(u"map-alarm"_s, live.frame);
    live.showFleet(false);
}

void offLine(Tour& tour)
{
    const Page live(tour);
    tour.platform->stop();
    tour.waitFor("the end", [&] { return live.vehicle.data().toString().contains(LoadText(257)); });
    tour.picture(u"platform-gone"_s, live.frame);
    tour.platform->start();
    tour.waitFor("the fleet", [&] { return !tour.app.devices.GetVideoRequests(true).empty(); });
}
} // namespace

const std::vector<Stop> livePageStops = {
    {"tree", tree}, {"lists", lists}, {"panes", panes}, {"map", map}, {"off-line", offLine}};
