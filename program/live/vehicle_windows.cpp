#include "program/live/vehicle_windows.h"

#include "mappage/tamsel.h"
#include "program/controls/texts.h"
#include "program/live/device_tree_ctrl.h"
#include "support/base/seam.h"

VehicleWindows::VehicleWindows(CDunmarrowApp& app, CDeviceTreeCtrl& tree, const VehicleList& vehicles,
                               const CDlgMngMapPreview& map, QWidget* parent)
    : QObject(parent),
      app(app),
      vehicles(vehicles),
      message(new CDlgSMSAndRegionalSearchVehicles(app, vehicles,
                                                   CDlgSMSAndRegionalSearchVehicles::Mode::Message, parent)),
      search(new CDlgSMSAndRegionalSearchVehicles(app, vehicles,
                                                  CDlgSMSAndRegionalSearchVehicles::Mode::Search, parent)),
      locks(new CCarControl(app, vehicles, parent, CCuDialog::Place::Window)),
      info(new CDlgCarInfo(app, parent)),
      waiting(new CDlgLockCtrl(app, vehicles, map, parent))
{
    connect(&tree, &CDeviceTreeCtrl::writeToVehicle, this, [this](const VideoRequest& vehicle) {
        message->SetTargetVehicle(vehicle);
        message->present();
    });
    connect(&tree, &CDeviceTreeCtrl::writeToVehicles, this, [this](const std::vector<VideoRequest>& group) {
        message->SetTargetVehicles(group);
        message->present();
    });
    connect(&tree, &CDeviceTreeCtrl::sealVehicles, this, [this](std::vector<VideoRequest> sealed) {
        std::erase_if(sealed, [this](const VideoRequest& vehicle) {
            return !this->app.devices.FindNodeById(vehicle.PUID.channel(DeviceId::Locks));
        });
        if (sealed.empty()) {
            showMessage(LoadText(2720), LoadText(1209), MessageKind::Notice);
            return;
        }
        if (!locks->isVisible())
            locks->ClearVehicles();
        locks->LoadVehicles(sealed);
        locks->present();
    });
    connect(&tree, &CDeviceTreeCtrl::showVehicleInfo, this, [this](const std::vector<VideoRequest>& shown) {
        info->SetVehicles(shown);
        info->present();
    });
    connect(&tree, &CDeviceTreeCtrl::vehiclesTicked, this, &VehicleWindows::followTicks);
}

/// Who ticks vehicles in the tree while a window for several is open means them too.
void VehicleWindows::followTicks(const std::vector<DeviceId>& ticked, bool on)
{
    const bool isWriting = message->isVisible(), isSealing = locks->isVisible() && on;
    if (!isWriting && !isSealing)
        return;
    std::vector<VideoRequest> changed;
    for (const DeviceId& vehicle : ticked) {
        if (const auto node = app.devices.GetDeviceNode(vehicle);
            node && (node->device.State || !on || isSealing))
            changed.push_back(node->device);
    }
    if (isWriting)
        message->changeGroup(changed, on);
    else
        locks->LoadVehicles(changed);
}

void VehicleWindows::ShowRegionalSearch(const RectB& area)
{
    search->showFound(vehicles.search([&area](const PuGpsInfo_t& place) {
        return area.ptInRect(GisGetOffSetCoord(place.lng, place.lat, place.lngDir, place.latDir));
    }));
    search->present();
}

void VehicleWindows::closeAll()
{
    for (PopupWindow* window : std::initializer_list<PopupWindow*>{message, search, locks, info, waiting})
        window->close();
}
