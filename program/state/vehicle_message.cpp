#include "program/state/vehicle_message.h"

#include "netclient/devcontrol/device_control.h"

void VehicleMessage::send(const std::vector<VideoRequest>& recipients, const QString& text, int purpose)
{
    vehicles = recipients;
    confirmed.assign(vehicles.size(), false);
    const QString message = QString(text).replace(u'\n', u' ');
    emit progress(0, int(vehicles.size()));
    for (size_t i = 0; i < vehicles.size(); ++i) {
        requests.add([&library = library, vehicle = vehicles[i], message,
                      purpose] { return SetPUMessage(library, vehicle, message, purpose); },
                     [this, i](KestriloResult result) {
                         confirmed[i] = result == KestriloResult::Ok;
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
    emit finished(failed);
}
