#pragma once

#include <span>

#include "mapengine/stores/sql/past_rows.h"
#include "mapengine/stores/sql/sql_database.h"

/// A table of features. The statements are the same for every database; the dialect fills in the words.
class SqlDataset : public IDataset
{
public:
    /// Throws when there is no such table.
    SqlDataset(std::shared_ptr<SqlDatabase> database, const QString& name);
    ~SqlDataset() override;

    DatasetInfo Describe() override;
    void Find(const DatasetQuery& query, IRowSink& sink) override;
    QString GetState() override;
    bool Reconnect() override { return database->Reconnect(); }

    void Begin() override;
    void Commit() override { database->Commit(this); }
    void Rollback() override { database->Rollback(this); }
    void Leave() override { database->Leave(this); }
    void BeginStep() override { database->BeginStep(this); }
    void EndStep(bool keep) override { database->EndStep(keep); }

    int Insert(const CFeature& feature, const std::vector<FieldAttrib>& values) override;
    bool InsertMany(const std::vector<StoredFeature>& features) override;
    void InsertRecord(const std::vector<FieldAttrib>& values) override;
    void Update(const CFeature& feature) override;
    void UpdateAttribute(int id, const std::vector<FieldAttrib>& values) override;
    void Remove(const std::vector<int>& ids) override;
    void RemoveAll() override;
    void Execute(const QString& sql) override;

    void SetSystem(const QString& definition) override;
    CGeoFeildList AddFeild(const CFeildDef& field) override;
    CGeoFeildList DeleteFeild(const QString& name) override;
    void BuildSpatialIndex() override;
    void BuildIndex(const QString& field) override;
    void RemoveIndex(const QString& field) override;
    void BuildFullTextIndex(const QString& field) override;

    std::shared_ptr<IDataset> OpenAgain() override;
    void Cancel() override { database->Cancel(); }

private:
    /// Columns, and a value for each.
    struct Assignment
    {
        QStringList columns;
        std::vector<QVariant> values;
        int srid = 0; ///< of the shape
    };

    /// Runs a part of a step.
    template <typename Work>
    auto use(Work work);
    /// Runs a query outside of steps.
    void ask(const SqlDatabase::Work& work);
    void describe(const SqlDatabase::Work& work);
    void assign(Assignment& all, const CFeature& feature) const;
    /// For a feature that has the id, or had it.
    void assign(Assignment& all, const std::vector<FieldAttrib>& values, int id) const;
    /// All that a row gets which is new, or comes back.
    Assignment rowOf(const CFeature& feature, const std::vector<FieldAttrib>& values) const;
    /// Without what the database fills alone.
    std::vector<FieldAttrib> stored(const std::vector<FieldAttrib>& values) const;
    /// What stands for the values in a statement, and which of them are bound.
    std::pair<QStringList, std::vector<QVariant>> bind(const Assignment& all, bool isNew) const;
    void update(Assignment all, int id);
    const CFeildDef& fieldOf(const QString& name) const;
    /// The condition for features by their ids.
    QString idIn(std::span<const int> ids) const;
    /// Reads what the table is. Throws when there is none.
    void read(ISqlConnection& connection, const QString& name);
    /// What a query reads: the feature itself, then the fields.
    QStringList columnsOf(const CGeoFeildList& fields, bool withShapes) const;
    void findOwn(ISqlConnection& connection, const CGeoFeildList& fields, const DatasetQuery& query,
                 IRowSink& sink) const;
    void findBySql(ISqlConnection& connection, const DatasetQuery& query, IRowSink& sink) const;

    std::shared_ptr<SqlDatabase> database;
    const SqlDialect& dialect;
    SqlTable table;
    PastRows past;
};
