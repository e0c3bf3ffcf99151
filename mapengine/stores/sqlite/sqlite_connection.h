#pragma once

#include "mapengine/stores/sql/sql_connection.h"

struct sqlite3;
struct sqlite3_stmt;

/// An SQLite file with SpatiaLite's functions. Opening it changes, runs and sends nothing, whatever it
/// contains.
class SqliteConnection : public ISqlConnection
{
public:
    enum class Mode
    {
        Read,
        Write,
        Create
    };
    /// Databases in memory are opened by name, "memory:name".
    static inline const QString memoryPrefix = QStringLiteral("memory:");
    SqliteConnection(const QString& path, Mode mode);
    ~SqliteConnection() override;

    std::unique_ptr<ISqlRows> Query(const QString& sql, const std::vector<QVariant>& values = {}) override;
    QString GetState() override;
    /// Statements that read look by themselves whether they are wanted.
    void Cancel() override {}
    /// Of the row that was inserted last.
    qint64 GetLastId() const;
    /// What a column holds, by its declaration.
    static FeildType TypeOf(const QString& declared);

private:
    friend class SqliteRows;

    int step(sqlite3_stmt* statement);

    sqlite3* database = nullptr;
    /// A statement is running that changes something, or ends a step. One that is interrupted takes the whole
    /// transaction with it: it ends by itself, and is undone then.
    bool writing = false;
    /// The last statements, to be used again.
    std::vector<std::pair<QString, sqlite3_stmt*>> prepared;
};
