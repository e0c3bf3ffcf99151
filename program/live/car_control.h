#pragma once

#include <unordered_map>

#include <QTimer>

#include "program/live/vehicle_check_list.h"
#include "program/views/popup_window.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;

/// Seals and unseals the locks of the vehicles that are ticked, and shows those of one of them. What failed
/// stays in view, with the reason, until the next order. A window of its own, or part of another.
class CCarControl : public PopupWindow
{
    Q_OBJECT

public:
    CCarControl(CDunmarrowApp& app, const VehicleList& rows, QWidget* parent, Place place);

    /// Lists vehicles beside those that are listed. Those without locks are left out.
    void LoadVehicles(const std::vector<VideoRequest>& vehicles);
    /// Forgets them all.
    void ClearVehicles();
    CDlgRegionalSearchVehicles& vehicles() { return *vehicleList; }

    void ReloadTexts() override;
    void ResetContent() override;

signals:
    /// The operator ticked other vehicles.
    void checksChanged();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void ShowVehicle();
    void showLocks();
    void SaveLockTicks();
    void order(LockOrder::Kind kind);
    void showOrders();
    void EnableControls();

    CDunmarrowApp& app;
    const VehicleList& rows;
    CDlgRegionalSearchVehicles* vehicleList;
    CCheckListCtrl* lockList;
    EmptyNote* lockNote;
    QPushButton* sealButton;
    QPushButton* unsealButton;
    QLabel* status;
    QPlainTextEdit* failures;

    std::unordered_map<DeviceId, LockSelection> ticks; ///< of each listed vehicle's locks
    DeviceId shown;                                    ///< the vehicle whose locks are in view
    std::shared_ptr<void> watch;                       ///< they are to be known
    QTimer statusEnd;
};
