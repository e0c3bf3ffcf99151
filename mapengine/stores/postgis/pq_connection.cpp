#include "mapengine/stores/postgis/pq_connection.h"

#include <QDateTime>
#include <QtEndian>
#include <QTimeZone>
#include <QUuid>

#include <libpq-fe.h>

#include "mapengine/stores/engine/field_value.h"

using namespace Qt::StringLiterals;

namespace {

/// Numbers of the server's types.
enum Type : Oid
{
    Bool = 16,
    Bytes = 17,
    Int8 = 20,
    Int2 = 21,
    Int4 = 23,
    ObjectId = 26,
    Float4 = 700,
    Float8 = 701,
    Date = 1082,
    Time = 1083,
    Timestamp = 1114,
    TimestampWithZone = 1184,
    Numeric = 1700,
    Uuid = 2950
};

/// Digits come in groups of four, most significant first.
QString numericText(QByteArrayView bytes)
{
    const auto part = [&bytes](qsizetype index) {
        return bytes.size() >= 2 * index + 2 ? qFromBigEndian<qint16>(bytes.data() + 2 * index) : qint16(0);
    };
    const int groups = part(0), weight = part(1), sign = quint16(part(2)), decimals = part(3);
    if (sign & 0x8000)
        return {}; // no number, or infinite
    const auto group = [&](int index) { return index >= 0 && index < groups ? int(part(4 + index)) : 0; };
    QString text;
    for (int i = 0; i <= weight; ++i)
        text += i ? u"%1"_s.arg(group(i), 4, 10, QChar(u'0')) : QString::number(group(0));
    if (text.isEmpty())
        text = u"0"_s;
    if (decimals > 0) {
        QString fraction;
        for (int i = weight + 1; fraction.size() < decimals; ++i)
            fraction += u"%1"_s.arg(group(i), 4, 10, QChar(u'0'));
        text += u'.' + fraction.left(decimals);
    }
    return sign ? u'-' + text : text;
}

/// The greatest and the least number of a type stand for times without end.
template <typename Number>
QString endlessTime(Number time)
{
    return time == std::numeric_limits<Number>::max()   ? u"infinity"_s
           : time == std::numeric_limits<Number>::min() ? u"-infinity"_s
                                                        : QString();
}

QString dateText(qint32 days)
{
    if (const QString endless = endlessTime(days); !endless.isEmpty())
        return endless;
    return QDate(2000, 1, 1).addDays(days).toString(u"yyyy-MM-dd 00:00:00"_s);
}

QString timeText(qint64 microseconds, int hoursEast)
{
    if (const QString endless = endlessTime(microseconds); !endless.isEmpty())
        return endless;
    const QDateTime start(QDate(2000, 1, 1), QTime(0, 0), Qt::UTC);
    return start.addMSecs(microseconds / 1000).addSecs(hoursEast * 3600).toString(u"yyyy-MM-dd HH:mm:ss"_s);
}

class PqRows : public ISqlRows
{
public:
    explicit PqRows(PGresult* result) : result(result) {}
    ~PqRows() override { PQclear(result); }

    int GetColumnCount() const override { return PQnfields(result); }
    QString GetName(int column) const override { return QString::fromUtf8(PQfname(result, column)); }
    FeildType GetType(int column) const override
    {
        switch (PQftype(result, column)) {
        case Bool:
            return FeildType::Bool;
        case Bytes:
            return FeildType::Blob;
        case Int2:
            return FeildType::SmallInt;
        case Int4:
            return FeildType::Integer;
        case Int8:
        case ObjectId:
            return FeildType::BigInt;
        case Float4:
            return FeildType::Float;
        case Float8:
            return FeildType::Double;
        case Date:
        case Timestamp:
        case TimestampWithZone:
            return FeildType::DateTime;
        default:
            return FeildType::Char;
        }
    }
    bool Next() override { return ++row < PQntuples(result); }
    QVariant GetValue(int column) const override
    {
        if (PQgetisnull(result, row, column))
            return {};
        const char* data = PQgetvalue(result, row, column);
        switch (PQftype(result, column)) {
        case Bool:
            return qint64(*data);
        case Bytes:
            return GetBytes(column).toByteArray();
        case Int2:
            return qint64(qFromBigEndian<qint16>(data));
        case Int4:
            return qint64(qFromBigEndian<qint32>(data));
        case ObjectId:
            return qint64(qFromBigEndian<quint32>(data));
        case Int8:
            return qFromBigEndian<qint64>(data);
        case Float4:
            return ToDouble(qFromBigEndian<float>(data));
        case Float8:
            return qFromBigEndian<double>(data);
        case Date:
            return dateText(qFromBigEndian<qint32>(data));
        case Time:
            return QTime::fromMSecsSinceStartOfDay(int(qFromBigEndian<qint64>(data) / 1000))
                .toString(u"HH:mm:ss"_s);
        case Timestamp:
            return timeText(qFromBigEndian<qint64>(data), 0);
        case TimestampWithZone:
            return timeText(qFromBigEndian<qint64>(data), 8);
        case Numeric:
            return numericText(GetBytes(column));
        case Uuid:
            return QUuid::fromRfc4122(GetBytes(column)).toString(QUuid::WithoutBraces);
        default:
            return QString::fromUtf8(data, PQgetlength(result, row, column));
        }
    }
    QByteArrayView GetBytes(int column) const override
    {
        return {PQgetvalue(result, row, column), PQgetlength(result, row, column)};
    }

private:
    PGresult* result;
    int row = -1;
};

} // namespace

