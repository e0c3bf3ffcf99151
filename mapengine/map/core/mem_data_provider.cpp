#include "mapengine/map/core/mem_data_provider.h"

#include "mapengine/map/core/wrapping_visitors.h"

namespace {
/// Goes by ids, so that it survives every change made between two steps.
class CMemVisitor : public IVisitor
{
public:
    CMemVisitor(std::vector<int> ids, const CGeoMemDataProvider& provider)
        : ids(std::move(ids)), provider(provider)
    {
    }

    const CFeature* GetNext() override
    {
        while (next < ids.size()) {
            if (const CFeature* feature = provider.GetFeaturePtrById(ids[next++]))
                return feature;
        }
        next = ids.size() + 1;
        return nullptr;
    }
    bool FetchNext() override { return GetNext() != nullptr; }
    void Rewind() override { next = 0; }
    const CFeature* GetCur() override { return provider.GetFeaturePtrById(GetFeatureId()); }
    int GetFeatureId() const override { return next == 0 || next > ids.size() ? -1 : ids[next - 1]; }

private:
    std::vector<int> ids;
    size_t next = 0; ///< one past the end and one more after the last row
    const CGeoMemDataProvider& provider;
};
} // namespace

bool CGeoMemDataProvider::SetSpatialRef(const QString& definition)
{
    auto wanted = CProjection::CreateProjection(definition);
    if (!wanted && !definition.isEmpty())
        return false;
    projection = std::move(wanted);
    return true;
}

void CGeoMemDataProvider::BuildRTreeSpatialIndex(StoreAnswer done)
{
    if (!index)
        index = std::make_unique<CRTree>();
    if (done)
        done({});
}

CGeoDataSets CGeoMemDataProvider::QueryDataByBound(const RectB& box, const std::optional<QStringList>&,
                                                   const QString&)
{
    return index ? CGeoDataSets(std::make_unique<CMemVisitor>(index->Query(box), *this)) : CGeoDataSets();
}

CGeoDataSets CGeoMemDataProvider::QueryByFeature(const CFeature& shape, SearchTypeConstants relation,
                                                 const QString&)
{
    CGeoDataSets near = relation == CRelateOp::Disjoint ? FetchAll() : QueryDataByBound(shape.GetEnvelope());
    return CGeoDataSets(std::make_unique<CSpatialVisitor>(std::move(near), shape, relation));
}

CGeoDataSets CGeoMemDataProvider::GetFeatureById(const std::vector<int>& ids)
{
    return CGeoDataSets(std::make_unique<CMemVisitor>(ids, *this));
}

CGeoDataSets CGeoMemDataProvider::FetchAll()
{
    return CGeoDataSets(std::make_unique<CMemVisitor>(GetAllFeatureId(), *this));
}

std::vector<int> CGeoMemDataProvider::GetAllFeatureId()
{
    std::vector<int> ids;
    ids.reserve(features.size());
    for (const Entry& entry : features)
        ids.push_back(entry.id);
    return ids;
}

const CFeature* CGeoMemDataProvider::GetFeaturePtrById(int id) const
{
    const auto found = byId.find(id);
    return found == byId.end() ? nullptr : found->second->feature.get();
}

bool CGeoMemDataProvider::InsertElement(CFeature& feature, const std::vector<FieldAttrib>&)
{
    auto copy = feature.Clone();
    const CFeature& stored = *copy;
    if (!InsertElementEx(std::move(copy)))
        return false;
    feature.SetGraphID(stored.GetGraphID());
    return true;
}

bool CGeoMemDataProvider::InsertElementEx(std::unique_ptr<CFeature> feature)
{
    if (!index || byId.contains(feature->GetGraphID()))
        return false;
    if (feature->GetGraphID() == -1) {
        do
            ++lastId;
        while (byId.contains(lastId));
        feature->SetGraphID(lastId);
    }
    const int id = feature->GetGraphID();
    features.push_back({id, nullptr});
    byId[id] = std::prev(features.end());
    file(features.back(), std::move(feature));
    return true;
}

