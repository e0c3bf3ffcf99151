#pragma once

#include <mutex>

#include <QFile>

/// The library's own log: when the connection came and went, and what could not be understood. Never holds
/// requests, which may carry secrets.
class CLogFile
{
public:
    CLogFile();

    /// Appends one line with the time. A full file is kept as ".old" while a new one begins.
    void WriteLine(const QString& text);

private:
    static constexpr qint64 LargestSize = 10'240'000;

    std::mutex mutex;
    QFile file;
};
