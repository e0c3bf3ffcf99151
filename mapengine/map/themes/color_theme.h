#pragma once

#include <map>

#include "mapengine/map/themes/theme_layer.h"
#include "mapengine/render/geo_render.h"

/// The order in which features are drawn. The numbers are those of stored workspaces.
enum class SortType
{
    None = 0,
    Ascending = 1,
    Descending = 2
};

/// Styles by number: each break begins a class, which ends before the next one. What lies below the first
/// break looks as its class does; from the last break on features have the layer's own style.
class MAP_EXPORT CGeoColorRelifThemeLayer : public CGeoThemeLayer
{
public:
    CGeoColorRelifThemeLayer(CGeoMap& map, const QString& name)
        : CGeoThemeLayer(map, name, ThemeType::ColorRelif)
    {
    }

    void SetColorFeild(const QString& newField) override;

    SortType sortType = SortType::None;
    bool gradual = false; ///< colours run from class to class

    /// By break, ascending.
    const std::map<double, SYMBOL_STYLE>& GetSymbolData() const { return breaks; }
    /// A break that is already there keeps its style; SetVal replaces it.
    void AddVal(double value, const SYMBOL_STYLE& style) { breaks.emplace(value, style); }
    void SetVal(double value, const SYMBOL_STYLE& style) { breaks.insert_or_assign(value, style); }
    void RemoveVal(double value) { breaks.erase(value); }
    void RemoveAllVal() { breaks.clear(); }
    SYMBOL_STYLE GetSS(double value) const;

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawBound(const RectB& view) override;

private:
    std::unique_ptr<ILayerPass> pass(const RectB& view, outerline_e mode) const;

    std::map<double, SYMBOL_STYLE> breaks;
};
