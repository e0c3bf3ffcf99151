#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include <QString>

struct sqlite3;

/// What a row of the operation log is about.
namespace LogType {
enum : int
{
    Operation = 1,
    DeviceState = 3,
    Alarm = 4 ///< and the connection to the platform
};
} // namespace LogType

/// A row of the operation log, which is kept on this machine.
struct LOG_INFO
{
    QString LogTime; ///< "2014-03-07 09:05:01:042", local time; no two rows have the same
    int LogType = 0;
    int UserLevel = 0; ///< always 0
    QString UserName;
    QString MsgSrc;
    QString MsgContent;
};

/// Which rows; empty and 0 mean any.
struct LOG_FILTER
{
    QString begin; ///< as LogTime, or shorter; counts only together with end
    QString end;
    int LogType = 0;
    int UserLevel = 0;
    QString UserName;
};

/// A connection to the operation log. Waits up to a second when another one is writing: keep it off the GUI
/// thread.
class CDBConnection
{
public:
    CDBConnection() { Open(); }
    ~CDBConnection() { Close(); }
    CDBConnection(const CDBConnection&) = delete;
    CDBConnection& operator=(const CDBConnection&) = delete;

    bool Open();
    bool IsOpen() const { return database; }
    /// Does nothing when the table exists.
    void CreateLogTable();

    /// False also when there is a row of the same time.
    bool InsertLog(const LOG_INFO& row);
    /// Stores the rows under the next free times; all of them or none. Opens the log when it isn't open yet,
    /// and begins a new one when it is damaged.
    bool AppendLogs(const std::vector<LOG_INFO>& rows);

    std::optional<int> QueryLogCount(const LOG_FILTER& filter);
    /// At most count rows after the first offset ones, by time.
    std::optional<std::vector<LOG_INFO>> QueryLogPage(const LOG_FILTER& filter, int offset, int count);

private:
    void Close();
    bool append(std::vector<LOG_INFO> rows);

    sqlite3* database = nullptr;
    int failure = 0;   ///< why the last rows could not be appended, in the words of SQLite
    QString lastAsked; ///< time that the last appended row came with
    QString lastTime;  ///< and the one it was stored under
};

/// Writes the operation log on a thread of its own. Any thread may add rows. While the disk doesn't take
/// them, the latest 10,000 are kept. The end waits for the last ones, but not for a disk that is full.
class OperationLog
{
public:
    OperationLog();

    /// Name of the operator, for the rows from now on.
    void setUser(const QString& name);
    /// Of a long content the row keeps the beginning; all of it then stands behind the source.
    void AddOperationLog(int type, const QString& source, const QString& content);

private:
    void write(std::stop_token stop);

    std::mutex mutex;
    std::condition_variable_any filled;
    QString user;
    std::vector<LOG_INFO> waiting;
    std::jthread thread; ///< last, so that it ends before what it uses
};
