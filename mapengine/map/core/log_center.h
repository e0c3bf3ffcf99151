#pragma once

#include <mutex>

#include <QFile>

#include "mapengine/map/export.h"

/// The daily log of the map engine, for what a store or a server refused. Any thread may write.
class MAP_EXPORT CLogCenter
{
public:
    static CLogCenter& GetInstance();

    /// The folder must exist: nothing is written otherwise.
    void SetLogPath(const QString& folder);
    /// Adds a line with the time to the file of the day, such as 2026-03-01.log.
    void WriteLog(const QString& text);

private:
    std::mutex mutex;
    QString folder;
    QFile file;
};
