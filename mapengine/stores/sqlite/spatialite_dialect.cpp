#include "mapengine/stores/sqlite/spatialite_dialect.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/stores/sql/coordinate_systems.h"
#include "mapengine/stores/sqlite/sqlite_connection.h"

using namespace Qt::StringLiterals;

/// Stands for "no coordinate system" in SpatiaLite's tables.
static constexpr int noSystem = 999999;

static QString indexOf(const SqlTable& table)
{
    return u"idx_"_s + table.name + u'_' + table.geometry;
}

std::shared_ptr<ISqlConnection> SpatialiteDialect::Connect() const
{
    return std::make_shared<SqliteConnection>(path, kind == Kind::Olmu ? SqliteConnection::Mode::Read
                                                                       : SqliteConnection::Mode::Write);
}

// Making files and datasets

void SpatialiteDialect::CreateFile(const QString& name, const CGeoFeildList& fields, const QString& system,
                                   FeatureType type) const
{
    const auto prepare = [](SqliteConnection& database) {
        if (database.GetValue(u"SELECT InitSpatialMetadata(1)"_s).toInt() != 1) {
            database.Undo();
            // It doesn't say why. Most often there is no room for it, and none for as many bytes then.
            database.Execute(u"CREATE TABLE room AS SELECT zeroblob(10000000)"_s);
            throw StoreError{u"the file cannot be prepared for maps"_s};
        }
        database.Execute(u"INSERT INTO spatial_ref_sys(srid,auth_name,auth_srid,ref_sys_name,proj4text) "
                         "VALUES(999999,'epsg',999999,'WGS 84','')"_s);
    };
    if (kind == Kind::Memory) {
        SqliteConnection database(path, SqliteConnection::Mode::Create);
        if (database.GetValue(u"SELECT count(*) FROM sqlite_master"_s).toInt() == 0)
            prepare(database);
        Create(database, name, fields, system, type);
        return;
    }
    if (QFile::exists(path)) {
        if (kind == Kind::Single)
            throw StoreError{u"%1 exists already"_s.arg(path)};
        SqliteConnection database(path, SqliteConnection::Mode::Write);
        Create(database, name, fields, system, type);
        return;
    }
    // Aside, so that a file is there only when it is whole.
    const QString aside = path + u".new"_s;
    const auto removeAside = [&aside] {
        QFile::remove(aside);
        QFile::remove(aside + u"-journal"_s); // which a full disk leaves: it would spoil the next one
    };
    removeAside();
    try {
        SqliteConnection database(aside, SqliteConnection::Mode::Create);
        prepare(database);
        Create(database, name, fields, system, type);
    } catch (const StoreError&) {
        removeAside();
        throw;
    }
    if (!QFile::rename(aside, path)) {
        removeAside();
        throw StoreError{u"%1 cannot be written"_s.arg(path)};
    }
}

void SpatialiteDialect::Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                               const QString& system, FeatureType type) const
{
    QString columns = u"gid INTEGER PRIMARY KEY AUTOINCREMENT,externdata BLOB,ZLEVEL int"_s;
    for (const CFeildDef& field : fields)
        columns += u',' + ColumnType(field);
    database.Execute(u"BEGIN IMMEDIATE"_s);
    try {
        if (const SqlTable old = Read(database, name); !old.name.isEmpty()) {
            const QString of = Literal(old.name) + u',' + Literal(old.geometry);
            if (old.indexed)
                database.Execute(u"SELECT DisableSpatialIndex("_s + of + u')');
            database.Execute(u"SELECT DiscardGeometryColumn("_s + of + u')');
            database.Execute(u"DROP TABLE IF EXISTS "_s + Quoted(indexOf(old)));
            database.Execute(u"DROP TABLE "_s + Quoted(old.name));
        }
        database.Execute(u"CREATE TABLE "_s + Quoted(name) + u" ("_s + columns + u')');
        const int srid = SridOfSystem(database, system).value_or(noSystem);
        if (database
                .GetValue(u"SELECT AddGeometryColumn(%1,'the_geom',%2,'%3',2)"_s.arg(Literal(name))
                              .arg(srid)
                              .arg(GeometryName(type)))
                .toInt() != 1)
            throw StoreError{u"no geometry column can be made for \"%1\""_s.arg(name)};
        database.Execute(u"COMMIT"_s);
    } catch (const StoreError&) {
        database.Undo();
        throw;
    }
}

