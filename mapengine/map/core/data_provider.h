#pragma once

#include <functional>

#include "mapengine/map/core/edit_history.h"
#include "mapengine/map/core/wrapping_visitors.h"
#include "support/base/background.h"

class CProjection;

/// Told on the GUI thread that something is done, or why it failed. Stores that need no time tell it before
/// the call returns. Nobody is told any more when the dataset has been closed.
using StoreAnswer = std::function<void(const QString& error)>;

/// A feature with its attributes, or some of them.
struct StoredFeature
{
    std::shared_ptr<const CFeature> feature;
    std::vector<FieldAttrib> values;
};

/// Where a copy puts its features, on a thread of its own.
class IFeatureWriter
{
public:
    virtual ~IFeatureWriter() = default;

    /// Stores a feature under a new id, now or with later ones. All have values for the same attributes.
    virtual void Insert(std::unique_ptr<CFeature> feature, std::vector<FieldAttrib> values) = 0;
    /// Makes all of it last. Returns why not.
    virtual QString Finish() = 0;

    int GetRefused() const { return refused; }
    /// Why the first one was refused.
    const QString& GetReason() const { return reason; }

    void Refuse(const QString& why)
    {
        if (refused++ == 0)
            reason = why;
    }

private:
    int refused = 0;
    QString reason;
};

/// Gives the features of a store to another thread, once; it may take its time to open them there.
using CopySource = std::function<CGeoDataSets(QString& error)>;
struct CopyTarget
{
    std::function<std::shared_ptr<IFeatureWriter>(QString& error)> open; ///< on the thread of the copy
    std::function<void()> taken;                                         ///< on the GUI thread, at the end
};

/// What became of the features of a copy.
struct ImportResult
{
    int copied = 0;
    int refused = 0;
    QString reason; ///< why the first one was refused
    QString error;  ///< why the copy ended too early
};

/// One dataset of one store: a table of features with attributes. Layers read and edit through it, on the GUI
/// thread, and never wait for it: what the dataset is, was read when it opened; queries give cursors that say
/// when rows are there; what may take long answers later.
///
/// Only single edits, and cursors that are not asked first, wait up to 2 s. What is not done by then is
/// cancelled and undone, and everything else fails until the store has answered again.
///
/// Stores do what they can. The other operations fail: they return false, or a result without a cursor, and
/// change nothing.
class MAP_EXPORT CGeoDataProvider
{
public:
    /// Opens a dataset of a file or connection with the store that has it; null, and error says why. Takes
    /// its time, and so do the next two: call them in the background (see BackgroundRequest). What flag means
    /// is the store's affair.
    static std::shared_ptr<CGeoDataProvider> OpenDataset(const QString& path, const QString& name, int flag,
                                                         QString& error);
    /// Makes an empty dataset. One of the same name goes only when the new one is there. Returns why not.
    static QString CreateDataset(const QString& path, const QString& name, const CGeoFeildList& fields,
                                 const QString& spatialRef, FeatureType type);
    /// The datasets of a file or connection.
    static QStringList GetAllDatasetName(const QString& path, QString& error);

    CGeoDataProvider() = default;
    CGeoDataProvider(const CGeoDataProvider&) = delete;
    CGeoDataProvider& operator=(const CGeoDataProvider&) = delete;
    virtual ~CGeoDataProvider() = default;

    virtual bool IsReadOnly() const { return false; }
    /// Why the last operation failed, where the store has words for it.
    virtual QString GetError() const { return {}; }

    // What the dataset is.

    /// None for a mixture.
    virtual FeatureType GetDataType() const = 0;
    virtual int GetFeatureCount() const = 0;
    /// Not valid without features.
    virtual RectB GetBound() const = 0;
    /// Null when the coordinates are just numbers.
    virtual const CProjection* GetSpatialRef() const = 0;
    virtual bool SetSpatialRef(const QString& /*definition*/) { return false; }
    /// The attributes, without the columns that the store keeps for itself.
    virtual CGeoFeildList GetFeildList() const { return {}; }
    virtual bool AddFeild(const CFeildDef&) { return false; }
    virtual bool DeleteFeild(const QString& /*name*/) { return false; }

