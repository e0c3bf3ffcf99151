#pragma once

#include "mapengine/map/core/map_view.h"
#include "mapengine/map/themes/theme_layer.h"

struct WeightedPoint
{
    PointD place; ///< PJ
    double weight = 1;
};

/// Sums up the points of a dataset; other features don't count. They are read once, in the background, and
/// the map is drawn anew when they are there. The theme's attribute is their weight; without one all weigh 1.
class MAP_EXPORT CGeoPointThemeLayer : public CGeoThemeLayer
{
public:
    using CGeoThemeLayer::CGeoThemeLayer;
    ~CGeoPointThemeLayer() override;

    void SetColorFeild(const QString& newField) override;
    void MapProjUpdate() override;
    bool IsLoaded() const { return points != nullptr; }

protected:
    using Points = std::shared_ptr<const std::vector<WeightedPoint>>;
    /// How much a point counts that has a value of the attribute.
    using WeightOf = double (*)(double value);
    virtual WeightOf weightOf() const = 0;

    Points points; ///< by x, ascending; null until they are read

private:
    void load();

    BackgroundRequest loading;
    std::shared_ptr<const bool> wanted; ///< ends an earlier reading
};

/// Where there are many points it is hot.
class MAP_EXPORT CGeoHeatMapLayer : public CGeoPointThemeLayer
{
public:
    CGeoHeatMapLayer(CGeoMap& map, const QString& name) : CGeoPointThemeLayer(map, name, ThemeType::HeatMap)
    {
    }

    // Distances are in pixels at 96 DPI. A value below 1 counts as the default.
    int radio = 20;     ///< how far a point warms
    int maxRadio = 50;  ///< how far outside the window points are looked for
    int plotRadio = 10; ///< the higher, the cooler
    int maxWeight = 1;  ///< what makes full heat; found anew for every scale
    int heatStyle = 0;  ///< 0 to 2: the palette; others count as 0

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;

private:
    WeightOf weightOf() const override;

    Points weighed; ///< the points and the scale for which the weight was found
    double weighedScale = 0;
};

/// Points that lie near each other become a circle with their sum.
class MAP_EXPORT CGeoAggMapLayer : public CGeoPointThemeLayer
{
public:
    CGeoAggMapLayer(CGeoMap& map, const QString& name) : CGeoPointThemeLayer(map, name, ThemeType::AggMap) {}

    // In pixels at 96 DPI.
    int radio = 100;   ///< circles are at least so far apart; below 1: the default
    int minRadio = 10; ///< of a circle, as maxRadio
    int maxRadio = 100;
    double radioFactor = 1; ///< radius of a circle that weighs 1; it grows with the root of the weight
    int labelPrec = 0;      ///< decimals of the sum

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;

private:
    WeightOf weightOf() const override;
};
