#pragma once

#include <map>

#include "program/state/dunmarrow_app.h"

class CGisMapPage;

/// Keeps the vehicles of a map page where they are, and as they look: on line, off line or with an alarm. It
/// follows the fleet by itself.
class MapVehicles : public QObject
{
    Q_OBJECT

public:
    enum class Which
    {
        All,
        One ///< the one that Show() named last; none at first
    };
    MapVehicles(CDunmarrowApp& app, CGisMapPage* map, Which which);

    /// Nothing stays of the vehicle before. An empty id shows none.
    void Show(const DeviceId& vehicle);
    /// The vehicle looks again as it does without an alarm.
    void EndAlarm(const DeviceId& vehicle);

signals:
    /// The map has a position of the vehicle.
    void placed(const DeviceId& vehicle);

private:
    void addPins();
    void addPin(const GIS_CAR_PIN& pin, bool isMoved);
    bool shows(const DeviceId& vehicle) const { return which == Which::All || vehicle.device() == only; }

    CDunmarrowApp& app;
    CGisMapPage* const map;
    const Which which;
    DeviceId only;
    struct Alarm
    {
        int state;
        QString text;
    };
    std::map<DeviceId, Alarm> alarms; ///< until EndAlarm, also of vehicles that are not shown
};
