#pragma once

#include <deque>

#include <QObject>

#include "program/state/alarm_linkage.h"

/// Tells the windows what an event means for them, one event at a time. The main frame and its pages follow
/// the signals that concern them; sounds are played here. Lives on the GUI thread.
class EventDispatcher : public QObject
{
    Q_OBJECT

public:
    EventDispatcher(CManageList& devices, const SysConfig& settings) : devices(devices), settings(settings) {}

    void add(AlarmEvent event) { events.push_back(std::move(event)); }
    size_t waiting() const { return events.size(); }
    void clear() { events.clear(); }
    /// Shows the oldest event, if any.
    void DispatchEvents();

signals:
    // Lists
    /// A row of the alarm list. The time is "2026-03-07 09:05:01", here and below.
    void alarmRow(const QString& time, const QString& source, const QString& text, const DeviceId& device);
    void vehicleEvent(const QString& time, const DeviceId& vehicle, const QString& text);

    // Devices
    /// The device and its channels, with their new state.
    void deviceStateChanged(const std::vector<DEVICE_NODE>& nodes, bool onLine);
    /// The live windows of a channel show that it has an alarm.
    void channelAlarmChanged(const DeviceId& channel, bool alarm);
    /// Any event of a vehicle's locks: most tell how they stand.
    void locksReported(const AlarmInfo& report);

    // Reactions to alarms
    void notice(const QString& text);
    void carStateChanged(const DeviceId& vehicle, int state, const QString& alarmText);
    void locateVehicle(const DeviceId& vehicle);
    /// Channels 1 to 4 as bits.
    void showPopupVideo(const DeviceId& vehicle, int channels);
    /// Somebody holds a card to a lock and waits for the platform to unseal it.
    void lockControl(const AlarmEvent& event);

    // The connection to the platform
    /// With everything that was on line until now.
    void connectionLost(const std::vector<DEVICE_NODE>& nodes);
    void connectionRegained();
    /// The session ended for the reason in this notice; the operator has to sign in again.
    void sessionEnded(const AlarmInfo& notice);

private:
    void showDeviceState(const AlarmInfo& alarm);
    void showLockEvent(const AlarmEvent& event);
    void react(const AlarmEvent& event, const QString& noticeText);
    void PlayNoticeSound(const char* file) const;

    CManageList& devices;
    const SysConfig& settings;
    std::deque<AlarmEvent> events;
};
