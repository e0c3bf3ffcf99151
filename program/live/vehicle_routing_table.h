#pragma once

#include <array>

#include "netclient/services/map_data.h"
#include "program/state/edited_record.h"
#include "program/views/popup_window.h"
#include "program/views/station_tree_view.h"

class CCheckListCtrl;
class QGroupBox;
class QLabel;
class QPushButton;
class QRadioButton;

/// Where the electronic locks of a vehicle may be unsealed, and by whom.
class CVehicleRoutingTable : public PopupWindow
{
    Q_OBJECT

public:
    CVehicleRoutingTable(CDunmarrowApp& app, QWidget* parent);

    /// Opens the window and reads what the vehicle has. Its position is shown as it stands.
    void SetVehicle(const VideoRequest& next, const QString& position);

    void ReloadTexts() override;
    void ResetContent() override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void LoadAssignment();
    void setMode(UnsealMode next);
    void showStations(const std::vector<QString>& codes);
    std::vector<QString> listed() const;
    /// What the window shows, its stations in the order of their codes.
    StationAssignment shown() const;
    bool isChanged() const;
    bool mayClose();
    std::vector<QString> chosen() const;
    bool isChoosing() const;
    void assignChecked();
    void removeChecked();
    /// False, and the window tells why, when this can't be what a vehicle has.
    bool apply();
    void applied(const OrderResult& order);
    void tell(const QString& text);

    CDunmarrowApp& app;
    VideoRequest vehicle;
    UnsealMode mode = UnsealMode::ByPlatform;
    EditedRecord<StationAssignment> record;
    int latest = 0; ///< number of the order for this vehicle that the window waits for
    int orders = 0;

    QLabel* positionLabel;
    QLabel* positionText;
    QWidget* assignment; ///< all that can be changed, once it is known what the vehicle has
    QGroupBox* modeGroup;
    std::array<QRadioButton*, 3> modes; ///< in the order of UnsealMode
    QGroupBox* treeGroup;
    StationTreeView* tree;
    QPushButton* assignButton;
    QPushButton* removeButton;
    QGroupBox* listGroup;
    CCheckListCtrl* assigned;
    QLabel* status;
    QPushButton* applyButton;

    BackgroundRequest reading;
    QTimer statusEnd;
};
