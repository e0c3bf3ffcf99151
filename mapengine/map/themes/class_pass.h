#pragma once

#include "mapengine/map/core/feature_pass.h"
#include "mapengine/map/themes/color_theme.h"
#include "mapengine/render/geo_render.h"

/// Draws features in the style that the value of the theme's attribute has.
class ClassPass : public FeaturePass
{
public:
    /// The style for the current row; none hides it.
    using StyleOf = std::function<std::optional<SYMBOL_STYLE>(const CGeoDataSets& rows, int field)>;

    /// Null when there is no dataset or no attribute.
    static std::unique_ptr<ILayerPass> Make(const CGeoThemeLayer& layer, const RectB& view, outerline_e mode,
                                            StyleOf styleOf, SortType order = SortType::None);

    void Begin() override;
    bool Step() override;

private:
    struct Sorted
    {
        SYMBOL_STYLE style;
        std::unique_ptr<CFeature> feature;
    };

    ClassPass(const CGeoThemeLayer& layer, const RectB& box, outerline_e mode, StyleOf styleOf,
              SortType order);
    void draw(const CFeature& feature) override;
    void drawStyled(const CFeature& feature, const SYMBOL_STYLE& style);

    const CGeoThemeLayer& layer;
    CGeoRender& render;
    outerline_e mode;
    StyleOf styleOf;
    SortType order;
    int field = -1;
    std::multimap<double, Sorted> sorted; ///< all of them, before the first is drawn
    bool complete = false;
};
