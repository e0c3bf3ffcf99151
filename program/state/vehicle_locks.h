#pragma once

#include <unordered_map>

#include <QObject>

#include "program/state/alarm_linkage.h"

class EventDispatcher;
struct SysConfig;

/// State of a vehicle's locks, and condition of one, in words (see ELockState and LockPosition).
QString sealText(int state);
QString lockText(int type);
/// What the card of a lock is for, which the last digit of its number says, and what came of holding it to
/// the lock (errcode of an alarm).
QString cardText(const QString& ICCardID);
QString cardResultText(int errcode);

/// How the locks of each vehicle were last reported to stand, as it is written over live video.
class VehicleLocks : public QObject
{
    Q_OBJECT

public:
    VehicleLocks(const EventDispatcher& events, const SysConfig& settings);

    /// Two lines; none when nothing is known of the vehicle, or when the settings want no text.
    QStringList lines(const DeviceId& vehicle) const;

    /// Another user signs in.
    void clear() { states.clear(); }

signals:
    void changed(const DeviceId& vehicle);

private:
    const SysConfig& settings;
    std::unordered_map<DeviceId, ELockState> states;
};
