#pragma once

#include <QDateTime>

/// A recorded piece of a channel.
struct RecordFileInfo
{
    QDateTime start;
    QDateTime end;
    int type = 0; ///< 1 by schedule, 2 by hand, 4 by alarm
    int flag = 0;
};
