#pragma once

#include <QTimer>

#include "program/controls/check_list.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/vehicle_list.h"

class EmptyNote;

/// Vehicles to tick: those found in an area of the map, or those whose locks are to be sealed.
class CDlgRegionalSearchVehicles : public CCheckListCtrl
{
    Q_OBJECT

public:
    enum class Ticks
    {
        All,
        OnLine ///< only vehicles that are on line can be ticked
    };
    explicit CDlgRegionalSearchVehicles(CDunmarrowApp& app, Ticks ticks = Ticks::All);

    /// Adds vehicles with their ticks set, as far as they can be.
    void AddVehicleRows(const std::vector<VehicleList::SearchRow>& rows);
    void ClearList();
    int GetRowCount() const { return topLevelItemCount(); }
    static DeviceId vehicle(const QTreeWidgetItem* row);

    /// The ticked ones that are on line.
    std::vector<VideoRequest> targets() const;
    /// Saves the list as a workbook.
    void ExportList() const;

    void ReloadTexts();

protected:
    void showEvent(QShowEvent* event) override;

private:
    bool isOnLine(const QTreeWidgetItem* row) const;
    void allowOnLine();

    CDunmarrowApp& app;
    const Ticks ticks;
    QTimer stateChanges; ///< collects them: thousands may come at once
    EmptyNote* emptyNote;
};
