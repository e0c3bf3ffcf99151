#pragma once

#include <unordered_map>

#include "support/records/drift_filter.h"
#include "support/geometry/point.h"
#include "support/records/car_pin.h"

/// A vehicle that a map knows.
struct CarPin
{
    GIS_CAR_PIN car;
    QString alarmText;
    bool visible = false;  ///< the operator chose to see it
    bool blinking = false; ///< from an alarm until the next change of state

    /// Signed degrees.
    PointD Place() const { return {car.gps.signedLng(), car.gps.signedLat()}; }
    bool HasPlace() const { return ::HasPlace(car.gps); }

    DriftFilter drift;
};

/// The vehicles of a map and how they change. One of them can be followed, one can leave a track, and one is
/// the last that the operator asked for: these are shown whether or not they are visible.
class CarPins
{
public:
    using Table = std::unordered_map<DeviceId, CarPin>;

    /// Adds a vehicle or, with updateExisting set, takes over its new position and description. Its state
    /// stays. Null when nothing has changed.
    const CarPin* Add(const GIS_CAR_PIN& car, bool driftFilter, bool updateExisting);
    /// Null when the vehicle is not known.
    const CarPin* SetState(const DeviceId& vehicle, int state, const QString& alarmText);
    /// One that is hidden is asked for no more.
    const CarPin* SetVisible(const DeviceId& vehicle, bool visible);
    void HideAll();
    void Clear();

    const CarPin* Find(const DeviceId& vehicle) const;
    const Table& GetAll() const { return pins; }
    bool IsShown(const CarPin& pin) const;

    DeviceId followed;
    DeviceId tracked;
    DeviceId askedFor;

private:
    Table pins;
};
