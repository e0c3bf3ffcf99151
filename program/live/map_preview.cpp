#include "program/live/map_preview.h"

#include <QApplication>

#include "mappage/tamsel.h"

CDlgMngMapPreview::CDlgMngMapPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page), app(app), map(GisCreateSorvan(this))
{
    constexpr int allChannels = 0xF;
    GisRegisterCallBack(
        map, {.videoWanted = [&app](const DeviceId& vehicle) { app.ShowPopupVideo(vehicle, allChannels); },
              .areaSearched = [this](const RectB& area) { emit areaSearched(area); }});
    GisSetSorvanOpction(
        map,
        {.searchBar = true, .distance = true, .area = true, .searchVehicles = true, .savePicture = true});
    followFleet();

    connect(&app.initialQuery, &InitialQuery::finished, this, &CDlgMngMapPreview::addSpecialities);
    connect(&app.linkage, &AlarmLinkage::specialityTouched, this,
            [this](int alarmKind, int id) { ShowSpeciality(alarmKind, id, true); });
    connect(&app.map, &MapChoice::areaChosen, this, [this](const MAP_SERVER_INFO& area) {
        const RectB home(area.lng1, area.lat1, area.lng2, area.lat2);
        if (!home.IsEmpty()) // not every platform tells it
            GisSetCurMapBound(map, home);
    });
}

// Vehicles

void CDlgMngMapPreview::followFleet()
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CDlgMngMapPreview::AddCarPins);
    connect(&app.fleet, &FleetState::positionShown, this, [this](const GIS_CAR_PIN& pin) {
        GisAddCarMapPin(map, pin, true, true);
        // The notice that it is on line may be late, or lost.
        if (!alarmed.contains(pin.gps.PUID.device()))
            SetCarState(pin.gps.PUID, pin.state);
    });

    const auto setStates = [this](const std::vector<DEVICE_NODE>& nodes, int state) {
        for (const DEVICE_NODE& node : nodes) {
            if (node.kind == DeviceNodeKind::Device)
                SetCarState(node.device.PUID, state);
        }
    };
    const EventDispatcher& events = app.events;
    connect(&events, &EventDispatcher::deviceStateChanged, this,
            [setStates](const std::vector<DEVICE_NODE>& nodes, bool onLine) {
                setStates(nodes, onLine ? CarState::OnLine : CarState::OffLine);
            });
    connect(&events, &EventDispatcher::connectionLost, this,
            [setStates](const std::vector<DEVICE_NODE>& nodes) { setStates(nodes, CarState::OffLine); });
    connect(&events, &EventDispatcher::carStateChanged, this, &CDlgMngMapPreview::showAlarm);
    connect(&events, &EventDispatcher::locateVehicle, this, [this](const DeviceId& vehicle) {
        GisDoPositionByPuid(map, vehicle, FollowMode::Unchanged, CurrentLevel, true);
    });
}

/// The devices were loaded: none of them is chosen yet.
void CDlgMngMapPreview::AddCarPins()
{
    GisClearMapData(MapData::ShownVehicles);
    for (const VideoRequest& device : app.devices.GetVideoRequests()) {
        if (!device.isVehicle())
            continue;
        GIS_CAR_PIN pin;
        pin.gps.PUID = device.PUID;
        pin.label = device.PUName;
        pin.state = device.State ? CarState::OnLine : CarState::OffLine;
        GisAddCarMapPin(map, pin, true, false);
        if (!alarmed.contains(device.PUID.device()))
            SetCarState(device.PUID, pin.state); // it may have been known
    }
}

void CDlgMngMapPreview::ShowVehicles(const std::vector<DeviceId>& vehicles, bool shown)
{
    for (const DeviceId& vehicle : vehicles)
        GisSetCarVisible(map, vehicle, shown);
}

void CDlgMngMapPreview::LocateVehicle(const DeviceId& vehicle)
{
    GisDoPositionByPuid(map, vehicle);
}

void CDlgMngMapPreview::FollowVehicle(const DeviceId& vehicle, bool follow)
{
    GisDoPositionByPuid(map, vehicle, follow ? FollowMode::Follow : FollowMode::Leave);
}

void CDlgMngMapPreview::TrackVehicle(const DeviceId& vehicle, bool track)
{
    track ? GisEnableCarTrack(map, vehicle) : GisDisableCarTrack(map, vehicle);
}

void CDlgMngMapPreview::SetCarState(const DeviceId& vehicle, int state, const QString& alarmText)
{
    GisSetCarState(map, vehicle, state, alarmText);
}

void CDlgMngMapPreview::showAlarm(const DeviceId& vehicle, int state, const QString& alarmText)
{
    alarmed.insert(vehicle.device());
    SetCarState(vehicle, state, alarmText);
}

void CDlgMngMapPreview::EndAlarm(const DeviceId& vehicle)
{
    alarmed.erase(vehicle.device());
    const auto node = app.devices.GetDeviceNode(vehicle);
    SetCarState(vehicle, node && node->device.State ? CarState::OnLine : CarState::OffLine);
}

// Fences and route lines

void CDlgMngMapPreview::addSpecialities()
{
    for (const GIS_ENCLOSURE& fence : app.specialities.enclosures)
        GisAddEnclosure(map, fence);
    for (const GIS_PRELINE& line : app.specialities.preLines)
        GisAddPreLine(map, line);
}

void CDlgMngMapPreview::ShowSpeciality(int alarmKind, int SpecialityID, bool show)
{
    if (alarmKind == AlarmKind::LeftRoute)
        GisShowPreLine(map, SpecialityID, show);
    else
        GisShowEnclosure(map, SpecialityID, show);
}

// The window

void CDlgMngMapPreview::resizeEvent(QResizeEvent*)
{
    GisMoveSorvan(map, rect());
}

/// The map's own controls need the keys that close dialogs elsewhere.
bool CDlgMngMapPreview::PreTranslateMessage(QKeyEvent* key)
{
    if (!CCuDialog::PreTranslateMessage(key))
        return false;
    static_cast<QObject*>(QApplication::focusWidget())->event(key);
    return true;
}
