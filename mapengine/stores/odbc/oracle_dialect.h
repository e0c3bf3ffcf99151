#pragma once

#include "mapengine/stores/sql/connection_text.h"
#include "mapengine/stores/sql/sql_dialect.h"

/// Oracle Spatial, through ODBC. New names are upper case, as its own tools write them. It begins
/// transactions by itself, and commits whatever is open before it makes or drops a table: names and types are
/// tested before.
class OracleDialect : public SqlDialect
{
public:
    explicit OracleDialect(const ConnectionText& text) : text(text) {}

    QString GetName() const override { return text.WithoutPassword(); }
    std::shared_ptr<ISqlConnection> Connect() const override;

    QString ColumnType(const CFeildDef& field) const override;
    QString AddColumn() const override { return QStringLiteral(" ADD "); }
    QString ToWkb(const QString& column) const override;
    QString FromWkb(const QString& placeholder, int srid) const override;
    QString InBox(const SqlTable& table, const RectB& box) const override;
    /// Ends what a query may have left open; then it begins by itself.
    QString BeginText() const override { return QStringLiteral("ROLLBACK"); }
    QString ReleaseText() const override { return {}; }
    QString RollbackToText() const override { return QStringLiteral("ROLLBACK TO step"); }

    QStringList GetTables(ISqlConnection& database) const override;
    SqlTable Read(ISqlConnection& database, const QString& name) const override;
    RectB GetBound(ISqlConnection& database, const SqlTable& table) const override;
    void Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                const QString& system, FeatureType type) const override;
    int Insert(ISqlConnection& database, const SqlTable& table, QStringList columns, QStringList values,
               std::vector<QVariant> bound, int id) const override;
    /// It is made with the table.
    void BuildSpatialIndex(ISqlConnection&, const SqlTable&) const override {}
    QString IndexName(const SqlTable& table, const QString& field) const override
    {
        return SqlDialect::IndexName(table, field).toUpper();
    }

private:
    ConnectionText text;
};
