#pragma once

#include <QDateTime>

/// A recorded piece of a channel.
struct RecordFileInfo
{
    QDateTime start;
    QDateTime end;
    int type = 0; ///< 1 by schedule, 2 by alarm, 4 by hand
    int flag = 0;
};
