#pragma once

#include "program/live/car_control.h"
#include "program/live/sms.h"
#include "program/views/popup_window.h"

class QTabBar;

/// Writes to vehicles: to one, to a group, or to those that were found in an area of the map. Their locks can
/// be sealed here too, in editions that have locks.
class CDlgSMSAndRegionalSearchVehicles : public PopupWindow
{
    Q_OBJECT

public:
    enum class Mode
    {
        Message,
        Search
    };
    CDlgSMSAndRegionalSearchVehicles(CDunmarrowApp& app, const VehicleList& rows, Mode mode, QWidget* parent);

    /// A message to this vehicle.
    void SetTargetVehicle(const VideoRequest& vehicle);
    /// A message to these; others may join them, or leave.
    void SetTargetVehicles(const std::vector<VideoRequest>& vehicles);
    void changeGroup(const std::vector<VideoRequest>& vehicles, bool join);

    /// The vehicles found in an area: those on line are ticked, and get the message.
    void showFound(const std::vector<VehicleList::SearchRow>& found);

    void ReloadTexts() override;
    void ResetContent() override;
    bool PreTranslateMessage(QKeyEvent* key) override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void beginMessage(const std::vector<VideoRequest>& vehicles);
    void showTab(int tab);

    CDunmarrowApp& app;
    const Mode mode;
    bool isGroup = false;
    CDlgSMS* message;
    // Only to search
    QTabBar* tabs = nullptr;
    CDlgRegionalSearchVehicles* found = nullptr;
    CCarControl* locks = nullptr;
    QPushButton* exportButton = nullptr;
};
