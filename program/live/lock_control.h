#pragma once

#include <QTimer>

#include "program/state/dunmarrow_app.h"
#include "program/state/lock_commands.h"
#include "program/views/popup_window.h"
#include "program/views/vehicle_list.h"

class CCheckListCtrl;
class QLabel;
class QPushButton;
class QTreeWidgetItem;

/// Lists the vehicles at whose locks somebody holds a card and waits for the platform to unseal them. A row
/// goes when its vehicle reports that it is unsealed.
class CDlgLockCtrl : public PopupWindow
{
    Q_OBJECT

public:
    CDlgLockCtrl(CDunmarrowApp& app, LockCommands& commands, const VehicleList& vehicles, QWidget* parent);

    void ReloadTexts() override;
    void ResetContent() override;

signals:
    /// The operator asks where a vehicle is.
    void locateVehicle(const DeviceId& vehicle);

private:
    void take(const AlarmEvent& event);
    void AddLockAlarm(const AlarmInfo& alarm);
    void RemoveLockRow(const DeviceId& vehicle);
    void countRows();
    void unseal();
    void showResult(const std::vector<LockCommands::Card>& cards, KestriloResult result);
    QTreeWidgetItem* rowOf(const DeviceId& vehicle) const;

    CDunmarrowApp& app;
    LockCommands& commands;
    const VehicleList& vehicles;
    QLabel* header;
    CCheckListCtrl* list;
    QLabel* status;
    QPushButton* unsealButton;
    QTimer statusEnd;
};
