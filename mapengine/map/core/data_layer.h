#pragma once

#include <set>

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/geo_layer.h"

/// A layer that shows the features of one dataset, and which of them are selected. Without a store it is
/// empty.
class MAP_EXPORT CGeoDataLayer : public CGeoLayer
{
public:
    using CGeoLayer::CGeoLayer;
    ~CGeoDataLayer() override;

    bool Open(const QString& source, const QString& dataset) override;
    /// Shows an open dataset; the texts say where it was opened from.
    void SetDataProvider(std::shared_ptr<CGeoDataProvider> newProvider, const QString& source = {},
                         const QString& dataset = {});
    CGeoDataProvider* GetDataProvider() const { return provider.get(); }
    /// Ends with the dataset that it shows.
    const EditHistory& GetHistory() const { return history; }

    void MakeBound() override;
    const CProjection* GetSpatialRef() const override;
    bool SetSpatialRef(const QString& definition) override;

    void SelectFeature(int id) override;
    bool RemoveSelect(int id) override { return selection.erase(id) > 0; }
    bool IsFtSelect(int id) const override { return selection.contains(id); }
    void RemoveAllSelect() override { selection.clear(); }
    int GetSelectFeatureCount() const override { return int(selection.size()); }
    const std::set<int>& GetSelectFeatureIds() const { return selection; }
    /// The selected features themselves.
    CGeoDataSets GetSelectFeatures() const;

protected:
    /// Whether the current row is shown; without one all are.
    using ShownTest = std::function<bool(const CGeoDataSets& rows)>;
    /// Id of the last feature at a pixel that is shown; -1 when there is none. The reach of symbols is in
    /// pixels at 96 DPI; the rows have some attributes.
    int findAt(const QPoint& pixel, double symbol, const QStringList& fields = {},
               const ShownTest& shown = {}) const;
    /// Selects what is shown and meets an area (PJ), in addition.
    void selectIn(const CGeoPolygon& area, const ShownTest& shown = {});
    double pickTolerance() const { return std::max(layerStyle.LineWidth + 1.0, 4.0); }
    /// The square (Ds) around a pixel. The distance is in pixels at 96 DPI, as the sizes of what is drawn.
    RectB around(const QPointF& pixel, double distance) const;

    std::shared_ptr<CGeoDataProvider> provider;
    std::set<int> selection;

private:
    BackgroundRequest opening;
    EditHistory history;
};
