/*
 * Hands the stored settings of a layer to a visitor one by one, so that the same functions serve
 * for reading and for writing. ListSettings chooses by the kind of layer, and a theme layer goes
 * on to a second choice by its theme. Settings behind getters and setters are copied out, visited
 * and put back only when reading. The order of the calls is that of the values in workspaces, so
 * moving a call changes what a workspace means. MakeLayer creates the layers that can then be
 * filled this way.
 */
#include "mapengine/map/documents/layer_settings.h"

#include "mapengine/map/core/topology_layer.h"
#include "mapengine/map/themes/color_theme.h"
#include "mapengine/map/themes/dem_layer.h"
#include "mapengine/map/themes/flow_theme.h"
#include "mapengine/map/themes/point_theme.h"
#include "mapengine/map/themes/raster_layer.h"
#include "mapengine/map/themes/value_theme.h"
#include "mapengine/map/tiles/tile_layer.h"

using namespace Qt::StringLiterals;

namespace {

/// What all kinds share.
void listCommon(CGeoLayer& layer, SettingsVisitor& visitor)
{
    // Property is visited in two parts because LayerBound stands between them in the order of
    // workspaces. One group for both would move the bounds.
    visitor.Group("Property"_L1, [&] {
        visitor.Visit("MaxLevel"_L1, layer.maxLevel);
        visitor.Visit("MinLevel"_L1, layer.minLevel);
        visitor.Visit("MaxLabelLevel"_L1, layer.maxLabelLevel);
        visitor.Visit("MinLabelLevel"_L1, layer.minLabelLevel);
    });
    // The visitor works on a copy. A reader passes it on to ExpectBound even if the file has no
    // bounds, and then it is what GetBound gave.
    RectB bound = layer.GetBound();
    visitor.Visit("LayerBound"_L1, bound);
    if (visitor.IsReading())
        layer.ExpectBound(bound);
    visitor.Group("Property"_L1, [&] {
        visitor.Visit("Visible"_L1, layer.visible);
        visitor.Visit("Editable"_L1, layer.editable);
        visitor.Visit("Selectable"_L1, layer.selectable);
        visitor.Visit("LabelOpenAlways"_L1, layer.labelOpenAlways);
        visitor.Visit("LabelByLayer"_L1, layer.labelByLayer);
        visitor.Visit("SymbolByLayer"_L1, layer.symbolByLayer);
        visitor.Visit("MemMode"_L1, layer.inMemory);
    });
    visitor.Visit("SymbolOverlap"_L1, layer.symbolOverlap);
    // Workspaces go by order, so a visit here would take the place of the point density that
    // follows.
    if (!visitor.IsWorkspace())
        visitor.Visit("SymbolLabelSimul"_L1, layer.symbolLabelSimul);
    // rwidth and rheight refer into the layer's own size, so nothing has to be put back after
    // reading.
    visitor.Visit("PointDensityX"_L1, layer.pointDensity.rwidth());
    visitor.Visit("PointDensityY"_L1, layer.pointDensity.rheight());
    visitor.Visit("Symbol"_L1, layer.layerStyle);
    visitor.Visit("Label"_L1, layer.labelInfo);
}

// Serves vector layers and also the two halves of a topology layer, which call it inside a group
// each.
void list(CGeoVectLayer& layer, SettingsVisitor& visitor)
{
    listCommon(layer, visitor);
    // The names are spelled as the documents have them, and the order of elements in
    // map_document.cpp relies on the same spelling. With another one, existing documents would
    // lose these settings.
    visitor.Visit("LabelFeild"_L1, layer.labelField);
    visitor.Visit("LabelFeild2"_L1, layer.labelField2);
    visitor.Visit("SelfCross"_L1, layer.selfCross);
    visitor.Visit("EatchCross"_L1, layer.eatchCross);
    visitor.Visit("CrossGroup"_L1, layer.crossGroup);
}

void list(CGeoTileLayer& layer, SettingsVisitor& visitor)
{
    listCommon(layer, visitor);
    int alpha = layer.GetTransparent();
    visitor.Visit("Transparent"_L1, alpha);
    // Both parts start from the present offset, so one that the file leaves out survives. With (3,
    // -2) in the layer and only OffsetX 5 in the file, SetOffset gets (5, -2).
    QPoint offset = layer.GetOffset();
    visitor.Visit("OffsetX"_L1, offset.rx());
    visitor.Visit("OffsetY"_L1, offset.ry());
    if (visitor.IsReading()) {
        layer.SetTransparent(alpha);
        layer.SetOffset(offset);
    }
}

void list(CQuillonLayer& layer, SettingsVisitor& visitor)
{
    listCommon(layer, visitor);
    // Each half lists its own common settings as well, so a name such as Visible comes up three
    // times: for the layer, in Arc and in Node. The groups keep them apart.
    visitor.Group("Arc"_L1, [&] { list(layer.GetArcData(), visitor); });
    visitor.Group("Node"_L1, [&] { list(layer.GetNodeData(), visitor); });
}

void list(CGeoDemLayer& layer, SettingsVisitor& visitor)
{
    listCommon(layer, visitor);
    // A colour stop that a list can create first and fill afterwards. What the file leaves out of
    // a stop is height 0 or opaque black.
    struct Stop
    {
        double height = 0;
        QRgb color = 0xff000000;
    };
    // Starts with the layer's own stops. They are what a writer stores, and also what is put back
    // if a file has no such list. A list that is there but empty leaves no stops.
    std::vector<Stop> stops;
    for (const auto& [height, color] : layer.GetColorRelief().GetColorSets())
        stops.push_back({height, color});
    visitor.List("ColorRelief"_L1, stops, [&](Stop& stop) {
        visitor.Visit("Val"_L1, stop.height);
        visitor.Visit("Color"_L1, stop.color);
    });
    if (visitor.IsReading()) {
        // Without this, old stops at heights that the file doesn't name could stay among the new
        // ones.
        layer.GetColorRelief().Clear();
        for (const Stop& stop : stops)
            layer.GetColorRelief().AddElement(stop.height, stop.color);
    }
    // These flags take four bytes of a workspace instead of one. The form is part of the layout:
    // with another one, everything after it would be read from the wrong place.
    visitor.Visit("EnableColorRelief"_L1, layer.enableColorRelief, FlagForm::Long);
    visitor.Visit("EnableHillShade"_L1, layer.enableHillShade, FlagForm::Long);
    visitor.Visit("EnableAlpha"_L1, layer.enableAlpha, FlagForm::Long);
    visitor.Visit("HillSmooth"_L1, layer.hillSmooth, FlagForm::Long);
    visitor.Visit("EnableWaterTran"_L1, layer.enableWaterTran, FlagForm::Long);
    visitor.Visit("EnableLandTran"_L1, layer.enableLandTran, FlagForm::Long);
    visitor.Visit("alt"_L1, layer.alt);
    visitor.Visit("az"_L1, layer.az);
    visitor.Visit("zf"_L1, layer.zf);
    visitor.Visit("scale"_L1, layer.scale);
    visitor.Visit("DstNodataValue"_L1, layer.dstNodataValue);
    visitor.Visit("SrcNodataValue"_L1, layer.srcNodataValue);
    visitor.Visit("WaterElevation"_L1, layer.waterElevation);
}

// Themes

void listField(CGeoThemeLayer& layer, SettingsVisitor& visitor)
{
    QString field = layer.GetColorFeild();
    visitor.Visit("ThemeField"_L1, field);
    if (visitor.IsReading())
        layer.SetColorFeild(field);
}

void list(CGeoIndValueLayer& layer, SettingsVisitor& visitor)
{
    // Shared by the listed values and by the look of all others, so both are stored with the same
    // three settings in the same order.
    const auto listClass = [&](INDVALUE_DATA& look) {
        visitor.Visit("Label"_L1, look.label);
        visitor.Visit("Symbol"_L1, look.style);
        visitor.Visit("Visible"_L1, look.visible, FlagForm::ByteDigit);
    };
    visitor.Visit("SeftCross"_L1, layer.seftCross);
    visitor.Group("AllOtherValue"_L1, [&] { listClass(layer.otherValues); });
    struct Class
    {
        QString value;
        INDVALUE_DATA look;
    };
    // The vector is filled before anything is added, so the layer's own data doesn't change while
    // it is walked through. When writing, it is only a copy that is dropped at the end.
    std::vector<Class> classes;
    for (const auto& [value, look] : layer.GetSymbolData())
        classes.push_back({value, look});
    visitor.List("ValueList"_L1, classes, [&](Class& one) {
        visitor.Visit("Value"_L1, one.value);
        listClass(one.look);
    });
    if (visitor.IsReading()) {
        for (const auto& [value, look] : classes)
            layer.AddVal(value, look.label, look.style, look.visible);
    }
}

void list(CGeoColorRelifThemeLayer& layer, SettingsVisitor& visitor)
{
    // The forms differ in size: ByteDigit takes one byte of a workspace and LongDigit, used for
    // Gradual, takes four. In documents both are "1" or "0".
    visitor.Visit("SeftCross"_L1, layer.seftCross, FlagForm::ByteDigit);
    visitor.Visit("SortType"_L1, layer.sortType);
    visitor.Visit("Gradual"_L1, layer.gradual, FlagForm::LongDigit);
    // Like the classes of single values, but keyed by a number and without a label or a visible
    // flag.
    struct Class
    {
        double from = 0;
        SYMBOL_STYLE style;
    };
    std::vector<Class> classes;
    for (const auto& [from, style] : layer.GetSymbolData())
        classes.push_back({from, style});
    visitor.List("ValueList"_L1, classes, [&](Class& one) {
        visitor.Visit("Value"_L1, one.from);
        visitor.Visit("Symbol"_L1, one.style);
    });
    if (visitor.IsReading()) {
        for (const auto& [from, style] : classes)
            layer.AddVal(from, style);
    }
}

// These are plain members that the visitor changes in place, so there is no step after reading.
void list(CGeoHeatMapLayer& layer, SettingsVisitor& visitor)
{
    visitor.Visit("Radio"_L1, layer.radio);
    visitor.Visit("MaxRadio"_L1, layer.maxRadio);
    visitor.Visit("PlotRadio"_L1, layer.plotRadio);
    visitor.Visit("MaxWeight"_L1, layer.maxWeight);
    visitor.Visit("HeatStyle"_L1, layer.heatStyle);
}

// Shares names with the heat map, but MinRadio stands between Radio and MaxRadio here. One common
// function would break the order in workspaces for one of the two.
void list(CGeoAggMapLayer& layer, SettingsVisitor& visitor)
{
    visitor.Visit("Radio"_L1, layer.radio);
    visitor.Visit("MinRadio"_L1, layer.minRadio);
    visitor.Visit("MaxRadio"_L1, layer.maxRadio);
    visitor.Visit("RadioFactor"_L1, layer.radioFactor);
    visitor.Visit("LabelPrec"_L1, layer.labelPrec);
}

void list(CGeoFlowLayer& layer, SettingsVisitor& visitor)
{
    visitor.Visit("AllOtherDir"_L1, layer.allOtherDir);
    visitor.Visit("ArrowWid"_L1, layer.arrowWid);
    visitor.Visit("ArrowHeight"_L1, layer.arrowHeight);
    visitor.Visit("Interval"_L1, layer.interval);
    struct Class
    {
        QString value;
        // What an entry gets if the file gives a value without a direction.
        CGeoFlowLayer::Direction direction = CGeoFlowLayer::Direction::Forward;
    };
    std::vector<Class> classes;
    for (const auto& [value, direction] : layer.GetFlowData())
        classes.push_back({value, direction});
    visitor.List("FlowList"_L1, classes, [&](Class& one) {
        visitor.Visit("Value"_L1, one.value);
        // An enum goes through the visitor as an int, so files hold the number of the direction.
        // Giving the enumerators other numbers would change what stored files mean.
        visitor.Visit("ALine"_L1, one.direction);
    });
    if (visitor.IsReading()) {
        for (const auto& [value, direction] : classes)
            layer.AddVal(value, direction);
    }
}

void list(CGeoThemeLayer& layer, SettingsVisitor& visitor)
{
    listCommon(layer, visitor);
    listField(layer, visitor);
    // The casts aren't checked at run time: the theme that a layer reports has to belong to its
    // class, in the same pairs as in makeTheme. Common settings and the field come first for each
    // theme, also for Statistic, which adds nothing.
    switch (layer.GetThemType()) {
    case ThemeType::SingleVal:
        return list(static_cast<CGeoIndValueLayer&>(layer), visitor);
    case ThemeType::ColorRelif:
        return list(static_cast<CGeoColorRelifThemeLayer&>(layer), visitor);
    case ThemeType::HeatMap:
        return list(static_cast<CGeoHeatMapLayer&>(layer), visitor);
    case ThemeType::AggMap:
        return list(static_cast<CGeoAggMapLayer&>(layer), visitor);
    case ThemeType::FlowMap:
        return list(static_cast<CGeoFlowLayer&>(layer), visitor);
    case ThemeType::Statistic:
        return;
    }
}

// Null for Statistic. A new theme needs a case both here and in the list function for themes, with
// the same class.
std::unique_ptr<CGeoLayer> makeTheme(CGeoMap& map, ThemeType theme, const QString& name)
{
    switch (theme) {
    case ThemeType::SingleVal:
        return std::make_unique<CGeoIndValueLayer>(map, name);
    case ThemeType::ColorRelif:
        return std::make_unique<CGeoColorRelifThemeLayer>(map, name);
    case ThemeType::HeatMap:
        return std::make_unique<CGeoHeatMapLayer>(map, name);
    case ThemeType::AggMap:
        return std::make_unique<CGeoAggMapLayer>(map, name);
    case ThemeType::FlowMap:
        return std::make_unique<CGeoFlowLayer>(map, name);
    case ThemeType::Statistic: // nobody draws these
        break;
    }
    return nullptr;
}

} // namespace