QString SpatialiteDialect::ColumnType(const CFeildDef& field) const
{
    const QString name = Quoted(field.name) + u' ';
    switch (field.type) {
    case FeildType::Char:
        return name + u"varchar(%1)"_s.arg(field.declaredLength);
    case FeildType::Bool:
    case FeildType::TinyInt:
        return name + u"tinyint"_s;
    case FeildType::Float:
        return name + u"real"_s;
    case FeildType::DateTime:
        return name + u"TimeStamp"_s;
    default:
        return name + field.GetTypeName();
    }
}

// What is there

QStringList SpatialiteDialect::GetTables(ISqlConnection& database) const
{
    QStringList names;
    const auto rows =
        database.Query(u"SELECT DISTINCT t.name FROM geometry_columns g JOIN sqlite_master t "
                       "ON lower(t.name)=lower(g.f_table_name) WHERE t.type='table' ORDER BY t.rowid"_s);
    while (rows->Next())
        names << rows->GetValue(0).toString();
    return names;
}

static int declaredLength(const QString& declared, FeildType type)
{
    if (type == FeildType::Blob)
        return 100;
    const auto number = QRegularExpression(u"\\((\\d+)"_s).match(declared);
    return type != FeildType::Char                                ? 0
           : number.hasMatch()                                    ? number.captured(1).toInt()
           : declared.startsWith(u"varchar", Qt::CaseInsensitive) ? 20
                                                                  : 0;
}

SqlTable SpatialiteDialect::Read(ISqlConnection& database, const QString& name) const
{
    SqlTable table;
    table.name =
        database
            .GetValue(
                u"SELECT name FROM sqlite_master WHERE type IN ('table','view') AND lower(name)=lower("_s +
                Literal(name) + u')')
            .toString();
    if (table.name.isEmpty())
        return {};
    {
        // Files made before SpatiaLite 4 say the kind by name.
        const bool isOld = database
                               .GetValue(u"SELECT count(*) FROM pragma_table_info('geometry_columns') WHERE "
                                         "name='geometry_type'"_s)
                               .toInt() == 0;
        const auto rows =
            database.Query(u"SELECT f_geometry_column,srid,%1,spatial_index_enabled,coord_dimension FROM "
                           u"geometry_columns WHERE "
                           "lower(f_table_name)=lower(%2)"_s.arg(isOld ? u"type"_s : u"geometry_type"_s,
                                                                 Literal(table.name)));
        if (!rows->Next())
            return {};
        table.geometry = rows->GetValue(0).toString();
        table.srid = rows->GetValue(1).toInt();
        const int type = rows->GetValue(2).toInt() % 1000; // the thousands say heights and measures
        table.type = isOld       ? GeometryType(rows->GetValue(2).toString())
                     : type <= 7 ? FeatureType(type)
                                 : FeatureType::None;
        table.indexed = rows->GetValue(3).toInt() == 1;
        const QString dimension = rows->GetValue(4).toString();
        table.hasHeights = dimension != "2"_L1 && dimension != "XY"_L1;
    }
    if (table.srid != noSystem)
        table.system = SystemOfSrid(database, table.srid);

    QStringList indexed;
    {
        const auto rows = database.Query(u"SELECT c.name FROM pragma_index_list("_s + Literal(table.name) +
                                         u") l JOIN pragma_index_info(l.name) c"_s);
        while (rows->Next())
            indexed << rows->GetValue(0).toString();
    }
    // A row's number names it. A key that is one has no index of its own.
    const bool isNumbered = database
                                .GetValue(u"SELECT type='table' AND NOT wr FROM pragma_table_list("_s +
                                          Literal(table.name) + u')')
                                .toBool();
    const bool hasOtherKey = database
                                 .GetValue(u"SELECT count(*) FROM pragma_index_list("_s +
                                           Literal(table.name) + u") WHERE origin='pk'"_s)
                                 .toInt() > 0;
    QStringList columns;
    const auto rows = database.Query(u"SELECT name,type,pk,\"notnull\" FROM pragma_table_info("_s +
                                     Literal(table.name) + u')');
    while (rows->Next()) {
        const QString column = rows->GetValue(0).toString();
        const auto is = [&column](const QString& own) {
            return column.compare(own, Qt::CaseInsensitive) == 0;
        };
        columns << column;
        if (isNumbered ? rows->GetValue(2).toInt() == 1 && !hasOtherKey : is(u"gid"_s))
            table.gid = column;
        else if (is(table.geometry))
            table.geometry = column;
        else if (is(u"externdata"_s))
            table.externData = column;
        else if (is(u"ZLEVEL"_s))
            table.level = column;
        else {
            CFeildDef field;
            field.name = column;
            const QString declared = rows->GetValue(1).toString();
            field.type = SqliteConnection::TypeOf(declared);
            field.declaredLength = declaredLength(declared, field.type);
            field.nullable = rows->GetValue(3).toInt() == 0;
            field.index = indexed.contains(column) ? 1 : 0;
            table.fields.push_back(field);
            // Alone, the name of a column that has been dropped since would be taken for a text.
            table.select.push_back(Quoted(table.name) + u'.' + Quoted(column));
            if (field.type != FeildType::Blob) // a column may hold anything, whatever its type
                table.whole[column] = table.select.back();
        }
    }
    table.heights = u"CASE WHEN ST_NDims(%1)>2 THEN AsBinary(%1) END"_s.arg(Quoted(table.geometry));
    if (isNumbered) {
        for (const QString& own : {u"ROWID"_s, u"_ROWID_"_s, u"OID"_s}) {
            if (table.gid.isEmpty() && !columns.contains(own, Qt::CaseInsensitive))
                table.gid = own;
        }
        const auto range = database.Query(u"SELECT (SELECT min(%1) FROM %2),(SELECT max(%1) FROM %2)"_s.arg(
            Quoted(table.gid), Quoted(table.name)));
        table.hasUniqueIds = range->Next() && HoldsIds(range->GetValue(0), range->GetValue(1));
    } else {
        table.hasUniqueIds = false;
        table.indexed = table.indexed && !table.gid.isEmpty(); // the index has only ids
    }
    return table;
}

