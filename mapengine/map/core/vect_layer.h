#pragma once

#include <set>

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/geo_layer.h"

/// Units of distances between features.
enum class MapUnit
{
    Mile,
    Kilometre,
    Inch,
    Millimetre,
    Centimetre,
    Metre,
    Degree,
    NauticalMile
};

/// The features of one dataset. Its store answers queries about all of them; without a store, operations do
/// nothing and say so.
class MAP_EXPORT CGeoVectLayer : public CGeoLayer
{
public:
    CGeoVectLayer(CGeoMap& map, const QString& name) : CGeoLayer(map, name, LayerType::Vector) {}
    ~CGeoVectLayer() override;
    /// With a store in memory. Without a coordinate system the features have that of the map.
    static std::unique_ptr<CGeoVectLayer> CreateMemLayer(CGeoMap& map, const QString& name,
                                                         const QString& spatialRef = {});

    bool Open(const QString& source, const QString& dataset) override;
    /// Shows an open dataset; the texts say where it was opened from.
    void SetDataProvider(std::shared_ptr<CGeoDataProvider> newProvider, const QString& source = {},
                         const QString& dataset = {});
    CGeoDataProvider* GetDataProvider() const { return provider.get(); }
    /// Ends with the dataset that it shows.
    const EditHistory& GetHistory() const { return history; }

    /// The attributes shown as first and second line of names. Where a store has no such attribute, features
    /// show their own texts. Without the first one there are no names, but in the decoration layer.
    QString labelField;
    QString labelField2;
    bool selfCross = false;  ///< see IsSelfCross
    bool eatchCross = false; ///< see IsEatchCross

    // Edits. The map hears of them and has to be redrawn afterwards. False when nothing has changed.
    bool AddFeature(CFeature& feature, const std::vector<FieldAttrib>& values = {});
    bool UpdateFeature(const CFeature& feature);
    bool UpdateAttribute(int id, const std::vector<FieldAttrib>& values);
    bool DeleteFeature(int id);

    // The attributes that its features have.
    CGeoFeildList GetFeildList() const { return provider ? provider->GetFeildList() : CGeoFeildList(); }
    bool AddFeild(const CFeildDef& field) { return provider && provider->AddFeild(field); }
    bool RemoveFeild(const QString& field) { return provider && provider->DeleteFeild(field); }

    void SelectFeature(int id) override;
    bool RemoveSelect(int id) override { return selection.erase(id) > 0; }
    bool IsFtSelect(int id) const override { return selection.contains(id); }
    const std::set<int>& GetSelectFeatureIds() const { return selection; }
    /// The selected features themselves.
    CGeoDataSets GetSelectFeatures() const;

    /// Features that come near a box, which is in map coordinates.
    CGeoDataSets SearchByBound(const RectB& box) const;
    /// Features that lie to a shape as asked. A condition is text of the store's own language.
    CGeoDataSets SearchByFeature(const CFeature& shape, SearchTypeConstants relation,
                                 const QString& condition = {}) const;
    CGeoDataSets SearchBySql(const QString& sql) const;
    CGeoDataSets SearchByFsId(int id) const;
    CGeoDataSets SearchAllFeature() const;
    // Around a feature of this layer, or one with the same coordinates.
    CGeoDataSets SearchByDistance(const CFeature& feature, double distance, MapUnit unit) const;
    /// Id of the nearest one, if it is near enough; else -1.
    int SearchNearestFeature(const CFeature& feature, double distance, MapUnit unit) const;

    void MakeBound() override;
    const CProjection* GetSpatialRef() const override;
    bool SetSpatialRef(const QString& definition) override;

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawBound(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawSelect(CGeoRender& render, const RectB& view) override;
    bool IsSelfCross() const override { return selfCross; }
    bool IsEatchCross() const override { return eatchCross; }

    void SelectFeaturesByBound(const RectB& box, bool append) override;
    void RemoveAllSelect() override { selection.clear(); }
    int GetSelectFeatureCount() const override { return int(selection.size()); }
    void ReverseSelect() override;
    int GetFeatureAtPoint(const QPoint& pixel) override;
    void SelectFeaturesByArea(const CGeoPolygon& area) override;
    std::unique_ptr<CGeoCommand> AddDrawn(std::unique_ptr<CFeature> feature) override;
    std::vector<std::unique_ptr<CFeature>> CopySelected() const override;
    void MoveSelected(const PointD& from, const PointD& to, CGeoBatchCommand& step) override;
    std::unique_ptr<CGeoCommand> MoveVertex(int feature, int vertex, const PointD& from,
                                            const PointD& to) override;
    bool CanFeaturePicked(const CFeature& feature, const QPoint& pixel) const override;

private:
    void refused(const QString& reason);
    struct Reach;
    std::optional<Reach> reachOf(const CFeature& feature, double distance, MapUnit unit) const;
    RectB around(const QPointF& pixel, double tolerance) const;
    double pickTolerance() const { return std::max(layerStyle.LineWidth + 1.0, 4.0); }

    std::shared_ptr<CGeoDataProvider> provider;
    BackgroundRequest opening;
    std::set<int> selection;
    EditHistory history;
};
