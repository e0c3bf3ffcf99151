#pragma once

#include "mapengine/map/core/data_sets.h"

class CProjection;

/// How a stored feature lies to the shape that a query asks about.
using SearchTypeConstants = CRelateOp::Relation;

/// One dataset of one store: a table of features with attributes. Layers read and edit through it.
///
/// Stores answer what they can. The other operations fail: they return false, or a result without a cursor,
/// and change nothing. A provider belongs to one thread; a store that has to wait for its data reads on a
/// thread of its own and gives queries a cursor that says when rows are there (IVisitor::IsReady).
class MAP_EXPORT CGeoDataProvider
{
public:
    CGeoDataProvider() = default;
    CGeoDataProvider(const CGeoDataProvider&) = delete;
    CGeoDataProvider& operator=(const CGeoDataProvider&) = delete;
    virtual ~CGeoDataProvider() = default;

    /// path is a file or a connection, name the dataset in it; what flag means is the store's affair.
    virtual bool Open(const QString& path, const QString& name, int flag) = 0;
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
    /// Without a cursor when the id is not known.
    virtual CGeoDataSets GetFeatureById(int id) = 0;
    virtual CGeoDataSets FetchAll() = 0;
    virtual std::vector<int> GetAllFeatureId() const = 0;

    // Edits. Databases want them between BeginEdit and CommitEdit.

    bool BeginEdit();
    bool CommitEdit();
    void CancelEdit();
    bool IsEditing() const { return editing; }

    /// Stores a copy. A feature without an id gets one.
    virtual bool InsertElement(CFeature& feature) = 0;
    /// Replaces the stored feature of the same id by a copy.
    virtual bool UpdateFeature(const CFeature&) { return false; }
    virtual bool UpdateAttribute(int /*id*/, const std::vector<FieldAttrib>&) { return false; }
    virtual bool RemoveFeature(int id) = 0;
    virtual bool RemoveAll() = 0;

    /// A row without geometry.
    virtual bool InsertRecord(const std::vector<FieldAttrib>&) { return false; }
    /// The same by a statement, whose result has the given columns of the new row.
    virtual CGeoDataSets InsertRecordWithId(const QString& columns, const QString& sql);
    virtual bool ExecSql(const QString& /*sql*/) { return false; }

    // Indexes.

    virtual bool BuildRTreeSpatialIndex() { return false; }
    virtual bool BuildBTreeAttriIndex(const QString& /*field*/) { return false; }
    virtual bool RemoveBTreeAttriIndex(const QString& /*field*/) { return false; }
    virtual bool BuildFullTextIndex(const QString& /*field*/) { return false; }

protected:
    virtual bool BeginTrans() { return false; }
    virtual bool CommitTrans() { return true; }
    virtual void RollbackTrans() {}

private:
    bool editing = false;
};
