#pragma once

#include "mapengine/map/core/data_layer.h"

/// The numbers are those of stored workspaces.
enum class ThemeType
{
    SingleVal = 1,  ///< CGeoIndValueLayer
    ColorRelif = 2, ///< CGeoColorRelifThemeLayer
    Statistic = 3,  ///< without a picture of its own
    HeatMap = 4,    ///< CGeoHeatMapLayer
    AggMap = 5,     ///< CGeoAggMapLayer
    FlowMap = 6     ///< CGeoFlowLayer
};

/// Shows features by what one of their attributes says.
class MAP_EXPORT CGeoThemeLayer : public CGeoDataLayer
{
public:
    CGeoThemeLayer(CGeoMap& map, const QString& name, ThemeType type)
        : CGeoDataLayer(map, name, LayerType::Theme), type(type)
    {
    }

    ThemeType GetThemType() const { return type; }

    /// The attribute; empty: none.
    const QString& GetColorFeild() const { return field; }
    /// Forgets what was said of the values of the one before.
    virtual void SetColorFeild(const QString& newField) { field = newField; }

    bool seftCross = false; ///< see IsSelfCross
    bool IsSelfCross() const override { return seftCross; }

private:
    ThemeType type;
    QString field;
};
