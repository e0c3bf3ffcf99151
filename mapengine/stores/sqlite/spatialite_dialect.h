#pragma once

#include "mapengine/stores/sql/sql_dialect.h"

/// Files of SpatiaLite, and databases in memory.
class SpatialiteDialect : public SqlDialect
{
public:
    enum class Kind
    {
        Single,  ///< .db: one dataset, "maindata"
        Several, ///< .dbx
        Olmu,    ///< .ssd, .ssa, .ssn: one dataset that is only read
        Memory   ///< gone with the last connection; cancelled edits last all the same
    };
    SpatialiteDialect(const QString& path, Kind kind) : path(path), kind(kind) {}

    /// Makes the file as far as it is needed, and a dataset in it.
    void CreateFile(const QString& name, const CGeoFeildList& fields, const QString& system,
                    FeatureType type) const;

    QString GetName() const override { return path; }
    std::shared_ptr<ISqlConnection> Connect() const override;
    bool KeepsCancelledEdits() const override { return kind == Kind::Memory; }
    bool IsReadOnly() const override { return kind == Kind::Olmu; }
    QString Translate(const QString& condition, const SqlTable& table) const override;

    QString ColumnType(const CFeildDef& field) const override;
    QString ToWkb(const QString& column) const override
    {
        return QStringLiteral("AsBinary(") + column + u')';
    }
    QString FromWkb(const QString& placeholder, int srid) const override;
    std::unique_ptr<CFeature> Arranged(const CFeature& feature) const override;
    QString InBox(const SqlTable& table, const RectB& box) const override;
    /// Whoever cannot write hears of it at the beginning, not after some edits.
    QString BeginText() const override
    {
        return kind == Kind::Olmu ? SqlDialect::BeginText() : QStringLiteral("BEGIN IMMEDIATE");
    }

    QStringList GetTables(ISqlConnection& database) const override;
    SqlTable Read(ISqlConnection& database, const QString& name) const override;
    RectB GetBound(ISqlConnection& database, const SqlTable& table) const override;
    void Create(ISqlConnection& database, const QString& name, const CGeoFeildList& fields,
                const QString& system, FeatureType type) const override;
    void SetSystem(ISqlConnection& database, const SqlTable& table, const QString& system) const override;
    int Insert(ISqlConnection& database, const SqlTable& table, QStringList columns, QStringList values,
               std::vector<QVariant> bound, int id) const override;
    bool InsertRows(ISqlConnection& database, const SqlTable& table, const QStringList& columns,
                    const std::vector<std::vector<QVariant>>& rows) const override;
    void BuildSpatialIndex(ISqlConnection& database, const SqlTable& table) const override;
    void BuildFullTextIndex(ISqlConnection& database, const SqlTable& table,
                            const QString& field) const override;

private:
    QString path;
    Kind kind;
};
