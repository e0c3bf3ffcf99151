#include "program/live/map_preview.h"

#include <QApplication>

#include "mappage/tamsel.h"

CDlgMngMapPreview::CDlgMngMapPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      map(GisCreateSorvan(this)),
      vehicles(app, map, MapVehicles::Which::All)
{
    constexpr int allChannels = 0xF;
    GisRegisterCallBack(
        map, {.videoWanted = [&app](const DeviceId& vehicle) { app.ShowPopupVideo(vehicle, allChannels); },
              .areaSearched = [this](const RectB& area) { emit areaSearched(area); }});
    GisSetSorvanOpction(
        map,
        {.searchBar = true, .distance = true, .area = true, .searchVehicles = true, .savePicture = true});
    // The devices were loaded: none of them is chosen yet.
    connect(&app.deviceTree, &DeviceTree::loaded, this, [] { GisClearMapData(MapData::ShownVehicles); });
    connect(&app.events, &EventDispatcher::locateVehicle, this, [this](const DeviceId& vehicle) {
        GisDoPositionByPuid(map, vehicle, FollowMode::Unchanged, CurrentLevel, true);
    });

    connect(&app.initialQuery, &InitialQuery::finished, this, &CDlgMngMapPreview::addSpecialities);
    connect(&app.stationTree, &StationTree::changed, this, &CDlgMngMapPreview::addStations);
    connect(&app.linkage, &AlarmLinkage::specialityTouched, this,
            [this](int alarmKind, int id) { ShowSpeciality(alarmKind, id, true); });
    connect(&app.map, &MapChoice::areaChosen, this,
            [this](const MAP_SERVER_INFO& area) { showArea(map, area); });
}

// Vehicles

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

// Fences, route lines and petrol stations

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

void CDlgMngMapPreview::addStations()
{
    GisClearMapData(MapData::FixedPoints);
    for (const StationItem& item : app.stations.items()) {
        if (item.node.kind == StationNodeKind::Station)
            GisAddFixedPoint(map, item.node.station);
    }
}

void CDlgMngMapPreview::LocateStation(const GIS_FIXED_POINT& station, bool ownLevel)
{
    GisDoPosition(map, {station.lng, station.lat}, ownLevel ? station.MapLevel : CurrentLevel);
}

// The window

/// The next user's platform may cover another area.
void CDlgMngMapPreview::ResetContent()
{
    GisSwitchMapTool(map, MapTool::FullView);
}

void CDlgMngMapPreview::resizeEvent(QResizeEvent*)
{
    GisMoveSorvan(map, rect());
}

/// The map's own controls need the keys that close dialogs elsewhere.
bool CDlgMngMapPreview::PreTranslateMessage(QKeyEvent* key)
{
    if (!CCuDialog::PreTranslateMessage(key))
        return false;
    if (QObject* focus = QApplication::focusWidget())
        focus->event(key);
    return true;
}
