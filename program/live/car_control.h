#pragma once

#include <unordered_map>

#include <QTimer>

#include "program/live/vehicle_check_list.h"
#include "program/state/device_question.h"
#include "program/state/lock_commands.h"
#include "program/views/popup_window.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;

/// Seals and unseals the locks of the vehicles that are ticked, and shows those of one of them. What failed
/// stays in view, with the reason, until the next command; what ends while it is closed waits for the next
/// opening. A window of its own, or part of another.
class CCarControl : public PopupWindow
{
    Q_OBJECT

public:
    CCarControl(CDunmarrowApp& app, LockCommands& commands, const VehicleList& rows, QWidget* parent,
                Place place);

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

private:
    void ShowVehicle(const QTreeWidgetItem* row);
    void readMissing();
    void showLocks(const ELockState& state, const QString& time);
    void UpdateLockState(const AlarmEvent& event);
    void SaveLockTicks();
    void command(LockCommands::Order order);
    void showAnswer(const LockCommands::Command& command, KestriloResult result);
    void finish();
    void EnableControls();
    void showFailures(const QStringList& lines);
    QStringList failuresInShort() const;
    void forgetResult();
    QString reason(KestriloResult result) const;

    CDunmarrowApp& app;
    LockCommands& commands;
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
    QStringList failed;                                ///< by the last command, each with its reason
    DeviceQuestion reading;
    QTimer statusEnd;
    struct Run
    {
        LockCommands::Order order;
        int vehicles;     ///< that were ticked
        QStringList done; ///< those that followed the order
    };
    std::optional<Run> running; ///< what was ordered here and is still under way
    bool isResultSeen = true;   ///< of what was ordered last
};
