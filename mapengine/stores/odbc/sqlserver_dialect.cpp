/*
 * Keeps datasets in SQL Server, with a register of them in velmora_tables and the envelope of each
 * feature in four number columns. ExtraValues supplies the envelopes, and InBox and GetBound read
 * only these columns, never the geometry. Create makes table and register entry in one
 * transaction; Read puts a table together from the schema, its indexes and the register. The
 * spatial index is not part of Create but is built by BuildSpatialIndex.
 */
#include "mapengine/stores/odbc/sqlserver_dialect.h"

#include "mapengine/projection/projection.h"
#include "mapengine/stores/odbc/odbc_connection.h"

using namespace Qt::StringLiterals;

/// Stands for "no coordinate system" in velmora_tables.
static constexpr int noSystem = 999999;

// The order is fixed: ExtraValues fills the columns by position with minX, minY, maxX and maxY.
static const QStringList boundColumns = {u"G_MINX"_s, u"G_MINY"_s, u"G_MAXX"_s, u"G_MAXY"_s};

// Read knows by this name whether BuildSpatialIndex has already run, so both must take it from
// here.
static QString spatialIndex(const SqlTable& table)
{
    return u"sp_idx_the_geom_"_s + table.name;
}

std::shared_ptr<ISqlConnection> SqlServerDialect::Connect() const
{
    // In braces a value may contain whatever it likes.
    const auto braced = [](const QString& value) {
        // A closing brace inside is written twice, so a}b becomes {a}}b}.
        return u'{' + QString(value).replace(u'}', u"}}"_s) + u'}';
    };
    // A port of 1433 counts as none given. "host" then gets Port=1433, while "host\INSTANCE" gets
    // no port at all. With port 1500 both get Port=1500.
    const QString server = text.Get(u"Server"_s), port = text.Get(u"Port"_s), user = text.Get(u"Uid"_s),
                  usualPort = u"1433"_s;
    QString options = u"Driver={FreeTDS};TDS_Version=7.4;ClientCharset=UTF-8;Server=%1;Database=%2;"_s.arg(
        server, text.Get(u"Database"_s));
    // A server "host\INSTANCE" says its port itself, and "host,port" names it.
    if (!port.isEmpty() && port != usualPort)
        options += u"Port="_s + port + u';';
    else if (!server.contains(u'\\') && !server.contains(u','))
        options += u"Port="_s + usualPort + u';';
    // Without a user neither name nor password is sent, and the driver decides how to sign in.
    if (!user.isEmpty())
        options += u"UID="_s + user + u";PWD="_s + braced(text.Get(u"Pwd"_s)) + u';';
    auto connection = std::make_shared<OdbcConnection>(options);
    // Holds for the whole connection. Queries do not wait for rows that others have changed but
    // not committed; in return they may see changes that are rolled back later.
    connection->Execute(u"SET TRANSACTION ISOLATION LEVEL READ UNCOMMITTED"_s);
    return connection;
}

// Words

QString SqlServerDialect::ColumnType(const CFeildDef& field) const
{
    const QString name = Quoted(field.name) + u' ';
    switch (field.type) {
    case FeildType::Char:
        // A length goes into the type only if HasEnd says that the field has one.
        return name + (HasEnd(field) ? u"varchar(%1)"_s.arg(field.declaredLength) : u"varchar(max)"_s);
    case FeildType::Bool:
        return name + u"bit"_s;
    case FeildType::Integer:
        return name + u"int"_s;
    case FeildType::Float:
        return name + u"real"_s;
    case FeildType::Double:
        return name + u"float"_s;
    case FeildType::Blob:
        // A field "photo" becomes the column "Zphoto", and Read returns it under that name.
        return Quoted(u'Z' + field.name) + u" image"_s; // so named since the first version
    // The remaining types, such as BigInt and DateTime, put their own name into the SQL, so it
    // must be one that the server knows.
    default:
        return name + field.GetTypeName();
    }
}

// The register's number for "no coordinate system" stays out of the geometries: they get 0
// instead.
QString SqlServerDialect::FromWkb(const QString& placeholder, int srid) const
{
    return u"geometry::STGeomFromWKB(%1,%2)"_s.arg(placeholder).arg(srid == noSystem ? 0 : srid);
}

