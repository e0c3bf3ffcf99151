#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/views/popup_window.h"

class CTreeCtrlBT;
class QLabel;

/// What the platform notes about vehicles, and where they were last; the operator chooses one of several in
/// a list.
class CDlgCarInfo : public PopupWindow
{
    Q_OBJECT

public:
    CDlgCarInfo(CDunmarrowApp& app, QWidget* parent);

    void SetVehicles(std::vector<VideoRequest> vehicles);

    void ReloadTexts() override;
    void ResetContent() override;

private:
    void showVehicle(const DeviceId& vehicle);
    void fillList();

    CDunmarrowApp& app;
    std::vector<VideoRequest> vehicles;
    DeviceId shown;
    CTreeCtrlBT* list; ///< only for several vehicles
    QLabel* title;
    QLabel* address;
    QLabel* remark;
    std::vector<std::pair<QLabel*, quint32>> labels; ///< and their texts
};
