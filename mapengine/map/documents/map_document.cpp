/*
 * Turns an XML document into the parts of a map, and a map into such a document. Reading takes the
 * levels, then the databases, then the layers, which may refer to those databases by name. Each
 * layer is created, filled through ListSettings and returned in a StoredMap with its source as
 * text. Writing meets the databases while it goes through the layers, so their list is made
 * afterwards but placed before them. Sources pass through SourceOf or StoredSource together with
 * the document's folder.
 */
#include "mapengine/map/documents/map_document.h"

#include <algorithm>
#include <cmath>

#include <QFileInfo>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/documents/kept_passwords.h"
#include "mapengine/map/documents/tile_source.h"
#include "mapengine/map/tiles/tile_layer.h"

using namespace Qt::StringLiterals;

namespace {

struct TypeName
{
    QLatin1StringView name;
    LayerType type;
};
// Reading searches this by name and writing by type. It has to contain every LayerType, because
// writeLayer uses the entry it finds without checking for the end.
constexpr TypeName layerTypes[] = {
    {"VectorLayer"_L1, LayerType::Vector}, {"RasterLayer"_L1, LayerType::Raster},
    {"TileLayer"_L1, LayerType::Tile},     {"TopoLayer"_L1, LayerType::Topology},
    {"DemLayer"_L1, LayerType::Elevation}, {"ThemLayer"_L1, LayerType::Theme}};

struct ThemeName
{
    QLatin1StringView name;
    ThemeType type;
};
// Statistic has no name here. Reading falls back on it for a theme it doesn't know, and writing
// then leaves ThemeType out.
constexpr ThemeName themes[] = {{"SingleVal"_L1, ThemeType::SingleVal},
                                {"ColorRelif"_L1, ThemeType::ColorRelif},
                                {"HeatMap"_L1, ThemeType::HeatMap},
                                {"AggMap"_L1, ThemeType::AggMap},
                                {"FlowMap"_L1, ThemeType::FlowMap}};

// Reading

/// Null for a kind that there isn't.
std::unique_ptr<CGeoLayer> readLayer(const XmlElement& element, CGeoMap& map)
{
    const QString type = element.attribute(u"type"), name = TextOf(&element, "LayerName"_L1);
    const auto known =
        std::ranges::find_if(layerTypes, [&](const TypeName& one) { return IsSame(type, one.name); });
    if (known == std::end(layerTypes))
        return nullptr;
    // MakeLayer has no source to give to a tile layer, so it is built here. If its source can't be
    // read, there is no layer.
    if (known->type == LayerType::Tile) {
        auto tiles = ReadTileSource(element);
        if (!tiles)
            return nullptr;
        auto layer = std::make_unique<CGeoTileLayer>(map, name);
        layer->SetTileProvider(std::move(*tiles));
        return layer;
    }
    const QString theme = TextOf(&element, "ThemeType"_L1);
    const auto shown =
        std::ranges::find_if(themes, [&](const ThemeName& one) { return IsSame(theme, one.name); });
    // An unknown or missing theme counts as Statistic, for which MakeLayer gives null if this is a
    // theme layer. Other kinds ignore the theme, so for them the fallback does no harm.
    return MakeLayer(map, known->type, shown == std::end(themes) ? ThemeType::Statistic : shown->type, name);
}

/// The connections that a document names, by their names in lower case. Elsewhere in the program a name that
/// was known before goes on to mean what it did.
std::map<QString, QString> readDatabases(const XmlElement* sources, const QString& folder)
{
    std::map<QString, QString> databases;
    // No DataSources element gives an empty list, and the layers then rely on the names that the
    // program knows.
    for (const XmlElement& source : sources ? sources->children : std::vector<XmlElement>()) {
        const QString name = source.attribute(u"Name"), connection = TextOf(&source, "DbFile"_L1);
        if (!IsSame(source.name, "DataSource"_L1) || name.isEmpty() || connection.isEmpty())
            continue;
        // Names that differ only in case share a key, and the last one in the document counts.
        const QString whole = databases[name.toLower()] = SourceOf(connection, folder);
        CDataInstanceMgr& program = CDataInstanceMgr::GetDataInstanceMgr();
        // The program learns the name if it only gets the name itself back, or if the name stands
        // for this connection without its password. If it stands for something else, only this
        // document's layers use the new meaning, through the map that is returned.
        const QString known = program.GetConnection(name);
        if (known == name || known == CDataInstanceMgr::WithoutPassword(whole))
            program.SetName(whole, name);
    }
    return databases;
}

/// With those in groups, which nest.
void readLayers(const XmlElement& group, const QString& folder, const std::map<QString, QString>& databases,
                CGeoMap& map, std::vector<StoredLayer>& layers, std::vector<ArrangedLayer>& arrangement)
{
    // Fills two results side by side: a flat list that holds the layers themselves, and an
    // arrangement that repeats the groups and only points to those layers.
    for (const XmlElement& element : group.children) {
        if (!IsSame(element.name, "Layer"_L1))
            continue;
        if (IsSame(element.attribute(u"type"), "Catalog"_L1)) {
            // The reference stays valid during the call below, because that one adds to
            // inner.members and not to the arrangement that holds inner.
            ArrangedLayer& inner = arrangement.emplace_back();
            inner.group = TextOf(&element, "LayerName"_L1);
            ElementReader(element).Visit("Visible"_L1, inner.checked);
            readLayers(element, folder, databases, map, layers, inner.members);
            continue;
        }
        // A layer that can't be made is missing from both results, and the others are still read.
        StoredLayer stored{.layer = readLayer(element, map)};
        if (!stored.layer)
            continue;
        ElementReader settings(element);
        ListSettings(*stored.layer, settings);
        const QString file = TextOf(&element, "DbFile"_L1), name = TextOf(&element, "DbName"_L1);
        // A DbFile wins over a DbName. A name is looked up among the document's databases first,
        // in lower case, so "Roads" finds "roads". Only then is the program asked, and a kept
        // password is added to its answer.
        if (const auto database = databases.find(name.toLower()); !file.isEmpty())
            stored.source = SourceOf(file, folder);
        else if (database != databases.end())
            stored.source = database->second;
        else
            stored.source = WithKeptPassword(CDataInstanceMgr::GetDataInstanceMgr().GetConnection(name));
        stored.dataset = TextOf(&element, "DsName"_L1);
        stored.system = TextOf(&element, "Projection"_L1);
        // The pointer is taken before stored is moved away. The move hands over the layer without
        // changing its address, so the pointer holds for as long as the layer lives.
        arrangement.push_back({.layer = stored.layer.get()});
        layers.push_back(std::move(stored));
    }
}

/// In pixels per unit. With others, places in the window would be no numbers.
bool isScale(double scale)
{
    // Zero, negative and infinite scales fail, and so does NaN, since any comparison with it is
    // false.
    return scale > 1e-30 && scale < 1e30;
}

/// By number. Between levels that are far apart, those in between get scales in between.
std::vector<StoredMap::Level> readLevels(const XmlElement* scales)
{
    // Sorts the levels whatever their order in the file. If a number comes twice, the last valid
    // one stays.
    std::map<int, StoredMap::Level> known;
    for (const XmlElement& element : scales ? scales->children : std::vector<XmlElement>()) {
        // Level 0 is out of range, so an element without an ID is dropped. A scale that isn't
        // given counts as 1.
        StoredMap::Level level{.level = 0, .scaleX = 1, .scaleY = 1};
        ElementReader settings(element);
        settings.Visit("ID"_L1, level.level);
        settings.Visit("ScaleX"_L1, level.scaleX);
        settings.Visit("ScaleY"_L1, level.scaleY);
        if (level.level >= 1 && level.level <= MapView::maxLevels && isScale(level.scaleX) &&
            isScale(level.scaleY))
            known[level.level] = level;
    }
    std::vector<StoredMap::Level> levels;
    for (const auto& [number, level] : known) {
        if (!levels.empty()) {
            // A copy, because push_back below may move the vector's elements while the values are
            // still needed.
            const StoredMap::Level before = levels.back();
            // Scales in between grow by the same factor from level to level. From level 1 with
            // scale 1 to level 4 with scale 8 the step is 1/3, so level 2 gets 8^(1/3) = 2 and
            // level 3 gets 8^(2/3) = 4. isScale has made sure that both ends are above zero, which
            // the division and the power need.
            const double step = 1.0 / (number - before.level);
            for (int n = 1; before.level + n < number; ++n)
                levels.push_back({before.level + n,
                                  before.scaleX * std::pow(level.scaleX / before.scaleX, n * step),
                                  before.scaleY * std::pow(level.scaleY / before.scaleY, n * step)});
        }
        levels.push_back(level);
    }
    return levels;
}

// Writing

/// The databases of a document's layers, by connection, with their names.
using Databases = std::map<QString, QString>;

/// That by which the program knows it, or one that tells people which it is.
const QString& nameDatabase(Databases& databases, const QString& connection)
{
    // Adds an entry with an empty name if the connection is new. A std::map doesn't move its
    // entries, so the reference that is returned stays valid when more databases follow.
    QString& name = databases[connection];
    if (!name.isEmpty())
        return name;
    // The value of one key in a list such as "Server=db;Port=5432", or an empty text without that
    // key. Only the first '=' divides, so a value may contain more of them.
    const auto part = [parts = connection.split(u';')](QLatin1StringView key) {
        for (const QString& one : parts) {
            if (IsSame(one.section(u'=', 0, 0).trimmed(), key))
                return one.section(u'=', 1).trimmed();
        }
        return QString();
    };
    // Server db, port 5432 and database roads give "db:5432@roads".
    const QString usual = part("Server"_L1) + u':' + part("Port"_L1) + u'@' + part("Database"_L1);
    QString wanted = usual;
    // A name in the program that differs from the usual one is preferred. If several fit, the last
    // one in the order of the map is taken.
    for (const auto& [known, whole] : CDataInstanceMgr::GetDataInstanceMgr().GetDataInstanceMap()) {
        if (CDataInstanceMgr::WithoutPassword(whole) == connection && known != usual)
            wanted = known;
    }
    // Case doesn't count, because readDatabases looks names up in lower case and two such names
    // would become one. If "roads" is taken, "roads (2)" is tried, then "roads (3)". The new entry
    // is still empty here, so it doesn't stand in its own way.
    const auto isTaken = [&](const QString& tried) {
        return std::ranges::any_of(databases, [&](const auto& other) {
            return other.second.compare(tried, Qt::CaseInsensitive) == 0;
        });
    };
    QString free = wanted;
    for (int n = 2; isTaken(free); ++n)
        free = u"%1 (%2)"_s.arg(wanted).arg(n);
    return name = free;
}

/// Of a database that nobody has named yet, and so no file or connection. Most are "server:port@database".
bool isDatabaseName(const QString& source)
{
    // In the second test an '=' points to a connection and a '/' to a path, so "db:5432@roads"
    // passes while "Server=a@b" doesn't.
    return IsRelative(source) || (source.contains(u'@') && !source.contains(u'=') && !source.contains(u'/'));
}

/// Puts the elements of a layer into their usual order.
void arrange(XmlElement& layer)
{
    static const QStringList first =
        u"DbFile DbName DsName LayerName LayerBound Projection Property "
        "FirstRows FirstCols TileSize DataSource ImageType ServerList "
        "SymbolOverlap SymbolLabelSimul PointDensityX PointDensityY SelfCross EatchCross CrossGroup "
        "LabelFeild LabelFeild2 EnableColorRelief EnableHillShade HillSmooth ThemeType ThemeField"_s.split(
            u' ');
    static const QStringList last = {u"Symbol"_s, u"Label"_s};
    // Elements with the same place keep the order in which they were added, as the sort is stable.
    std::ranges::stable_sort(layer.children, {}, [](const XmlElement& element) {
        if (const qsizetype place = first.indexOf(element.name); place >= 0)
            return place;
        const bool isGroup = !element.children.empty();
        // With S as the size of the first list, unlisted values get S and unlisted groups S + 1.
        // Symbol gets S + 2, or S + 3 with children, and Label S + 4 or S + 5. The tail is thus
        // values, groups, Symbol, Label.
        return first.size() + (isGroup ? 1 : 0) + 2 * (last.indexOf(element.name) + 1);
    });
    std::erase_if(layer.children, [](const XmlElement& element) {
        return element.name == "LabelFeild2"_L1 && element.text.isEmpty(); // there is none
    });
    // The halves of a topology layer have the same settings as a vector layer and are sorted
    // alike.
    for (const QLatin1StringView half : {"Arc"_L1, "Node"_L1}) {
        if (XmlElement* element = layer.child(QString(half)))
            arrange(*element);
    }
}

void writeLayer(CGeoLayer& layer, const QString& folder, Databases& databases, XmlElement& element)
{
    element.setAttribute(u"type"_s,
                         std::ranges::find(layerTypes, layer.GetLayerType(), &TypeName::type)->name);
    QString source = layer.GetDbFileName();
    // A relative path is made absolute from the current folder, which need not be the document's.
    // If there is no such file, the text may be the name of a database and stays as it is.
    if (IsRelative(source) && QFileInfo::exists(source))
        source = QFileInfo(source).absoluteFilePath();
    const QString stored = StoredSource(source, folder);
    // A connection is replaced by a name, and nameDatabase remembers it for DataSources, once for
    // all layers that use it. A source that StoredSource left unchanged may already be such a
    // name. The rest is written as DbFile, which is what reading looks at first.
    if (stored.startsWith("NetData="_L1, Qt::CaseInsensitive))
        element.add(u"DbName"_s, nameDatabase(databases, stored));
    else if (stored == source && isDatabaseName(source))
        element.add(u"DbName"_s, source);
    else
        element.add(u"DbFile"_s, stored);
    element.add(u"DsName"_s, layer.GetDsName());
    element.add(u"LayerName"_s, layer.GetLayerName());
    if (const CProjection* system = layer.GetBoundSystem())
        element.add(u"Projection"_s, system->GetDefinition());
    if (const auto* tiles = dynamic_cast<CGeoTileLayer*>(&layer); tiles && tiles->GetTileProvider())
        WriteTileSource(*tiles->GetTileProvider(), element);
    if (const auto* theme = dynamic_cast<CGeoThemeLayer*>(&layer)) {
        if (const auto type = std::ranges::find(themes, theme->GetThemType(), &ThemeName::type);
            type != std::end(themes))
            element.add(u"ThemeType"_s, type->name);
    }
    ElementWriter settings(element);
    ListSettings(layer, settings);
    // Comes last, because ListSettings adds its elements in the order of workspaces, after those
    // from above.
    arrange(element);
}

void writeLayers(const std::vector<ArrangedLayer>& arrangement, const QString& folder, Databases& databases,
                 XmlElement& parent)
{
    for (const ArrangedLayer& one : arrangement) {
        if (one.layer && one.layer->GetLayerID() == CGeoLayerList::decorationId)
            continue;
        // The reference points into the parent's children. It holds for this round, since
        // everything below adds to the element and not to the parent.
        XmlElement& element = parent.add(u"Layer"_s);
        if (one.layer) {
            writeLayer(*one.layer, folder, databases, element);
            continue;
        }
        element.setAttribute(u"type"_s, u"Catalog"_s);
        element.add(u"LayerName"_s, one.group);
        // Visit takes a reference that may be changed, and the arrangement is const here, so it
        // gets a copy. Only a group without members has its state written; for others, reading
        // leaves checked at its default.
        bool checked = one.checked;
        if (one.members.empty())
            ElementWriter(element).Visit("Visible"_L1, checked);
        writeLayers(one.members, folder, databases, element);
    }
}

/// Those that the map may show, as pixels at 96 DPI.
void writeLevels(const CGeoMap& map, XmlElement& scales)
{
    // The scales of the map contain the zoom, so it is divided out: at a zoom of 1.5 a scale of 3
    // is stored as 2.
    const double zoom = CRenderManager::m_RenderContex.Zoom();
    // Levels count from 1, so the level count is itself the last level and is included.
    for (int level = map.GetMinVisibleLevel(); level <= map.GetLevelCount(); ++level) {
        XmlElement& element = scales.add(u"Level"_s);
        element.add(u"ID"_s, QString::number(level));
        element.add(u"ScaleX"_s, PlaceText(map.GetLevelScale(level) / zoom));
        element.add(u"ScaleY"_s, PlaceText(map.GetLevelScaleY(level) / zoom));
    }
}

} // namespace

