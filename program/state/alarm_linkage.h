#pragma once

#include <optional>
#include <unordered_map>

#include <QObject>

#include "program/state/alarm_project.h"
#include "program/state/device_list.h"
#include "program/state/operation_log.h"
#include "program/state/sys_config.h"
#include "support/records/alarm_info.h"

/// An alarm or notice on its way to the operator.
struct AlarmEvent
{
    AlarmInfo alarm;
    ALARM_PROJECT project; ///< what to do about it
    int vehicleNumber = 0; ///< of lock events: counts the vehicles in the order in which they were heard of
    bool reacts = true;    ///< false: only the vehicle's list of events shows it
};

/// What should blink in the device tree, eight times.
struct TreeBlinkRequest
{
    DeviceId device;
    DeviceId channel;     ///< empty when only the device blinks
    int alarmKind = 0;    ///< AlarmKind
    int SpecialityID = 0; ///< fence, or of AlarmKind::LeftRoute the route line, to be hidden again at the end

    bool operator==(const TreeBlinkRequest&) const = default;
};

/// Finds out what an alarm concerns and which alarm project applies, logs it, and starts what needs no
/// window. Keeps the states in the device list. Lives on the GUI thread.
class AlarmLinkage : public QObject
{
    Q_OBJECT

public:
    AlarmLinkage(CManageList& devices, const SysConfig& settings, OperationLog& operationLog)
        : devices(devices), settings(settings), operationLog(operationLog)
    {
    }

    /// Takes effect with the next alarm.
    void setProjects(AlarmSet projects) { alarmSet = std::move(projects); }

    /// Nothing for alarms that are not shown: of unknown devices and channels, or without a right to them.
    std::optional<AlarmEvent> handle(AlarmInfo alarm);

    /// Another user signs in.
    void reset() { vehicleNumbers.clear(); }

signals:
    void blink(const TreeBlinkRequest& request);
    /// Channels 1 to 4, as bits, are to be recorded for a minute from now.
    void RequestAlarmRecord(const DeviceId& device, int channels);
    /// A fence, or of AlarmKind::LeftRoute the route line, is to be shown on the map.
    void specialityTouched(int alarmKind, int SpecialityID);
    /// Nothing of the device may blink any more.
    void deviceWentOffLine(const DeviceId& device);

private:
    /// Applies the alarm's project, and lets the device, or one of its channels, blink.
    void react(AlarmEvent& event, const DeviceId& channel = {});
    void applyProject(AlarmEvent& event);
    void log(int type, const QString& source, const AlarmInfo& alarm);
    void logChannelAlarm(const AlarmInfo& alarm);

    CManageList& devices;
    const SysConfig& settings;
    OperationLog& operationLog;
    AlarmSet alarmSet;
    std::unordered_map<DeviceId, int> vehicleNumbers;
};
