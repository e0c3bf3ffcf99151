#include "program/live/map_vehicles.h"

#include "mappage/tamsel.h"
#include "support/records/drift_filter.h"

MapVehicles::MapVehicles(CDunmarrowApp& app, CGisMapPage* map, Which which) : app(app), map(map), which(which)
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, &MapVehicles::addPins);
    connect(&app.fleet, &FleetState::positionShown, this, [this](const GIS_CAR_PIN& pin) {
        if (shows(pin.gps.PUID))
            addPin(pin, true);
    });

    const auto setStates = [this](const std::vector<DEVICE_NODE>& nodes, int state) {
        for (const DEVICE_NODE& node : nodes) {
            if (node.kind == DeviceNodeKind::Device && shows(node.device.PUID))
                GisSetCarState(this->map, node.device.PUID, state);
        }
    };
    const EventDispatcher& events = app.events;
    connect(&events, &EventDispatcher::deviceStateChanged, this,
            [setStates](const std::vector<DEVICE_NODE>& nodes, bool onLine) {
                setStates(nodes, onLine ? CarState::OnLine : CarState::OffLine);
            });
    connect(&events, &EventDispatcher::connectionLost, this,
            [setStates](const std::vector<DEVICE_NODE>& nodes) { setStates(nodes, CarState::OffLine); });
    connect(&events, &EventDispatcher::carStateChanged, this,
            [this](const DeviceId& vehicle, int state, const QString& alarmText) {
                alarms[vehicle.device()] = {state, alarmText};
                if (shows(vehicle))
                    GisSetCarState(this->map, vehicle, state, alarmText);
            });
}

void MapVehicles::Show(const DeviceId& vehicle)
{
    GisClearCarMapPin(map);
    only = vehicle.device();
    if (only.isEmpty())
        return;
    addPins();
    if (const auto pin = app.fleet.GetCachedAddress(only))
        addPin(*pin, true);
}

/// The vehicles of the device list, as far as the map doesn't know them yet.
void MapVehicles::addPins()
{
    std::vector<VideoRequest> devices;
    if (which == Which::All)
        devices = app.devices.GetVideoRequests();
    else if (const auto node = app.devices.GetDeviceNode(only))
        devices = {node->device};
    for (const VideoRequest& device : devices) {
        if (!device.isVehicle())
            continue;
        GIS_CAR_PIN pin;
        pin.gps.PUID = device.PUID;
        pin.label = device.PUName;
        pin.state = device.State ? CarState::OnLine : CarState::OffLine;
        addPin(pin, false);
    }
}

void MapVehicles::addPin(const GIS_CAR_PIN& pin, bool isMoved)
{
    GisAddCarMapPin(map, pin, true, isMoved);
    // A known one keeps its state; the notice that it is on line may be late, or lost. An alarm outlasts
    // both.
    const auto alarm = alarms.find(pin.gps.PUID.device());
    if (alarm == alarms.end())
        GisSetCarState(map, pin.gps.PUID, pin.state);
    else
        GisSetCarState(map, pin.gps.PUID, alarm->second.state, alarm->second.text);
    if (HasPlace(pin.gps))
        emit placed(pin.gps.PUID);
}

void MapVehicles::EndAlarm(const DeviceId& vehicle)
{
    alarms.erase(vehicle.device());
    const auto node = app.devices.GetDeviceNode(vehicle);
    if (shows(vehicle))
        GisSetCarState(map, vehicle, node && node->device.State ? CarState::OnLine : CarState::OffLine);
}
