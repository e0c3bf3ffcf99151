// What the operator does to vehicles: messages, locks, what is noted about them.

#include <QPlainTextEdit>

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

void messages(Tour& tour)
{
    auto page = tour.find<CPagePreview>();
    tour.waitFor("the fleet", [&] { return !vehiclesOnLine(tour).empty(); });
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
    tour.picture(u"regional-search"_s, visible<CDlgSMSAndRegionalSearchVehicles>());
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
    auto page = tour.find<CPagePreview>();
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
    window->close();
    tour.picture(u"lock-control"_s, tour.find<CDlgLockCtrl>());
    PopupWindow::closeAllExcept(nullptr);
    tour.app.settings.clientMode = mode;
}
} // namespace

const std::vector<Stop> vehicleStops = {
    {"messages", messages}, {"vehicle-info", vehicleInfo}, {"seal", seal}};
