#pragma once

#include "mapengine/stores/sql/sql_connection.h"

/// A connection through ODBC.
class OdbcConnection : public ISqlConnection
{
public:
    /// Options are those of the driver, "Driver=...;Server=...;". Each statement passes through translate
    /// first.
    using Translate = std::function<QString(const QString&)>;
    explicit OdbcConnection(const QString& options, Translate translate = {});
    ~OdbcConnection() override;

    std::unique_ptr<ISqlRows> Query(const QString& sql, const std::vector<QVariant>& values = {}) override;
    void Cancel() override;
    /// For databases without a statement that begins a transaction: what is done lasts when it is committed.
    void BeginsByItself();

private:
    friend class OdbcRows;

    Translate translate;
    void* environment = nullptr;
    void* connection = nullptr;
    std::mutex mutex;
    void* running = nullptr; ///< the statement that the server is working at, if Cancel may end it
};
