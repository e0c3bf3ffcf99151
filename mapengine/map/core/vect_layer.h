#pragma once

#include "mapengine/map/core/data_layer.h"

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

/// Shows features as they are, and lets people search and edit them. Without a store, operations do nothing
/// and say so.
class MAP_EXPORT CGeoVectLayer : public CGeoDataLayer
{
public:
    CGeoVectLayer(CGeoMap& map, const QString& name) : CGeoDataLayer(map, name, LayerType::Vector) {}
    /// With a store in memory. Without a coordinate system the features have that of the map.
    static std::unique_ptr<CGeoVectLayer> CreateMemLayer(CGeoMap& map, const QString& name,
                                                         const QString& spatialRef = {});

    /// The attributes shown as first and second line of names. Where a store has no such attribute, features
    /// show their own texts. Without the first one there are no names, but in the decoration layer.
    QString labelField;
    QString labelField2;
    bool selfCross = false;  ///< see IsSelfCross
    bool eatchCross = false; ///< see IsEatchCross
    bool crossGroup = false; ///< kept for other programs

    // Edits. The map hears of them and has to be redrawn afterwards. False when nothing has changed.
    bool AddFeature(CFeature& feature, const std::vector<FieldAttrib>& values = {});
    bool UpdateFeature(const CFeature& feature);
    bool UpdateAttribute(int id, const std::vector<FieldAttrib>& values);
    bool DeleteFeature(int id) { return !DeleteFeatures({id}).empty(); }
    /// Returns those that are gone then.
    std::vector<int> DeleteFeatures(const std::vector<int>& ids);
    /// Puts deleted ones back, all or none.
    bool RestoreFeatures(const std::vector<StoredFeature>& features);

    // The attributes that its features have.
    CGeoFeildList GetFeildList() const { return provider ? provider->GetFeildList() : CGeoFeildList(); }
    bool AddFeild(const CFeildDef& field) { return provider && provider->AddFeild(field); }
    bool RemoveFeild(const QString& field) { return provider && provider->DeleteFeild(field); }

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

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawBound(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawSelect(CGeoRender& render, const RectB& view) override;
    bool IsSelfCross() const override { return selfCross; }
    bool IsEatchCross() const override { return eatchCross; }

    void SelectFeaturesByBound(const RectB& box, bool append) override;
    void ReverseSelect() override;
    int GetFeatureAtPoint(const QPoint& pixel) override;
    void SelectFeaturesByArea(const CGeoPolygon& area) override { selectIn(area); }
    std::unique_ptr<CGeoCommand> AddDrawn(std::unique_ptr<CFeature> feature) override;
    /// How to take it back; null when nothing is deleted. What is refused stays selected, and error says why.
    std::unique_ptr<CGeoCommand> DeleteSelected(QString& error);
    std::vector<std::unique_ptr<CFeature>> CopySelected() const override;
    void MoveSelected(const PointD& from, const PointD& to, CGeoBatchCommand& step) override;
    std::unique_ptr<CGeoCommand> MoveVertex(int feature, int vertex, const PointD& from,
                                            const PointD& to) override;
    bool CanFeaturePicked(const CFeature& feature, const QPoint& pixel) const override;

private:
    void refused(const QString& reason);
    struct Reach;
    std::optional<Reach> reachOf(const CFeature& feature, double distance, MapUnit unit) const;
};
