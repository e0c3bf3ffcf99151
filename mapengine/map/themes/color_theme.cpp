/*
 * Chooses a feature's style from the breaks by the value of its attribute and has ClassPass do the
 * drawing. Draw and DrawBound build the same pass and differ only in the outline mode, so both
 * parts get the same styles in the same order.
 */
#include "mapengine/map/themes/color_theme.h"

#include "mapengine/map/themes/class_pass.h"
#include "mapengine/map/themes/color_relief.h"

void CGeoColorRelifThemeLayer::SetColorFeild(const QString& newField)
{
    // The breaks are values of the former attribute and mean nothing for another one.
    RemoveAllVal();
    CGeoThemeLayer::SetColorFeild(newField);
}

SYMBOL_STYLE CGeoColorRelifThemeLayer::GetSS(double value) const
{
    const auto upper = breaks.upper_bound(value);
    if (upper == breaks.end()) // also for what is no number
        return layerStyle;
    if (upper == breaks.begin())
        return upper->second;
    const auto lower = std::prev(upper);
    SYMBOL_STYLE style = lower->second;
    // Only one colour is blended, the background for areas and the front colour for everything
    // else; the rest of the style stays that of the lower break.
    if (gradual && provider) {
        const double part = (value - lower->first) / (upper->first - lower->first);
        const FeatureType type = provider->GetDataType();
        const bool areas = type == FeatureType::Polygon || type == FeatureType::MultiPolygon;
        const auto color = areas ? &SYMBOL_STYLE::BackColor : &SYMBOL_STYLE::FrontColor;
        style.*color = BlendColors(lower->second.*color, upper->second.*color, part);
    }
    return style;
}

std::unique_ptr<ILayerPass> CGeoColorRelifThemeLayer::Draw(const RectB& view)
{
    return pass(view, seftCross ? OutlineBody : OutlineBoth);
}

std::unique_ptr<ILayerPass> CGeoColorRelifThemeLayer::DrawBound(const RectB& view)
{
    // With seftCross on, casings are a pass of their own and Draw leaves them out; otherwise Draw
    // does both at once.
    return seftCross ? pass(view, OutlineCasing) : nullptr;
}

std::unique_ptr<ILayerPass> CGeoColorRelifThemeLayer::pass(const RectB& view, outerline_e mode) const
{
    return ClassPass::Make(
        *this, view, mode,
        [this](const CGeoDataSets& rows, int field) {
            // There is a style for every value, so this theme hides no row.
            return std::optional(GetSS(rows.GetFeildDouble(field)));
        },
        sortType);
}
