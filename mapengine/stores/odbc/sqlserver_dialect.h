#pragma once

#include "mapengine/stores/sql/connection_text.h"
#include "mapengine/stores/sql/sql_dialect.h"

/// A Microsoft SQL Server, through FreeTDS. Beside its geometry each row has its extent in columns of its
/// own, by which it is found; velmora_tables says what the tables are.
class SqlServerDialect : public SqlDialect
{
public:
    explicit SqlServerDialect(const ConnectionText& text) : text(text) {}

    QString GetName() const override { return text.WithoutPassword(); }
    std::shared_ptr<ISqlConnection> Connect() const override;

    QString ColumnType(const CFeildDef& field) const override;
    QString AddColumn() const override { return QStringLiteral(" ADD "); }
    QString ToWkb(const QString& column) const override { return column + QStringLiteral(".STAsBinary()"); }
    QString FromWkb(const QString& placeholder, int srid) const override;
    QString InBox(const SqlTable& table, const RectB& box) const override;
    QString InsertTelling(const QString& insert, const QString& columns) const override
    {
        return QStringLiteral("SET NOCOUNT ON;") + insert + QStringLiteral(";select @@IDENTITY as ") + columns;
    }
    QString BeginText() const override { return QStringLiteral("BEGIN TRANSACTION"); }
    QString SavepointText() const override { return QStringLiteral("SAVE TRANSACTION step"); }
    QString ReleaseText() const override { return {}; }
    QString RollbackToText() const override { return QStringLiteral("ROLLBACK TRANSACTION step"); }

    QStringList GetTables(ISqlConnection& database) const override;
    SqlTable Read(ISqlConnection& database, const QString& name) const override;
    RectB GetBound(ISqlConnection& database, const SqlTable& table) const override;
    void Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                const QString& system, FeatureType type) const override;

    std::vector<FieldAttrib> ExtraValues(const CFeature& feature) const override;
    int Insert(ISqlConnection& database, const SqlTable& table, QStringList columns, QStringList values,
               std::vector<QVariant> bound, int id) const override;
    void BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const override;
    void DropIndex(ISqlConnection& database, const SqlTable& table, const QString& field) const override;

protected:
    ConnectionText text;
};
