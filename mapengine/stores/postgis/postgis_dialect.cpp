#include "mapengine/stores/postgis/postgis_dialect.h"

#include <QLocale>
#include <QtEndian>

#include "mapengine/stores/postgis/pq_connection.h"
#include "mapengine/stores/sql/coordinate_systems.h"

using namespace Qt::StringLiterals;

std::shared_ptr<ISqlConnection> PostgisDialect::Connect() const
{
    auto connection = std::make_shared<PqConnection>(text);
    connection->Execute(u"SET TIME ZONE 8"_s); // in which times with a zone are read, too
    return connection;
}

// Words

/// A new name. The server would cut a long one without a word, and nobody would find it again.
static QString newName(const QString& name)
{
    constexpr qsizetype longest = 63;
    if (name.toUtf8().size() > longest)
        throw StoreError{u"\"%1\" is too long for a name"_s.arg(name)};
    return name.toLower();
}

QString PostgisDialect::ColumnType(const CFeildDef& field) const
{
    const QString name = Quoted(newName(field.name)) + u' ';
    switch (field.type) {
    case FeildType::Char:
        return name + (HasEnd(field) ? u"character varying(%1)"_s.arg(field.declaredLength) : u"text"_s);
    case FeildType::Bool:
        return name + u"boolean"_s;
    case FeildType::TinyInt:
        return name + u"smallint"_s;
    case FeildType::Float:
        return name + u"real"_s;
    case FeildType::Double:
        return name + u"double precision"_s;
    case FeildType::DateTime:
        return name + u"timestamp without time zone"_s;
    case FeildType::Blob:
        return name + u"bytea"_s;
    default:
        return name + field.GetTypeName();
    }
}

QString PostgisDialect::ToWkb(const QString& column) const
{
    return u"ST_AsBinary("_s + column + u')';
}

QString PostgisDialect::FromWkb(const QString& placeholder, int srid) const
{
    return u"ST_GeomFromWKB(%1::bytea,%2)"_s.arg(placeholder).arg(srid);
}

/// Columns without a type leave it to each row which system it has.
QString PostgisDialect::NewShape(const QString& placeholder, const SqlTable& table) const
{
    return u"ST_SetSRID(ST_GeomFromWKB(%1::bytea),coalesce(nullif(ST_SRID(%2),0),%3))"_s.arg(
        placeholder, Quoted(table.geometry), QString::number(table.srid));
}

QString PostgisDialect::InBox(const SqlTable& table, const RectB& box) const
{
    return u"%1 && ST_MakeEnvelope(%2,%3,%4,%5,%6)"_s.arg(Quoted(table.geometry))
        .arg(box.minX, 0, 'g', 17)
        .arg(box.minY, 0, 'g', 17)
        .arg(box.maxX, 0, 'g', 17)
        .arg(box.maxY, 0, 'g', 17)
        .arg(table.srid);
}

// What is there

QStringList PostgisDialect::GetTables(ISqlConnection& database) const
{
    QStringList names;
    const auto rows =
        database.Query(u"SELECT DISTINCT f_table_name::text FROM geometry_columns ORDER BY 1"_s);
    while (rows->Next())
        names << rows->GetValue(0).toString();
    return names;
}

static FeildType fieldType(int type)
{
    switch (type) {
    case 16:
        return FeildType::Bool;
    case 17:
        return FeildType::Blob;
    case 20:
        return FeildType::BigInt;
    case 21:
        return FeildType::SmallInt;
    case 23:
        return FeildType::Integer;
    case 700:
        return FeildType::Float;
    case 701:
        return FeildType::Double;
    case 1082:
    case 1114:
    case 1184:
        return FeildType::DateTime;
    default:
        return FeildType::Char;
    }
}

static bool isWhole(int type)
{
    return fieldType(type) >= FeildType::SmallInt && fieldType(type) <= FeildType::BigInt;
}

/// A condition for indexes on one column; others may lie in it, but they have no class there.
static const QString ofOneColumn = u"array_length(indclass,1)=1"_s;

/// The column that names each row of a table by a number; none where it might be the same for two, or has
/// numbers beyond 32 bits.
static QString keyOf(ISqlConnection& database, int relation, const QString& table)
{
    // An index says nothing about the rows of tables that inherit from this one.
    const auto keys =
        database.Query(u"SELECT attname::text,atttypid::integer FROM pg_attribute a JOIN pg_index i ON "
                       u"i.indrelid=attrelid AND "
                       "i.indkey[0]=attnum JOIN pg_class c ON c.oid=attrelid WHERE attrelid=$1::integer::oid "
                       "AND attnotnull AND "
                       "%1 AND indisunique AND indisvalid AND indpred IS NULL AND "
                       "(relkind='p' OR NOT EXISTS(SELECT 1 FROM pg_inherits WHERE inhparent=attrelid)) "
                       "ORDER BY lower(attname)<>'gid',NOT indisprimary,attnum"_s.arg(ofOneColumn),
                       {relation});
    while (keys->Next()) {
        const QString column = keys->GetValue(0).toString();
        const int type = keys->GetValue(1).toInt();
        if (!isWhole(type))
            continue;
        if (fieldType(type) != FeildType::BigInt)
            return column;
        const auto range =
            database.Query(u"SELECT min(%1),max(%1) FROM %2"_s.arg(Quoted(column), Quoted(table)));
        if (range->Next() && HoldsIds(range->GetValue(0), range->GetValue(1)))
            return column;
    }
    return {};
}

