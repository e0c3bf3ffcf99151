/*
 * Draws the features of a theme layer, each in the style that a callback gives for its row.
 * Without an order a feature is drawn as soon as it is read. With one, the first steps only gather
 * copies by value, and each later step draws one of them. Begin must come before Step, as it finds
 * the attribute's column and empties what an earlier run gathered.
 */
#include "mapengine/map/themes/class_pass.h"

#include <cmath>

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"

std::unique_ptr<ILayerPass> ClassPass::Make(const CGeoThemeLayer& layer, const RectB& view, outerline_e mode,
                                            StyleOf styleOf, SortType order)
{
    if (!layer.GetDataProvider() || layer.GetColorFeild().isEmpty())
        return nullptr;
    constexpr double reach = 32; // how far lines and symbols reach into the window, at 96 DPI
    const RectB box = Widened(layer, view, reach * CRenderManager::m_RenderContex.Zoom());
    return std::unique_ptr<ILayerPass>(new ClassPass(layer, box, mode, std::move(styleOf), order));
}

ClassPass::ClassPass(const CGeoThemeLayer& layer, const RectB& box, outerline_e mode, StyleOf styleOf,
                     SortType order)
    : FeaturePass(layer, box,
                  layer.GetDataProvider()->QueryDataByBound(box, QStringList{layer.GetColorFeild()})),
      layer(layer),
      render(map.GetRender()),
      mode(mode),
      styleOf(std::move(styleOf)),
      order(order)
{
}

void ClassPass::Begin()
{
    FeaturePass::Begin();
    field = rows.GetFeildIndex(layer.GetColorFeild());
    render.SetOutlineMode(mode);
    sorted.clear();
    complete = false;
}

bool ClassPass::Step()
{
    // No such column in the rows: the layer is told their error and the pass ends.
    if (field < 0) {
        layer.TellError(rows.GetError());
        return false;
    }
    if (!complete) {
        complete = !FeaturePass::Step();
        // Once reading is over, the pass goes on only if something was gathered; without an order
        // that is never so.
        return !complete || !sorted.empty();
    }
    // Taking the entry out of the map frees its copy of the feature at the end of this step.
    const auto first = sorted.extract(sorted.begin());
    drawStyled(*first.mapped().feature, first.mapped().style);
    return !sorted.empty();
}

void ClassPass::draw(const CFeature& feature)
{
    const std::optional<SYMBOL_STYLE> style = styleOf(rows, field);
    if (!style)
        return;
    if (order != SortType::Ascending && order != SortType::Descending)
        return drawStyled(feature, *style);
    // Negated values turn the order round: 3 and 7 become -3 and -7, so 7 is drawn first.
    const double value =
        order == SortType::Ascending ? rows.GetFeildDouble(field) : -rows.GetFeildDouble(field);
    // NaN would break the map's ordering, so it becomes the lowest key and is drawn first in
    // either order. Equal values keep the order in which they were read.
    sorted.emplace(std::isnan(value) ? -std::numeric_limits<double>::infinity() : value,
                   Sorted{*style, feature.Clone()});
}

void ClassPass::drawStyled(const CFeature& feature, const SYMBOL_STYLE& style)
{
    CGeoLayer::UpdateRender(feature.GetType(), style, render);
    DrawFeature(feature, layer, render, mode == OutlineCasing ? DrawStauts::Casing : DrawStauts::Normal);
}
