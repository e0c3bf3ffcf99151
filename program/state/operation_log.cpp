#include "program/state/operation_log.h"

#include <sqlite3.h>

#include <QDateTime>
#include <QFile>

#include "support/base/files.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
const QString timeFormat = u"yyyy-MM-dd hh:mm:ss:zzz"_s;

QString logFile()
{
    return Folders::settings() + "/logDB.db"_L1;
}

// What the columns hold, in bytes of the code page that the log is written in.
constexpr int timeBytes = 23, userBytes = 29, sourceBytes = 1023, contentBytes = 99;

/// A prepared statement. Values are bound in order.
class Statement
{
public:
    Statement(sqlite3* database, const QByteArray& sql)
    {
        result =
            database ? sqlite3_prepare_v2(database, sql.constData(), -1, &statement, nullptr) : SQLITE_MISUSE;
    }
    ~Statement() { sqlite3_finalize(statement); }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;

    void bind(int value) { sqlite3_bind_int(statement, ++bound, value); }
    void bind(const QString& text, int mostBytes)
    {
        const QByteArray bytes = toGbk(text, mostBytes);
        sqlite3_bind_text(statement, ++bound, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
    }

    /// Goes to the next row; false after the last one or on a failure.
    bool next()
    {
        if (statement)
            result = sqlite3_step(statement);
        return result == SQLITE_ROW;
    }
    bool done() const { return result == SQLITE_DONE; }
    bool isTaken() const { return result == SQLITE_CONSTRAINT; }

    int number(int column) const { return sqlite3_column_int(statement, column); }
    QString text(int column) const
    {
        const auto bytes = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
        return fromGbk(QByteArrayView(bytes, sqlite3_column_bytes(statement, column)));
    }

private:
    sqlite3_stmt* statement = nullptr;
    int result = SQLITE_OK;
    int bound = 0;
};

/// The parts of a filter that count, as conditions and as their values.
QByteArray conditions(const LOG_FILTER& filter)
{
    QByteArrayList parts;
    if (!filter.begin.isEmpty() && !filter.end.isEmpty())
        parts.append("LogTime > ? AND LogTime < ?");
    if (filter.LogType)
        parts.append("LogType = ?");
    if (!filter.UserName.isEmpty())
        parts.append("UserName = ?");
    if (filter.UserLevel)
        parts.append("UserLevel = ?");
    return parts.isEmpty() ? QByteArray() : " WHERE " + parts.join(" AND ");
}

void bindValues(Statement& statement, const LOG_FILTER& filter)
{
    if (!filter.begin.isEmpty() && !filter.end.isEmpty()) {
        statement.bind(filter.begin, timeBytes);
        statement.bind(filter.end, timeBytes);
    }
    if (filter.LogType)
        statement.bind(filter.LogType);
    if (!filter.UserName.isEmpty())
        statement.bind(filter.UserName, userBytes);
    if (filter.UserLevel)
        statement.bind(filter.UserLevel);
}

/// A millisecond later; empty when this is no time.
QString next(const QString& logTime)
{
    QDateTime time = QDateTime::fromString(logTime, timeFormat);
    time.setTimeSpec(Qt::UTC); // a plain calendar: no hour is missing
    return time.addMSecs(1).toString(timeFormat);
}

enum class Inserted
{
    Yes,
    TimeIsTaken,
    Failed
};
Inserted insert(sqlite3* database, const LOG_INFO& row)
{
    Statement statement(database, "INSERT INTO log_info VALUES (?, ?, ?, ?, ?, ?)");
    statement.bind(row.LogTime, timeBytes);
    statement.bind(row.LogType);
    statement.bind(row.UserLevel);
    statement.bind(row.UserName, userBytes);
    statement.bind(row.MsgSrc, sourceBytes);
    statement.bind(row.MsgContent, contentBytes);
    statement.next();
    if (statement.isTaken())
        return Inserted::TimeIsTaken;
    return statement.done() ? Inserted::Yes : Inserted::Failed;
}

bool execute(sqlite3* database, const char* sql)
{
    return sqlite3_exec(database, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
}
} // namespace

bool CDBConnection::Open()
{
    Close();
    if (sqlite3_open(logFile().toUtf8().constData(), &database) != SQLITE_OK) {
        Close();
        return false;
    }
    sqlite3_busy_timeout(database, 1000);
    return true;
}

void CDBConnection::Close()
{
    sqlite3_close(database);
    database = nullptr;
}

void CDBConnection::CreateLogTable()
{
    if (!database)
        return;
    execute(database, "CREATE TABLE [log_info] (  [LogTime] varchar(24) primary key , [LogType] int, "
                      "[UserLevel] int ,[UserName] varchar(30), [MsgSrc] varchar(1024),"
                      "[MsgContent] varchar(100));");
    // Pages of one type are found as fast as pages of all.
    execute(database, "CREATE INDEX IF NOT EXISTS log_type ON log_info (LogType, LogTime)");
}

bool CDBConnection::InsertLog(const LOG_INFO& row)
{
    return insert(database, row) == Inserted::Yes;
}

bool CDBConnection::AppendLogs(const std::vector<LOG_INFO>& rows)
{
    if (!IsOpen() && Open())
        CreateLogTable();
    if (append(rows))
        return true;
    if (failure == SQLITE_BUSY)
        return false;
    Close(); // next time it is opened anew: it may have been moved, or have got no table on a full disk
    if (failure != SQLITE_CORRUPT && failure != SQLITE_NOTADB)
        return false;
    putAside(logFile() + "-journal"_L1); // else it would be played into the new file
    putAside(logFile());
    if (!Open())
        return false;
    CreateLogTable();
    return append(rows);
}

bool CDBConnection::append(std::vector<LOG_INFO> rows)
{
    failure = database ? SQLITE_OK : SQLITE_CANTOPEN;
    if (!database)
        return false;
    const auto fail = [this, asked = lastAsked, time = lastTime] {
        failure = sqlite3_errcode(database);
        execute(database, "ROLLBACK");
        lastAsked = asked;
        lastTime = time;
        return false;
    };
    if (!execute(database, "BEGIN IMMEDIATE"))
        return fail();
    for (LOG_INFO& row : rows) {
        // Rows that come at once follow each other. A clock that was set back counts.
        const QString asked = row.LogTime;
        if (asked >= lastAsked && asked <= lastTime)
            row.LogTime = next(lastTime);
        Inserted result = insert(database, row);
        while (result == Inserted::TimeIsTaken && !row.LogTime.isEmpty()) {
            row.LogTime = next(row.LogTime);
            result = insert(database, row);
        }
        if (result != Inserted::Yes)
            return fail();
        lastAsked = asked;
        lastTime = row.LogTime;
    }
    return execute(database, "COMMIT") || fail();
}

std::optional<int> CDBConnection::QueryLogCount(const LOG_FILTER& filter)
{
    Statement statement(database, "SELECT count(*) FROM log_info" + conditions(filter));
    bindValues(statement, filter);
    if (!statement.next())
        return {};
    return statement.number(0);
}

std::optional<std::vector<LOG_INFO>> CDBConnection::QueryLogPage(const LOG_FILTER& filter, int offset,
                                                                 int count)
{
    Statement statement(database, "SELECT LogTime, LogType, UserLevel, UserName, MsgSrc, MsgContent"
                                  " FROM log_info" +
                                      conditions(filter) + " ORDER BY LogTime LIMIT ? OFFSET ?");
    bindValues(statement, filter);
    statement.bind(count);
    statement.bind(offset);
    std::vector<LOG_INFO> rows;
    while (statement.next())
        rows.push_back({statement.text(0), statement.number(1), statement.number(2), statement.text(3),
                        statement.text(4), statement.text(5)});
    if (!statement.done())
        return {};
    return rows;
}

OperationLog::OperationLog() : thread([this](std::stop_token stop) { write(stop); }) {}

void OperationLog::setUser(const QString& name)
{
    std::lock_guard lock(mutex);
    user = name;
}

void OperationLog::AddOperationLog(int type, const QString& source, const QString& content)
{
    const auto inOneLine = [](QString text) { return text.replace(u'\n', u' '); };
    QString from = inOneLine(source);
    const QString what = inOneLine(content);
    if (toGbk(what).size() > contentBytes)
        from += u": "_s + what; // which has more room
    {
        std::lock_guard lock(mutex);
        waiting.push_back({Clock::now().toLocalTime().toString(timeFormat), type, 0, user, from, what});
    }
    filled.notify_one();
}

void OperationLog::write(std::stop_token stop)
{
    constexpr auto pause = 1s; // before the disk is asked again
    constexpr size_t mostKept = 10'000;
    CDBConnection database;
    database.CreateLogTable();
    bool isRefused = false;
    std::unique_lock lock(mutex);
    // Goes on until everything is written, also after the stop: but then it asks a disk only once.
    while (filled.wait(lock, stop, [this] { return !waiting.empty(); })) {
        std::vector<LOG_INFO> rows = std::exchange(waiting, {});
        const bool isLast = stop.stop_requested();
        lock.unlock();
        if (isRefused && rows.size() > mostKept)
            rows.erase(rows.begin(), rows.end() - mostKept);
        const bool isWritten = database.AppendLogs(rows);
        if (!isWritten && (isLast || !isRefused))
            qWarning("%zu rows of the operation log could not be written", rows.size());
        isRefused = !isWritten;
        lock.lock();
        if (isWritten)
            continue;
        if (isLast)
            return;
        waiting.insert(waiting.begin(), std::make_move_iterator(rows.begin()),
                       std::make_move_iterator(rows.end()));
        filled.wait_for(lock, stop, pause, [] { return false; });
    }
}
