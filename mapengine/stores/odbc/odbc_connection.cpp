/*
 * Runs SQL through ODBC and gives back rows that are already in memory. OdbcConnection::Query
 * makes an OdbcRows, whose constructor does the whole work: it binds the values, executes,
 * describes the columns, fetches to the end and frees the statement. Errors of a statement pass
 * through check and fail, which make a StoreError of what the driver reports. Connection and
 * constructor share the running statement under a mutex, so that Cancel can reach it from another
 * thread while the server works.
 */
#include "mapengine/stores/odbc/odbc_connection.h"

#include <QDateTime>

#include <sql.h>
#include <sqlext.h>

#include "mapengine/stores/engine/field_value.h"

using namespace Qt::StringLiterals;

// QString's UTF-16 is handed to the driver by a mere cast, and its answers are read the same way.
// Where SQLWCHAR has four bytes both would be garbage, so the build stops.
static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));

/// Seconds that a server may take to let somebody in.
static constexpr SQLULEN loginTime = 5;

// Must run while the handle still lives, because the driver keeps the diagnostic record with it.
// Only the first record is read. States that begin with 08 are connection errors and HYT01 is a
// connection timeout, so they share a flag; HY008, an operation that was cancelled, has one of its
// own.
[[noreturn]] static void fail(SQLSMALLINT kind, void* handle)
{
    // Zeroed, so that code and message are simply empty when there is no record. A state has five
    // characters and a zero at the end.
    SQLWCHAR state[6] = {}, message[1024] = {};
    SQLINTEGER number = 0;
    SQLSMALLINT length = 0;
    SQLGetDiagRecW(kind, handle, 1, state, &number, message, 1024, &length);
    const QString code = QString::fromUtf16(reinterpret_cast<char16_t*>(state));
    throw StoreError{QString::fromUtf16(reinterpret_cast<char16_t*>(message)).trimmed(),
                     code.startsWith(u"08") || code == "HYT01"_L1, false, code == "HY008"_L1};
}

// SQL_NO_DATA is no failure: SQLFetch returns it after the last row, and an UPDATE or DELETE that
// touches no row may return it as well.
static void check(SQLRETURN result, SQLSMALLINT kind, void* handle)
{
    if (!SQL_SUCCEEDED(result) && result != SQL_NO_DATA)
        fail(kind, handle);
}

class OdbcRows : public ISqlRows
{
public:
    // A failed allocation leaves nothing to free, so its check stands before the try. Later errors
    // must free the statement here, because an object whose constructor throws gets no destructor.
    OdbcRows(OdbcConnection& connection, const QString& sql, const std::vector<QVariant>& values)
    {
        check(SQLAllocHandle(SQL_HANDLE_STMT, connection.connection, &statement), SQL_HANDLE_DBC,
              connection.connection);
        try {
            bind(values);
            {
                // From here on Cancel can end the statement. When mayStop refuses it, running is
                // null and Cancel does nothing.
                const std::lock_guard lock(connection.mutex);
                connection.running = OdbcConnection::mayStop(sql) ? statement : nullptr;
            }
            const SQLRETURN result = SQLExecDirectW(statement,
                                                    reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(
                                                        reinterpret_cast<const char16_t*>(sql.utf16()))),
                                                    SQLINTEGER(sql.size()));
            {
                // Cleared before the result is checked, so that it also happens after a failure.
                // Cancel holds the same mutex while it calls SQLCancel, so it never meets a
                // statement that has been freed.
                const std::lock_guard lock(connection.mutex);
                connection.running = nullptr;
            }
            check(result, SQL_HANDLE_STMT, statement);
            describe();
            // Without columns, as after an INSERT, there is nothing to fetch and SQLFetch would
            // report an error. Cancel no longer reaches the statement here, so StopUnwanted is
            // called after each row instead.
            while (!columns.empty() && fetch())
                ISqlConnection::StopUnwanted();
        } catch (const StoreError&) {
            SQLFreeHandle(SQL_HANDLE_STMT, statement);
            throw;
        }
        SQLFreeHandle(SQL_HANDLE_STMT, statement);
    }

    int GetColumnCount() const override { return int(columns.size()); }
    QString GetName(int column) const override { return columns[size_t(column)].name; }
    FeildType GetType(int column) const override { return columns[size_t(column)].type; }
    // The row starts at -1, so the first call leads to the first row. GetValue tests no range: it
    // may be called only after Next has returned true.
    bool Next() override { return ++row < int(rows.size()); }
    QVariant GetValue(int column) const override { return rows[size_t(row)][size_t(column)]; }
    // The view points into a member that the next call overwrites, so it must be used or copied
    // before.
    QByteArrayView GetBytes(int column) const override
    {
        bytes = GetValue(column).toByteArray();
        return bytes;
    }

