#pragma once

#include "mapengine/stores/sql/connection_text.h"
#include "mapengine/stores/sql/sql_connection.h"

struct pg_conn;
struct pg_cancel;
struct pg_result;

/// A connection to a PostgreSQL server.
class PqConnection : public ISqlConnection
{
public:
    explicit PqConnection(const ConnectionText& text);
    ~PqConnection() override;

    /// Fetches the whole result: a lost connection is known before the first row.
    std::unique_ptr<ISqlRows> Query(const QString& sql, const std::vector<QVariant>& values = {}) override;
    /// Puts rows into a table. The statement is a COPY from here, whose text they are.
    void Copy(const QString& sql, const QByteArray& rows);
    QString GetState() override;
    void Cancel() override;
    /// Of the server: 150004 is 15.4.
    int GetVersion() const;

private:
    /// Throws what a result says.
    [[noreturn]] void fail(pg_result* result, bool undone) const;
    void setStoppable(bool now);

    pg_conn* connection;
    pg_cancel* canceller = nullptr;
    std::mutex mutex;
    bool stoppable = false; ///< a statement is running that Cancel may end
};
