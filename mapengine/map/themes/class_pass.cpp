#include "mapengine/map/themes/class_pass.h"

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
    next = 0;
    complete = false;
}

bool ClassPass::Step()
{
    if (field < 0)
        return false;
    if (!complete && FeaturePass::Step())
        return true;
    if (!complete) {
        complete = true;
        std::ranges::stable_sort(sorted, [this](const Sorted& a, const Sorted& b) {
            return order == SortType::Ascending ? a.value < b.value : a.value > b.value;
        });
    }
    if (next == sorted.size())
        return false;
    drawStyled(*sorted[next].feature, sorted[next].style);
    ++next;
    return true;
}

void ClassPass::draw(const CFeature& feature)
{
    const std::optional<SYMBOL_STYLE> style = styleOf(rows, field);
    if (!style)
        return;
    if (order == SortType::None)
        drawStyled(feature, *style);
    else
        sorted.push_back({rows.GetFeildDouble(field), *style, feature.Clone()});
}

void ClassPass::drawStyled(const CFeature& feature, const SYMBOL_STYLE& style)
{
    CGeoLayer::UpdateRender(feature.GetType(), style, render);
    DrawFeature(feature, layer, render, mode == OutlineCasing ? DrawStauts::Casing : DrawStauts::Normal);
}
