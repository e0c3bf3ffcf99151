#include "program/state/fleet_state.h"

#include <cmath>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
/// Degrees within which two positions are the same place.
constexpr double samePlace = 1e-6;

bool isNear(const PuGpsInfo_t& one, const PuGpsInfo_t& other)
{
    return std::abs(one.lng - other.lng) <= samePlace && std::abs(one.lat - other.lat) <= samePlace;
}
} // namespace

QString positionText(const PuGpsInfo_t& position)
{
    if (!position.isValid())
        return fillText(u"%0.8f  %0.8f"_s, {position.lng, position.lat});
    return fillText(u"%s%0.8f  %s%0.8f"_s, {QChar::fromLatin1(position.lngDir), position.lng,
                                            QChar::fromLatin1(position.latDir), position.lat});
}

void FleetState::Questions::add(const DeviceId& vehicle)
{
    if (asked.insert(vehicle).second)
        order.push_back(vehicle);
}

DeviceId FleetState::Questions::take()
{
    const DeviceId vehicle = order.front();
    order.pop_front();
    asked.erase(vehicle);
    return vehicle;
}

FleetState::FleetState(const CManageList& devices, const SysConfig& settings, Sources sources)
    : devices(devices), settings(settings), sources(std::move(sources))
{
}

void FleetState::queue(const PuGpsInfo_t& position, Source source)
{
    jobs.push_back({nextNumber++, position, source});
    if (jobs.size() == 1)
        emit positionsWaiting();
}

void FleetState::add(const PuGpsInfo_t& position)
{
    queue(position, Source::Pushed);
}

void FleetState::QueueGpsJob(const PuGpsInfo_t& position)
{
    PuGpsInfo_t asked = position;
    asked.status = isNear(position, {}) ? 'V' : 'A';
    queue(asked, Source::Asked);
}

void FleetState::PurgeVehicleGps(const DeviceId& vehicle)
{
    purged[vehicle.device()] = nextNumber;
    if (const auto found = vehicles.find(vehicle.device()); found != vehicles.end())
        found->second.pin.state = CarState::OffLine;
}

void FleetState::ResetGpsData()
{
    jobs.clear();
    purged.clear();
    vehicles.clear();
    addresses = {};
    remarks = {};
    for (BackgroundRequest& request : addressRequests)
        request.cancel();
    remarkRequest.cancel();
}

std::optional<GIS_CAR_PIN> FleetState::GetCachedAddress(const DeviceId& vehicle) const
{
    const auto found = vehicles.find(vehicle.device());
    if (found == vehicles.end())
        return {};
    return found->second.pin;
}

FleetState::Vehicle* FleetState::findOrAdd(const DeviceId& id)
{
    if (const auto found = vehicles.find(id); found != vehicles.end())
        return &found->second;
    const auto node = devices.GetDeviceNode(id);
    if (!node || !node->device.isVehicle())
        return nullptr;
    Vehicle& vehicle = vehicles[id];
    vehicle.pin.label = node->device.PUName;
    vehicle.pin.base.AreaName = node->AreaName;
    vehicle.pin.state = node->device.State ? CarState::OnLine : CarState::OffLine;
    return &vehicle;
}

bool FleetState::showNext()
{
    if (jobs.empty())
        return false;
    const Job job = std::move(jobs.front());
    jobs.pop_front();
    const DeviceId id = job.position.PUID.device();
    if (job.source == Source::Known ? !vehicles.at(id).hasNews : !takePosition(job))
        return false;

    Vehicle& vehicle = vehicles.at(id);
    vehicle.hasNews = false;
    const GIS_CAR_PIN pin = vehicle.pin; // whoever is told may change the fleet
    emit positionShown(pin, vehicle.live);
    return true;
}

/// False when the position does not count.
bool FleetState::takePosition(const Job& job)
{
    const bool live = job.source == Source::Pushed;
    const DeviceId id = job.position.PUID.device();
    const auto purge = purged.find(id);
    const bool outOfDate = live && purge != purged.end() && job.number < purge->second;
    if (jobs.empty())
        purged.clear();
    if (outOfDate || (!live && vehicles.contains(id)))
        return false;
    Vehicle* vehicle = findOrAdd(id);
    if (!vehicle)
        return false;

    GIS_CAR_PIN& pin = vehicle->pin;
    const bool moved = !isNear(pin.gps, job.position);
    pin.gps = job.position;
    vehicle->live = live;
    if (live)
        pin.state = CarState::OnLine;

    if (settings.clientMode == ClientMode::SingleMap) {
        pin.address = positionText(pin.gps);
    } else if (!pin.gps.isValid()) {
        pin.address = u""_s; // nothing to look up
    } else if (moved || pin.address.isEmpty()) {
        addresses.add(id);
        fetchAddresses();
    }
    if (!vehicle->remarkAsked) {
        remarks.add(id);
        fetchRemarks();
    }
    return true;
}

void FleetState::tellNews(Vehicle& vehicle)
{
    // In its turn, and not at all when a new position tells it first.
    if (!std::exchange(vehicle.hasNews, true))
        queue(vehicle.pin.gps, Source::Known);
}

void FleetState::FindAddresses()
{
    for (const auto& [id, vehicle] : vehicles) {
        if (vehicle.pin.gps.isValid() && vehicle.pin.address.isEmpty())
            addresses.add(id);
    }
    fetchAddresses();
}

void FleetState::fetchAddresses()
{
    for (BackgroundRequest& request : addressRequests) {
        if (addresses.order.empty())
            return;
        if (request.isRunning())
            continue;
        const DeviceId id = addresses.take();
        const PuGpsInfo_t& place = vehicles.at(id).pin.gps;
        request.start([ask = sources.address, lng = place.signedLng(),
                       lat = place.signedLat()] { return ask(lng, lat); },
                      [this, id](const QString& address) {
                          Vehicle& vehicle = vehicles.at(id);
                          QString& known = vehicle.pin.address;
                          if (vehicle.pin.gps.isValid() && (known != address || known.isNull())) {
                              known = address.isNull() ? u""_s : address;
                              tellNews(vehicle);
                          }
                          fetchAddresses();
                      });
    }
}

void FleetState::fetchRemarks()
{
    while (!remarkRequest.isRunning() && !remarks.order.empty()) {
        const DeviceId id = remarks.take();
        const auto node = devices.GetDeviceNode(id);
        if (!node)
            continue;
        vehicles.at(id).remarkAsked = true;
        remarkRequest.start([ask = sources.remark, device = node->device] { return ask(device); },
                            [this, id](const std::optional<QString>& remark) {
                                Vehicle& vehicle = vehicles.at(id);
                                vehicle.remarkAsked = remark.has_value(); // else with its next position
                                if (remark) {
                                    readRemark(*remark, remarkKeys, vehicle.pin.base);
                                    tellNews(vehicle);
                                }
                                fetchRemarks();
                            });
    }
}
