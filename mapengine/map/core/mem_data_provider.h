#pragma once

#include <list>
#include <unordered_map>

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/r_tree.h"
#include "mapengine/projection/projection.h"

/// Keeps its features in memory. It takes none, and finds none, before BuildRTreeSpatialIndex.
class MAP_EXPORT CGeoMemDataProvider : public CGeoDataProvider
{
public:
    FeatureType GetDataType() const override { return FeatureType::None; }
    int GetFeatureCount() const override { return int(features.size()); }
    RectB GetBound() const override { return index ? index->GetBound() : RectB(); }
    const CProjection* GetSpatialRef() const override { return projection.get(); }
    bool SetSpatialRef(const QString& definition) override;
    void BuildRTreeSpatialIndex(StoreAnswer done = {}) override;

    CGeoDataSets QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields = {},
                                  const QString& condition = {}) override;
    CGeoDataSets QueryByFeature(const CFeature& shape, SearchTypeConstants relation,
                                const QString& condition = {}) override;
    CGeoDataSets GetFeatureById(const std::vector<int>& ids) override;
    CGeoDataSets FetchAll() override;
    std::vector<int> GetAllFeatureId() override;
    /// The stored feature itself; null when there is none. To change it, update it with a changed copy.
    const CFeature* GetFeaturePtrById(int id) const;

    /// Its features have no attributes.
    bool InsertElement(CFeature& feature, const std::vector<FieldAttrib>& values = {}) override;
    bool UpdateFeature(const CFeature& feature) override;
    bool RemoveFeature(int id) override;
    bool RemoveAll() override;
    CopySource copySource(const std::optional<QStringList>& fields = {}) override;

    // The same without a copy.
    bool InsertElementEx(std::unique_ptr<CFeature> feature);
    bool UpdateFeatureEx(std::unique_ptr<CFeature> feature);
    /// Keeps the place of the id: it still counts, until an update fills it again.
    bool RemoveFeatureEx(int id);

private:
    bool BeginTrans() override { return true; }
    CopyTarget copyTarget() override;

    struct Entry
    {
        int id;
        std::unique_ptr<CFeature> feature; ///< null after RemoveFeatureEx
    };
    using Entries = std::list<Entry>;

    void file(Entry& entry, std::unique_ptr<CFeature> feature);

    Entries features; ///< in the order in which they came
    std::unordered_map<int, Entries::iterator> byId;
    std::unique_ptr<CRTree> index;
    std::unique_ptr<CProjection> projection;
    int lastId = 0;
};
