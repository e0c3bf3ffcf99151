#pragma once

#include "program/controls/cu_dialog.h"
#include "program/live/map_vehicles.h"
#include "support/geometry/rect.h"

/// The map of the live page: the vehicles that the operator chose to see, where they are now, and the
/// platform's fences and route lines. It follows both by itself.
class CDlgMngMapPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgMngMapPreview(CDunmarrowApp& app);

    CGisMapPage* page() const { return map; }

    void ShowVehicles(const std::vector<DeviceId>& vehicles, bool shown);
    /// Brings a vehicle into view, whether or not it was chosen.
    void LocateVehicle(const DeviceId& vehicle);
    /// Keeps a vehicle in view, instead of the one before.
    void FollowVehicle(const DeviceId& vehicle, bool follow);
    /// The same, and draws the way that it takes.
    void TrackVehicle(const DeviceId& vehicle, bool track);

    /// The vehicle looks again as it does without an alarm.
    void EndAlarm(const DeviceId& vehicle) { vehicles.EndAlarm(vehicle); }
    void LocateStation(const GIS_FIXED_POINT& station, bool ownLevel);
    /// A fence, or of AlarmKind::LeftRoute a route line.
    void ShowSpeciality(int alarmKind, int SpecialityID, bool show);

    bool PreTranslateMessage(QKeyEvent* key) override;
    void ResetContent() override;

signals:
    /// The operator drew an area to find the vehicles in it.
    void areaSearched(const RectB& area);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void addSpecialities();
    void addStations();

    CDunmarrowApp& app;
    CGisMapPage* map;
    MapVehicles vehicles;
};
