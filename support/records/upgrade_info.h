#pragma once

#include "support/records/device_id.h"

/// How far a device's firmware upgrade has come.
struct PuUpgradeInfo_t
{
    DeviceId GUID; ///< the device alone
    /// 0 upgraded, 1 failed, 2 wrong firmware, 3 download failed, 4 upgrading, 5 restarting, 6 cancelled
    int UpgradeResult = 0;
    int UpgradeSchedule = 0; ///< percent, while upgrading
};
