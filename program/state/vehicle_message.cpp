#include "program/state/vehicle_message.h"

#include "netclient/devcontrol/device_control.h"
#include "program/controls/texts.h"
#include "support/base/text.h"

VehicleMessage::VehicleMessage(LibInstance& library, Deliveries& deliveries)
    : library(library), deliveries(deliveries)
{
    connect(&deliveries, &Deliveries::withdrawn, this, &VehicleMessage::withdraw);
}

void VehicleMessage::send(const std::vector<VideoRequest>& recipients, const QString& text, int purpose)
{
    vehicles = recipients;
    ends.assign(vehicles.size(), std::nullopt);
    permits = std::make_shared<std::vector<SendingPermit>>(vehicles.size());
    const QString message = QString(text).replace(u'\n', u' ');
    onTheirWay.clear();
    for (const VideoRequest& vehicle : vehicles)
        onTheirWay.push_back(deliveries.begin(fillText(LoadText(2743), {vehicle.PUName})));
    emit progress(0, int(vehicles.size()));
    for (size_t i = 0; i < vehicles.size(); ++i) {
        const auto write = [&library = library, vehicle = vehicles[i], message, purpose, i,
                            permits = permits] {
            return (*permits)[i].take()
                       ? carryOut([&] { return SetPUMessage(library, vehicle, message, purpose); })
                       : OrderEnd::NotDone;
        };
        requests.add(write, [this, i](OrderEnd end) {
            ends[i] = end;
            onTheirWay[i].reset();
            emit progress(int(requests.done()), int(requests.all()));
            if (!requests.isRunning())
                finish();
        });
    }
}

void VehicleMessage::cancel()
{
    if (!isRunning())
        return;
    requests.cancel();
    finish();
}

/// The session ends.
void VehicleMessage::withdraw()
{
    for (size_t i = 0; i < vehicles.size(); ++i) {
        if ((*permits)[i].take()) {
            ends[i] = OrderEnd::NotDone;
            onTheirWay[i].reset();
        } else if (!ends[i]) {
            onTheirWay[i] = deliveries.begin();
        }
    }
}

void VehicleMessage::finish()
{
    std::vector<VideoRequest> failed, unknown;
    for (size_t i = 0; i < vehicles.size(); ++i) {
        const OrderEnd end = ends[i].value_or((*permits)[i].take() ? OrderEnd::NotDone : OrderEnd::Unknown);
        if (end != OrderEnd::Done)
            (end == OrderEnd::Unknown ? unknown : failed).push_back(vehicles[i]);
    }
    vehicles.clear();
    onTheirWay.clear();
    emit finished(failed, unknown);
}
