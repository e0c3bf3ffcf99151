#include "program/state/vehicle_message.h"

#include "netclient/devcontrol/device_control.h"
#include "program/controls/texts.h"
#include "support/base/text.h"

void VehicleMessage::send(const std::vector<VideoRequest>& recipients, const QString& text, int purpose)
{
    vehicles = recipients;
    confirmed.assign(vehicles.size(), false);
    const QString message = QString(text).replace(u'\n', u' ');
    onTheirWay.clear();
    for (const VideoRequest& vehicle : vehicles)
        onTheirWay.push_back(deliveries.begin(fillText(LoadText(2743), {vehicle.PUName})));
    emit progress(0, int(vehicles.size()));
    for (size_t i = 0; i < vehicles.size(); ++i) {
        requests.add([&library = library, vehicle = vehicles[i], message,
                      purpose] { return SetPUMessage(library, vehicle, message, purpose); },
                     [this, i](KestriloResult result) {
                         confirmed[i] = result == KestriloResult::Ok;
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
    std::vector<VideoRequest> failed;
    for (size_t i = 0; i < vehicles.size(); ++i) {
        if (!confirmed[i])
            failed.push_back(vehicles[i]);
    }
    vehicles.clear();
    onTheirWay.clear();
    emit finished(failed);
}
