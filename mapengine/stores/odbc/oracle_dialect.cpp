/*
 * Puts datasets into Oracle Spatial and finds them there again. Some methods only build pieces of
 * SQL for the caller, such as column types, WKB conversions and the box filter; the others run
 * statements on the connection they are given. Create sets up a table, a sequence, a metadata
 * entry and a spatial index. Read and Insert find these again by names derived from the table's,
 * so the suffixes _GID_SEQ and _GEOM_IDX must agree everywhere.
 */
#include "mapengine/stores/odbc/oracle_dialect.h"

#include <array>

#include <QRegularExpression>

#include "mapengine/map/core/wkb.h"
#include "mapengine/projection/projection.h"
#include "mapengine/stores/odbc/odbc_connection.h"

using namespace Qt::StringLiterals;

/// As its spatial indexes name the kinds of geometry.
static constexpr std::array kinds = {"UNKNOWN_GEOMETRY"_L1, "POINT"_L1,      "LINE"_L1,
                                     "POLYGON"_L1,          "MULTIPOINT"_L1, "MULTILINE"_L1,
                                     "MULTIPOLYGON"_L1,     "COLLECTION"_L1};

std::shared_ptr<ISqlConnection> OracleDialect::Connect() const
{
    // Oracle's client also takes descriptions of a connection, which may start a program.
    static const QRegularExpression nameOrAddress(u"^[\\w.:/-]*$"_s,
                                                  QRegularExpression::UseUnicodePropertiesOption);
    // A name such as "host:1521/service" passes, and so does an empty one; brackets, semicolons,
    // equals signs and blanks do not.
    const QString server = text.Get(u"Server"_s);
    if (!nameOrAddress.match(server).hasMatch())
        throw StoreError{u"\"%1\" is no name of a server"_s.arg(server)};
    // Within braces a closing brace is written twice: the password a}b is sent as {a}}b}. The
    // three values are filled in by one call of arg, so a "%1" inside the password stays as it is.
    const QString password = QString(text.Get(u"Pwd"_s)).replace(u'}', u"}}"_s);
    auto connection = std::make_shared<OdbcConnection>(
        u"Driver={Oracle};DBQ=%1;UID=%2;PWD={%3};"_s.arg(server, text.Get(u"Uid"_s), password));
    // Oracle has no statement that begins a transaction. Without this each statement would be
    // committed at once and could not be rolled back.
    connection->BeginsByItself();
    return connection;
}

// Words

QString OracleDialect::ColumnType(const CFeildDef& field) const
{
    // Upper case before quoting, because Oracle takes quoted names literally and folds unquoted
    // ones to upper case. Otherwise a field "name" could be reached only in quotes.
    const QString name = Quoted(field.name.toUpper()) + u' ';
    switch (field.type) {
    case FeildType::Char:
        return name + u"VARCHAR2(%1)"_s.arg(field.declaredLength);
    case FeildType::Bool:
        return name + u"NUMBER(1)"_s;
    case FeildType::TinyInt:
    case FeildType::SmallInt:
        return name + u"NUMBER(11)"_s;
    case FeildType::Integer:
        return name + u"NUMBER(22)"_s;
    case FeildType::BigInt:
        return name + u"NUMBER(38)"_s;
    case FeildType::Float:
        return name + u"BINARY_FLOAT"_s;
    case FeildType::Double:
        return name + u"BINARY_DOUBLE"_s;
    case FeildType::DateTime:
        return name + u"TIMESTAMP"_s;
    case FeildType::Blob:
        return name + u"BLOB"_s;
    }
    return {};
}

QString OracleDialect::ToWkb(const QString& column) const
{
    return u"SDO_UTIL.TO_WKBGEOMETRY("_s + column + u')';
}

// Geometries, query boxes and the metadata entry all get their system from here. Oracle refuses to
// work with an index when these differ, so "none" must be NULL in each of them.
static QString systemText(int srid)
{
    return srid > 0 ? QString::number(srid) : u"NULL"_s;
}

QString OracleDialect::FromWkb(const QString& placeholder, int srid) const
{
    return u"SDO_GEOMETRY("_s + placeholder + u',' + systemText(srid) + u')';
}

QString OracleDialect::InBox(const SqlTable& table, const RectB& box) const
{
    // SDO_FILTER compares only what the spatial index knows, so it may also let through shapes
    // that merely come near the box. The box is a rectangle given by its lower left and upper
    // right corners. The format 'f' avoids exponents.
    return u"SDO_FILTER(%1,SDO_GEOMETRY(2003,%2,NULL,SDO_ELEM_INFO_ARRAY(1,1003,3),SDO_ORDINATE_ARRAY(%3,%4,%5,%6)))='TRUE'"_s
        .arg(Quoted(table.geometry), systemText(table.srid))
        .arg(box.minX, 0, 'f', 10)
        .arg(box.minY, 0, 'f', 10)
        .arg(box.maxX, 0, 'f', 10)
        .arg(box.maxY, 0, 'f', 10);
}

// What is there

