#include "mapengine/stores/sqlite/sqlite_connection.h"

#include <QFileInfo>

#include <sqlite3.h>

#include "mapengine/stores/sqlite/spatial_functions.h"

using namespace Qt::StringLiterals;

static constexpr int busyTime = 10000; ///< milliseconds that another program may keep a file locked

static StoreError errorOf(sqlite3* database, int code)
{
    // Somebody else may be writing.
    const bool later = code == SQLITE_BUSY || code == SQLITE_LOCKED;
    return {code == SQLITE_FULL ? u"Disk full"_s : QString::fromUtf8(sqlite3_errmsg(database)), false, later,
            code == SQLITE_INTERRUPT};
}

FeildType SqliteConnection::TypeOf(const QString& declared)
{
    static constexpr std::pair<QLatin1StringView, FeildType> types[] = {
        {"tinyint"_L1, FeildType::TinyInt}, {"smallint"_L1, FeildType::SmallInt},
        {"bigint"_L1, FeildType::BigInt},   {"int"_L1, FeildType::Integer},
        {"real"_L1, FeildType::Float},      {"float"_L1, FeildType::Float},
        {"double"_L1, FeildType::Double},   {"timestamp"_L1, FeildType::DateTime},
        {"date"_L1, FeildType::DateTime},   {"blob"_L1, FeildType::Blob}};
    const auto found = std::find_if(std::begin(types), std::end(types), [&declared](const auto& type) {
        return declared.startsWith(type.first, Qt::CaseInsensitive);
    });
    return found == std::end(types) ? FeildType::Char : found->second;
}

class SqliteRows : public ISqlRows
{
public:
    SqliteRows(SqliteConnection& connection, const QString& sql, const std::vector<QVariant>& values)
        : connection(connection), sql(sql)
    {
        const auto known = std::find_if(connection.prepared.begin(), connection.prepared.end(),
                                        [&sql](const auto& each) { return each.first == sql; });
        if (known != connection.prepared.end()) {
            statement = known->second;
            connection.prepared.erase(known);
        } else {
            const QByteArray text = sql.toUtf8();
            const char* rest = nullptr;
            const int result =
                sqlite3_prepare_v2(connection.database, text.data(), int(text.size()), &statement, &rest);
            if (result != SQLITE_OK)
                throw errorOf(connection.database, result);
            if (!QByteArrayView(rest, text.constEnd()).trimmed().isEmpty()) {
                sqlite3_finalize(statement);
                throw StoreError{u"one statement at a time"_s};
            }
        }
        for (size_t i = 0; i < values.size(); ++i)
            bind(int(i) + 1, values[i]);
        // The first step already, so that who doesn't look at rows has run it too.
        step();
    }
    ~SqliteRows() override
    {
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
        auto& prepared = connection.prepared;
        prepared.push_back({sql, statement});
        constexpr size_t enough = 16;
        if (prepared.size() > enough) {
            sqlite3_finalize(prepared.front().second);
            prepared.erase(prepared.begin());
        }
    }

    int GetColumnCount() const override { return sqlite3_column_count(statement); }
    QString GetName(int column) const override
    {
        return QString::fromUtf8(sqlite3_column_name(statement, column));
    }
    FeildType GetType(int column) const override
    {
        if (const char* declared = sqlite3_column_decltype(statement, column))
            return SqliteConnection::TypeOf(QString::fromUtf8(declared));
        switch (sqlite3_column_type(statement, column)) {
        case SQLITE_INTEGER:
            return FeildType::BigInt;
        case SQLITE_FLOAT:
            return FeildType::Double;
        case SQLITE_BLOB:
            return FeildType::Blob;
        default:
            return FeildType::Char;
        }
    }
    bool Next() override
    {
        if (!std::exchange(fresh, false) && hasRow)
            step();
        return hasRow;
    }
    QVariant GetValue(int column) const override
    {
        switch (sqlite3_column_type(statement, column)) {
        case SQLITE_INTEGER:
            return qint64(sqlite3_column_int64(statement, column));
        case SQLITE_FLOAT:
            return sqlite3_column_double(statement, column);
        case SQLITE_TEXT: {
            const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement, column));
            return QString::fromUtf8(text, sqlite3_column_bytes(statement, column));
        }
        case SQLITE_BLOB:
            return GetBytes(column).toByteArray();
        default:
            return {};
        }
    }
    QByteArrayView GetBytes(int column) const override
    {
        const void* bytes = sqlite3_column_blob(statement, column);
        return {static_cast<const char*>(bytes), sqlite3_column_bytes(statement, column)};
    }

