#pragma once

#include <map>

#include "demo/fleet/fleet.h"

namespace demo {

/// Which firmware each device has.
class Firmware
{
public:
    explicit Firmware(const Fleet& fleet) : fleet(fleet) {}

    /// The file server's folder with firmware for the device.
    QString type(int device) const;
    /// What the device calls itself.
    QString model(int device) const;
    QString version(int device) const;
    void install(int device, const QString& version) { upgraded[device] = version; }

private:
    const Fleet& fleet;
    std::map<int, QString> upgraded;
};

} // namespace demo
