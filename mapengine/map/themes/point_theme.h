#pragma once

#include "mapengine/map/themes/theme_layer.h"

/// A theme that sums up points, all at once. They are read in the background, and what depends on the scale
/// is computed there; until then the layer says that it isn't ready. The attribute is the weight of a point;
/// without one all weigh 1.
class MAP_EXPORT CGeoPointThemeLayer : public CGeoThemeLayer
{
public:
    using CGeoThemeLayer::CGeoThemeLayer;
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
    /// The weight that makes full heat; found anew for every scale.
    int maxWeight = 1;
    int heatStyle = 0; ///< 0 to 2: the palette; others count as 0
};

/// Points that lie near each other become a circle with their sum.
class MAP_EXPORT CGeoAggMapLayer : public CGeoPointThemeLayer
{
public:
    CGeoAggMapLayer(CGeoMap& map, const QString& name) : CGeoPointThemeLayer(map, name, ThemeType::AggMap) {}

    // In pixels at 96 DPI.
    int radio = 100;   ///< circles are at least this far apart; below 1: the default
    int minRadio = 10; ///< of a circle, as maxRadio
    int maxRadio = 100;
    double radioFactor = 1; ///< radius of a circle that weighs 1; it grows with the root of the weight
    int labelPrec = 0;      ///< decimals of the sum
};
