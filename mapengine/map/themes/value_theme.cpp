#include "mapengine/map/themes/value_theme.h"

#include "mapengine/map/themes/class_pass.h"

void CGeoIndValueLayer::SetColorFeild(const QString& newField)
{
    RemoveAllVal();
    CGeoThemeLayer::SetColorFeild(newField);
}

void CGeoIndValueLayer::AddVal(const QString& value, const QString& label, const SYMBOL_STYLE& style,
                               bool shown)
{
    values.emplace(value, INDVALUE_DATA{label, style, shown});
}

bool CGeoIndValueLayer::SetSymbol(const QString& value, const SYMBOL_STYLE& style)
{
    const auto found = values.find(value);
    if (found == values.end())
        return false;
    found->second.style = style;
    return true;
}

bool CGeoIndValueLayer::SetVisible(const QString& value, bool shown)
{
    const auto found = values.find(value);
    if (found == values.end())
        return false;
    found->second.visible = shown;
    return true;
}

const INDVALUE_DATA& CGeoIndValueLayer::GetIndData(const QString& value) const
{
    const auto found = values.find(value);
    return found == values.end() ? otherValues : found->second;
}

namespace {

/// What a value looks like: null when it isn't shown.
auto styleOf(const CGeoIndValueLayer& layer)
{
    return [&layer](const CGeoDataSets& rows, int field) -> std::optional<SYMBOL_STYLE> {
        const INDVALUE_DATA& data = layer.GetIndData(rows.GetFeildString(field));
        return data.visible ? std::optional(data.style) : std::nullopt;
    };
}

/// Marks the selected features whose values are shown.
class ValueSelectionPass : public SelectionPass
{
public:
    ValueSelectionPass(const CGeoIndValueLayer& layer, const RectB& view, CGeoRender& render)
        : SelectionPass(layer, view, render, {layer.GetColorFeild()}), layer(layer)
    {
    }

private:
    void draw(const CFeature& feature) override
    {
        const int field = rows.GetFeildIndex(layer.GetColorFeild());
        if (field >= 0 && layer.IsVisible(rows.GetFeildString(field)))
            SelectionPass::draw(feature);
    }

    const CGeoIndValueLayer& layer;
};

} // namespace

std::unique_ptr<ILayerPass> CGeoIndValueLayer::Draw(const RectB& view)
{
    return ClassPass::Make(*this, view, seftCross ? OutlineBody : OutlineBoth, styleOf(*this));
}

std::unique_ptr<ILayerPass> CGeoIndValueLayer::DrawBound(const RectB& view)
{
    return seftCross ? ClassPass::Make(*this, view, OutlineCasing, styleOf(*this)) : nullptr;
}

std::unique_ptr<ILayerPass> CGeoIndValueLayer::DrawSelect(CGeoRender& render, const RectB& view)
{
    if (!provider || selection.empty() || GetColorFeild().isEmpty())
        return nullptr;
    return std::make_unique<ValueSelectionPass>(*this, view, render);
}

int CGeoIndValueLayer::GetFeatureAtPoint(const QPoint& pixel)
{
    constexpr double symbol = 8;
    return findAt(pixel, symbol, {GetColorFeild()}, [this](const CGeoDataSets& rows) {
        const int field = rows.GetFeildIndex(GetColorFeild());
        return field >= 0 && IsVisible(rows.GetFeildString(field));
    });
}
