#pragma once

#include "mapengine/stores/sql/connection_text.h"
#include "mapengine/stores/sql/sql_dialect.h"

/// A PostgreSQL server with PostGIS. New names are lower case, as its own tools write them.
class PostgisDialect : public SqlDialect
{
public:
    explicit PostgisDialect(const ConnectionText& text) : text(text) {}

    QString GetName() const override { return text.WithoutPassword(); }
    std::shared_ptr<ISqlConnection> Connect() const override;

    QString Placeholder(int number) const override { return QChar(u'$') + QString::number(number); }
    QString ColumnType(const CFeildDef& field) const override;
    QString ToWkb(const QString& column) const override;
    QString FromWkb(const QString& placeholder, int srid) const override;
    QString NewShape(const QString& placeholder, const SqlTable& table) const override;
    QString InBox(const SqlTable& table, const RectB& box) const override;
    QString InsertTelling(const QString& insert, const QString& columns) const override
    {
        return insert + QStringLiteral(" RETURNING ") + columns;
    }

    QString LockText() const override { return QStringLiteral(" FOR UPDATE NOWAIT"); }

    QStringList GetTables(ISqlConnection& database) const override;
    SqlTable Read(ISqlConnection& database, const QString& name) const override;
    RectB GetBound(ISqlConnection& database, const SqlTable& table) const override;
    void Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                const QString& system, FeatureType type) const override;
    int Insert(ISqlConnection& database, const SqlTable& table, QStringList columns, QStringList values,
               std::vector<QVariant> bound, int id) const override;
    bool InsertRows(ISqlConnection& database, const SqlTable& table, const QStringList& columns,
                    const std::vector<std::vector<QVariant>>& rows) const override;
    void BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const override;

private:
    ConnectionText text;
};