RectB SpatialiteDialect::GetBound(ISqlConnection& database, const SqlTable& table) const
{
    const QString column = Quoted(table.geometry);
    const auto rows = database.Query(
        u"SELECT min(MbrMinX(%1)),min(MbrMinY(%1)),max(MbrMaxX(%1)),max(MbrMaxY(%1)) FROM %2"_s.arg(
            column, Quoted(table.name)));
    if (!rows->Next() || !rows->GetValue(0).isValid())
        return {};
    return {rows->GetValue(0).toDouble(), rows->GetValue(1).toDouble(), rows->GetValue(2).toDouble(),
            rows->GetValue(3).toDouble()};
}

// Words

QString SpatialiteDialect::FromWkb(const QString& placeholder, int srid) const
{
    // It answers nothing to shapes that it doesn't understand. They must be refused, not stored as nothing,
    // and before its triggers see them: those undo the whole edit.
    return u"coalesce(GeomFromWKB(%1,%2),refuse_shape())"_s.arg(placeholder).arg(srid);
}

/// Adds the simple shapes of a kind that are in a collection, also those of its multi features.
static void addParts(const CGeoCollection& whole, FeatureType kind, CGeoCollection& parts)
{
    for (int i = 0; i < whole.GetFeatureCount(); ++i) {
        const CFeature& part = *whole.GetSubFeature(i);
        if (part.GetType() == FeatureType::Collection)
            throw StoreError{u"a collection in a collection, which these files cannot hold"_s};
        if (const auto* several = dynamic_cast<const CGeoCollection*>(&part))
            addParts(*several, kind, parts);
        else if (part.GetType() == kind)
            parts.AddFeature(part.Clone());
    }
}

/// A collection comes back as points, lines and areas, and what its parts have would be mixed up.
std::unique_ptr<CFeature> SpatialiteDialect::Arranged(const CFeature& feature) const
{
    if (feature.GetType() != FeatureType::Collection)
        return nullptr;
    auto parts = std::make_unique<CGeoCollection>();
    for (const FeatureType kind : {FeatureType::Point, FeatureType::PolyLine, FeatureType::Polygon})
        addParts(static_cast<const CGeoCollection&>(feature), kind, *parts);
    parts->symbolStyle = feature.symbolStyle;
    parts->labelInfo = feature.labelInfo;
    return parts;
}

static QString coordinate(double value)
{
    return QString::number(value, 'g', 17);
}

QString SpatialiteDialect::InBox(const SqlTable& table, const RectB& box) const
{
    const QString minX = coordinate(box.minX), minY = coordinate(box.minY), maxX = coordinate(box.maxX),
                  maxY = coordinate(box.maxY);
    if (!table.indexed)
        return u"MbrIntersects(%1,BuildMbr(%2,%3,%4,%5))"_s.arg(Quoted(table.geometry), minX, minY, maxX,
                                                                maxY);
    // The index keeps floats, rounded outwards.
    return u"%1 IN (SELECT pkid FROM %2 WHERE xmin<=%3 AND xmax>=%4 AND ymin<=%5 AND ymax>=%6)"_s.arg(
        Quoted(table.gid), Quoted(indexOf(table)), maxX, minX, maxY, minY);
}

