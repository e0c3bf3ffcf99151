#pragma once

#include <QPointer>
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
/// goes when its vehicle reports that it is unsealed, all go with the connection.
///
/// For a new card the window opens by itself, but never in the way of an operator who does something else:
/// then a note tells of the card.
class CDlgLockCtrl : public PopupWindow
{
    Q_OBJECT

public:
    CDlgLockCtrl(CDunmarrowApp& app, LockCommands& commands, const VehicleList& vehicles, QWidget* parent);

    /// Brings it to the front, or closes it when it is there.
    void toggle();

    void ReloadTexts() override;
    void ResetContent() override;

signals:
    /// So many vehicles are listed now.
    void waitingChanged(int vehicles);
    /// The operator asks where a vehicle is.
    void locateVehicle(const DeviceId& vehicle);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void take(const AlarmEvent& event);
    bool isInFront() const;
    bool mayAppear() const;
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

    std::chrono::milliseconds lastInput; ///< when the operator last typed or clicked, anywhere
    QPointer<QWidget> front;             ///< of the windows beside the main one
};
