#pragma once

#include <future>

#include "mapengine/projection/projection.h"
#include "mapengine/stores/engine/store_cursor.h"

/// A dataset whose store has a thread of its own, as the window sees it. Every kind of store shares it.
class StoreProvider : public CGeoDataProvider
{
public:
    /// The dataset is used on that thread alone from now on.
    StoreProvider(std::shared_ptr<StoreThread> thread, std::shared_ptr<IDataset> dataset,
                  const DatasetInfo& info);
    ~StoreProvider() override;

    bool IsReadOnly() const override { return info.readOnly; }
    QString GetError() const override { return error; }

    FeatureType GetDataType() const override { return info.type; }
    int GetFeatureCount() const override { return info.count; }
    RectB GetBound() const override { return info.bound; }
    const CProjection* GetSpatialRef() const override { return projection.get(); }
    bool SetSpatialRef(const QString& definition) override;
    CGeoFeildList GetFeildList() const override { return info.fields; }
    bool AddFeild(const CFeildDef& field) override;
    bool DeleteFeild(const QString& name) override;

    CGeoDataSets QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields,
                                  const QString& condition) override;
    CGeoDataSets QueryByFeature(const CFeature& shape, SearchTypeConstants relation,
                                const QString& condition) override;
    CGeoDataSets QueryDataBySql(const QString& sql) override;
    CGeoDataSets QueryAttribute(const QString& sql) override;
    CGeoDataSets GetFeatureById(const std::vector<int>& ids) override;
    CGeoDataSets FetchAll() override;
    std::vector<int> GetAllFeatureId() override;

    Edits GetEdits() const override;
    bool InsertElement(CFeature& feature, const std::vector<FieldAttrib>& values) override;
    bool UpdateFeature(const CFeature& feature) override;
    bool UpdateAttribute(int id, const std::vector<FieldAttrib>& values) override;
    bool RemoveFeature(int id) override { return !RemoveFeatures({id}).empty(); }
    std::vector<int> RemoveFeatures(const std::vector<int>& ids) override;
    bool RestoreFeatures(const std::vector<StoredFeature>& features) override;
    bool RemoveAll() override;
    CopySource copySource(const std::optional<QStringList>& fields = {}) override;
    bool InsertRecord(const std::vector<FieldAttrib>& values) override;
    CGeoDataSets InsertRecordWithId(const QString& columns, const QString& sql) override;
    bool ExecSql(const QString& sql) override;

    void BuildRTreeSpatialIndex(StoreAnswer done) override;
    void BuildBTreeAttriIndex(const QString& field, StoreAnswer done) override;
    void RemoveBTreeAttriIndex(const QString& field, StoreAnswer done) override;
    void BuildFullTextIndex(const QString& field, StoreAnswer done) override;

private:
    using Change = std::function<void(IDataset&)>;

    bool BeginTrans() override;
    void CommitTrans(StoreAnswer done) override;
    bool RollbackTrans() override;
    CopyTarget copyTarget() override;

    CGeoDataSets find(StoreCursor::Request request) const;
    bool fail(const QString& why);
    /// Waits for something.
    bool run(StoreThread::Work work);
    /// Waits for one step, which is taken back when it takes too long.
    bool step(Change change);
    bool edit(Change change) { return IsEditing() ? step(std::move(change)) : fail(notEditing()); }
    static QString notEditing();
    bool changeFields(std::function<CGeoFeildList(IDataset&)> change);
    /// Answers later, and reads anew what the dataset is.
    void later(Change change, StoreAnswer done);
    /// The same for a step.
    void stepLater(Change change, StoreAnswer done);
    void renew(const DatasetInfo& now);
    /// The same when the connection was lost: again and again until the store answers.
    void readWhenBack();

    std::shared_ptr<StoreThread> thread;
    std::shared_ptr<IDataset> dataset;
    const std::shared_ptr<StoreCursor::Kept> kept = std::make_shared<StoreCursor::Kept>();
    DatasetInfo info;
    std::unique_ptr<CProjection> projection;
    QString error;
    bool answered = true;           ///< when somebody waited the last time
    int changes = 0;                ///< what was read before the last one is out of date
    int changesBefore = 0;          ///< this edit
    bool isAway = false;            ///< the store, and it will be asked again
    std::shared_future<void> saved; ///< ends with the last edit that was to be saved; may be none
    std::shared_ptr<StoreProvider*> self;
};
