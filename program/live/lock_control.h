#pragma once

#include <QPointer>
#include <QTimer>

#include "program/state/dunmarrow_app.h"
#include "program/views/popup_window.h"
#include "program/views/vehicle_list.h"

class CCheckListCtrl;
class CDlgMngMapPreview;
class QLabel;
class QPushButton;
class QTreeWidgetItem;

/// Lists the drivers who hold a card to a lock and wait for the platform to unseal it, and lets the operator
/// do so. For a new card the window opens by itself, but never in the way of an operator who does something
/// else: then a note tells of the card.
class CDlgLockCtrl : public PopupWindow
{
    Q_OBJECT

public:
    CDlgLockCtrl(CDunmarrowApp& app, const VehicleList& vehicles, const CDlgMngMapPreview& map,
                 QWidget* parent);

    /// Brings it to the front, or closes it when it is there.
    void toggle();

    void ReloadTexts() override;
    void ResetContent() override;

signals:
    /// The operator asks where a vehicle is.
    void locateVehicle(const DeviceId& vehicle);

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void announce(const DeviceId& vehicle);
    bool isInFront() const;
    bool mayAppear() const;
    void followMouse(const QEvent& event);
    void showDrivers();
    void showDriver(const WaitingDriver& driver);
    void showVehicles(int first, int last);
    void unseal();
    void showOrders();

    CDunmarrowApp& app;
    const VehicleList& vehicles;
    const CDlgMngMapPreview& map;
    QLabel* header;
    CCheckListCtrl* list;
    QLabel* status;
    QPushButton* unsealButton;
    QTimer statusEnd;
    QTimer mouseRest; ///< runs while the mouse is on the rows, which keep their places

    std::chrono::milliseconds lastInput; ///< when the operator last typed, clicked or moved the mouse
    QPointF mouse;                       ///< on the screen, when it last moved
    QPointer<QWidget> front;             ///< of the windows beside the main one
};