PqConnection::PqConnection(const ConnectionText& text)
{
    std::vector<std::pair<const char*, QByteArray>> options = {{"host", text.Get(u"Server"_s).toUtf8()},
                                                               {"port", text.Get(u"Port"_s).toUtf8()},
                                                               {"dbname", text.Get(u"Database"_s).toUtf8()},
                                                               {"user", text.Get(u"Uid"_s).toUtf8()},
                                                               {"password", text.Get(u"Pwd"_s).toUtf8()},
                                                               {"client_encoding", "UTF8"},
                                                               {"connect_timeout", "5"},
                                                               // A server that has vanished is noticed.
                                                               {"keepalives_idle", "10"},
                                                               {"keepalives_interval", "5"},
                                                               {"keepalives_count", "3"},
                                                               {"tcp_user_timeout", "20000"}};
    std::vector<const char*> keys, values;
    for (const auto& [key, value] : options) {
        if (!value.isEmpty()) {
            keys.push_back(key);
            values.push_back(value.data());
        }
    }
    keys.push_back(nullptr);
    values.push_back(nullptr);
    connection = PQconnectdbParams(keys.data(), values.data(), false);
    if (PQstatus(connection) != CONNECTION_OK) {
        const StoreError error{QString::fromUtf8(PQerrorMessage(connection)).trimmed(), true};
        PQfinish(connection);
        throw error;
    }
    PQsetNoticeProcessor(
        connection, [](void*, const char*) {}, nullptr);
    canceller = PQgetCancel(connection);
}

PqConnection::~PqConnection()
{
    PQfreeCancel(canceller);
    PQfinish(connection);
}

std::unique_ptr<ISqlRows> PqConnection::Query(const QString& sql, const std::vector<QVariant>& values)
{
    stopReading(sql);
    countWrites(sql);
    std::vector<QByteArray> texts;
    std::vector<const char*> data;
    std::vector<int> lengths, formats;
    texts.reserve(values.size());
    for (const QVariant& value : values) {
        const bool isBytes = value.typeId() == QMetaType::QByteArray;
        texts.push_back(isBytes ? value.toByteArray()
                        : value.typeId() == QMetaType::Double
                            ? QByteArray::number(value.toDouble(), 'g', QLocale::FloatingPointShortest)
                            : value.toString().toUtf8());
        data.push_back(value.isValid() ? texts.back().constData() : nullptr);
        lengths.push_back(int(texts.back().size()));
        formats.push_back(isBytes);
    }
    setStoppable(mayStop(sql));
    PGresult* result = PQexecParams(connection, sql.toUtf8().data(), int(values.size()), nullptr, data.data(),
                                    lengths.data(), formats.data(), 1);
    setStoppable(false);
    const ExecStatusType status = PQresultStatus(result);
    // A commit of a transaction that has failed is answered with "ROLLBACK".
    const bool undone =
        sql == "COMMIT"_L1 && status == PGRES_COMMAND_OK && qstrcmp(PQcmdStatus(result), "COMMIT");
    if ((status == PGRES_TUPLES_OK || status == PGRES_COMMAND_OK) && !undone)
        return std::make_unique<PqRows>(result);
    fail(result, undone);
}

void PqConnection::Copy(const QString& sql, const QByteArray& rows)
{
    countWrites(sql);
    setStoppable(true);
    const auto done = qScopeGuard([this] { setStoppable(false); });
    PGresult* result = PQexec(connection, sql.toUtf8().data());
    if (PQresultStatus(result) != PGRES_COPY_IN)
        fail(result, false);
    PQclear(result);
    // In parts: a server takes no message of a gigabyte, which a few hundred photos are.
    constexpr qsizetype most = 1 << 20;
    bool sent = true;
    for (qsizetype at = 0; sent && at < rows.size(); at += most)
        sent = PQputCopyData(connection, rows.data() + at, int(std::min(most, rows.size() - at))) == 1;
    PQputCopyEnd(connection, sent ? nullptr : "not all could be sent");
    result = PQgetResult(connection);
    while (PGresult* more = PQgetResult(connection))
        PQclear(more);
    if (PQresultStatus(result) != PGRES_COMMAND_OK)
        fail(result, false);
    PQclear(result);
}

void PqConnection::fail(PGresult* result, bool undone) const
{
    const char* message = PQresultErrorField(result, PG_DIAG_MESSAGE_PRIMARY);
    // What has no code comes from this side, which has lost the server; "57P" is a server that ends.
    const QByteArray code = PQresultErrorField(result, PG_DIAG_SQLSTATE);
    const bool lost =
        !undone && (code.isEmpty() || code.startsWith("57P") || PQstatus(connection) != CONNECTION_OK);
    const StoreError error{undone
                               ? u"the server has undone the edits"_s
                               : QString::fromUtf8(message ? message : PQerrorMessage(connection)).trimmed(),
                           lost, false, code == "57014"};
    PQclear(result);
    throw error;
}

/// A snapshot names the transactions that it sees: while it stays the same, nobody has committed anything.
QString PqConnection::GetState()
{
    return GetValue(u"SELECT txid_current_snapshot()::text"_s).toString() + u' ' + QString::number(writes);
}

int PqConnection::GetVersion() const
{
    return PQserverVersion(connection);
}

/// Waits for a cancellation on its way, so that it doesn't meet the next statement.
void PqConnection::setStoppable(bool now)
{
    const std::lock_guard lock(mutex);
    stoppable = now;
}

void PqConnection::Cancel()
{
    const std::lock_guard lock(mutex);
    char error[256];
    if (stoppable)
        PQcancel(canceller, error, sizeof error);
}
