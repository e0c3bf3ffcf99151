#pragma once

#include "program/controls/check_list.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/vehicle_list.h"

class EmptyNote;

/// Vehicles to tick: those found in an area of the map, or those whose locks are to be sealed.
class CDlgRegionalSearchVehicles : public CCheckListCtrl
{
    Q_OBJECT

public:
    explicit CDlgRegionalSearchVehicles(CDunmarrowApp& app);

    /// Adds vehicles with their ticks set.
    void AddVehicleRows(const std::vector<VehicleList::SearchRow>& rows);
    void ClearList();
    int GetRowCount() const { return topLevelItemCount(); }
    static DeviceId vehicle(const QTreeWidgetItem* row);

    /// The ticked ones that are on line.
    std::vector<VideoRequest> targets() const;
    /// Saves the list as a workbook.
    void ExportList() const;

    void ReloadTexts();

private:
    CDunmarrowApp& app;
    EmptyNote* emptyNote;
};
