#include "mapengine/map/core/data_provider.h"

using namespace Qt::StringLiterals;

static void refuse(const StoreAnswer& done)
{
    if (done)
        done(u"not supported by this kind of dataset"_s);
}

CGeoDataSets CGeoDataProvider::QueryDataByBound(const RectB&, const std::optional<QStringList>&,
                                                const QString&)
{
    return {};
}

CGeoDataSets CGeoDataProvider::QueryByFeature(const CFeature&, SearchTypeConstants, const QString&)
{
    return {};
}

CGeoDataSets CGeoDataProvider::QueryDataBySql(const QString&)
{
    return {};
}

CGeoDataSets CGeoDataProvider::QueryAttribute(const QString&)
{
    return {};
}

CGeoDataSets CGeoDataProvider::InsertRecordWithId(const QString&, const QString& sql)
{
    return QueryAttribute(sql);
}

std::vector<int> CGeoDataProvider::RemoveFeatures(const std::vector<int>& ids)
{
    std::vector<int> removed;
    std::copy_if(ids.begin(), ids.end(), std::back_inserter(removed),
                 [this](int id) { return RemoveFeature(id); });
    return removed;
}

bool CGeoDataProvider::RestoreFeatures(const std::vector<StoredFeature>& features)
{
    std::vector<int> restored;
    for (const StoredFeature& each : features) {
        const std::unique_ptr<CFeature> copy = each.feature->Clone();
        if (!InsertElement(*copy, each.values)) {
            RemoveFeatures(restored);
            return false;
        }
        restored.push_back(copy->GetGraphID());
    }
    return true;
}

bool CGeoDataProvider::BeginEdit()
{
    editing = editing || BeginTrans();
    return editing;
}

void CGeoDataProvider::CommitEdit(StoreAnswer done)
{
    if (std::exchange(editing, false))
        CommitTrans([history = history, done = std::move(done)](const QString& error) {
            if (!error.isEmpty())
                history->End();
            if (done)
                done(error);
        });
    else if (done)
        done({});
}

void CGeoDataProvider::CommitTrans(StoreAnswer done)
{
    if (done)
        done({});
}

void CGeoDataProvider::CancelEdit()
{
    if (std::exchange(editing, false) && RollbackTrans())
        history->End();
}

void CGeoDataProvider::BuildRTreeSpatialIndex(StoreAnswer done)
{
    refuse(done);
}

void CGeoDataProvider::BuildBTreeAttriIndex(const QString&, StoreAnswer done)
{
    refuse(done);
}

void CGeoDataProvider::RemoveBTreeAttriIndex(const QString&, StoreAnswer done)
{
    refuse(done);
}

void CGeoDataProvider::BuildFullTextIndex(const QString&, StoreAnswer done)
{
    refuse(done);
}
