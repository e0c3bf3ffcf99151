#pragma once

#include <map>

#include "mapengine/stores/sql/sql_connection.h"

/// A table of features, with the names of its columns as it spells them. A column that it lacks has no name,
/// and neither has a table that isn't there.
struct SqlTable
{
    QString name;
    QString gid, geometry, externData, level;
    bool hasUniqueIds = true; ///< else nothing can be changed: it might be another row
    CGeoFeildList fields;
    std::vector<QString> select; ///< for each field, what reads it
    /// What reads all that a field holds, for those whose values may be less of it, such as times without
    /// fractions of seconds.
    std::map<QString, QString> whole;
    QStringList computed; ///< fields that the database fills alone
    FeatureType type = FeatureType::None;
    bool hasHeights = false; ///< all its shapes have heights or measures
    QString heights;         ///< reads a shape, as WKB, if it has them; empty where none can
    int srid = 0;
    QString ownSystem;    ///< reads the srid of a row, where each may have its own
    QString system;       ///< definition of the coordinate system; empty where there is none
    bool indexed = false; ///< by place
};

/// "name", whatever the name is.
QString Quoted(const QString& name);
/// 'text'
QString Literal(const QString& text);

/// An id as features have it; -1 for none, and for one beyond 32 bits.
int IdOf(const QVariant& value);
/// Whether all ids between these two are such; without any row they are.
bool HoldsIds(const QVariant& least, const QVariant& greatest);
/// Whether a column has an end for its texts: endless ones are read as 1024 long.
bool HasEnd(const CFeildDef& field);

/// What databases say differently. The statements around it are written once, in SqlDataset.
class SqlDialect
{
public:
    virtual ~SqlDialect() = default;

    /// For logs and documents, without the password.
    virtual QString GetName() const = 0;
    virtual std::shared_ptr<ISqlConnection> Connect() const = 0;
    virtual bool IsReadOnly() const { return false; }
    /// Cancelled edits last all the same.
    virtual bool KeepsCancelledEdits() const { return false; }

    // Words of statements
    virtual QString Placeholder(int /*number*/) const { return QStringLiteral("?"); }
    virtual QString ColumnType(const CFeildDef& field) const = 0;
    virtual QString AddColumn() const { return QStringLiteral(" ADD COLUMN "); }
    virtual QString ToWkb(const QString& column) const = 0;
    virtual QString FromWkb(const QString& placeholder, int srid) const = 0;
    /// The same for a row that has a shape already.
    virtual QString NewShape(const QString& placeholder, const SqlTable& table) const
    {
        return FromWkb(placeholder, table.srid);
    }
    /// The parts of a shape as the database keeps them; null where it keeps them as they are.
    virtual std::unique_ptr<CFeature> Arranged(const CFeature&) const { return nullptr; }
    /// A condition for features that may meet a box, which may be left out.
    virtual QString InBox(const SqlTable& table, const RectB& box) const = 0;
    /// A caller's condition or query in the words of the database.
    virtual QString Translate(const QString& condition, const SqlTable& /*table*/) const { return condition; }
    /// An insert that also tells columns of the new row, where the database can.
    virtual QString InsertTelling(const QString& insert, const QString& /*columns*/) const { return insert; }
    /// At the end of a query for rows that will be changed or deleted: refuses those that another edit holds,
    /// rather than wait for its end. Until this edit ends, nobody else can take them away.
    virtual QString LockText() const { return {}; }
    virtual QString BeginText() const { return QStringLiteral("BEGIN"); }
    virtual QString SavepointText() const { return QStringLiteral("SAVEPOINT step"); }
    virtual QString ReleaseText() const { return QStringLiteral("RELEASE SAVEPOINT step"); }
    virtual QString RollbackToText() const { return QStringLiteral("ROLLBACK TO SAVEPOINT step"); }

    // Tables
    virtual QStringList GetTables(ISqlConnection& database) const = 0;
    virtual SqlTable Read(ISqlConnection& database, const QString& name) const = 0;
    virtual RectB GetBound(ISqlConnection& database, const SqlTable& table) const = 0;
    /// Makes a table, in place of one of that name, all or nothing.
    virtual void Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                        const QString& system, FeatureType type) const = 0;
    virtual void SetSystem(ISqlConnection& database, const SqlTable& table, const QString& system) const;

    // Rows
    /// Further columns that a feature fills.
    virtual std::vector<FieldAttrib> ExtraValues(const CFeature& /*feature*/) const { return {}; }
    /// Runs an insert and returns the new id, see IdOf; for an id that was given, ids to come lie beyond it.
    virtual int Insert(ISqlConnection& database, const SqlTable& table, QStringList columns,
                       QStringList values, std::vector<QVariant> bound, int id) const = 0;

    /// Puts many rows into a table in a quicker way, all or none. Their first values are geometries, as WKB.
    /// False where there is none.
    virtual bool InsertRows(ISqlConnection&, const SqlTable&, const QStringList& /*columns*/,
                            const std::vector<std::vector<QVariant>>& /*rows*/) const
    {
        return false;
    }

    // Indexes
    virtual void BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const = 0;
    virtual QString IndexName(const SqlTable& table, const QString& field) const
    {
        return QStringLiteral("idx_") + table.name + u'_' + field;
    }
    virtual void DropIndex(ISqlConnection& database, const SqlTable& table, const QString& field) const
    {
        database.Execute(QStringLiteral("DROP INDEX ") + Quoted(IndexName(table, field)));
    }
    virtual void BuildFullTextIndex(ISqlConnection&, const SqlTable&, const QString& /*field*/) const;
};

/// The kinds of geometry as the tables of databases name them, "GEOMETRY" for a mixture.
QString GeometryName(FeatureType type);
FeatureType GeometryType(const QString& name);
