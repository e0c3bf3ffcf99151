#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// Ask for the newest measured values and signals; Ok when the device answers at all.
KESTRILO_EXPORT KestriloResult GetLatestRemoteMeasure(LibInstance& instance, const VideoRequest& channel);
KESTRILO_EXPORT KestriloResult GetLatestRemoteSemaphore(LibInstance& instance, const VideoRequest& channel);
KESTRILO_EXPORT KestriloResult OperateRemoteControlDevice(LibInstance& instance, const VideoRequest& channel,
                                                          int bState);

/// A visit to a patrol point.
struct ScoutNote_t
{
    QString GUName;
    QString State; ///< whether it came in time; empty when the device says something unknown
    QString Time1;
    QString Time2;

    bool operator==(const ScoutNote_t&) const = default;
};
/// The visits of one day.
KESTRILO_EXPORT Answer<std::vector<ScoutNote_t>>
QueryScoutNodes(LibInstance& instance, const VideoRequest& channel, const QString& queryDate);

/// A line of a device's own alarm log.
struct PuLogEntry_t
{
    QString LogTime;
    QString Text; ///< empty when the device says something unknown

    bool operator==(const PuLogEntry_t&) const = default;
};
/// Lines s_num to e_num between two moments, at most 64.
KESTRILO_EXPORT Answer<std::vector<PuLogEntry_t>> QueryPuAlarmInfo(LibInstance& instance,
                                                                   const VideoRequest& channel,
                                                                   const QString& start, const QString& end,
                                                                   int s_num, int e_num);

/// A patrol point, and whether somebody was there.
struct PatrolState_t
{
    QString Time1;
    QString Time2;
    QString State;
    QString Remark;
    QString PointGuid;

    bool operator==(const PatrolState_t&) const = default;
};
/// At most 32 points.
KESTRILO_EXPORT Answer<std::vector<PatrolState_t>>
QueryScoutStates(LibInstance& instance, const VideoRequest& channel, int nSelected);
