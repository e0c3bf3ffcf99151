#pragma once

#include "netclient/session/session.h"
#include "support/records/device_node.h"

/// One movement or preset of a PTZ camera.
struct PtzControlRequest
{
    VideoRequest channel;
    QString command; ///< "ControlPTZ", "SetPresetPTZ" or "DelPresetPTZ"
    int speed = 0;
    QString cmd;   ///< with ControlPTZ: "TU", "ZIN", "STOP" ...
    QString param; ///< number of the preset; "0" for a plain movement
};
/// Returns when the command is on its way; nobody tells whether the camera moves.
KESTRILO_EXPORT KestriloResult DomeControl(LibInstance& instance, const PtzControlRequest& request);

/// Asks the platform about the control of a camera; Ok when it answers at all.
KESTRILO_EXPORT KestriloResult DomeCtrlRequest(LibInstance& instance, const QString& DomainID,
                                               const DeviceId& GUID);
