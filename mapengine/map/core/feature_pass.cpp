/*
 * Draws the features of a layer in small steps, so that the caller can pause between them. Begin
 * goes back to the first row, and each Step takes one row, tests it against the box and the map's
 * filter and hands it to draw, until no row is left. The selection pass fetches its rows when it
 * is made and sets the marking style in Begin, which therefore must run before the first Step.
 */
#include "mapengine/map/core/feature_pass.h"

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"

namespace {

/// The frame around a selected point, in pixels at 96 DPI.
constexpr int frameSize = 16;

CGeoDataSets searchSelected(const CGeoDataLayer& layer, const RectB& box, const QStringList& fields)
{
    constexpr int many = 1000; // from here on a search by place is quicker than one by ids
    // Both ways may bring too much: the box finds unselected features, which draw() leaves out,
    // and the ids find features anywhere, which Step() leaves out.
    return layer.GetSelectFeatureCount() >= many ? layer.GetDataProvider()->QueryDataByBound(box, fields)
                                                 : layer.GetSelectFeatures();
}

} // namespace

RectB Widened(const CGeoLayer& layer, const RectB& view, double pixels)
{
    // The margin is added in pixels, between the two conversions, and so has the same width on the
    // screen at each scale.
    return layer.Dev2Ds(layer.GetGeoMap().PJtoDev(view).adjusted(-pixels, -pixels, pixels, pixels));
}

FeaturePass::FeaturePass(const CGeoDataLayer& layer, const RectB& box, CGeoDataSets rows)
    : map(layer.GetGeoMap()), rows(std::move(rows)), layer(layer), box(box)
{
}

bool FeaturePass::Step()
{
    const CFeature* feature = rows.GetNext();
    if (!feature) {
        layer.TellError(rows.GetError());
        return false;
    }
    // The envelope is tested first, which spares the filter features outside the box.
    if (box.Intersect(feature->GetEnvelope()) && !map.LayerFilter(layer, rows, *feature))
        draw(*feature);
    return true;
}

// The box is widened by what a mark can reach beyond its feature: with a line width of 3 and a
// zoom of 2 that is max(4, 16) * 2 = 32 pixels.
SelectionPass::SelectionPass(const CGeoDataLayer& layer, const RectB& view, CGeoRender& render,
                             const QStringList& fields)
    : SelectionPass(layer, render,
                    Widened(layer, view,
                            std::max<double>(layer.layerStyle.LineWidth + 1, frameSize) *
                                CRenderManager::m_RenderContex.Zoom()),
                    fields)
{
}

SelectionPass::SelectionPass(const CGeoDataLayer& layer, CGeoRender& render, const RectB& box,
                             const QStringList& fields)
    : FeaturePass(layer, box, searchSelected(layer, box, fields)), layer(layer), render(render)
{
}

void SelectionPass::Begin()
{
    FeaturePass::Begin();
    render.SetLineType(uint32_t(map.selectLineType), 0);
    render.SetFillType(uint32_t(map.selectFillType), 0);
    CGeoLayer::UpdateRender(FeatureType::Point, {.PointWidth = frameSize, .PointHeight = frameSize}, render);
}

void SelectionPass::draw(const CFeature& feature)
{
    if (layer.IsFtSelect(feature.GetGraphID()))
        DrawFeature(feature, layer, render, DrawStauts::Selected);
}