// Two boxes meet when each begins before the other ends, in both directions; touching is enough.
// For a box from 0 to 10 a feature from 10 to 12 is found, since 12>=0 and 10<=10. Seventeen
// digits give back a double exactly. Rows without an envelope are not found, because a comparison
// with NULL is not true.
QString SqlServerDialect::InBox(const SqlTable&, const RectB& box) const
{
    return u"\"G_MAXX\">=%1 AND \"G_MINX\"<=%2 AND \"G_MAXY\">=%3 AND \"G_MINY\"<=%4"_s
        .arg(box.minX, 0, 'g', 17)
        .arg(box.maxX, 0, 'g', 17)
        .arg(box.minY, 0, 'g', 17)
        .arg(box.maxY, 0, 'g', 17);
}

// What is there

QStringList SqlServerDialect::GetTables(ISqlConnection& database) const
{
    QStringList names;
    // DISTINCT, because nothing in the register keeps a table from being entered twice.
    const auto rows = database.Query(u"SELECT DISTINCT tableName FROM velmora_tables ORDER BY tableName"_s);
    while (rows->Next())
        names << rows->GetValue(0).toString();
    return names;
}

// Types that are not listed, varchar among them, are read as text.
static FeildType fieldType(const QString& name)
{
    static const std::map<QString, FeildType> types = {
        {u"int"_s, FeildType::Integer},        {u"float"_s, FeildType::Double},
        {u"real"_s, FeildType::Float},         {u"bigint"_s, FeildType::BigInt},
        {u"bit"_s, FeildType::Bool},           {u"image"_s, FeildType::Blob},
        {u"varbinary"_s, FeildType::Blob},     {u"smallint"_s, FeildType::SmallInt},
        {u"tinyint"_s, FeildType::TinyInt},    {u"datetime"_s, FeildType::DateTime},
        {u"datetime2"_s, FeildType::DateTime}, {u"date"_s, FeildType::DateTime},
        {u"decimal"_s, FeildType::Double}};
    const auto found = types.find(name.toLower());
    return found == types.end() ? FeildType::Char : found->second;
}

// Gives an empty SqlTable unless both gid and the_geom are there, which also covers an unknown
// name. A table that is missing in the register can still be read: it has no coordinate system and
// keeps the default type.
SqlTable SqlServerDialect::Read(ISqlConnection& database, const QString& name) const
{
    SqlTable table;
    table.srid = noSystem;
    const auto rows =
        database.Query(u"SELECT TABLE_NAME,COLUMN_NAME,DATA_TYPE,IS_NULLABLE,CHARACTER_MAXIMUM_LENGTH FROM "
                       u"INFORMATION_SCHEMA.COLUMNS "
                       "WHERE lower(TABLE_NAME)=lower(%1) ORDER BY ORDINAL_POSITION"_s.arg(Literal(name)));
    while (rows->Next()) {
        table.name = rows->GetValue(0).toString();
        const QString column = rows->GetValue(1).toString();
        const auto is = [&column](const QString& own) {
            return column.compare(own, Qt::CaseInsensitive) == 0;
        };
        if (is(u"gid"_s))
            table.gid = column;
        else if (is(u"the_geom"_s))
            table.geometry = column;
        else if (is(u"externdata"_s))
            table.externData = column;
        else if (is(u"ZLEVEL"_s))
            table.level = column;
        else if (!boundColumns.contains(column, Qt::CaseInsensitive)) {
            CFeildDef field;
            field.name = column;
            field.type = fieldType(rows->GetValue(2).toString());
            field.nullable = rows->GetValue(3).toString() == "YES"_L1;
            const int length = rows->GetValue(4).toInt();
            // The server reports -1 for varchar(max), which becomes 1024. Numbers have no length:
            // NULL gives 0.
            field.declaredLength = length < 0 ? 1024 : length;
            table.fields.push_back(field);
            table.select.push_back(Quoted(column));
        }
    }
    if (table.gid.isEmpty() || table.geometry.isEmpty())
        return {};
    const auto indexes = database.Query(
        u"SELECT name FROM sys.indexes WHERE object_id=OBJECT_ID(%1)"_s.arg(Literal(table.name)));
    // Indexes are recognised by name alone, so one made under another name is not noticed.
    while (indexes->Next()) {
        if (indexes->GetValue(0).toString() == spatialIndex(table))
            table.indexed = true;
        for (CFeildDef& field : table.fields) {
            if (indexes->GetValue(0).toString() == IndexName(table, field.name))
                field.index = 1;
        }
    }
    const auto known =
        database.Query(u"SELECT srid,geom_type FROM velmora_tables WHERE tableName="_s + Literal(table.name));
    if (known->Next()) {
        table.srid = known->GetValue(0).toInt();
        table.type = GeometryType(known->GetValue(1).toString());
        // The number for "none" must not be looked up as if it were a real system.
        if (const auto system = table.srid == noSystem ? nullptr : CProjection::CreateProjection(table.srid))
            table.system = system->GetDefinition();
    }
    return table;
}