QStringList OracleDialect::GetTables(ISqlConnection& database) const
{
    QStringList names;
    // Only tables with an entry in the spatial metadata are listed. Read starts from the same
    // view.
    const auto rows = database.Query(u"SELECT TABLE_NAME FROM USER_SDO_GEOM_METADATA ORDER BY TABLE_NAME"_s);
    while (rows->Next())
        names << rows->GetValue(0).toString();
    return names;
}

// Oracle has one type for most numbers, so precision and scale decide: NUMBER(10,2) is Double,
// NUMBER(38) BigInt and NUMBER(1) Integer. An INT column has no precision on record; it arrives as
// 0 and gives Integer.
static FeildType fieldType(const QString& type, int precision, int scale)
{
    const auto is = [&type](auto... names) { return ((type == QLatin1StringView(names)) || ...); };
    if (is("NUMBER"))
        return scale > 0 ? FeildType::Double : precision >= 11 ? FeildType::BigInt : FeildType::Integer;
    if (is("BINARY_FLOAT"))
        return FeildType::Float;
    if (is("BINARY_DOUBLE"))
        return FeildType::Double;
    if (is("BLOB", "CLOB"))
        return FeildType::Blob;
    // By its beginning, because the dictionary writes the precision into the name, as in
    // TIMESTAMP(6).
    return is("DATE") || type.startsWith(u"TIMESTAMP") ? FeildType::DateTime : FeildType::Char;
}

// Gives an empty SqlTable when the name is unknown or the table has no gid, so callers test gid.
// The name may come in any case; from then on the database's own spelling is used, since the later
// queries compare exactly.
SqlTable OracleDialect::Read(ISqlConnection& database, const QString& name) const
{
    SqlTable table;
    {
        const auto rows =
            database.Query(u"SELECT TABLE_NAME,COLUMN_NAME,SRID FROM USER_SDO_GEOM_METADATA WHERE "
                           "UPPER(TABLE_NAME)=UPPER(%1)"_s.arg(Literal(name)));
        if (!rows->Next())
            return {};
        table.name = rows->GetValue(0).toString();
        table.geometry = rows->GetValue(1).toString().toUpper();
        // NULL becomes 0, which means no coordinate system.
        table.srid = rows->GetValue(2).toInt();
    }
    if (const auto system = table.srid > 0 ? CProjection::CreateProjection(table.srid) : nullptr)
        table.system = system->GetDefinition();
    // The kind of geometry is on record only with the spatial index. When no index has that name
    // the text is empty, and the table keeps its default type.
    const QString type =
        database
            .GetValue(u"SELECT SDO_LAYER_GTYPE FROM USER_SDO_INDEX_METADATA WHERE SDO_INDEX_NAME="_s +
                      Literal(table.name + u"_GEOM_IDX"_s))
            .toString();
    // The place in kinds is the value of FeatureType: "POLYGON" stands at 3 and gives
    // FeatureType(3). So the order of both must stay the same. The search leaves out 0, the
    // unknown kind.
    for (size_t i = 1; i < kinds.size(); ++i) {
        if (type.compare(kinds[i], Qt::CaseInsensitive) == 0)
            table.type = FeatureType(i);
    }
    QStringList indexed;
    {
        const auto rows = database.Query(u"SELECT COLUMN_NAME FROM USER_IND_COLUMNS WHERE TABLE_NAME="_s +
                                         Literal(table.name));
        while (rows->Next())
            indexed << rows->GetValue(0).toString();
    }
    const auto rows = database.Query(
        u"SELECT COLUMN_NAME,DATA_TYPE,DATA_LENGTH,DATA_PRECISION,DATA_SCALE,NULLABLE "
        "FROM USER_TAB_COLUMNS WHERE TABLE_NAME=%1 ORDER BY COLUMN_ID"_s.arg(Literal(table.name)));
    while (rows->Next()) {
        const QString column = rows->GetValue(0).toString();
        const auto is = [&column](const QString& own) {
            return column.compare(own, Qt::CaseInsensitive) == 0;
        };
        // Columns with a purpose of their own go to their places in the table, and the geometry's
        // is passed over because the metadata has named it. The rest become fields, with an entry
        // in fields and select at the same position.
        if (is(u"gid"_s))
            table.gid = column;
        else if (is(u"externdata"_s))
            table.externData = column;
        else if (is(u"ZLEVEL"_s))
            table.level = column;
        else if (!is(table.geometry)) {
            CFeildDef field;
            field.name = column;
            field.type =
                fieldType(rows->GetValue(1).toString(), rows->GetValue(3).toInt(), rows->GetValue(4).toInt());
            const int length = rows->GetValue(2).toInt();
            field.declaredLength = length > 0 ? length : 1024;
            field.nullable = rows->GetValue(5).toString() != "N"_L1;
            field.index = indexed.contains(column);
            table.fields.push_back(field);
            table.select.push_back(Quoted(column));
        }
    }
    return table.gid.isEmpty() ? SqlTable() : table;
}

