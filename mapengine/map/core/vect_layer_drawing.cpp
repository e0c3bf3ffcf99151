// How vector layers are drawn.

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/feature_pass.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/vect_layer.h"

namespace {

double zoom()
{
    return CRenderManager::m_RenderContex.Zoom();
}

/// Draws features in their own style, or in the layer's.
void useOwnStyle(const CGeoVectLayer& layer, CGeoRender& render, const CFeature& feature)
{
    // When the layer's style applies, the passes set it once in Begin, so nothing has to be done
    // for each feature.
    if (!layer.symbolByLayer)
        CGeoLayer::UpdateRender(feature.GetType(), feature.symbolStyle, render);
}

/// The features themselves, and their names.
class MainPass : public FeaturePass
{
public:
    // The query is made while the base is being constructed, before any member here exists. That
    // is why nameFields is static and takes the layer and the flag as arguments.
    MainPass(const CGeoVectLayer& layer, const RectB& box, bool named)
        : FeaturePass(layer, box, layer.GetDataProvider()->QueryDataByBound(box, nameFields(layer, named))),
          layer(layer),
          render(map.GetRender()),
          labelRender(map.GetLabelRender()),
          named(named)
    {
    }

    void Begin() override
    {
        FeaturePass::Begin();
        // Looked up once for all rows. A negative index makes drawName fall back to the feature's
        // own text.
        firstName = rows.GetFeildIndex(layer.labelField);
        secondName = rows.GetFeildIndex(layer.labelField2);
        if (layer.symbolByLayer)
            CGeoLayer::UpdateRender(FeatureType::Collection, layer.layerStyle, render);
        // With either crossing flag, only the bodies are drawn here and the casings are left to
        // CasingPass.
        render.SetOutlineMode(layer.selfCross || layer.eatchCross ? OutlineBody : OutlineBoth);
        if (layer.labelByLayer)
            labelRender.UpdateLabelStyle(layer.layerStyle, layer.labelInfo);
    }

private:
    static QStringList nameFields(const CGeoVectLayer& layer, bool named)
    {
        QStringList fields;
        for (const QString& field : {layer.labelField, layer.labelField2}) {
            if (named && !field.isEmpty())
                fields << field;
        }
        return fields;
    }

    void draw(const CFeature& feature) override
    {
        // Has to come first, because symbolBox reads the point size that is current in the render.
        useOwnStyle(layer, render, feature);
        const bool isPoint = feature.GetType() == FeatureType::Point;
        const QRectF symbol = isPoint ? symbolBox(feature) : QRectF();
        if (isPoint && (std::isnan(symbol.x()) || !hasRoom(symbol)))
            return;
        // The name is tried before the symbol, so that a point without room for its name can be
        // left out when both must show together. Lines and areas are drawn whether or not their
        // name fits.
        if (named && !drawName(feature) && isPoint && layer.symbolLabelSimul)
            return;
        DrawFeature(feature, layer, render);
        map.AddScreenCache(layer, feature);
    }

    QRectF symbolBox(const CFeature& point) const
    {
        return SquareAround(layer.Ds2Dev(point.labelPos), render.GetCurPointSize() / 2.0);
    }

    bool hasRoom(const QRectF& symbol) const
    {
        CLabelManager& labels = map.GetLabelManager();
        if (!layer.symbolOverlap &&
            (labels.IsSymbolCover(symbol) || labels.IsRectLabel(symbol.adjusted(-1, -1, 1, 1))))
            return false;
        // Asked last, so the density check hears only of symbols that passed the overlap test. The
        // spacing grows with the zoom; an empty one means no limit.
        return layer.pointDensity.isEmpty() ||
               labels.InsertPointDensity(layer.GetLayerID(), symbol.center(), layer.pointDensity * zoom());
    }

