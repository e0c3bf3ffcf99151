#include "mapengine/map/documents/map_document.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/map_view.h"
#include "mapengine/map/documents/layer_settings.h"
#include "mapengine/map/tiles/fstream_provider.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/wms_tile_provider.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {

// Elements

bool is(const QString& text, QLatin1StringView name)
{
    return text.compare(name, Qt::CaseInsensitive) == 0;
}

/// The first one of that name; null when there is none, or no element.
const XmlElement* childOf(const XmlElement* element, QLatin1StringView name)
{
    if (!element)
        return nullptr;
    const auto found = std::ranges::find_if(element->children,
                                            [&](const XmlElement& child) { return is(child.name, name); });
    return found == element->children.end() ? nullptr : &*found;
}

QString textOf(const XmlElement* element, QLatin1StringView name)
{
    const XmlElement* child = childOf(element, name);
    return child ? child->text : QString();
}

// Values

/// The number with which a text begins; 0 without one.
template <typename Number, typename... Format>
Number numberIn(const QString& text, Format... format)
{
    const QByteArray digits = text.trimmed().toLatin1();
    Number number{};
    std::from_chars(digits.begin(), digits.end(), number, format...);
    return number;
}

void read(const QString& text, int& value)
{
    value = numberIn<int>(text);
}

void read(const QString& text, double& value)
{
    if (const auto number = numberIn<double>(text); std::isfinite(number))
        value = number;
}

void read(const QString& text, float& value)
{
    double number = value;
    read(text, number);
    if (std::isfinite(float(number)))
        value = float(number);
}

void read(const QString& text, QRgb& color)
{
    const QString digits = text.trimmed();
    color = numberIn<QRgb>(digits.startsWith("0x"_L1, Qt::CaseInsensitive) ? digits.sliced(2) : digits, 16);
}

void read(const QString& text, bool& flag)
{
    flag = is(text.trimmed(), "YES"_L1) || text.trimmed() == "1"_L1;
}

void read(const QString& text, QString& value)
{
    value = text;
}

void read(const QString& text, uint8_t& value)
{
    value = uint8_t(numberIn<int>(text));
}

void read(const QString& text, int16_t& value)
{
    value = int16_t(numberIn<int>(text));
}

/// What an element doesn't say stays as it is.
template <typename Value>
void read(const XmlElement* element, QLatin1StringView name, Value& value)
{
    if (const XmlElement* child = childOf(element, name))
        read(child->text, value);
}

void readStyle(const XmlElement* element, SYMBOL_STYLE& style)
{
    const auto readId = [element](QLatin1StringView name, int& id) {
        read(element, name, id);
        if (is(textOf(element, name), "None"_L1))
            id = -1;
    };
    readId("LineStyle"_L1, style.LineStyle);
    readId("FillStyle"_L1, style.FillStyle);
    readId("PointStyle"_L1, style.PointStyle);
    readId("LabelStyle"_L1, style.LabelStyle);
    read(element, "PointSize"_L1, style.PointWidth);
    read(element, "PointSize"_L1, style.PointHeight);
    read(element, "PointDir"_L1, style.PointDir);
    read(element, "LineWidth"_L1, style.LineWidth);
    read(element, "FrontColor"_L1, style.FrontColor);
    read(element, "BackColor"_L1, style.BackColor);
    read(element, "BoundColor"_L1, style.BoundColor);
    read(element, "BoundWidth"_L1, style.BoundWidth);
}

void readStyle(const XmlElement* element, LABEL_INFO& style)
{
    read(element, "FontName"_L1, style.FontName);
    style.FontName.truncate(31);
    read(element, "FontSize"_L1, style.FontSize);
    read(element, "FontWeight"_L1, style.FontWeight);
    read(element, "FontAngle"_L1, style.FontAngle);
    read(element, "FontFrontColor"_L1, style.FontFrontColor);
    read(element, "FontBackColor"_L1, style.FontBackColor);
    read(element, "FontOffset"_L1, style.FontOffset);
    read(element, "FontInterval"_L1, style.FontInterval);
    read(element, "LabelLineWords"_L1, style.LabelLineWords);
    read(element, "LabelPos"_L1, style.LabelPos);
    read(element, "LabelRepeat"_L1, style.LabelRepeat);
    read(element, "LabelAutoAdjust"_L1, style.LabelAutoAdjust);
    read(element, "FontNorth"_L1, style.FontNorth);
    read(element, "FontAline"_L1, style.FontAline);
    read(element, "LabelDup"_L1, style.LabelDup);
    read(element, "LabelVertical"_L1, style.LabelVertical);
    read(element, "LabelScatter"_L1, style.LabelScatter);
    read(element, "LabelOverlap"_L1, style.LabelOverlap);
    read(element, "LabelSeparator"_L1, style.LabelSeparator);
}

RectB readBox(const XmlElement* element)
{
    if (!element)
        return {};
    double minX = 0, minY = 0, maxX = 0, maxY = 0;
    read(element, "minx"_L1, minX);
    read(element, "miny"_L1, minY);
    read(element, "maxx"_L1, maxX);
    read(element, "maxy"_L1, maxY);
    return {minX, minY, maxX, maxY};
}

