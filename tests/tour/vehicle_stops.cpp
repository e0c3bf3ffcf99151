// What the operator does to vehicles: messages, locks, what is noted about them.

#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabBar>
#include <QTest>

#include "program/controls/texts.h"
#include "program/controls/window_messages.h"
#include "program/live/page_preview.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
std::vector<VideoRequest> vehiclesOnLine(const Tour& tour, bool withLocks = false)
{
    std::vector<VideoRequest> vehicles = tour.app.devices.GetVideoRequests(true);
    std::erase_if(vehicles, [&](const VideoRequest& device) {
        return !device.isVehicle() || (withLocks && !tour.app.devices.HasLocks(device.PUID));
    });
    return vehicles;
}

/// Lists of vehicles tell where they are.
void waitForPositions(const Tour& tour)
{
    const VehicleList& list = tour.find<CPagePreview>()->bottom().lists().vehicleList();
    tour.waitFor("positions of the fleet", [&tour, &list] {
        const auto rows = list.FillVehicleList(vehiclesOnLine(tour));
        return !rows.empty() &&
               std::ranges::all_of(rows, [](const auto& row) { return row.texts.size() > 1; });
    });
}

/// Writes to the vehicles found, and shows it on the displays in their cabins.
void readInCabins(Tour& tour, CDlgSMS& message)
{
    for (auto text : message.findChildren<QPlainTextEdit*>()) {
        if (!text->isReadOnly())
            text->setPlainText(u"请回场加油 Refuel at the depot"_s);
    }
    for (auto button : message.findChildren<QPushButton*>()) {
        if (button->text() == LoadText(1052))
            button->click();
    }
    CMngPreview* grid = openWindows(tour, 4);
    std::vector<VideoRequest> cabins;
    for (const VideoRequest& vehicle : vehiclesOnLine(tour)) {
        if (const auto camera = tour.app.devices.FindNodeById(vehicle.PUID.channel("002")))
            cabins.push_back(camera->device);
    }
    cabins.resize(std::min<size_t>(cabins.size(), 4));
    grid->StopAllVideo();
    grid->OpenChannels(cabins);
    QTest::qWait(4000); // every window has its first pictures
    tour.picture(u"message-in-cabins"_s, grid);
    grid->StopAllVideo();
    tour.find<CChildPreview>()->SetLayout(CChildPreview::Layout::Map);
}

void messages(Tour& tour)
{
    auto page = tour.find<CPagePreview>();
    waitForPositions(tour);
    const std::vector<VideoRequest> vehicles = vehiclesOnLine(tour);
    emit page->left().tree().writeToVehicles({vehicles.begin(), vehicles.begin() + 30});
    auto window = tour.find<CDlgSMSAndRegionalSearchVehicles>();
    auto message = window->findChild<CDlgSMS*>();
    for (auto text : message->findChildren<QPlainTextEdit*>()) {
        if (!text->isReadOnly())
            text->setPlainText(u"台风预警：请就近停车。\nTyphoon warning: park at the nearest station."_s);
    }
    tour.picture(u"message"_s, window);

    emit page->middle().map().areaSearched(RectB(-180, -90, 180, 90));
    auto search = tour.find<CDlgSMSAndRegionalSearchVehicles>();
    tour.picture(u"regional-search"_s, search);
    readInCabins(tour, *search->findChild<CDlgSMS*>());
    PopupWindow::closeAllExcept(nullptr);
}

void vehicleInfo(Tour& tour)
{
    auto page = tour.find<CPagePreview>();
    const std::vector<VideoRequest> vehicles = vehiclesOnLine(tour);
    tour.waitFor("an address", [&] {
        const auto pin = tour.app.fleet.GetCachedAddress(vehicles[0].PUID);
        return pin && !pin->address.isEmpty() && !pin->base.remark.isEmpty();
    });
    emit page->left().tree().showVehicleInfo({vehicles.begin(), vehicles.begin() + 8});
    auto window = tour.find<CDlgCarInfo>();
    tour.picture(u"vehicle-info"_s, window);
    emit page->left().tree().showVehicleInfo({vehicles[0]});
    tour.picture(u"vehicle-info-one"_s, window);
    window->close();
}

void seal(Tour& tour)
{
    const int mode = std::exchange(tour.app.settings.clientMode, int(ClientMode::Locks));
    sendToAllWindows(ReloadTextsMessage);
    auto page = tour.find<CPagePreview>();
    waitForPositions(tour);
    const std::vector<VideoRequest> vehicles = vehiclesOnLine(tour, true);
    emit page->left().tree().sealVehicles(vehicles);
    auto window = tour.find<CCarControl>();
    const auto lists = window->findChildren<CCheckListCtrl*>();
    tour.waitFor("the locks", [&lists] { return lists.last()->topLevelItemCount() == 12; });
    tour.picture(u"seal"_s, window);

    for (const VideoRequest& vehicle : vehicles) {
        AlarmEvent event;
        event.alarm.kind = AlarmKind::LockCardUsed;
        event.alarm.PUID = vehicle.PUID;
        event.alarm.ICCardID = u"77"_s + vehicle.PUID.text().right(8);
        event.alarm.ICCardType = 1;
        event.alarm.GasStationName = u"建设加油站"_s;
        event.alarm.time = QDateTime::currentDateTimeUtc();
        emit tour.app.events.lockControl(event);
    }
    page->ToggleLockControl(); // beside another window it doesn't open by itself
    tour.picture(u"lock-control"_s, tour.find<CDlgLockCtrl>());
    emit page->middle().map().areaSearched(RectB(-180, -90, 180, 90));
    auto search = tour.find<CDlgSMSAndRegionalSearchVehicles>();
    search->findChild<QTabBar*>()->setCurrentIndex(1);
    tour.picture(u"regional-search-locks"_s, search);
    PopupWindow::closeAllExcept(nullptr);
    tour.app.settings.clientMode = mode;
    sendToAllWindows(ReloadTextsMessage);
}
} // namespace

const std::vector<Stop> vehicleStops = {
    {"messages", messages}, {"vehicle-info", vehicleInfo}, {"seal", seal}};
