#include "program/state/event_dispatcher.h"

#include "program/controls/texts.h"
#include "program/state/alarm_family.h"
#include "program/state/vehicle_locks.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/time.h"
#include "support/records/car_pin.h"

using namespace Qt::StringLiterals;

namespace {
QString timeOf(const AlarmInfo& alarm)
{
    return PlatformTime::format(alarm.time);
}
} // namespace

void EventDispatcher::DispatchEvents()
{
    if (events.empty())
        return;
    AlarmEvent event = std::move(events.front());
    events.pop_front();
    AlarmInfo& alarm = event.alarm;
    const QString time = timeOf(alarm);
    const QString sourceAndText = alarm.sourceName + u'\n' + alarm.alarmText;

    switch (familyOf(alarm.kind)) {
    case AlarmFamily::None:
        break;

    case AlarmFamily::SessionEnd:
        emit sessionEnded(alarm);
        break;

    case AlarmFamily::Connection:
        emit alarmRow(time, LoadText(229), alarm.alarmText, {});
        if (alarm.kind == AlarmKind::ConnectionLost)
            emit connectionLost(devices.TakeOnlineNodes());
        else
            emit connectionRegained();
        break;

    case AlarmFamily::DeviceState:
        showDeviceState(alarm);
        break;

    case AlarmFamily::Camera:
        emit alarmRow(time, alarm.sourceName, alarm.alarmText, alarm.PUID);
        emit vehicleEvent(time, alarm.PUID, alarm.alarmText);
        emit channelAlarmChanged(alarm.GUID, alarm.begins);
        if (alarm.begins)
            react(event, sourceAndText);
        break;

    case AlarmFamily::Device: {
        emit alarmRow(time, alarm.sourceName, alarm.alarmText, alarm.PUID);
        const int kind = withoutGateway(alarm.kind);
        alarm.alarmText = LoadText(kind == AlarmKind::AlarmInput  ? 558
                                   : kind == AlarmKind::VideoLoss ? 559
                                                                  : 560) +
                          (alarm.begins ? QString() : LoadText(1422));
        emit vehicleEvent(time, alarm.PUID, alarm.alarmText);
        if (alarm.begins)
            react(event, alarm.sourceName + u'\n' + alarm.alarmText);
        break;
    }

    case AlarmFamily::Vehicle:
        emit vehicleEvent(time, alarm.PUID, alarm.alarmText);
        react(event, sourceAndText);
        break;

    case AlarmFamily::DriverCard:
        emit vehicleEvent(time, alarm.PUID, alarm.ICOwnName + u'-' + alarm.alarmText);
        react(event, sourceAndText);
        break;

    case AlarmFamily::TwoVehicles:
        emit vehicleEvent(time, alarm.PUID,
                          fillText(u"%s,%s-%s"_s, {alarm.PUName1, alarm.PUName2, alarm.alarmText}));
        if (event.reacts)
            react(event, alarm.PUName1 + u'\n' + alarm.PUName2 + u'\n' + alarm.alarmText);
        break;

    case AlarmFamily::Lock:
        showLockEvent(event);
        break;
    }
}

void EventDispatcher::showDeviceState(const AlarmInfo& alarm)
{
    const bool onLine = alarm.kind == AlarmKind::DeviceOnLine;
    std::vector<DEVICE_NODE> nodes = devices.GetDeviceNodes(alarm.PUID);
    for (DEVICE_NODE& node : nodes)
        node.device.State = onLine; // the list may be further
    emit deviceStateChanged(nodes, onLine);
    emit alarmRow(timeOf(alarm), alarm.sourceName, alarm.alarmText, alarm.PUID);
    if (settings.AlarmSound & OnLineSoundOn)
        PlayNoticeSound(onLine ? "Online.wav" : "Alarm.wav");
}

void EventDispatcher::showLockEvent(const AlarmEvent& event)
{
    const AlarmInfo& alarm = event.alarm;
    QString noticeText = alarm.CarNumber + u'\n' + alarm.alarmText;
    QString vehicleText = alarm.alarmText;
    emit locksReported(alarm);

    switch (alarm.kind) {
    case AlarmKind::LockCardUsed:
        if (alarm.ICCardType == 1) {
            emit lockControl(event);
            return;
        }
        noticeText += fillText(u"\n%s--%s\n%s:%s\n%s"_s,
                               {alarm.GasStationName, alarm.GasStationID, cardText(alarm.ICCardID),
                                alarm.ICCardID, cardResultText(alarm.errcode)});
        vehicleText += fillText(u" %s(%s)"_s, {cardText(alarm.ICCardID), alarm.ICCardID});
        break;
    case AlarmKind::LockFaultOutside:
        noticeText +=
            fillText(u"\n%s %s--%s \n%s:%.2f%s"_s, {LoadText(121), alarm.GasStationName, alarm.GasStationID,
                                                    LoadText(121), alarm.MinDistance, LoadText(122)});
        break;
    case AlarmKind::LockState:
        return;
    default:
        break;
    }

    emit vehicleEvent(timeOf(alarm), alarm.PUID, vehicleText);
    react(event, noticeText);
}

void EventDispatcher::react(const AlarmEvent& event, const QString& noticeText)
{
    const DeviceId& vehicle = event.alarm.PUID;
    const ALARM_PROJECT& project = event.project;
    if (project.nAlarm)
        emit notice(timeOf(event.alarm) + u'\n' + noticeText);
    emit carStateChanged(vehicle, CarState::Alarm, event.alarm.alarmText);
    if (project.Locked)
        emit locateVehicle(vehicle);
    if (project.nSound)
        PlayNoticeSound("Alarm.wav");
    if (project.nOpenVideo && project.channels())
        emit showPopupVideo(vehicle, project.channels());
}

void EventDispatcher::PlayNoticeSound(const char* file) const
{
    if (settings.AlarmSound & AlarmSoundOn)
        playSound(Folders::data() + "/Sound/"_L1 + QLatin1StringView(file));
}
