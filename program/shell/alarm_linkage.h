#pragma once

#include <optional>
#include <unordered_map>

#include <QObject>

#include "program/shell/alarm_project.h"
#include "program/shell/device_list.h"
#include "program/shell/operation_log.h"
#include "program/shell/sys_config.h"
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
    DeviceId channel;  ///< empty when only the device blinks
    int alarmKind = 0; ///< see AlarmKind
    int SpecialityID =
        0; ///< the fence (or of AlarmKind::LeftRoute the route line) shown on the map meanwhile
};

/// Finds out what an alarm concerns and which alarm project applies, logs it, and starts what needs no
/// window. Lives on the GUI thread.
class AlarmLinkage : public QObject
{
    Q_OBJECT

public:
    AlarmLinkage(const CManageList& devices, const SysConfig& settings, OperationLog& log);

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
    /// A fence, or a route line, was touched and is to be shown on the map.
    void specialityTouched(int alarmKind, int SpecialityID);
    /// Nothing of the device may blink any more.
    void deviceWentOffLine(const DeviceId& device);

private:
    ALARM_PROJECT projectOf(const AlarmInfo& alarm) const;
    void react(AlarmEvent& event);
    void write(int type, const QString& source, const QString& content);

    const CManageList& devices;
    const SysConfig& settings;
    OperationLog& log;
    AlarmSet alarmSet;
    std::unordered_map<DeviceId, int> vehicleNumbers;
};