    bool drawName(const CFeature& feature)
    {
        const SYMBOL_STYLE& symbol = layer.labelByLayer ? layer.layerStyle : feature.symbolStyle;
        const LABEL_INFO& style = layer.labelByLayer ? layer.labelInfo : feature.labelInfo;
        // No name is wanted here, which counts as success; false would make draw hide the point
        // under symbolLabelSimul.
        if (symbol.LabelStyle == -1)
            return true;
        if (!layer.labelByLayer)
            labelRender.UpdateLabelStyle(symbol, style);
        // Each line falls back by itself, so a name may join an attribute with the feature's own
        // second text.
        return DrawLable(feature, firstName < 0 ? feature.GetLabel() : rows.GetFeildString(firstName),
                         secondName < 0 ? feature.GetLabel2() : rows.GetFeildString(secondName), layer,
                         labelRender, style);
    }

    const CGeoVectLayer& layer;
    CGeoRender& render;
    CGeoRender& labelRender;
    bool named;
    int firstName = -1;
    int secondName = -1;
};

// Draws just the casings, without names, room checks or entries in the screen cache. It asks the
// store for no attributes for that reason.
class CasingPass : public FeaturePass
{
public:
    CasingPass(const CGeoVectLayer& layer, const RectB& box)
        : FeaturePass(layer, box, layer.GetDataProvider()->QueryDataByBound(box, QStringList())),
          layer(layer),
          render(map.GetRender())
    {
    }

    void Begin() override
    {
        FeaturePass::Begin();
        render.SetOutlineMode(OutlineCasing);
        if (layer.symbolByLayer)
            CGeoLayer::UpdateRender(FeatureType::Polygon, layer.layerStyle, render);
    }

private:
    void draw(const CFeature& feature) override
    {
        useOwnStyle(layer, render, feature);
        DrawFeature(feature, layer, render, DrawStauts::Casing);
    }

    const CGeoVectLayer& layer;
    CGeoRender& render;
};

} // namespace

std::unique_ptr<ILayerPass> CGeoVectLayer::Draw(const RectB& view)
{
    // The passes use the provider as soon as they are constructed, so it must be checked before.
    if (!provider)
        return nullptr;
    CGeoRender& render = GetGeoMap().GetRender();
    // Applied here already, ahead of Begin, because the point size read next depends on it.
    if (symbolByLayer)
        UpdateRender(FeatureType::Collection, layerStyle, render);
    // A symbol shows as long as a part of it lies in the window. Those of features may be an inch wide.
    const double symbol = symbolByLayer
                              ? std::max<double>(render.GetCurPointSize(), layerStyle.LineWidth * zoom())
                              : CRenderManager::m_RenderContex.dpiX / 2.0;
    // The decoration layer has names even without a label attribute; its features then show their
    // own texts.
    const bool named =
        LableInSight() && (!labelField.isEmpty() || GetLayerID() == CGeoLayerList::decorationId);
    // The margin is in pixels. With a point size of 20, a LineWidth of 3 and a zoom of 2 it is
    // max(20, 6) + 4 = 24; with the features' own styles at 96 dpi it is 48 + 4 = 52.
    return std::make_unique<MainPass>(*this, Widened(*this, view, symbol + 4), named);
}

std::unique_ptr<ILayerPass> CGeoVectLayer::DrawBound(const RectB& view)
{
    if (!provider)
        return nullptr;
    // Widened by the casing, so that one whose line lies just outside the view still shows: a
    // BoundWidth of 4 at a zoom of 1.5 gives 7.5 pixels.
    return std::make_unique<CasingPass>(*this, Widened(*this, view, (layerStyle.BoundWidth + 1) * zoom()));
}

std::unique_ptr<ILayerPass> CGeoVectLayer::DrawSelect(CGeoRender& render, const RectB& view)
{
    if (!provider || selection.empty())
        return nullptr;
    // Draws into the caller's render, not the map's own as the other two passes do.
    return std::make_unique<SelectionPass>(*this, view, render);
}
