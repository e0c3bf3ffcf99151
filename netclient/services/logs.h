#pragma once

#include <vector>

#include "netclient/session/session.h"
#include "support/records/log_rows.h"

/// Which part of a long answer is wanted: at most capacity rows, after position rows taken before.
struct LogPage
{
    int capacity = 50;
    int position = 0;
};

struct AlarmLogFilter
{
    QDateTime start;
    QDateTime end;
    int AlarmType = -1;     ///< -1: all
    QString AlarmSubType{}; ///< a digit for each subtype, from 0: wanted when not "0"; empty: all
    DeviceId PUID{};        ///< only of this device
    QString AreaID{};       ///< only of this area
    QString ICID{};         ///< only of this driver's card
};
struct AlarmLogRows
{
    std::vector<AlarmEventLogRow> rows;
    int SessionID = 0; ///< to be passed on when the next page is asked for
};
/// May take up to 20 seconds.
KESTRILO_EXPORT Answer<AlarmLogRows> QueryCenterAlarmLog(LibInstance& instance, const AlarmLogFilter& filter,
                                                         LogPage page, int SessionID = 0);

enum class TouchType
{
    All = 0,
    ByHand = 1,
    ByCentre = 2
};
struct ActionLogFilter
{
    QDateTime start;
    QDateTime end;
    QString AlarmID; ///< with ByCentre
    TouchType touchType = TouchType::All;
    int ActionType = 0; ///< one bit; 0: all
    int SubActionType = 0;
};
KESTRILO_EXPORT Answer<std::vector<ACTION_LOGS>>
QueryCenterActionLog(LibInstance& instance, const ActionLogFilter& filter, LogPage page);

/// Log-ins and log-outs of a user, or of all when the name is empty. The page's position is not a number of
/// rows but the ID of the first record wanted.
KESTRILO_EXPORT Answer<std::vector<LOGIN_LOGS>>
QueryCenterLoginLog(LibInstance& instance, const QString& user, const QDateTime& start, const QDateTime& end,
                    int Right, LogPage page);

KESTRILO_EXPORT Answer<std::vector<tag_user_info>>
QueryCUUserInfo(LibInstance& instance, const QString& DomainID, int Right, LogPage page);
