/*
 * Turns an event on a device into a stored alarm and a push to the clients that chose alarms.
 * raise does both and adds the details that the type calls for, those of locks from lockDetails;
 * restart raises an offline alarm and, some seconds later, an online one.
 */
#include "demo/central/alarms.h"

#include <QTimer>

#include "demo/wire/message.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

QByteArray lockDetails(const Fleet& fleet, int device, int alarmType, const QDateTime& time)
{
    using namespace AlarmTypes;
    const QString name = fleet.devices()[size_t(device)].name;
    XmlText details;
    details.element("CarNumber", name)
        .element("Time", platformTime(time))
        .element("ELState", QString::fromLatin1(fleet.lockState(device)));
    if (alarmType == cardPresented)
        details.element("ICCardID", fleet.devices()[size_t(device)].card())
            .element("ICCardType", 1)
            .element("errcode", 0);
    if (alarmType == cardPresented || alarmType == farFromStation)
        details.element("GasStationID", u"GS0001"_s).element("GasStationName", u"建设加油站"_s);
    if (alarmType == farFromStation)
        details.element("MinDistance", 3.2, 1);
    return details.text();
}

void Alarms::raise(int index, int alarmType, bool begins, const QByteArray& channel)
{
    // An alarm that the depot does not tell changes no state, is not stored and is not pushed.
    if (!depot.tellsAlarm(index, channel, begins))
        return;
    using namespace AlarmTypes;
    const QDateTime now = QDateTime::currentDateTimeUtc();
    // Set before the push, so that a client that asks on receiving it finds the new state.
    if (alarmType == onLine || alarmType == offLine)
        fleet.state(index).onLine = alarmType == onLine;
    past.add(AlarmEvent{now.toSecsSinceEpoch(), index, alarmType, begins, channel,
                        alarmType == parked ? minutesUntilParked : 0});

    const Device& device = fleet.devices()[size_t(index)];
    XmlText alarm;
    alarm.element("PUID", device.PUID)
        .element("GUID", device.PUID + QString::fromLatin1(channel))
        .element("AlarmType", alarmType)
        .element("AlarmTime", now.toSecsSinceEpoch())
        .element("IsBegin", begins)
        .element("SourceName", device.name)
        .element("AlarmText", text(alarmType));
    // Number 29 gives 201; 25 and the others above it give 101.
    if (vehicleAlarmNumber(alarmType) >= 25)
        alarm.element("SpecialityID", vehicleAlarmNumber(alarmType) == 29 ? 201 : 101);
    if (alarmType >= lockState && alarmType <= lastOfLocks)
        alarm.raw(lockDetails(fleet, index, alarmType, now));
    if (alarmType >= driverCard && alarmType <= lastOfCards)
        alarm.element("ICOwnName", device.driver);
    if (alarmType == vehiclesTogether || alarmType == vehiclesTogether + 1) {
        // The next vehicle, with the last followed by the first: of five, index 4 gives 5 % 5 = 0.
        const size_t other = size_t(index + 1) % size_t(fleet.vehicleCount());
        alarm.element("PUName1", device.name).element("PUName2", fleet.devices()[other].name);
    }
    central.push("AlarmInfoNotify", alarm.text(), NotifyAlarms);
}

void Alarms::restart(int device)
{
    constexpr auto startingTime = 8s;
    raise(device, AlarmTypes::offLine, true, "000");
    // Bound to central, so the timer does not fire once that is gone. The logout is checked after
    // the eight seconds, as it may happen during them.
    QTimer::singleShot(startingTime, &central, [this, device] {
        if (!fleet.state(device).loggedOut)
            raise(device, AlarmTypes::onLine, true, "000");
    });
}

} // namespace demo
