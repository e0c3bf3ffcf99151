#include "mappage/car_pins.h"

#include "mappage/car_state.h"
#include "mappage/sphere.h"

using namespace Qt::StringLiterals;

namespace {

/// No vehicle drives faster than 250 km/h. Times that run backwards tell nothing.
bool isReachable(const PuGpsInfo_t& from, const PuGpsInfo_t& to)
{
    constexpr double fastest = 250 / 3.6 / 1e6; // metres in a microsecond
    const auto place = [](const PuGpsInfo_t& gps) { return PointD(gps.signedLng(), gps.signedLat()); };
    return to.time < from.time ||
           Sphere::Distance(place(from), place(to)) <= double(to.time - from.time) * fastest;
}

/// Whether a position is false. A false one may have been taken before, so that all true ones look false:
/// the third in a row that fits the one before it counts.
bool isDrift(CarPin& pin, const GIS_CAR_PIN& next)
{
    constexpr int believed = 3;
    const PuGpsInfo_t& last = pin.car.gps;
    if (!next.gps.isValid() || !last.isValid() || !IsOnLine(next.state) || !IsOnLine(pin.car.state) ||
        isReachable(last, next.gps))
        return false;
    const bool fits = pin.unlikelyCount > 0 && isReachable(pin.unlikely, next.gps);
    pin.unlikelyCount = fits ? pin.unlikelyCount + 1 : 1;
    pin.unlikely = next.gps;
    return pin.unlikelyCount < believed;
}

} // namespace

bool CarPin::HasPlace() const
{
    constexpr double nowhere = 1e-6;
    return car.gps.isValid() && (std::abs(car.gps.lng) > nowhere || std::abs(car.gps.lat) > nowhere);
}

const CarPin* CarPins::Add(const GIS_CAR_PIN& car, bool driftFilter, bool updateExisting)
{
    const auto [entry, isNew] = pins.try_emplace(car.gps.PUID.device());
    CarPin& pin = entry->second;
    if (isNew) {
        pin.car = car;
        return &pin;
    }
    if (!updateExisting || (driftFilter && isDrift(pin, car)))
        return nullptr;
    const int state = pin.car.state;
    pin.car = car;
    pin.car.state = state;
    pin.unlikelyCount = 0;
    return &pin;
}

const CarPin* CarPins::SetState(const DeviceId& vehicle, int state, const QString& alarmText)
{
    const auto found = pins.find(vehicle.device());
    if (found == pins.end())
        return nullptr;
    CarPin& pin = found->second;
    pin.car.state = state;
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
    return pin.HasPlace() && (pin.visible || id == followed || id == tracked);
}