private:
    struct Column
    {
        QString name;
        FeildType type;
        bool isDecimal; ///< a number of any length, read as a text
    };

    // The driver only notes addresses here and reads them when the statement is executed. So the
    // values live in members, and lengths gets its full size at once: if it grew later, addresses
    // given before would dangle.
    void bind(const std::vector<QVariant>& values)
    {
        held.reserve(values.size());
        lengths.resize(values.size());
        for (size_t i = 0; i < values.size(); ++i) {
            const QVariant& value = values[i];
            SQLSMALLINT from = SQL_C_WCHAR, to = SQL_WVARCHAR;
            SQLULEN size = 0;
            if (value.typeId() == QMetaType::QByteArray) {
                held.push_back(value.toByteArray());
                from = SQL_C_BINARY;
                to = SQL_LONGVARBINARY;
                size = SQLULEN(held.back().size());
            } else if (value.typeId() == QMetaType::Double) {
                const double number = value.toDouble();
                held.push_back(QByteArray(reinterpret_cast<const char*>(&number), sizeof number));
                from = SQL_C_DOUBLE;
                to = SQL_DOUBLE;
            } else if (value.isValid() && value.typeId() != QMetaType::QString) {
                // What else is valid, such as a bool or an int, goes as a 64-bit integer.
                const qint64 number = value.toLongLong();
                held.push_back(QByteArray(reinterpret_cast<const char*>(&number), sizeof number));
                from = SQL_C_SBIGINT;
                to = SQL_BIGINT;
            } else {
                const QString text = value.toString();
                held.push_back(QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2));
                // The size counts characters, while the length below counts bytes: "abc" has size
                // 3 and length 6.
                size = SQLULEN(std::max<qsizetype>(text.size(), 1));
            }
            // Only an invalid variant becomes NULL. An empty QString is valid and is sent as an
            // empty text.
            lengths[i] = value.isValid() ? SQLLEN(held.back().size()) : SQLLEN(SQL_NULL_DATA);
            check(SQLBindParameter(statement, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, from, to,
                                   std::max<SQLULEN>(size, 1), 0, held.back().data(),
                                   SQLLEN(held.back().size()), &lengths[i]),
                  SQL_HANDLE_STMT, statement);
        }
    }

    static FeildType fieldType(SQLSMALLINT type)
    {
        switch (type) {
        case SQL_BIT:
            return FeildType::Bool;
        case SQL_TINYINT:
            return FeildType::TinyInt;
        case SQL_SMALLINT:
            return FeildType::SmallInt;
        case SQL_INTEGER:
            return FeildType::Integer;
        case SQL_BIGINT:
            return FeildType::BigInt;
        case SQL_REAL:
            return FeildType::Float;
        case SQL_FLOAT:
        case SQL_DOUBLE:
            return FeildType::Double;
        case SQL_TYPE_DATE:
        case SQL_TYPE_TIMESTAMP:
            return FeildType::DateTime;
        case SQL_BINARY:
        case SQL_VARBINARY:
        case SQL_LONGVARBINARY:
            return FeildType::Blob;
        default:
            return FeildType::Char;
        }
    }

    // Leaves columns empty when no statement gives rows: SQLMoreResults then ends with
    // SQL_NO_DATA, which does not count as success. Otherwise the statement stands at the first
    // result that has columns.
    void describe()
    {
        SQLSMALLINT count = 0;
        // Results of statements before the one that gives rows.
        while (SQL_SUCCEEDED(SQLNumResultCols(statement, &count)) && count == 0 &&
               SQL_SUCCEEDED(SQLMoreResults(statement))) {
        }
        for (SQLUSMALLINT i = 1; i <= count; ++i) {
            SQLWCHAR name[256] = {};
            SQLSMALLINT length = 0, type = 0, decimals = 0, nullable = 0;
            SQLULEN size = 0;
            check(SQLDescribeColW(statement, i, name, 256, &length, &type, &size, &decimals, &nullable),
                  SQL_HANDLE_STMT, statement);
            // The announced type follows the digits after the point: DECIMAL(10,0) is BigInt and
            // DECIMAL(10,2) is Double.
            const bool isDecimal = type == SQL_DECIMAL || type == SQL_NUMERIC;
            columns.push_back({QString::fromUtf16(reinterpret_cast<char16_t*>(name)),
                               !isDecimal      ? fieldType(type)
                               : decimals == 0 ? FeildType::BigInt
                                               : FeildType::Double,
                               isDecimal});
        }
    }

    bool fetch()
    {
        const SQLRETURN result = SQLFetch(statement);
        check(result, SQL_HANDLE_STMT, statement);
        if (result == SQL_NO_DATA)
            return false;
        std::vector<QVariant> values;
        // From left to right, because many drivers let SQLGetData read no column before one that
        // was already read.
        for (size_t i = 0; i < columns.size(); ++i)
            values.push_back(columns[i].isDecimal ? readDecimal(SQLUSMALLINT(i + 1))
                                                  : read(SQLUSMALLINT(i + 1), columns[i].type));
        rows.push_back(std::move(values));
        return true;
    }

    template <typename Number>
    QVariant readNumber(SQLUSMALLINT column, SQLSMALLINT type)
    {
        Number number{};
        SQLLEN length = 0;
        check(SQLGetData(statement, column, type, &number, sizeof number, &length), SQL_HANDLE_STMT,
              statement);
        return length == SQL_NULL_DATA ? QVariant() : QVariant(number);
    }

    // "12" becomes the integer 12 and "12.50" the double 12.5. A whole number beyond 64 bits, such
    // as 99999999999999999999, fails as an integer and becomes the nearest double. NULL stays an
    // invalid value.
    QVariant readDecimal(SQLUSMALLINT column)
    {
        const QVariant text = read(column, FeildType::Char);
        bool isWhole = false;
        const qint64 whole = text.toLongLong(&isWhole);
        return !text.isValid() ? text : isWhole ? QVariant(whole) : QVariant(text.toDouble());
    }

    QVariant read(SQLUSMALLINT column, FeildType type)
    {
        switch (type) {
        case FeildType::Bool:
        case FeildType::TinyInt:
        case FeildType::SmallInt:
        case FeildType::Integer:
        case FeildType::BigInt:
            return readNumber<qint64>(column, SQL_C_SBIGINT);
        case FeildType::Float: {
            const QVariant number = readNumber<float>(column, SQL_C_FLOAT);
            // NULL is tested first, because toFloat would make 0 of it.
            return number.isValid() ? QVariant(ToDouble(number.toFloat())) : number;
        }
        case FeildType::Double:
            return readNumber<double>(column, SQL_C_DOUBLE);
        default:
            break;
        }
        // Of any length, piece by piece.
        const bool isBytes = type == FeildType::Blob;
        QByteArray whole;
        while (true) {
            char piece[16384];
            SQLLEN length = 0;
            const SQLRETURN result = SQLGetData(statement, column, isBytes ? SQL_C_BINARY : SQL_C_WCHAR,
                                                piece, sizeof piece, &length);
            check(result, SQL_HANDLE_STMT, statement);
            if (length == SQL_NULL_DATA)
                return {};
            if (result == SQL_NO_DATA)
                break;
            // The length is what was left before this call, or SQL_NO_TOTAL, so a larger one means
            // a full piece. A blob of 40000 bytes reports 40000, 23616 and 7232; 16384, 16384 and
            // 7232 bytes are appended, and SQL_SUCCESS ends the loop.
            const SQLLEN room = SQLLEN(sizeof piece) - (isBytes ? 0 : 2); // texts end with a zero
            whole.append(piece, length == SQL_NO_TOTAL || length > room ? room : length);
            if (result == SQL_SUCCESS)
                break;
        }
        if (isBytes)
            return whole;
        // Converted only when whole, so that a character of two units cut between pieces is joined
        // again.
        const QString text =
            QString::fromUtf16(reinterpret_cast<const char16_t*>(whole.constData()), whole.size() / 2);
        return type == FeildType::DateTime ? TimeText(text) : text;
    }

    SQLHSTMT statement = nullptr;
    std::vector<QByteArray> held; ///< values that the statement refers to
    std::vector<SQLLEN> lengths;
    std::vector<Column> columns;
    std::vector<std::vector<QVariant>> rows; ///< all of them: other statements may run meanwhile
    int row = -1;
    mutable QByteArray bytes;
};