RectB SqlServerDialect::GetBound(ISqlConnection& database, const SqlTable& table) const
{
    const auto rows =
        database.Query(u"SELECT min(\"G_MINX\"),min(\"G_MINY\"),max(\"G_MAXX\"),max(\"G_MAXY\") FROM "_s +
                       Quoted(table.name));
    // Over an empty table min and max still give one row, but of NULLs, so the first value has to
    // be tested as well.
    if (!rows->Next() || !rows->GetValue(0).isValid())
        return {};
    return {rows->GetValue(0).toDouble(), rows->GetValue(1).toDouble(), rows->GetValue(2).toDouble(),
            rows->GetValue(3).toDouble()};
}

// Replaces a dataset of the same name. Coordinate system and columns are settled before the
// transaction begins, so errors there leave nothing to undo.
void SqlServerDialect::Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                              const QString& definition, FeatureType type) const
{
    int srid = noSystem;
    if (const auto system = CProjection::CreateProjection(definition)) {
        srid = system->GetEpsgCode();
        if (srid <= 0)
            throw StoreError{u"this database knows coordinate systems by number only"_s};
    } else if (!definition.isEmpty())
        throw StoreError{u"unknown coordinate system"_s};
    QString columns;
    for (const CFeildDef& field : fields)
        columns += u',' + ColumnType(field);

    // SQL Server can also roll back CREATE and DROP TABLE. If a later step fails, the old dataset
    // and its entry are still there.
    database.Execute(BeginText());
    try {
        // The register is made together with the first dataset.
        const bool known =
            database
                .GetValue(
                    u"SELECT count(*) FROM INFORMATION_SCHEMA.TABLES WHERE TABLE_NAME='velmora_tables'"_s)
                .toInt() > 0;
        if (!known)
            database.Execute(
                u"CREATE TABLE velmora_tables (id int IDENTITY(1,1) NOT NULL,tableName varchar(100) NOT NULL,"
                "geom_col varchar(100) NOT NULL,srid int NOT NULL,geom_type varchar(100) NOT NULL,"
                "CONSTRAINT PK_velmora_tables PRIMARY KEY CLUSTERED (id))"_s);
        // The entry must go with the table: otherwise the name would be in the register twice, and
        // Read, which takes the first row, might get the old coordinate system.
        if (const SqlTable old = Read(database, name); !old.gid.isEmpty()) {
            database.Execute(u"DROP TABLE "_s + Quoted(old.name));
            database.Execute(u"DELETE FROM velmora_tables WHERE tableName="_s + Literal(old.name));
        }
        // The clustered primary key is needed later: SQL Server makes a spatial index only on a
        // table that has one.
        database.Execute(
            u"CREATE TABLE %1 (\"gid\" int IDENTITY(1,1) NOT NULL,\"the_geom\" geometry NOT NULL,"
            "\"externdata\" varbinary(max),\"ZLEVEL\" int,\"G_MINX\" float,\"G_MINY\" float,\"G_MAXX\" float,"
            "\"G_MAXY\" float%2,PRIMARY KEY CLUSTERED (\"gid\"))"_s.arg(Quoted(name), columns));
        database.Execute(
            u"INSERT INTO velmora_tables(tableName,geom_col,srid,geom_type) VALUES(%1,'the_geom',%2,'%3')"_s
                .arg(Literal(name))
                .arg(srid)
                .arg(type == FeatureType::None ? u"UNKOWN"_s : GeometryName(type)));
        database.Execute(u"COMMIT"_s);
    } catch (const StoreError&) {
        // Undone first; then the caller gets the original error.
        database.Undo();
        throw;
    }
}

