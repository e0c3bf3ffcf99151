/*
 * Keeps a style for each value of an attribute and draws, marks and finds features by it. Values
 * without an entry fall back to otherValues, and drawing, hit tests and selection go through that
 * same lookup, so a hidden class can be neither seen nor picked. AddAllValue fills the table from
 * the dataset: it reads the values in the background and replaces the entries once the reading has
 * succeeded.
 */
#include "mapengine/map/themes/value_theme.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/themes/class_pass.h"

using namespace Qt::StringLiterals;

void CGeoIndValueLayer::SetColorFeild(const QString& newField)
{
    // A search still under way is for the previous attribute, whose values would not fit the new
    // one.
    searching.cancel();
    RemoveAllVal();
    CGeoThemeLayer::SetColorFeild(newField);
}

void CGeoIndValueLayer::AddVal(const QString& value, const QString& label, const SYMBOL_STYLE& style,
                               bool shown)
{
    // emplace does nothing when the value is there, so label, style and visibility of an existing
    // entry stay.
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
    // The reference points into the map or to otherValues; removing the entry ends its life.
    return found == values.end() ? otherValues : found->second;
}

void CGeoIndValueLayer::AddAllValue(uint32_t colorBand, StoreAnswer done)
{
    const auto tell = [done = std::move(done)](const QString& error) {
        if (done)
            done(error);
    };
    const auto band = CRenderManager::GetRenderManager().GetColorBand(colorBand, 0);
    // Without a provider the source stays empty, and the test below returns before it uses the
    // provider.
    const CopySource source = provider ? provider->copySource(QStringList{GetColorFeild()}) : CopySource();
    if (!source || !band || GetFeildIndex(provider->GetFeildList(), GetColorFeild()) < 0)
        return tell(u"no such attribute or colours"_s);
    struct Found
    {
        std::set<QString> values;
        QString error;
    };
    // The background part works on its own copies of source and field and doesn't touch the layer.
    // The table changes in the second function, which takes the result.
    searching.start(
        [source, field = GetColorFeild()] {
            Found found;
            CGeoDataSets rows = source(found.error);
            const int column = rows.GetFeildIndex(field);
            while (rows.FetchNext()) {
                // Nulls get no entry. The set drops duplicates and sorts, so the same values get
                // the same colours whatever the order of the rows.
                if (!rows.IsNull(column))
                    found.values.insert(rows.GetFeildString(column));
            }
            if (found.error.isEmpty())
                found.error = rows.GetError();
            return found;
        },
        [this, band, tell, dataset = GetHistory().Now()](const Found& found) {
            // Checked before anything is removed, so the old entries survive a failure or a change
            // of dataset.
            if (!found.error.isEmpty() || dataset.expired())
                return tell(dataset.expired() ? u"another dataset is shown"_s : found.error);
            RemoveAllVal();
            const FeatureType type = provider->GetDataType();
            const bool areas = type == FeatureType::Polygon || type == FeatureType::MultiPolygon;
            int color = 0;
            for (const QString& value : found.values) {
                // Apart from one colour the style is that of the layer: areas take the band's
                // colour as their fill, lines and points as their front colour. Three values "a",
                // "b" and "c" get colours 0, 1 and 2.
                SYMBOL_STYLE style = layerStyle;
                (areas ? style.BackColor : style.FrontColor) = band->getColor(color++);
                AddVal(value, value, style, otherValues.visible);
            }
            GetGeoMap().RedrawMap();
            tell({});
        });
}

namespace {

/// What a value looks like: null when it isn't shown.
auto styleOf(const CGeoIndValueLayer& layer)
{
    // Refers to the layer instead of copying its table, so the layer must outlive what is returned
    // here.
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
        // A feature can be selected and its class hidden afterwards; it stays selected but isn't
        // marked.
        if (field >= 0 && layer.IsVisible(rows.GetFeildString(field)))
            SelectionPass::draw(feature);
    }

    const CGeoIndValueLayer& layer;
};

} // namespace

std::unique_ptr<ILayerPass> CGeoIndValueLayer::Draw(const RectB& view)
{
    // With seftCross the outline is split in two passes: the casing comes from DrawBound and the
    // body from here. Otherwise this pass does both, and DrawBound has none.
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

/// Whether the class of the current row is visible.
bool CGeoIndValueLayer::shows(const CGeoDataSets& rows) const
{
    const int field = rows.GetFeildIndex(GetColorFeild());
    // Rows without the attribute count as hidden, so nothing is found while no attribute is set.
    return field >= 0 && IsVisible(rows.GetFeildString(field));
}

int CGeoIndValueLayer::GetFeatureAtPoint(const QPoint& pixel)
{
    constexpr double symbol = 8;
    return findAt(pixel, symbol, {GetColorFeild()}, [this](const auto& rows) { return shows(rows); });
}

void CGeoIndValueLayer::SelectFeaturesByArea(const CGeoPolygon& area)
{
    selectIn(area, [this](const auto& rows) { return shows(rows); });
}