SqlTable PostgisDialect::Read(ISqlConnection& database, const QString& name) const
{
    SqlTable table;
    int relation = 0;
    {
        const auto rows = database.Query(
            u"SELECT c.oid::integer,c.relname::text,g.f_geometry_column::text,g.srid,g.type::text,"
            u"g.coord_dimension>2 FROM "
            u"pg_class c "
            "JOIN pg_namespace n ON n.oid=c.relnamespace "
            "JOIN geometry_columns g ON g.f_table_schema=n.nspname AND g.f_table_name=c.relname "
            "WHERE lower(c.relname)=lower($1) AND pg_table_is_visible(c.oid) ORDER BY c.relname<>$1, "
            "g.f_geometry_column<>'the_geom' LIMIT 1"_s,
            {name});
        if (!rows->Next()) {
            // What somebody may not read isn't listed there.
            const QVariant mayRead =
                database.GetValue(u"SELECT has_table_privilege(oid,'SELECT') FROM pg_class WHERE "
                                  "lower(relname)=lower($1) AND pg_table_is_visible(oid)"_s,
                                  {name});
            if (mayRead.isValid() && !mayRead.toBool())
                throw StoreError{u"permission denied for table "_s + name};
            return {};
        }
        relation = rows->GetValue(0).toInt();
        table.name = rows->GetValue(1).toString();
        table.geometry = rows->GetValue(2).toString();
        table.srid = rows->GetValue(3).toInt();
        QString type = rows->GetValue(4).toString();
        if (type.endsWith(u'M') && type != "GEOM"_L1)
            type.chop(1);
        table.type = GeometryType(type);
        table.hasHeights = rows->GetValue(5).toBool();
    }
    const QString shape = Quoted(table.geometry);
    if (table.srid == 0) {
        table.ownSystem = u"ST_SRID(%1)"_s.arg(shape);
        // Then it is that of its rows, if they agree. A thousand of them tell enough, and soon.
        const auto systems =
            database.Query(u"SELECT min(srid),max(srid) FROM (SELECT nullif(ST_SRID(%1),0) AS srid FROM %2 "
                           "LIMIT 1000) AS each"_s.arg(shape, Quoted(table.name)));
        if (systems->Next() && systems->GetValue(0) == systems->GetValue(1))
            table.srid = systems->GetValue(0).toInt();
    }
    table.heights = u"CASE WHEN ST_NDims(%1)>2 THEN ST_AsBinary(%1,'NDR') END"_s.arg(shape);
    if (table.srid > 0)
        table.system = SystemOfSrid(database, table.srid);
    table.gid = keyOf(database, relation, table.name);
    table.hasUniqueIds = !table.gid.isEmpty();
    const bool canCompute = static_cast<PqConnection&>(database).GetVersion() >= 120000;
    const auto rows = database.Query(
        u"SELECT attname::text,atttypid::integer,atttypmod,attnotnull,"
        "EXISTS(SELECT 1 FROM pg_index i WHERE i.indrelid=attrelid AND %1 AND i.indkey[0]=attnum "
        "AND NOT i.indisprimary),%2 "
        "FROM pg_attribute WHERE attrelid=$1::integer::oid AND attnum>0 AND NOT attisdropped ORDER BY attnum"_s
            .arg(ofOneColumn, canCompute ? u"attgenerated<>''"_s : u"false"_s),
        {relation});
    while (rows->Next()) {
        const QString column = rows->GetValue(0).toString();
        const auto is = [&column](const QString& own) {
            return column.compare(own, Qt::CaseInsensitive) == 0;
        };
        const int type = rows->GetValue(1).toInt(), modifier = rows->GetValue(2).toInt();
        if (column == table.gid || column == table.geometry)
            continue;
        if (table.gid.isEmpty() && is(u"gid"_s) && isWhole(type))
            table.gid = column; // of a view, say: good enough to be looked up
        else if (is(u"externdata"_s))
            table.externData = column;
        else if (is(u"zlevel"_s))
            table.level = column;
        else {
            CFeildDef field;
            field.name = column;
            field.type = fieldType(type);
            field.declaredLength = modifier > 4 && type != 1700 ? modifier - 4 : 1024;
            field.nullable = rows->GetValue(3).toInt() == 0;
            field.index = rows->GetValue(4).toInt();
            table.fields.push_back(field);
            if (field.type == FeildType::DateTime)
                table.whole[column] = Quoted(column) + u"::text"_s;
            if (rows->GetValue(5).toBool())
                table.computed << column;
            // What is no number, time or bytes the server itself writes as a text.
            table.select.push_back(Quoted(column) +
                                   (field.type == FeildType::Char ? u"::text"_s : QString()));
        }
    }
    return table;
}

