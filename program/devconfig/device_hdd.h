#pragma once

#include "netclient/devcontrol/device_param.h"
#include "program/devconfig/device_page.h"

class EmptyNote;
class QTreeWidget;

/// The disks of a device, and what it does when they are full.
class CDeviceHDD : public ParamPage<HddParam>
{
    Q_OBJECT

public:
    explicit CDeviceHDD(CDunmarrowApp& app);

private:
    Get request() override;
    void showDisks();

    QTreeWidget* disks;
    EmptyNote* none;
};