// The order matters: ODBC wants its version set before a connection handle is made, and the login
// timeout works only when set before connecting.
OdbcConnection::OdbcConnection(const QString& options, Translate translate) : translate(std::move(translate))
{
    SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
    SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    SQLAllocHandle(SQL_HANDLE_DBC, environment, &connection);
    SQLSetConnectAttr(connection, SQL_ATTR_LOGIN_TIMEOUT, reinterpret_cast<SQLPOINTER>(loginTime), 0);
    SQLSMALLINT length = 0;
    const SQLRETURN result = SQLDriverConnectW(
        connection, nullptr, reinterpret_cast<SQLWCHAR*>(const_cast<ushort*>(options.utf16())),
        SQLSMALLINT(options.size()), nullptr, 0, &length, SQL_DRIVER_NOPROMPT);
    // The destructor does not run for a connection that was never made, so both handles are freed
    // here. The error is copied first, because its text comes from the handle. A refused login
    // counts as lost whatever its state.
    if (!SQL_SUCCEEDED(result)) {
        std::optional<StoreError> error;
        try {
            fail(SQL_HANDLE_DBC, connection);
        } catch (const StoreError& refused) {
            error = refused;
        }
        error->lost = true;
        SQLFreeHandle(SQL_HANDLE_DBC, connection);
        SQLFreeHandle(SQL_HANDLE_ENV, environment);
        throw StoreError(*error);
    }
}

OdbcConnection::~OdbcConnection()
{
    // ODBC frees a connection only after it is disconnected, and an environment only after its
    // connections.
    SQLDisconnect(connection);
    SQLFreeHandle(SQL_HANDLE_DBC, connection);
    SQLFreeHandle(SQL_HANDLE_ENV, environment);
}

// The rows keep no reference to the connection, so further queries may run while they are read.
// Translation comes after stopReading, which gets the text as the caller wrote it.
std::unique_ptr<ISqlRows> OdbcConnection::Query(const QString& sql, const std::vector<QVariant>& values)
{
    stopReading(sql);
    return std::make_unique<OdbcRows>(*this, translate ? translate(sql) : sql, values);
}

void OdbcConnection::Cancel()
{
    // Held during SQLCancel too: otherwise the other thread could free the statement in between.
    const std::lock_guard lock(mutex);
    if (running)
        SQLCancel(running);
}

void OdbcConnection::BeginsByItself()
{
    SQLSetConnectAttr(connection, SQL_ATTR_AUTOCOMMIT, reinterpret_cast<SQLPOINTER>(SQL_AUTOCOMMIT_OFF), 0);
}
