#pragma once

#include "netclient/devcontrol/device_param.h"
#include "program/devconfig/item_page.h"

/// The serial line through which a device moves its cameras.
class CDevicePTZ : public CameraPage<PTZParam>
{
    Q_OBJECT

public:
    explicit CDevicePTZ(CDunmarrowApp& app);

protected:
    EditedRecord<PTZParam>::Check checkOfBoth() const override;

private:
    /// Each address belongs to one camera.
    void keepAddressesApart();

    QComboBox* address;
};