void ListSettings(CGeoLayer& layer, SettingsVisitor& visitor)
{
    // The type that the cast names decides which list function is called, so a wrong cast would
    // also visit the wrong settings. Raster layers have just the common ones.
    switch (layer.GetLayerType()) {
    case LayerType::Vector:
        return list(static_cast<CGeoVectLayer&>(layer), visitor);
    case LayerType::Raster:
        return listCommon(layer, visitor);
    case LayerType::Tile:
        return list(static_cast<CGeoTileLayer&>(layer), visitor);
    case LayerType::Elevation:
        return list(static_cast<CGeoDemLayer&>(layer), visitor);
    case LayerType::Theme:
        return list(static_cast<CGeoThemeLayer&>(layer), visitor);
    case LayerType::Topology:
        return list(static_cast<CQuillonLayer&>(layer), visitor);
    }
}

void ListStyle(SYMBOL_STYLE& style, SettingsVisitor& visitor)
{
    // An id of -1 is stored as the word None. Writing 7 visits only the number, and writing -1
    // only the word. Reading visits the name as text first and then, unless that says None, once
    // more as a number. If the file leaves it out, the id stays: -1 starts with the text None and
    // keeps it, and 7 isn't touched by either visit.
    const auto visitId = [&](QLatin1StringView name, int& id) {
        QString text = id == -1 ? u"None"_s : QString();
        if (visitor.IsReading() || id == -1)
            visitor.Visit(name, text);
        if (text.trimmed().compare("None"_L1, Qt::CaseInsensitive) == 0)
            id = -1;
        else
            visitor.Visit(name, id);
    };
    visitId("LineStyle"_L1, style.LineStyle);
    visitId("FillStyle"_L1, style.FillStyle);
    visitId("PointStyle"_L1, style.PointStyle);
    visitId("LabelStyle"_L1, style.LabelStyle);
    // A size that reading changes counts for both directions at first. With a point of 10 by 10
    // and PointSize 24 the height becomes 24 too, and a PointHeight in the file then replaces it,
    // which is why that one is visited later. A writer changes nothing, so the height stays as it
    // is.
    const int width = style.PointWidth;
    visitor.Visit("PointSize"_L1, style.PointWidth);
    if (style.PointWidth != width)
        style.PointHeight = style.PointWidth;
    visitor.Visit("PointDir"_L1, style.PointDir);
    visitor.Visit("LineWidth"_L1, style.LineWidth);
    visitor.Visit("FrontColor"_L1, style.FrontColor);
    visitor.Visit("BackColor"_L1, style.BackColor);
    visitor.Visit("BoundColor"_L1, style.BoundColor);
    visitor.Visit("BoundWidth"_L1, style.BoundWidth);
    visitor.Visit("PointHeight"_L1, style.PointHeight); // other programs know one size
}

