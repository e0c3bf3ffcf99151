#pragma once

#include <unordered_map>

#include <QObject>

#include "program/state/alarm_linkage.h"
#include "program/state/device_question.h"

class EventDispatcher;
struct SysConfig;

/// State of a vehicle's locks, and condition of one, in words (see ELockState and LockPosition).
QString sealText(int state);
QString lockText(int type);
/// A vehicle's locks stand in three groups of four: "Lock A1" is 0, "Lock C4" is 11.
QString lockName(size_t position);
/// What the card of a lock is for, which the last digit of its number says, and what came of holding it to
/// the lock (errcode of an alarm).
QString cardText(const QString& ICCardID);
QString cardResultText(int errcode);

/// How the locks of each vehicle were last reported to stand, as it is written over live video. What was
/// known is forgotten when the connection is lost: nobody tells what happens meanwhile.
class VehicleLocks : public QObject
{
    Q_OBJECT

public:
    VehicleLocks(LibInstance& library, const CManageList& devices, const EventDispatcher& events,
                 const SysConfig& settings);

    /// Two lines; none when nothing is known of the vehicle, or when the settings want no text.
    QStringList lines(const DeviceId& vehicle) const;

    /// Asks a vehicle on line how its locks stand, unless it is known.
    void ask(const DeviceId& vehicle);

    /// Another user signs in.
    void clear();

signals:
    void changed(const DeviceId& vehicle);

private:
    void set(const DeviceId& vehicle, const ELockState& state);
    void forget();

    LibInstance& library;
    const CManageList& devices;
    const SysConfig& settings;
    std::unordered_map<DeviceId, ELockState> states;
    std::unordered_map<DeviceId, DeviceQuestion> questions;
};