// Nothing if the XML can't be parsed, with the reason in error. After that, missing parts leave
// the defaults of StoredMap, and layers that can't be made are left out without an error.
std::optional<StoredMap> ReadMapDocument(const QByteArray& file, const QString& path, CGeoMap& map,
                                         QString& error)
{
    const auto document = parseXml(file, &error);
    if (!document)
        return {};
    const XmlElement* root = &*document;
    const QString folder = FolderOf(path);
    StoredMap stored;
    stored.symbolLibrary = TextOf(root, "SymbolLib"_L1);
    stored.projection = TextOf(root, "Projection"_L1);
    ElementReader settings(*root);
    // The colour is created only if the document has one, so an empty mapColor tells the caller
    // that there is none.
    if (ChildOf(root, "Background"_L1))
        settings.Visit("Background"_L1, stored.mapColor.emplace());
    stored.levels = readLevels(ChildOf(root, "Scale"_L1));

    // Elements are found by name, so DataSources may also stand after Layers in the file; only
    // this order of calls matters.
    const auto databases = readDatabases(ChildOf(root, "DataSources"_L1), folder);
    if (const XmlElement* layers = ChildOf(root, "Layers"_L1))
        readLayers(*layers, folder, databases, map, stored.layers, stored.arrangement);

    // One coordinate alone is ignored. DefaultLevel is read only along with a centre, so without
    // one the level stays at its default.
    if (ChildOf(root, "CenterX"_L1) && ChildOf(root, "CenterY"_L1)) {
        PointD& center = stored.center.emplace(0, 0);
        settings.Visit("CenterX"_L1, center.x);
        settings.Visit("CenterY"_L1, center.y);
        settings.Visit("DefaultLevel"_L1, stored.level);
    }
    return stored;
}