    // Queries. A condition is text of the store's own language, put behind its own; it must not come from
    // outside.

    /// Features whose envelopes meet the box, perhaps a few more. Without a list of attributes all are
    /// fetched.
    virtual CGeoDataSets QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields = {},
                                          const QString& condition = {});
    virtual CGeoDataSets QueryByFeature(const CFeature& shape, SearchTypeConstants relation,
                                        const QString& condition = {});
    virtual CGeoDataSets QueryDataBySql(const QString& sql);
    /// Rows without geometry.
    virtual CGeoDataSets QueryAttribute(const QString& sql);
    /// Ids that are not known are passed over.
    virtual CGeoDataSets GetFeatureById(const std::vector<int>& ids) = 0;
    virtual CGeoDataSets FetchAll() = 0;
    /// All or none: GetError says why.
    virtual std::vector<int> GetAllFeatureId() = 0;

    // Edits. Databases and files want them between BeginEdit and CommitEdit.

    enum class Edits
    {
        None,
        Additions, ///< new features and values: stored features can't be changed or removed
        All
    };
    /// Which it takes now.
    virtual Edits GetEdits() const { return Edits::All; }
    bool BeginEdit();
    /// On failure everything since BeginEdit is undone.
    void CommitEdit(StoreAnswer done = {});
    void CancelEdit();
    bool IsEditing() const { return editing; }
    /// Ends when an edit is cancelled, or fails to be committed.
    const EditHistory& GetHistory() const { return *history; }

    /// Stores a copy, with the values of some attributes. A feature without an id gets one.
    virtual bool InsertElement(CFeature& feature, const std::vector<FieldAttrib>& values = {}) = 0;
    /// Replaces the stored feature of the same id by a copy.
    virtual bool UpdateFeature(const CFeature&) { return false; }
    virtual bool UpdateAttribute(int /*id*/, const std::vector<FieldAttrib>&) { return false; }
    virtual bool RemoveFeature(int id) = 0;
    /// Returns those that are gone then. GetError says why one of the others was refused.
    virtual std::vector<int> RemoveFeatures(const std::vector<int>& ids);
    /// Puts them back under their ids, all or none.
    virtual bool RestoreFeatures(const std::vector<StoredFeature>& features);
    virtual bool RemoveAll() = 0;

    /// A row without geometry.
    virtual bool InsertRecord(const std::vector<FieldAttrib>&) { return false; }
    /// The same by a statement, whose result has the given columns of the new row.
    virtual CGeoDataSets InsertRecordWithId(const QString& columns, const QString& sql);
    virtual bool ExecSql(const QString& /*sql*/) { return false; }

    /// Adds every feature of another dataset that this one can hold, in its own coordinate system and with
    /// the attributes that both have, while both can be used; files take none while they are edited, nor
    /// edits meanwhile. Progress hears a percentage. One at a time.
    void Import(CGeoDataProvider& source, std::function<void(int)> progress,
                std::function<void(const ImportResult&)> done);
    /// All features, with all attributes or some, for another thread; empty for stores that cannot.
    virtual CopySource copySource(const std::optional<QStringList>& /*fields*/ = {}) { return {}; }

    // Indexes.

    virtual void BuildRTreeSpatialIndex(StoreAnswer done = {});
    virtual void BuildBTreeAttriIndex(const QString& field, StoreAnswer done = {});
    virtual void RemoveBTreeAttriIndex(const QString& field, StoreAnswer done = {});
    virtual void BuildFullTextIndex(const QString& field, StoreAnswer done = {});

protected:
    virtual bool BeginTrans() { return false; }
    virtual void CommitTrans(StoreAnswer done);
    /// Returns whether anything had been changed.
    virtual bool RollbackTrans() { return true; }

    /// Empty for stores that cannot.
    virtual CopyTarget copyTarget() { return {}; }
    bool isImporting() const { return importing.isRunning(); }

    /// Datasets that share a transaction share this, too.
    std::shared_ptr<EditHistory> history = std::make_shared<EditHistory>();

private:
    bool editing = false;
    BackgroundRequest importing;
    std::shared_ptr<bool> importWanted; ///< lets the copy end when the provider goes
};
