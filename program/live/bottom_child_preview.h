#pragma once

#include <deque>

#include <QStackedWidget>

#include "program/state/dunmarrow_app.h"
#include "program/views/vehicle_list.h"

class EmptyNote;
class RowTable;

/// The lists below the live windows: vehicles and where they are, alarms, what happened to each vehicle, and
/// the electronic locks. They follow the fleet and its events by themselves.
class CBottomChildPreview : public QStackedWidget
{
    Q_OBJECT

public:
    explicit CBottomChildPreview(CDunmarrowApp& app);

    enum List : int
    {
        Vehicles,
        Alarms,
        Events,
        Locks ///< only for editions with locks
    };

    const VehicleList& vehicleList() const { return vehicles; }

    /// A row on top of the alarms. The oldest of 500 makes room for it.
    void InsertInfoItem(const QString& time, const QString& source, const QString& text);
    void SetVehicleAlarm(const DeviceId& vehicle, bool alarm);
    /// Brings the vehicle's row into view.
    void SelectVehicle(const DeviceId& vehicle);
    /// What the list tells of the vehicle, in one line; empty when it is not there.
    QString GetVehicleGpsText(const DeviceId& vehicle) const;
    void ExportGpsList();
    /// Saves the vehicles as a workbook.
    QAction* exportAction() const { return exportVehicles; }

    void ReloadTexts();
    void ResetContent();

signals:
    /// The operator asks where a vehicle is.
    void locateVehicle(const DeviceId& vehicle);

private:
    struct VehicleEvent
    {
        QString time;
        QString text;
    };
    using Rows = std::unordered_map<DeviceId, QTreeWidgetItem*>; ///< of vehicles in a list

    void followFleet();
    GIS_CAR_PIN pinOf(const VideoRequest& device) const;
    void listVehicles();
    void SetVehicleState(const std::vector<DEVICE_NODE>& nodes, bool onLine);
    void AddVehicleEvent(const QString& time, const DeviceId& vehicle, const QString& text);
    void showHistory();
    void UpdateLockRow(const DeviceId& vehicle);
    static QTreeWidgetItem* rowOf(const DeviceId& vehicle, CSortListCtrl* list, Rows& rows);
    void showState(const DeviceId& vehicle);
    void showStates();

    CDunmarrowApp& app;
    VehicleList vehicles;
    RowTable* vehicleView;
    QAction* exportVehicles;
    CSortListCtrl* alarms;
    CSortListCtrl* lastEvents; ///< of each vehicle
    CSortListCtrl* events;     ///< of the vehicle selected among lastEvents
    CSortListCtrl* locks;
    struct Emptiness
    {
        EmptyNote* note;
        quint32 text;
        quint32 advice = 0; ///< what will stand there, and where the rest is
    };
    std::vector<Emptiness> emptyNotes;

    std::unordered_map<DeviceId, std::deque<VehicleEvent>> histories; ///< the latest event first
    Rows eventRows;
    Rows lockRows;
    std::deque<QTreeWidgetItem*> alarmRows; ///< the oldest first, however the list is sorted
    int alarmCount = 0;                     ///< also of those that are gone
};