// Rows and indexes

std::vector<FieldAttrib> SqlServerDialect::ExtraValues(const CFeature& feature) const
{
    // These must be written whenever the geometry is: a feature with an old envelope would be
    // looked for in the wrong place.
    const RectB& box = feature.GetEnvelope();
    return {{boundColumns[0], FeildType::Double, box.minX},
            {boundColumns[1], FeildType::Double, box.minY},
            {boundColumns[2], FeildType::Double, box.maxX},
            {boundColumns[3], FeildType::Double, box.maxY}};
}

int SqlServerDialect::Insert(ISqlConnection& database, const SqlTable& table, QStringList columns,
                             QStringList values, std::vector<QVariant> bound, int id) const
{
    // Captures by reference, so the id added further down is part of the statement when it runs.
    // OUTPUT returns the gid with the insert itself, without a second query.
    const auto insert = [&] {
        return database
            .GetValue(u"INSERT INTO %1 (%2) OUTPUT inserted.%3 VALUES (%4)"_s.arg(
                          Quoted(table.name), columns.join(u','), Quoted(table.gid), values.join(u',')),
                      bound)
            .toInt();
    };
    // With -1 the server numbers the row itself.
    if (id == -1)
        return insert();
    columns << Quoted(table.gid);
    values << QString::number(id);
    // The server takes a gid from outside only while this is on, and a session can have it on for
    // one table at a time. Left on, it would block the same for another table and make inserts
    // without an id fail here.
    const QString own = u"SET IDENTITY_INSERT "_s + Quoted(table.name);
    database.Execute(own + u" ON"_s);
    try {
        insert();
    } catch (const StoreError& error) {
        // On a lost connection this statement would fail as well, and its error would take the
        // place of the first.
        if (!error.lost)
            database.Execute(own + u" OFF"_s);
        throw;
    }
    database.Execute(own + u" OFF"_s);
    return id;
}

// Does nothing when the spatial index exists. Otherwise it is best called when the rows are in,
// because the grid of a projected dataset is laid over the bound they have at that moment.
void SqlServerDialect::BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const
{
    if (table.indexed)
        return;
    const auto system = CProjection::CreateProjection(table.system);
    // Degrees have natural limits, so later rows fit as well. Shapes outside the grid are still
    // found, but the index hardly helps with them.
    RectB grid = system && system->IsLatLong() ? RectB(-180, -90, 180, 90) : GetBound(database, table);
    // The grid needs some extent, so a dataset without a bound gets a square around the origin.
    if (grid.IsEmpty())
        grid = RectB(-10000, -10000, 10000, 10000);
    database.Execute(
        u"CREATE SPATIAL INDEX %1 ON %2(%3) USING GEOMETRY_GRID WITH (BOUNDING_BOX=(xmin=%4,ymin=%5,xmax=%6,"
        "ymax=%7),GRIDS=(LEVEL_1=HIGH,LEVEL_2=HIGH,LEVEL_3=HIGH,LEVEL_4=HIGH),CELLS_PER_OBJECT=64,PAD_INDEX=ON)"_s
            .arg(Quoted(spatialIndex(table)), Quoted(table.name), Quoted(table.geometry))
            .arg(grid.minX, 0, 'f', 6)
            .arg(grid.minY, 0, 'f', 6)
            .arg(grid.maxX, 0, 'f', 6)
            .arg(grid.maxY, 0, 'f', 6));
    // InBox compares these columns and not the geometry, so each needs a plain index.
    for (const QString& column : boundColumns)
        database.Execute(u"CREATE INDEX %1 ON %2 (%3)"_s.arg(Quoted(IndexName(table, column)),
                                                             Quoted(table.name), Quoted(column)));
}

// SQL Server wants the table too, because index names are unique only within a table.
void SqlServerDialect::DropIndex(ISqlConnection& database, const SqlTable& table, const QString& field) const
{
    database.Execute(u"DROP INDEX %1 ON %2"_s.arg(Quoted(IndexName(table, field)), Quoted(table.name)));
}
