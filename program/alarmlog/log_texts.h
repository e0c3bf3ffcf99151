#pragma once

#include <optional>
#include <vector>

#include <QStringList>

#include "support/records/log_rows.h"

class CManageList;

/// A row of a log as its page lists it.
struct LogLine
{
    QStringList texts;                  ///< of every column; the first is a number
    int image = -1;                     ///< cell of carlist.bmp
    std::optional<LogPosition> place{}; ///< where it happened, if the map can show that
};

/// A row of the centre's alarm log; nothing for kinds that the operator does not look up there.
std::optional<LogLine> alarmLine(int number, const AlarmEventLogRow& row, const CManageList& devices);
/// A row about an electronic lock; nothing for unknown subtypes.
std::optional<LogLine> lockAlarmLine(int number, const AlarmEventLogRow& row, const CManageList& devices);
LogLine actionLine(int number, const ACTION_LOGS& row);
LogLine loginLine(const LOGIN_LOGS& row);

/// AlarmLogFilter::AlarmSubType for the subtypes chosen of a type's list, which begins at 0.
QString subtypeFilter(int AlarmType, const std::vector<int>& chosen);
