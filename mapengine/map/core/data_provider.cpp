#include "mapengine/map/core/data_provider.h"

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

bool CGeoDataProvider::BeginEdit()
{
    editing = editing || BeginTrans();
    return editing;
}

bool CGeoDataProvider::CommitEdit()
{
    return !std::exchange(editing, false) || CommitTrans();
}

void CGeoDataProvider::CancelEdit()
{
    if (std::exchange(editing, false))
        RollbackTrans();
}
