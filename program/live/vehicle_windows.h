#pragma once

#include "program/live/car_info.h"
#include "program/live/lock_control.h"
#include "program/live/regional_search.h"

class CDeviceTreeCtrl;

/// The windows that the live page opens for vehicles: messages, locks, what is noted about them, and what was
/// found on the map. One is open at a time.
class VehicleWindows : public QObject
{
    Q_OBJECT

public:
    VehicleWindows(CDunmarrowApp& app, CDeviceTreeCtrl& tree, const VehicleList& vehicles,
                   const CDlgMngMapPreview& map, QWidget* parent);

    CDlgLockCtrl& lockControl() { return *waiting; }

    /// Lists the vehicles whose last place lies in an area of the map.
    void ShowRegionalSearch(const RectB& area);
    void closeAll();

private:
    void followTicks(const std::vector<DeviceId>& ticked, bool on);

    CDunmarrowApp& app;
    const VehicleList& vehicles;
    CDlgSMSAndRegionalSearchVehicles* message;
    CDlgSMSAndRegionalSearchVehicles* search;
    CCarControl* locks;
    CDlgCarInfo* info;
    CDlgLockCtrl* waiting;
};
