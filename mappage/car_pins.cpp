/*
 * Keeps one pin for each vehicle, with device() of its id as the key for storing and finding. Add,
 * SetState and SetVisible return the pin they touched, or null when there is nothing to update.
 * IsShown combines a pin's own flag with the three ids held beside the table.
 */
#include "mappage/car_pins.h"

#include "mappage/car_state.h"

using namespace Qt::StringLiterals;

/// Whether a new position of a vehicle is false.
static bool isDrift(CarPin& pin, const GIS_CAR_PIN& next)
{
    const PuGpsInfo_t& last = pin.car.gps;
    // Accepts comes last because it counts what it drops: pairs with an invalid position or a
    // vehicle off line must not reach it.
    return next.gps.isValid() && last.isValid() && IsOnLine(next.state) && IsOnLine(pin.car.state) &&
           !pin.drift.Accepts(last, next.gps);
}

const CarPin* CarPins::Add(const GIS_CAR_PIN& car, bool driftFilter, bool updateExisting)
{
    const auto [entry, isNew] = pins.try_emplace(car.gps.PUID.device());
    CarPin& pin = entry->second;
    if (isNew) {
        pin.car = car;
        return &pin;
    }
    // Without updateExisting the filter is not even asked, so its count stays as it was.
    if (!updateExisting || (driftFilter && isDrift(pin, car)))
        return nullptr;
    const int state = pin.car.state;
    pin.car = car;
    pin.car.state = state;
    pin.drift = {};
    return &pin;
}

const CarPin* CarPins::SetState(const DeviceId& vehicle, int state, const QString& alarmText)
{
    const auto found = pins.find(vehicle.device());
    if (found == pins.end())
        return nullptr;
    CarPin& pin = found->second;
    pin.car.state = state;
    // Set from the state passed in, so an alarm that becomes ParkedTooLong below still blinks.
    pin.blinking = state == CarState::Alarm;
    if (state == CarState::Alarm) {
        if (!alarmText.isEmpty())
            pin.alarmText = alarmText;
        if (alarmText.contains(u"超时停车"_s))
            pin.car.state = CarState::ParkedTooLong;
    }
    return &pin;
}

const CarPin* CarPins::SetVisible(const DeviceId& vehicle, bool visible)
{
    const auto found = pins.find(vehicle.device());
    if (found == pins.end())
        return nullptr;
    found->second.visible = visible;
    if (!visible && askedFor == vehicle.device())
        askedFor = {};
    return &found->second;
}

void CarPins::HideAll()
{
    for (auto& [id, pin] : pins)
        pin.visible = false;
}

void CarPins::Clear()
{
    *this = {};
}

const CarPin* CarPins::Find(const DeviceId& vehicle) const
{
    const auto found = pins.find(vehicle.device());
    return found == pins.end() ? nullptr : &found->second;
}

bool CarPins::IsShown(const CarPin& pin) const
{
    const DeviceId id = pin.car.gps.PUID.device();
    // Even a followed vehicle needs a place to be shown.
    return pin.HasPlace() && (pin.visible || id == followed || id == tracked || id == askedFor);
}