// Layers

class SettingsReader : public SettingsVisitor
{
public:
    explicit SettingsReader(const XmlElement& layer) : inside{&layer} {}

    bool IsReading() const override { return true; }
    bool IsWorkspace() const override { return false; }

    void Visit(QLatin1StringView name, int& value) override { read(inside.back(), name, value); }
    void Visit(QLatin1StringView name, float& value) override { read(inside.back(), name, value); }
    void Visit(QLatin1StringView name, double& value) override { read(inside.back(), name, value); }
    void Visit(QLatin1StringView name, QRgb& color) override { read(inside.back(), name, color); }
    void Visit(QLatin1StringView name, QString& text) override { read(inside.back(), name, text); }
    void Visit(QLatin1StringView name, bool& flag, FlagForm) override { read(inside.back(), name, flag); }
    void Visit(QLatin1StringView name, LABEL_INFO& style) override
    {
        readStyle(childOf(inside.back(), name), style);
    }
    /// That of a class may stand in an element of its own or beside its other settings.
    void Visit(QLatin1StringView name, SYMBOL_STYLE& style) override
    {
        readStyle(inside.back(), style);
        readStyle(childOf(inside.back(), name), style);
    }
    void Visit(QLatin1StringView name, RectB& box) override
    {
        if (const XmlElement* element = childOf(inside.back(), name))
            box = readBox(element);
    }

private:
    void enterGroup(QLatin1StringView name) override { inside.push_back(childOf(inside.back(), name)); }
    void leaveGroup() override { inside.pop_back(); }
    bool enterList(QLatin1StringView name, size_t) override
    {
        const XmlElement* list = childOf(inside.back(), name);
        if (!list)
            return false;
        inside.push_back(list);
        next = 0;
        return true;
    }
    bool enterItem() override
    {
        if (next == inside.back()->children.size())
            return false;
        inside.push_back(&inside.back()->children[next++]);
        return true;
    }

    std::vector<const XmlElement*> inside; ///< the last one is read; null: the document doesn't have it
    size_t next = 0;                       ///< of the list's items
};

/// Nothing for a source of an unknown kind.
std::optional<std::unique_ptr<CTileProvider>> readTiles(const XmlElement& layer)
{
    const XmlElement* kind = childOf(&layer, "DataSource"_L1);
    if (!kind)
        return nullptr;
    const RectB bound = readBox(childOf(&layer, "LayerBound"_L1));
    const QString projection = textOf(&layer, "Projection"_L1), picture = textOf(&layer, "ImageType"_L1);
    int rows = 1, columns = 1;
    read(&layer, "FirstRows"_L1, rows);
    read(&layer, "FirstCols"_L1, columns);

    std::unique_ptr<CTMSTileProvider> tiles;
    if (is(kind->text, "GoogleMap"_L1)) {
        tiles = CTMSTileProvider::CreateGoogleMap(is(picture, "PNG"_L1)   ? MImageType::Png
                                                  : is(picture, "BMP"_L1) ? MImageType::Bmp
                                                  : is(picture, "GIF"_L1) ? MImageType::Gif
                                                                          : MImageType::Jpeg);
    } else if (is(kind->text, "BingMap"_L1)) {
        tiles = CTMSTileProvider::CreateBingMap();
    } else if (is(kind->text, "WorldMap"_L1)) {
        tiles = CTMSTileProvider::CreateTiandiEarth();
    } else if (is(kind->text, "TMS"_L1)) {
        tiles = CTMSTileProvider::CreateCommon();
        if (bound.valid)
            tiles->SetBound(bound);
        if (!projection.isEmpty())
            tiles->SetProject(projection);
        tiles->SetFirstLevelRowCols(rows, columns);
    } else if (is(kind->text, "WMS"_L1)) {
        auto service = CWMSTileProvider::CreateObject();
        service->SetFirstLevel(rows, columns, bound.valid ? bound : service->GetBound(1), projection);
        tiles = std::move(service);
    } else if (is(kind->text, "IDB"_L1)) {
        return std::make_unique<CFstreamProvider>();
    } else {
        return {};
    }
    if (const XmlElement* servers = childOf(&layer, "ServerList"_L1); servers && !servers->children.empty()) {
        tiles->RemoveAllServer();
        for (const XmlElement& server : servers->children)
            tiles->AddHttpServer(server.text);
    }
    return tiles;
}

struct TypeName
{
    QLatin1StringView name;
    LayerType type;
};
constexpr TypeName layerTypes[] = {
    {"VectorLayer"_L1, LayerType::Vector}, {"RasterLayer"_L1, LayerType::Raster},
    {"TileLayer"_L1, LayerType::Tile},     {"TopoLayer"_L1, LayerType::Topology},
    {"DemLayer"_L1, LayerType::Elevation}, {"ThemLayer"_L1, LayerType::Theme}};