RectB OracleDialect::GetBound(ISqlConnection& database, const SqlTable& table) const
{
    // The colons are needed: inside this class FromWkb alone would mean the member that writes
    // SQL. When no shape comes back, the bound is a default RectB.
    const auto shape =
        ::FromWkb(database
                      .GetValue(u"SELECT SDO_UTIL.TO_WKBGEOMETRY(SDO_TUNE.EXTENT_OF(%1,%2)) FROM DUAL"_s.arg(
                          Literal(table.name), Literal(table.geometry)))
                      .toByteArray());
    return shape ? shape->GetEnvelope() : RectB();
}

// Replaces a dataset of the same name. Since Oracle cannot roll back a dropped table, whatever can
// be refused without the database is refused before the first DROP.
void OracleDialect::Create(ISqlConnection& database, const QString& wanted, const CGeoFeildList& fields,
                           const QString& definition, FeatureType type) const
{
    constexpr int longestName = 30, longestText = 4000;
    const QString name = wanted.toUpper();
    int srid = 0;
    // An empty definition is allowed and leaves srid at 0. One that is not understood, or has no
    // EPSG number, is an error.
    if (const auto system = CProjection::CreateProjection(definition)) {
        srid = system->GetEpsgCode();
        if (srid <= 0)
            throw StoreError{u"this database knows coordinate systems by number only"_s};
    } else if (!definition.isEmpty())
        throw StoreError{u"unknown coordinate system"_s};
    const QString sequence = name + u"_GID_SEQ"_s, index = name + u"_GEOM_IDX"_s;
    // The index has the longest derived name, so this test covers the sequence too. Its suffix
    // takes 9 of the 30 characters, which leaves 21 for the dataset.
    if (index.size() > longestName)
        throw StoreError{u"\"%1\" is too long for the name of a dataset"_s.arg(wanted)};
    QString columns;
    for (const CFeildDef& field : fields) {
        if (field.name.size() > longestName ||
            (field.type == FeildType::Char &&
             (field.declaredLength < 1 || field.declaredLength > longestText)))
            throw StoreError{u"no field \"%1\" can be made"_s.arg(field.name)};
        // Each field brings its own comma, so the list can follow the fixed columns directly and
        // may be empty.
        columns += u',' + ColumnType(field);
    }

    // Dropping a table removes neither its metadata entry nor the sequence. Both would be in the
    // way when they are made anew below.
    if (const SqlTable old = Read(database, name); !old.gid.isEmpty()) {
        database.Execute(u"DROP TABLE %1 CASCADE CONSTRAINTS"_s.arg(Quoted(old.name)));
        database.Execute(u"DELETE FROM USER_SDO_GEOM_METADATA WHERE TABLE_NAME="_s + Literal(old.name));
        database.Execute(u"DROP SEQUENCE "_s + Quoted(sequence));
    }
    database.Execute(
        u"CREATE TABLE %1 (\"GID\" INT PRIMARY KEY,\"THE_GEOM\" MDSYS.SDO_GEOMETRY,\"EXTERNDATA\" BLOB,"
        "\"ZLEVEL\" INT%2)"_s.arg(Quoted(name), columns));
    database.Execute(u"CREATE SEQUENCE "_s + Quoted(sequence));
    // Must come before the index: Oracle makes a spatial index only for a column that has its
    // metadata entry.
    database.Execute(u"INSERT INTO USER_SDO_GEOM_METADATA VALUES (%1,'THE_GEOM',MDSYS.SDO_DIM_ARRAY("
                     "MDSYS.SDO_DIM_ELEMENT('X',-2147483647,2147483647,1e-16),"
                     "MDSYS.SDO_DIM_ELEMENT('Y',-2147483647,2147483647,1e-16)),%2)"_s.arg(Literal(name),
                                                                                          systemText(srid)));
    database.Execute(u"CREATE INDEX %1 ON %2(\"THE_GEOM\") INDEXTYPE IS MDSYS.SPATIAL_INDEX PARAMETERS "
                     "('LAYER_GTYPE=%3')"_s.arg(Quoted(index), Quoted(name), kinds[size_t(type)]));
    database.Execute(u"COMMIT"_s);
}

// An id of -1 asks for a new one; another id is taken as it is, and the primary key refuses it if
// it exists. Returns the id used.
int OracleDialect::Insert(ISqlConnection& database, const SqlTable& table, QStringList columns,
                          QStringList values, std::vector<QVariant> bound, int id) const
{
    // Ids may have been given by hand: the sequence passes over them.
    const QString next = u"SELECT %1.NEXTVAL FROM DUAL"_s.arg(Quoted(table.name + u"_GID_SEQ"_s)),
                  taken = u"SELECT COUNT(*) FROM %1 WHERE %2="_s.arg(Quoted(table.name), Quoted(table.gid));
    // If the sequence gives 5 while 5 and 6 were given by hand, it is asked again until 7. Numbers
    // passed over are gone for good, even after a rollback.
    if (id == -1) {
        do
            id = database.GetValue(next).toInt();
        while (database.GetValue(taken + QString::number(id)).toInt() > 0);
    }
    // Written as a number into the text and put last, so the placeholders before it still match
    // the bound values.
    columns << Quoted(table.gid);
    values << QString::number(id);
    database.Execute(
        u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(Quoted(table.name), columns.join(u','), values.join(u',')),
        bound);
    return id;
}
