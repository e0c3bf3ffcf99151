// How vector layers are drawn.

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/vect_layer.h"

namespace {

double zoom()
{
    return CRenderManager::m_RenderContex.Zoom();
}

/// The frame around a selected point, in pixels at 96 DPI.
constexpr int frameSize = 16;

/// A box (PJ) with some pixels around it, in the coordinates of a layer.
RectB widened(const CGeoLayer& layer, const RectB& view, double pixels)
{
    return layer.Dev2Ds(layer.GetGeoMap().PJtoDev(view).adjusted(-pixels, -pixels, pixels, pixels));
}

/// Goes through the features in a box that the map shows.
class FeaturePass : public ILayerPass
{
public:
    FeaturePass(const CGeoVectLayer& layer, const RectB& box, CGeoDataSets rows)
        : layer(layer), map(layer.GetGeoMap()), rows(std::move(rows)), box(box)
    {
    }

    bool IsReady() const override { return rows.IsReady(); }
    void Begin() override { rows.Rewind(); }

    bool Step() override
    {
        const CFeature* feature = rows.GetNext();
        if (!feature) {
            layer.TellError(rows.GetError());
            return false;
        }
        if (box.Intersect(feature->GetEnvelope()) && !map.LayerFilter(layer, rows))
            draw(*feature);
        return true;
    }

protected:
    virtual void draw(const CFeature& feature) = 0;

    void useOwnStyle(CGeoRender& render, const CFeature& feature) const
    {
        if (!layer.symbolByLayer)
            CGeoLayer::UpdateRender(feature.GetType(), feature.symbolStyle, render);
    }

    const CGeoVectLayer& layer;
    CGeoMap& map;
    CGeoDataSets rows;

private:
    RectB box;
};

/// The features themselves, and their names.
class MainPass : public FeaturePass
{
public:
    MainPass(const CGeoVectLayer& layer, const RectB& box, bool named)
        : FeaturePass(layer, box, layer.GetDataProvider()->QueryDataByBound(box, nameFields(layer, named))),
          render(map.GetRender()),
          labelRender(map.GetLabelRender()),
          named(named)
    {
    }

    void Begin() override
    {
        FeaturePass::Begin();
        firstName = rows.GetFeildIndex(layer.labelField);
        secondName = rows.GetFeildIndex(layer.labelField2);
        if (layer.symbolByLayer)
            CGeoLayer::UpdateRender(FeatureType::Collection, layer.layerStyle, render);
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
        useOwnStyle(render, feature);
        const bool isPoint = feature.GetType() == FeatureType::Point;
        const QRectF symbol = isPoint ? symbolBox(feature) : QRectF();
        if (isPoint && (std::isnan(symbol.x()) || !hasRoom(symbol)))
            return;
        if (named && !drawName(feature) && isPoint && layer.symbolLabelSimul)
            return;
        DrawFeature(feature, layer, render);
        map.AddScreenCache(layer, feature);
    }

    QRectF symbolBox(const CFeature& point) const
    {
        const double half = render.GetCurPointSize() / 2;
        return QRectF(layer.Ds2Dev(point.labelPos), QSizeF()).adjusted(-half, -half, half, half);
    }

    bool hasRoom(const QRectF& symbol) const
    {
        CLabelManager& labels = map.GetLabelManager();
        if (!layer.symbolOverlap &&
            (labels.IsSymbolCover(symbol) || labels.IsRectLabel(symbol.adjusted(-1, -1, 1, 1))))
            return false;
        return layer.pointDensity.isEmpty() ||
               labels.InsertPointDensity(layer.GetLayerID(), symbol.center(), layer.pointDensity * zoom());
    }

    bool drawName(const CFeature& feature)
    {
        const SYMBOL_STYLE& symbol = layer.labelByLayer ? layer.layerStyle : feature.symbolStyle;
        const LABEL_INFO& style = layer.labelByLayer ? layer.labelInfo : feature.labelInfo;
        if (symbol.LabelStyle == -1)
            return true;
        if (!layer.labelByLayer)
            labelRender.UpdateLabelStyle(symbol, style);
        return DrawLable(feature, firstName < 0 ? feature.GetLabel() : rows.GetFeildString(firstName),
                         secondName < 0 ? feature.GetLabel2() : rows.GetFeildString(secondName), layer,
                         labelRender, style);
    }

    CGeoRender& render;
    CGeoRender& labelRender;
    bool named;
    int firstName = -1;
    int secondName = -1;
};

class CasingPass : public FeaturePass
{
public:
    CasingPass(const CGeoVectLayer& layer, const RectB& box)
        : FeaturePass(layer, box, layer.GetDataProvider()->QueryDataByBound(box, QStringList())),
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
        if (feature.GetType() == FeatureType::Point || feature.GetType() == FeatureType::MultiPoint)
            return;
        useOwnStyle(render, feature);
        DrawFeature(feature, layer, render, DrawStauts::Casing);
    }

    CGeoRender& render;
};

class SelectionPass : public FeaturePass
{
public:
    SelectionPass(const CGeoVectLayer& layer, const RectB& box, CGeoDataSets rows, CGeoRender& render)
        : FeaturePass(layer, box, std::move(rows)), render(render)
    {
    }

    void Begin() override
    {
        FeaturePass::Begin();
        render.SetLineType(uint32_t(map.selectLineType), 0);
        render.SetFillType(uint32_t(map.selectFillType), 0);
        CGeoLayer::UpdateRender(FeatureType::Point, {.PointWidth = frameSize, .PointHeight = frameSize},
                                render);
    }

private:
    void draw(const CFeature& feature) override
    {
        if (layer.IsFtSelect(feature.GetGraphID()))
            DrawFeature(feature, layer, render, DrawStauts::Selected);
    }

    CGeoRender& render;
};

} // namespace

std::unique_ptr<ILayerPass> CGeoVectLayer::Draw(const RectB& view)
{
    if (!provider)
        return nullptr;
    CGeoRender& render = GetGeoMap().GetRender();
    if (symbolByLayer)
        UpdateRender(FeatureType::Collection, layerStyle, render);
    // A symbol shows as long as a part of it lies in the window. Those of features may be an inch wide.
    const double symbol = symbolByLayer
                              ? std::max<double>(render.GetCurPointSize(), layerStyle.LineWidth * zoom())
                              : CRenderManager::m_RenderContex.dpiX / 2.0;
    const bool named =
        LableInSight() && (!labelField.isEmpty() || GetLayerID() == CGeoLayerList::decorationId);
    return std::make_unique<MainPass>(*this, widened(*this, view, symbol + 4), named);
}

std::unique_ptr<ILayerPass> CGeoVectLayer::DrawBound(const RectB& view)
{
    if (!provider)
        return nullptr;
    return std::make_unique<CasingPass>(*this, widened(*this, view, (layerStyle.BoundWidth + 1) * zoom()));
}

std::unique_ptr<ILayerPass> CGeoVectLayer::DrawSelect(CGeoRender& render, const RectB& view)
{
    if (!provider || selection.empty())
        return nullptr;
    constexpr size_t many = 1000; // from here on a search by place is quicker than one by ids
    const RectB box = widened(*this, view, std::max<double>(layerStyle.LineWidth + 1, frameSize) * zoom());
    CGeoDataSets rows =
        selection.size() >= many ? provider->QueryDataByBound(box, QStringList()) : GetSelectFeatures();
    return std::make_unique<SelectionPass>(*this, box, std::move(rows), render);
}
