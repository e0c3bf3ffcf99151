#pragma once

#include "support/records/alarm_info.h"

/// Alarms and notices that are treated alike.
enum class AlarmFamily
{
    None, ///< not shown
    Connection,
    SessionEnd,
    DeviceState, ///< on line, off line
    Camera,      ///< motion, camera covered: begin and end, seen in the live windows
    Device,      ///< alarm input, video loss, disk fault: begin and end
    Vehicle,     ///< the last five of them touch a fence or a route line
    DriverCard,
    Lock,
    TwoVehicles
};

/// An alarm from behind a gateway as the same alarm of any other device.
constexpr int withoutGateway(int kind)
{
    constexpr int behindGateway = 16;
    return kind >= AlarmKind::AlarmInput && kind <= AlarmKind::AlarmInput + 4 + behindGateway
               ? kind & ~behindGateway
               : kind;
}

constexpr AlarmFamily familyOf(int alarmKind)
{
    const int kind = withoutGateway(alarmKind);
    const auto isBetween = [kind](int first, int last) { return kind >= first && kind <= last; };
    if (isBetween(AlarmKind::DeviceOnLine, AlarmKind::DeviceOffLine))
        return AlarmFamily::DeviceState;
    if (isBetween(AlarmKind::ConnectionLost, AlarmKind::ConnectionRegained))
        return AlarmFamily::Connection;
    if (kind == AlarmKind::SessionEnded)
        return AlarmFamily::SessionEnd;
    if (kind == AlarmKind::Motion || kind == AlarmKind::CameraCovered)
        return AlarmFamily::Camera;
    if (kind == AlarmKind::AlarmInput || kind == AlarmKind::VideoLoss || kind == AlarmKind::DiskFault)
        return AlarmFamily::Device;
    if (isBetween(AlarmKind::VehicleAlarm, AlarmKind::LeftRoute))
        return AlarmFamily::Vehicle;
    if (isBetween(AlarmKind::DriverCard, AlarmKind::DriverCard + 4))
        return AlarmFamily::DriverCard;
    if (isBetween(AlarmKind::LockState, AlarmKind::LockNotFitted))
        return AlarmFamily::Lock;
    if (isBetween(AlarmKind::VehiclesClose, AlarmKind::VehiclesParked))
        return AlarmFamily::TwoVehicles;
    return AlarmFamily::None;
}
