#pragma once

#include <map>

#include "mapengine/map/themes/theme_layer.h"

/// How features with one value look.
struct INDVALUE_DATA
{
    QString label; ///< for people
    SYMBOL_STYLE style;
    bool visible = true;

    bool operator==(const INDVALUE_DATA&) const = default;
};

/// A style for each value: districts by their kind, say.
class MAP_EXPORT CGeoIndValueLayer : public CGeoThemeLayer
{
public:
    CGeoIndValueLayer(CGeoMap& map, const QString& name) : CGeoThemeLayer(map, name, ThemeType::SingleVal) {}

    void SetColorFeild(const QString& newField) override;

    /// By value, ascending.
    const std::map<QString, INDVALUE_DATA>& GetSymbolData() const { return values; }
    /// A value that is already there keeps its style.
    void AddVal(const QString& value, const QString& label, const SYMBOL_STYLE& style, bool visible = true);
    void RemoveVal(const QString& value) { values.erase(value); }
    void RemoveAllVal() { values.clear(); }
    /// False for a value that is not there.
    bool SetSymbol(const QString& value, const SYMBOL_STYLE& style);
    bool SetVisible(const QString& value, bool visible);
    bool IsVisible(const QString& value) const { return GetIndData(value).visible; }
    /// The style of a value; that of all others where it has none.
    const INDVALUE_DATA& GetIndData(const QString& value) const;

    INDVALUE_DATA otherValues;

    /// Replaces all by the values that the dataset has, in the colours of a band of the symbol library. They
    /// are read in the background; on failure nothing changes.
    void AddAllValue(uint32_t colorBand, StoreAnswer done = {});

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawBound(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawSelect(CGeoRender& render, const RectB& view) override;
    int GetFeatureAtPoint(const QPoint& pixel) override;
    void SelectFeaturesByArea(const CGeoPolygon& area) override;

private:
    bool shows(const CGeoDataSets& rows) const;

    std::map<QString, INDVALUE_DATA> values;
    BackgroundRequest searching;
};