struct ThemeName
{
    QLatin1StringView name;
    ThemeType type;
};
constexpr ThemeName themes[] = {{"SingleVal"_L1, ThemeType::SingleVal},
                                {"ColorRelif"_L1, ThemeType::ColorRelif},
                                {"HeatMap"_L1, ThemeType::HeatMap},
                                {"AggMap"_L1, ThemeType::AggMap},
                                {"FlowMap"_L1, ThemeType::FlowMap}};

/// Null for a kind that there isn't.
std::unique_ptr<CGeoLayer> readLayer(const XmlElement& element, CGeoMap& map)
{
    const QString type = element.attribute(u"type"), name = textOf(&element, "LayerName"_L1);
    const auto known =
        std::ranges::find_if(layerTypes, [&](const TypeName& one) { return is(type, one.name); });
    if (known == std::end(layerTypes))
        return nullptr;
    if (known->type == LayerType::Tile) {
        auto tiles = readTiles(element);
        if (!tiles)
            return nullptr;
        auto layer = std::make_unique<CGeoTileLayer>(map, name);
        layer->SetTileProvider(std::move(*tiles));
        return layer;
    }
    const QString theme = textOf(&element, "ThemeType"_L1);
    const auto shown =
        std::ranges::find_if(themes, [&](const ThemeName& one) { return is(theme, one.name); });
    return MakeLayer(map, known->type, shown == std::end(themes) ? ThemeType::Statistic : shown->type, name);
}

/// With those in groups, which nest.
void readLayers(const XmlElement& group, const QString& folder, CGeoMap& map,
                std::vector<StoredLayer>& layers, std::vector<ArrangedLayer>& arrangement)
{
    for (const XmlElement& element : group.children) {
        if (!is(element.name, "Layer"_L1))
            continue;
        if (is(element.attribute(u"type"), "Catalog"_L1)) {
            ArrangedLayer& inner = arrangement.emplace_back();
            inner.group = textOf(&element, "LayerName"_L1);
            readLayers(element, folder, map, layers, inner.members);
            continue;
        }
        StoredLayer stored{.layer = readLayer(element, map)};
        if (!stored.layer)
            continue;
        SettingsReader settings(element);
        ListSettings(*stored.layer, settings);
        const QString file = textOf(&element, "DbFile"_L1);
        stored.source = SourceOf(file.isEmpty() ? textOf(&element, "DbName"_L1) : file, folder);
        stored.dataset = textOf(&element, "DsName"_L1);
        stored.system = textOf(&element, "Projection"_L1);
        arrangement.push_back({.layer = stored.layer.get()});
        layers.push_back(std::move(stored));
    }
}

/// By number, without gaps in front.
std::vector<StoredMap::Level> readLevels(const XmlElement* scales)
{
    std::vector<StoredMap::Level> levels;
    if (!scales)
        return levels;
    for (const XmlElement& element : scales->children) {
        StoredMap::Level level{.level = 0, .scaleX = 1, .scaleY = 1};
        read(&element, "ID"_L1, level.level);
        read(&element, "ScaleX"_L1, level.scaleX);
        read(&element, "ScaleY"_L1, level.scaleY);
        if (level.level >= 1 && level.level <= MapView::maxLevels && level.scaleX > 0 && level.scaleY > 0)
            levels.push_back(level);
    }
    std::ranges::stable_sort(levels, {}, &StoredMap::Level::level);
    return levels;
}

} // namespace

std::optional<StoredMap> ReadMapDocument(const QByteArray& file, const QString& path, CGeoMap& map,
                                         QString& error)
{
    const auto document = parseXml(file, &error);
    if (!document)
        return {};
    const XmlElement* root = &*document;
    const QString folder = FolderOf(path);
    StoredMap stored;
    stored.symbolLibrary = textOf(root, "SymbolLib"_L1);
    stored.projection = textOf(root, "Projection"_L1);
    if (const XmlElement* background = childOf(root, "Background"_L1))
        read(background->text, stored.background.emplace());
    stored.levels = readLevels(childOf(root, "Scale"_L1));

    if (const XmlElement* sources = childOf(root, "DataSources"_L1)) {
        for (const XmlElement& source : sources->children) {
            const QString name = source.attribute(u"Name"), connection = textOf(&source, "DbFile"_L1);
            if (is(source.name, "DataSource"_L1) && !name.isEmpty() && !connection.isEmpty())
                CDataInstanceMgr::GetDataInstanceMgr().SetName(SourceOf(connection, folder), name);
        }
    }
    if (const XmlElement* layers = childOf(root, "Layers"_L1))
        readLayers(*layers, folder, map, stored.layers, stored.arrangement);

    if (childOf(root, "CenterX"_L1) && childOf(root, "CenterY"_L1)) {
        PointD& center = stored.center.emplace(0, 0);
        read(root, "CenterX"_L1, center.x);
        read(root, "CenterY"_L1, center.y);
        read(root, "DefaultLevel"_L1, stored.level);
    }
    return stored;
}