bool CGeoMemDataProvider::UpdateFeature(const CFeature& feature)
{
    return UpdateFeatureEx(feature.Clone());
}

bool CGeoMemDataProvider::UpdateFeatureEx(std::unique_ptr<CFeature> feature)
{
    const auto found = byId.find(feature->GetGraphID());
    if (found == byId.end())
        return false;
    file(*found->second, std::move(feature));
    return true;
}

bool CGeoMemDataProvider::RemoveFeature(int id)
{
    const auto found = byId.find(id);
    if (found == byId.end())
        return false;
    const bool wasThere = found->second->feature != nullptr;
    file(*found->second, nullptr);
    features.erase(found->second);
    byId.erase(found);
    return wasThere;
}

bool CGeoMemDataProvider::RemoveFeatureEx(int id)
{
    const auto found = byId.find(id);
    if (found == byId.end())
        return false;
    file(*found->second, nullptr);
    return true;
}

bool CGeoMemDataProvider::RemoveAll()
{
    features.clear();
    byId.clear();
    if (index)
        index->RTreeRemoveAll();
    return true;
}

// Copies

namespace {

/// Features that have left their store.
class CCopiesVisitor : public IVisitor
{
public:
    explicit CCopiesVisitor(std::vector<std::unique_ptr<CFeature>> features) : features(std::move(features))
    {
    }

    const CFeature* GetNext() override
    {
        next = std::min(next + 1, features.size() + 1);
        return GetCur();
    }
    bool FetchNext() override { return GetNext() != nullptr; }
    void Rewind() override { next = 0; }
    const CFeature* GetCur() override
    {
        return next == 0 || next > features.size() ? nullptr : features[next - 1].get();
    }
    int GetFeatureId() const override
    {
        return next == 0 || next > features.size() ? -1 : features[next - 1]->GetGraphID();
    }

private:
    std::vector<std::unique_ptr<CFeature>> features;
    size_t next = 0;
};

/// Collects features until the window's thread can take them.
class CMemWriter : public IFeatureWriter
{
public:
    void Insert(std::unique_ptr<CFeature> feature, std::vector<FieldAttrib>) override
    {
        features->push_back(std::move(feature));
    }
    QString Finish() override { return {}; }

    std::shared_ptr<std::vector<std::unique_ptr<CFeature>>> features =
        std::make_shared<std::vector<std::unique_ptr<CFeature>>>();
};

} // namespace

CopySource CGeoMemDataProvider::copySource(const std::optional<QStringList>&)
{
    auto copies = std::make_shared<std::vector<std::unique_ptr<CFeature>>>();
    for (const Entry& entry : features) {
        if (entry.feature)
            copies->push_back(entry.feature->Clone());
    }
    return [copies](QString&) { return CGeoDataSets(std::make_unique<CCopiesVisitor>(std::move(*copies))); };
}

CopyTarget CGeoMemDataProvider::copyTarget()
{
    if (!index)
        return {};
    auto writer = std::make_shared<CMemWriter>();
    return {[writer](QString&) { return writer; },
            [this, writer] {
                for (auto& feature : *writer->features)
                    InsertElementEx(std::move(feature));
            }};
}

/// Puts another feature, or none, in place of the stored one. Stored features never change, so the old one is
/// still indexed under its envelope.
void CGeoMemDataProvider::file(Entry& entry, std::unique_ptr<CFeature> feature)
{
    if (entry.feature && entry.feature->GetEnvelope().valid)
        index->RTreeDeleteRect(entry.feature->GetEnvelope(), entry.id);
    entry.feature = std::move(feature);
    if (entry.feature && entry.feature->GetEnvelope().valid)
        index->RTreeInsertRect(entry.feature->GetEnvelope(), entry.id);
}
