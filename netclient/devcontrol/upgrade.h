#pragma once

#include "netclient/session/session.h"
#include "support/records/device_node.h"

struct PuVersionInfo_t
{
    QString Number;
    QString Author;
    QString Date;
};
KESTRILO_EXPORT Answer<PuVersionInfo_t> GetPuVersionInfo(LibInstance& instance, const VideoRequest& device);

/// What a device tells about its firmware.
struct PuUpgradeQuery_t
{
    QString SoftVer;
    QString DeviceType;
    QString PacketType;   ///< name of the file server's folder with firmware for it
    int UpgradeState = 0; ///< the device's own number: 1 while it upgrades
};
KESTRILO_EXPORT Answer<PuUpgradeQuery_t> GetPuUpgradeInfo(LibInstance& instance, const VideoRequest& device);

/// Has a device fetch its new firmware from an FTP address and install it; without one it cancels the
/// upgrade. How that goes is pushed, see GetUpdateInfo. RefusedByDevice when the device will not. Whether it
/// may still be sent is asked at the last moment.
KESTRILO_EXPORT KestriloResult SetPuUpgrade(LibInstance& instance, const VideoRequest& device,
                                            const QString& filePath,
                                            const std::function<bool()>& maySend = {});