private:
    void bind(int place, const QVariant& value)
    {
        switch (value.typeId()) {
        case QMetaType::UnknownType:
            sqlite3_bind_null(statement, place);
            break;
        case QMetaType::QByteArray: {
            const QByteArray bytes = value.toByteArray();
            sqlite3_bind_blob(statement, place, bytes.data(), int(bytes.size()), SQLITE_TRANSIENT);
            break;
        }
        case QMetaType::Double:
            sqlite3_bind_double(statement, place, value.toDouble());
            break;
        case QMetaType::QString: {
            const QByteArray text = value.toString().toUtf8();
            sqlite3_bind_text(statement, place, text.data(), int(text.size()), SQLITE_TRANSIENT);
            break;
        }
        default:
            sqlite3_bind_int64(statement, place, value.toLongLong());
        }
    }
    void step()
    {
        const int result = connection.step(statement);
        hasRow = result == SQLITE_ROW;
        if (!hasRow && result != SQLITE_DONE) {
            // The destructor may not run: this can be the constructor.
            const StoreError error = errorOf(connection.database, result);
            sqlite3_reset(statement);
            if (fresh) {
                sqlite3_finalize(statement);
                statement = nullptr;
            }
            throw error;
        }
    }

    SqliteConnection& connection;
    QString sql;
    sqlite3_stmt* statement = nullptr;
    bool fresh = true;
    bool hasRow = false;
};

/// The usual file system, where only files are opened: a pipe might never end. A journal that lies beside a
/// file can't name others, which SQLite would delete.
static const char* filesAlone()
{
    static sqlite3_vfs* const usual = sqlite3_vfs_find(nullptr);
    static sqlite3_vfs alone = *usual;
    static const bool ready = [] {
        alone.zName = "alone";
        alone.xOpen = [](sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
            const QFileInfo found(QString::fromUtf8(name)); // which temporary files lack
            if ((flags & SQLITE_OPEN_SUPER_JOURNAL) == 0 && (found.isFile() || !found.exists()))
                return usual->xOpen(usual, name, file, flags, given);
            file->pMethods = nullptr;
            return SQLITE_CANTOPEN;
        };
        return sqlite3_vfs_register(&alone, false) == SQLITE_OK;
    }();
    return ready ? alone.zName : "none";
}

SqliteConnection::SqliteConnection(const QString& path, Mode mode)
{
    const bool inMemory = path.startsWith(memoryPrefix);
    // A name that doesn't begin with "/" could be an address, which says how it is opened.
    const QString name =
        inMemory ? u'/' + path.sliced(memoryPrefix.size()) : QFileInfo(path).absoluteFilePath();
    const int flags = mode == Mode::Read    ? SQLITE_OPEN_READONLY
                      : mode == Mode::Write ? SQLITE_OPEN_READWRITE
                                            : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
    const char* const files = inMemory ? "memdb" : filesAlone();
    if (sqlite3_open_v2(name.toUtf8().data(), &database, flags, files) != SQLITE_OK ||
        !AddSpatialFunctions(database)) {
        const StoreError error{path + u": "_s + QString::fromUtf8(sqlite3_errmsg(database))};
        sqlite3_close_v2(database);
        throw error;
    }
    sqlite3_busy_handler(
        database,
        [](void*, int tries) {
            constexpr int pause = 20; // milliseconds
            const bool waits = tries < busyTime / pause && !StoreThread::IsUnwanted();
            return int(waits && sqlite3_sleep(pause) > 0);
        },
        nullptr);
    constexpr int largestValue = 1 << 28; // bytes: a few in a file may ask for any number
    sqlite3_limit(database, SQLITE_LIMIT_LENGTH, largestValue);
    sqlite3_create_function(
        database, "refuse_shape", 0, SQLITE_UTF8, nullptr,
        [](sqlite3_context* call, int, sqlite3_value**) {
            sqlite3_result_error(call, "a shape that these files cannot hold", -1);
        },
        nullptr, nullptr);
    // sqlite3_interrupt would stop all that follows, too, as long as any statement is open. In an edit the
    // spatial index keeps one open.
    constexpr int often = 1000; // steps of the query
    sqlite3_progress_handler(
        database, often,
        [](void* own) {
            return int(!static_cast<SqliteConnection*>(own)->writing && StoreThread::IsUnwanted());
        },
        this);
}

SqliteConnection::~SqliteConnection()
{
    for (const auto& [sql, statement] : prepared)
        sqlite3_finalize(statement);
    sqlite3_close_v2(database);
}

std::unique_ptr<ISqlRows> SqliteConnection::Query(const QString& sql, const std::vector<QVariant>& values)
{
    stopReading(sql);
    countWrites(sql);
    return std::make_unique<SqliteRows>(*this, sql, values);
}

/// Others' commits, changes of tables, and what this connection has done, its functions included.
QString SqliteConnection::GetState()
{
    return u"%1 %2 %3 %4"_s.arg(GetValue(u"PRAGMA data_version"_s).toLongLong())
        .arg(GetValue(u"PRAGMA schema_version"_s).toLongLong())
        .arg(sqlite3_total_changes(database))
        .arg(writes);
}

int SqliteConnection::step(sqlite3_stmt* statement)
{
    // Without columns it is about the transaction.
    writing = !sqlite3_stmt_readonly(statement) || sqlite3_column_count(statement) == 0;
    const int result = sqlite3_step(statement);
    writing = false;
    return result;
}

qint64 SqliteConnection::GetLastId() const
{
    return sqlite3_last_insert_rowid(database);
}
