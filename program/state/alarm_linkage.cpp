#include "program/state/alarm_linkage.h"

#include "program/controls/texts.h"
#include "program/state/alarm_family.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr qsizetype longestText = 127;
}

/// The platform says the same at the beginning and at the end.
static void tellEnd(AlarmInfo& alarm)
{
    if (!alarm.begins)
        alarm.alarmText += LoadText(1422);
}

std::optional<AlarmEvent> AlarmLinkage::handle(AlarmInfo received)
{
    AlarmEvent event;
    event.alarm = std::move(received);
    AlarmInfo& alarm = event.alarm;
    for (QString* text :
         {&alarm.alarmText, &alarm.sourceName, &alarm.PUName1, &alarm.PUName2, &alarm.ICOwnName,
          &alarm.CarNumber, &alarm.ICCardID, &alarm.GasStationID, &alarm.GasStationName, &alarm.lockTime})
        *text = shortened(*text, longestText);
    const auto device = devices.GetDeviceNode(alarm.PUID);

    switch (familyOf(alarm.kind)) {
    case AlarmFamily::None:
        return {};

    case AlarmFamily::SessionEnd:
        return event;

    case AlarmFamily::Connection: {
        // The client library has no languages.
        const bool lost = alarm.kind == AlarmKind::ConnectionLost;
        alarm.alarmText = LoadText(lost ? 1401 : 1402);
        if (lost)
            vehicleNumbers.clear();
        log(LogType::Alarm, LoadText(229), alarm);
        return event;
    }

    case AlarmFamily::DeviceState:
        // At once, though windows learn of it in turn: what the device sends next must not get lost.
        if (!devices.SetDeviceState(alarm.PUID, alarm.kind == AlarmKind::DeviceOnLine) || !device)
            return {};
        if (alarm.kind == AlarmKind::DeviceOffLine)
            emit deviceWentOffLine(alarm.PUID);
        alarm.alarmText.prepend(device->device.PUName);
        log(LogType::DeviceState, alarm.sourceName, alarm);
        return event;

    case AlarmFamily::Camera: {
        const auto channel = devices.FindNodeById(alarm.GUID);
        if (!device || !channel || !channel->device.may(DeviceRight::Alarms) || !channel->device.State)
            return {};
        alarm.sourceName = channel->device.PUName;
        alarm.alarmText.prepend(channel->device.GUName);
        tellEnd(alarm);
        if (alarm.begins)
            react(event, alarm.GUID);
        logChannelAlarm(alarm);
        return event;
    }

    case AlarmFamily::Device:
        tellEnd(alarm);
        if (alarm.begins)
            applyProject(event);
        logChannelAlarm(alarm);
        return event;

    case AlarmFamily::Vehicle:
    case AlarmFamily::DriverCard:
        if (!device)
            return {};
        react(event);
        log(LogType::Alarm, alarm.sourceName, alarm);
        return event;

    case AlarmFamily::Lock:
        if (settings.clientMode != ClientMode::Locks)
            return {};
        event.vehicleNumber =
            vehicleNumbers.try_emplace(alarm.PUID.device(), int(vehicleNumbers.size()) + 1).first->second;
        if (alarm.kind == AlarmKind::LockState)
            return event;
        if (!device)
            return {};
        react(event);
        log(LogType::Alarm, alarm.sourceName, alarm);
        return event;

    case AlarmFamily::TwoVehicles:
        // That they are close together matters only while they are on line.
        event.reacts = alarm.kind == AlarmKind::VehiclesParked || (device && device->device.State);
        if (event.reacts && !device)
            return {};
        if (event.reacts)
            react(event);
        log(LogType::Alarm, alarm.PUName1 + u'-' + alarm.PUName2, alarm);
        return event;
    }
    return {};
}

void AlarmLinkage::react(AlarmEvent& event, const DeviceId& channel)
{
    applyProject(event);
    const AlarmInfo& alarm = event.alarm;
    const bool onMap = alarm.kind >= AlarmKind::EnteredFence && alarm.kind <= AlarmKind::LeftRoute;
    emit blink({alarm.PUID, channel, alarm.kind, onMap ? alarm.SpecialityID : 0});
    if (onMap)
        emit specialityTouched(alarm.kind, alarm.SpecialityID);
}

void AlarmLinkage::applyProject(AlarmEvent& event)
{
    event.project = alarmSet.projectOf(event.alarm.kind, settings.clientMode);
    if (const int channels = event.project.channels(); event.project.nRecord && channels)
        emit RequestAlarmRecord(event.alarm.PUID, channels);
}

void AlarmLinkage::log(int type, const QString& source, const AlarmInfo& alarm)
{
    operationLog.AddOperationLog(type, source, alarm.alarmText);
}

void AlarmLinkage::logChannelAlarm(const AlarmInfo& alarm)
{
    const QString source =
        fillText(u"%s%s, %s:%x"_s, {LoadText(230), alarm.sourceName, LoadText(231), alarm.kind});
    log(LogType::Alarm, source, alarm);
}
