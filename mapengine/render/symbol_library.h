#pragma once

#include <map>

#include "mapengine/render/color_band.h"
#include "mapengine/render/export.h"
#include "mapengine/render/symbol_types.h"

/// Styles are looked up by their id and the scale denominator they are meant for; 0 is any scale.
struct SymbolKey
{
    uint32_t id;
    int32_t scale;

    auto operator<=>(const SymbolKey&) const = default;
};

/// Ids of built-in styles lie below, those of symbol files above.
constexpr uint32_t firstFileId = 1000;

template <typename Type>
using SymbolTable = std::map<SymbolKey, std::shared_ptr<Type>>;

/// A set of styles. Who draws with a style keeps it alive after the library has let go of it.
struct CSymbolLib
{
    explicit CSymbolLib(const QString& name = QStringLiteral("system")) : name(name) {}

    QString name;
    SymbolTable<const CShape> shapes; ///< for any scale
    SymbolTable<CGeoLineType> lineTypes;
    SymbolTable<CGeoFillType> fillTypes;
    SymbolTable<CGeoPointType> pointTypes;
    SymbolTable<CLabelStyle> labelStyles;
    SymbolTable<const CColorBand> colorBands;

    /// Null when there is none.
    std::shared_ptr<const CShape> GetShape(uint32_t id) const
    {
        const auto found = shapes.find({id, 0});
        return found == shapes.end() ? nullptr : found->second;
    }
};
