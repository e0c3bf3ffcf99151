#include "program/state/vehicle_message.h"

#include "netclient/devcontrol/device_control.h"
#include "program/controls/texts.h"
#include "support/base/text.h"

void VehicleMessage::send(const std::vector<VideoRequest>& recipients, const QString& text, int purpose)
{
    vehicles = recipients;
    ends.assign(vehicles.size(), std::nullopt);
    begun = std::make_shared<std::vector<std::atomic<bool>>>(vehicles.size());
    const QString message = QString(text).replace(u'\n', u' ');
    onTheirWay.clear();
    for (const VideoRequest& vehicle : vehicles)
        onTheirWay.push_back(deliveries.begin(fillText(LoadText(2743), {vehicle.PUName})));
    emit progress(0, int(vehicles.size()));
    for (size_t i = 0; i < vehicles.size(); ++i) {
        const auto write = [&library = library, vehicle = vehicles[i], message, purpose, i, begun = begun] {
            (*begun)[i] = true;
            return carryOut([&] { return SetPUMessage(library, vehicle, message, purpose); });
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

void VehicleMessage::finish()
{
    std::vector<VideoRequest> failed, unknown;
    for (size_t i = 0; i < vehicles.size(); ++i) {
        const OrderEnd end = ends[i].value_or((*begun)[i] ? OrderEnd::Unknown : OrderEnd::NotDone);
        if (end != OrderEnd::Done)
            (end == OrderEnd::Unknown ? unknown : failed).push_back(vehicles[i]);
    }
    vehicles.clear();
    onTheirWay.clear();
    emit finished(failed, unknown);
}