// Returns the bytes and writes no file. The path only gives the folder to which the sources of
// layers are related.
QByteArray WriteMapDocument(const CGeoMap& map, const std::vector<ArrangedLayer>& arrangement,
                            const QString& path)
{
    XmlElement root{u"Map"_s, {}, {}, {}};
    root.add(u"SymbolLib"_s, CRenderManager::GetRenderManager().GetSymbolLibName());
    if (map.GetSpatialRef())
        root.add(u"Projection"_s, map.GetSpatialRef()->GetDefinition());
    QRgb mapColor = map.GetMapColor();
    ElementWriter(root).Visit("Background"_L1, mapColor);
    writeLevels(map, root.add(u"Scale"_s));
    const PointD center = map.GetScreenCenter();
    root.add(u"CenterX"_s, PlaceText(center.x));
    root.add(u"CenterY"_s, PlaceText(center.y));
    root.add(u"DefaultLevel"_s, QString::number(map.GetCurLevel()));

    // Kept apart from the root at first: writing the layers fills the databases, whose element has
    // to come before this one.
    XmlElement layers{u"Layers"_s, {}, {}, {}};
    // One less than the list holds, as writeLayers passes over the layer with decorationId. Groups
    // aren't counted.
    layers.setAttribute(u"Count"_s, QString::number(map.GetGeoLayerList()->GetLayerCount() - 1));
    Databases databases;
    writeLayers(arrangement, FolderOf(path), databases, layers);
    XmlElement& sources = root.add(u"DataSources"_s);
    sources.setAttribute(u"Count"_s, QString::number(databases.size()));
    for (const auto& [connection, name] : databases) {
        XmlElement& source = sources.add(u"DataSource"_s);
        source.setAttribute(u"Name"_s, name);
        // This is the text that StoredSource gave for the layers, not the source as they hold it.
        source.add(u"DbFile"_s, connection);
    }
    root.children.push_back(std::move(layers));
    return writeXml(root);
}