RectB PostgisDialect::GetBound(ISqlConnection& database, const SqlTable& table) const
{
    const auto rows =
        database.Query(u"SELECT ST_XMin(e),ST_YMin(e),ST_XMax(e),ST_YMax(e) FROM "
                       "(SELECT ST_Extent(%1) AS e FROM %2) AS extent WHERE e IS NOT NULL"_s.arg(
                           Quoted(table.geometry), Quoted(table.name)));
    if (!rows->Next())
        return {};
    return {rows->GetValue(0).toDouble(), rows->GetValue(1).toDouble(), rows->GetValue(2).toDouble(),
            rows->GetValue(3).toDouble()};
}

void PostgisDialect::Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                            const QString& system, FeatureType type) const
{
    const QString table = newName(name);
    QString columns;
    for (const CFeildDef& field : fields)
        columns += u',' + ColumnType(field);
    database.Execute(u"BEGIN"_s);
    try {
        const int srid = SridOfSystem(database, system).value_or(0);
        if (Read(database, table).name == table)
            database.Execute(u"DROP TABLE "_s + Quoted(table));
        database.Execute(u"CREATE TABLE %1 (gid serial PRIMARY KEY,externdata bytea,zlevel integer%2,"
                         "the_geom geometry(%3,%4))"_s.arg(Quoted(table), columns, GeometryName(type))
                             .arg(srid));
        database.Execute(u"COMMIT"_s);
    } catch (const StoreError&) {
        database.Undo();
        throw;
    }
}

// Rows and indexes

int PostgisDialect::Insert(ISqlConnection& database, const SqlTable& table, QStringList columns,
                           QStringList values, std::vector<QVariant> bound, int id) const
{
    if (id != -1) {
        columns << Quoted(table.gid);
        values << QString::number(id);
    }
    // Without that some columns take only the server's own numbers.
    const bool canOverride = id != -1 && static_cast<PqConnection&>(database).GetVersion() >= 100000;
    const int stored = IdOf(database.GetValue(u"INSERT INTO %1 (%2)%3 VALUES (%4) RETURNING %5"_s.arg(
                                                  Quoted(table.name), columns.join(u','),
                                                  canOverride ? u" OVERRIDING SYSTEM VALUE"_s : QString(),
                                                  values.join(u','), Quoted(table.gid)),
                                              bound));
    if (id != -1)
        database.Execute(u"SELECT setval(s::regclass,greatest(nextval(s::regclass),%1)) FROM "
                         "pg_get_serial_sequence(%2,%3) AS s WHERE s IS NOT NULL"_s.arg(
                             QString::number(id), Literal(Quoted(table.name)), Literal(table.gid)));
    return stored;
}

/// As the server reads it in a COPY.
static QByteArray copyText(const QVariant& value)
{
    if (!value.isValid())
        return "\\N";
    if (value.typeId() == QMetaType::QByteArray)
        return "\\\\x" + value.toByteArray().toHex();
    if (value.typeId() == QMetaType::Double)
        return QByteArray::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    QByteArray text = value.toString().toUtf8();
    text.replace('\\', "\\\\").replace('\t', "\\t").replace('\n', "\\n").replace('\r', "\\r");
    return text;
}

bool PostgisDialect::InsertRows(ISqlConnection& database, const SqlTable& table, const QStringList& columns,
                                const std::vector<std::vector<QVariant>>& rows) const
{
    QByteArray text;
    for (const std::vector<QVariant>& row : rows) {
        // Between the kind of the geometry, which gets a flag for it, and the rest stands its system.
        constexpr qsizetype headSize = 5;
        constexpr char withSystem = 0x20;
        QByteArray wkb = row.front().toByteArray();
        wkb[headSize - 1] = char(wkb[headSize - 1] | withSystem);
        const qint32 system = qToLittleEndian(qint32(table.srid));
        wkb.insert(headSize, reinterpret_cast<const char*>(&system), sizeof system);
        text += wkb.toHex();
        for (size_t i = 1; i < row.size(); ++i)
            text += '\t' + copyText(row[i]);
        text += '\n';
    }
    static_cast<PqConnection&>(database).Copy(
        u"COPY %1 (%2) FROM STDIN"_s.arg(Quoted(table.name), columns.join(u',')), text);
    return true;
}

void PostgisDialect::BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const
{
    database.Execute(u"CREATE INDEX IF NOT EXISTS %1 ON %2 USING gist(%3)"_s.arg(
        Quoted(IndexName(table, table.geometry)), Quoted(table.name), Quoted(table.geometry)));
}
