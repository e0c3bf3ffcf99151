#pragma once

#include "mapengine/map/core/data_provider.h"

/// Thrown by what runs on a store's thread. It never leaves this library.
struct StoreError
{
    QString text;
    bool lost = false;    ///< the connection is gone
    bool later = false;   ///< the store was busy: once more, and it may be done
    bool stopped = false; ///< it was cancelled; perhaps another one was meant
};

/// What a dataset is.
struct DatasetInfo
{
    FeatureType type = FeatureType::None;
    int count = 0;
    RectB bound;
    QString system; ///< its definition; empty where there is none
    CGeoFeildList fields;
    bool readOnly = false;
    bool onlyGrows = false; ///< its features can't be changed or removed
};

struct DatasetQuery
{
    std::optional<RectB> box;
    std::optional<std::vector<int>> ids;
    std::optional<QStringList> fields; ///< all without
    QString condition;
    QString sql;          ///< instead of all that
    bool changes = false; ///< the statement does
    QString newColumns;   ///< it inserts a row: columns of it to be told, such as its id
    bool withShapes = true;
    bool withUnreadable = false; ///< also rows without a shape that features can have
};

struct FoundRow
{
    std::unique_ptr<CFeature> feature;
    int id = -1;
    std::vector<QVariant> values;
};

/// Takes what a query finds.
class IRowSink
{
public:
    virtual ~IRowSink() = default;
    virtual void Begin(const CGeoFeildList& fields) = 0;
    /// False when no more is wanted.
    virtual bool Add(FoundRow row) = 0;
};

/// One dataset on the thread of its store. Operations wait for the store and throw a StoreError when it
/// refuses.
class IDataset
{
public:
    virtual ~IDataset() = default;

    virtual DatasetInfo Describe() = 0;
    virtual void Find(const DatasetQuery& query, IRowSink& sink) = 0;
    /// Another text after anything that may change what a query finds, whoever has done it. Empty where the
    /// store cannot say.
    virtual QString GetState() { return {}; }
    /// After a lost connection. False while the store cannot be reached.
    virtual bool Reconnect() { return false; }

    // An edit, from Begin to Commit or Rollback, and single steps in it, which can be taken back.
    virtual void Begin() = 0;
    virtual void Commit() = 0;
    virtual void Rollback() = 0;
    /// Ends an edit that has changed nothing.
    virtual void Leave() { Rollback(); }
    virtual void BeginStep() = 0;
    virtual void EndStep(bool keep) = 0;

    /// Returns its id, which is a new one for -1.
    virtual int Insert(const CFeature& feature, const std::vector<FieldAttrib>& values) = 0;
    /// All of them, which are new or have all been here before; throws when one is refused. All have values
    /// for the same attributes. False where they must be inserted one by one.
    virtual bool InsertMany(const std::vector<StoredFeature>& /*features*/) { return false; }
    virtual void InsertRecord(const std::vector<FieldAttrib>& values) = 0;
    virtual void Update(const CFeature& feature) = 0;
    virtual void UpdateAttribute(int id, const std::vector<FieldAttrib>& values) = 0;
    /// All of them; throws when one is refused or isn't there.
    virtual void Remove(const std::vector<int>& ids) = 0;
    virtual void RemoveAll() = 0;
    virtual void Execute(const QString& sql) = 0;

    virtual void SetSystem(const QString& definition) = 0;
    // Both return the fields that there are then: some stores give them names of their own.
    virtual CGeoFeildList AddFeild(const CFeildDef& field) = 0;
    virtual CGeoFeildList DeleteFeild(const QString& name) = 0;
    virtual void BuildSpatialIndex() = 0;
    virtual void BuildIndex(const QString& field) = 0;
    virtual void RemoveIndex(const QString& field) = 0;
    virtual void BuildFullTextIndex(const QString& field) = 0;

    /// The same dataset with a connection of its own.
    virtual std::shared_ptr<IDataset> OpenAgain() = 0;
    /// Any thread may ask for what runs to end.
    virtual void Cancel() = 0;
};