void ListStyle(LABEL_INFO& style, SettingsVisitor& visitor)
{
    // Passes a small integer as an int by way of its unsigned type, so it is never written as a
    // negative number. A signed byte of -1 goes out as 255, and 255 read back becomes -1 again. Of
    // larger numbers only the low bits that fit are kept.
    const auto visitSmall = [&]<typename Small>(QLatin1StringView name, Small& value) {
        int number = std::make_unsigned_t<Small>(value);
        visitor.Visit(name, number);
        value = Small(number);
    };
    visitor.Visit("FontName"_L1, style.FontName);
    // Limits only what comes from a file: a longer name is cut to 31 characters, and a shorter one
    // stays whole.
    if (visitor.IsReading())
        style.FontName.truncate(31);
    visitSmall("FontSize"_L1, style.FontSize);
    visitSmall("FontWeight"_L1, style.FontWeight);
    visitSmall("FontAngle"_L1, style.FontAngle);
    visitor.Visit("FontFrontColor"_L1, style.FontFrontColor);
    visitor.Visit("FontBackColor"_L1, style.FontBackColor);
    visitor.Visit("FontOffset"_L1, style.FontOffset);
    visitor.Visit("FontInterval"_L1, style.FontInterval);
    visitSmall("LabelLineWords"_L1, style.LabelLineWords);
    visitSmall("LabelPos"_L1, style.LabelPos);
    visitor.Visit("LabelRepeat"_L1, style.LabelRepeat);
    visitor.Visit("LabelAutoAdjust"_L1, style.LabelAutoAdjust);
    visitor.Visit("FontNorth"_L1, style.FontNorth);
    visitor.Visit("FontAline"_L1, style.FontAline);
    visitor.Visit("LabelDup"_L1, style.LabelDup);
    visitor.Visit("LabelVertical"_L1, style.LabelVertical);
    visitor.Visit("LabelScatter"_L1, style.LabelScatter);
    visitor.Visit("LabelOverlap"_L1, style.LabelOverlap);
    visitor.Visit("LabelSeparator"_L1, style.LabelSeparator);
}

// Leaves the layer without stored settings or data; ListSettings and the caller bring those. The
// class made for a type has to be the one that ListSettings casts to.
std::unique_ptr<CGeoLayer> MakeLayer(CGeoMap& map, LayerType type, ThemeType theme, const QString& name)
{
    switch (type) {
    case LayerType::Vector:
        return std::make_unique<CGeoVectLayer>(map, name);
    case LayerType::Raster:
        return std::make_unique<CRasterLayer>(map, name);
    case LayerType::Topology:
        return std::make_unique<CQuillonLayer>(map, name);
    case LayerType::Elevation:
        return std::make_unique<CGeoDemLayer>(map, name);
    case LayerType::Theme:
        // Null here too if the theme has no class, so callers have to check the result for themes
        // as well as for tiles.
        return makeTheme(map, theme, name);
    case LayerType::Tile: // needs a source (see tile_source.h)
        break;
    }
    return nullptr;
}
