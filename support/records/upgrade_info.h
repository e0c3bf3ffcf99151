#pragma once

#include "support/records/device_id.h"

/// How far a device's firmware upgrade has come.
struct PuUpgradeInfo_t
{
    DeviceId GUID;           ///< the device alone
    int UpgradeResult = 0;   ///< 0 waiting, 1 connecting, 2 loading, 3 checking, 4 writing, 5 done, 6 failed
    int UpgradeSchedule = 0; ///< percent, while writing
};