QString SpatialiteDialect::Translate(const QString& condition, const SqlTable& table) const
{
    if (kind != Kind::Olmu)
        return condition;
    QString translated = condition;
    static const QRegularExpression byBox(
        u"\\bMbr(Intersect|Within|Contains)\\s*\\(([^(),]+(?:,[^(),]+){3})\\)"_s,
        QRegularExpression::CaseInsensitiveOption);
    translated.replace(byBox, u"Mbr\\1_("_s + Quoted(table.geometry) + u",BuildMbr(\\2))"_s);
    translated.replace(u"MbrIntersect_("_s, u"MbrIntersects("_s, Qt::CaseInsensitive);
    translated.replace(u"MbrWithin_("_s, u"MbrWithin("_s, Qt::CaseInsensitive);
    translated.replace(u"MbrContains_("_s, u"MbrContains("_s, Qt::CaseInsensitive);
    static const QRegularExpression byText(u"\\b(\\w+)\\s+MATCH\\s+('(?:[^']|'')*')"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    translated.replace(
        byText,
        u"ROWID IN (SELECT ROWID FROM \"fts_%1_\\1\" WHERE \"fts_%1_\\1\" MATCH \\2)"_s.arg(table.name));
    return translated;
}

void SpatialiteDialect::SetSystem(ISqlConnection& database, const SqlTable& table,
                                  const QString& system) const
{
    const int srid = SridOfSystem(database, system).value_or(noSystem);
    if (srid == table.srid)
        return;
    // The table's own triggers hold features to the system that it had.
    database.Execute(
        u"UPDATE geometry_columns SET srid=%1 WHERE lower(f_table_name)=lower(%2)"_s.arg(srid).arg(
            Literal(table.name)));
    database.Execute(
        u"UPDATE %1 SET %2=SetSRID(%2,%3)"_s.arg(Quoted(table.name), Quoted(table.geometry)).arg(srid));
}

// Rows and indexes

int SpatialiteDialect::Insert(ISqlConnection& database, const SqlTable& table, QStringList columns,
                              QStringList values, std::vector<QVariant> bound, int id) const
{
    if (id != -1) {
        columns << Quoted(table.gid);
        values << u"?"_s;
        bound.push_back(id);
    }
    database.Execute(u"INSERT INTO "_s + Quoted(table.name) + u" ("_s + columns.join(u',') + u") VALUES ("_s +
                         values.join(u',') + u')',
                     bound);
    return IdOf(static_cast<SqliteConnection&>(database).GetLastId());
}

bool SpatialiteDialect::InsertRows(ISqlConnection& database, const SqlTable& table,
                                   const QStringList& columns,
                                   const std::vector<std::vector<QVariant>>& rows) const
{
    constexpr size_t mostValues = 30000; // of a statement
    QStringList texts;
    std::vector<QVariant> bound;
    const auto write = [&] {
        if (!texts.isEmpty())
            database.Execute(u"INSERT INTO "_s + Quoted(table.name) + u" ("_s + columns.join(u',') +
                                 u") VALUES "_s + texts.join(u','),
                             bound);
        texts.clear();
        bound.clear();
    };
    const QString text = u'(' + FromWkb(u"?"_s, table.srid) + u",?"_s.repeated(columns.size() - 1) + u')';
    for (const std::vector<QVariant>& row : rows) {
        if (bound.size() + row.size() > mostValues)
            write();
        texts << text;
        bound.insert(bound.end(), row.begin(), row.end());
    }
    write();
    return true;
}

void SpatialiteDialect::BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const
{
    if (!table.indexed && database.GetValue(u"SELECT CreateSpatialIndex(%1,%2)"_s.arg(
                                                Literal(table.name), Literal(table.geometry)))
                                  .toInt() != 1)
        throw StoreError{u"no spatial index can be made"_s};
}

void SpatialiteDialect::BuildFullTextIndex(ISqlConnection&, const SqlTable& table, const QString& field) const
{
    if (kind != Kind::Olmu)
        throw StoreError{u"not supported by this kind of dataset"_s};
    SqliteConnection database(path, SqliteConnection::Mode::Write);
    const QString index = Quoted(u"fts_"_s + table.name + u'_' + field);
    database.Execute(u"DROP TABLE IF EXISTS "_s + index);
    database.Execute(u"CREATE VIRTUAL TABLE %1 USING fts5(%2,content=%3,content_rowid=%4)"_s.arg(
        index, Quoted(field), Literal(table.name), Literal(table.gid)));
    database.Execute(u"INSERT INTO %1(%1) VALUES('rebuild')"_s.arg(index));
}
