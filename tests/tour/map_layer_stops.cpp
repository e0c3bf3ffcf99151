// Every kind of layer on a map of its own, as documents describe them.

#include <QGridLayout>
#include <QLabel>
#include <QTemporaryDir>

#include "demo/layers/town_data.h"
#include "demo/town/town.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/themes/point_theme.h"
#include "support/base/files.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

struct Kind
{
    const char* name;
    const char* layer; ///< its element
    PointD center;     ///< degrees
    int scale;
};

const PointD town(113.25, 25.35), photo(113.2718, 25.3425);

const Kind kinds[] = {
    {"Vector", R"(<Layer type="VectorLayer"><DbFile>one_way.geojson</DbFile><LabelFeild>name</LabelFeild>
        <Symbol><FrontColor>FF5C6B7A</FrontColor><LineWidth>3</LineWidth></Symbol>
        <Label><FontAline>YES</FontAline></Label></Layer>)",
     town, 20'000},
    {"Raster", R"(<Layer type="RasterLayer"><DbFile>photo.jpg</DbFile></Layer>)", photo, 9'000},
    {"Network", R"(<Layer type="TopoLayer"><DbFile>roads.dbx</DbFile><DsName>town</DsName>
        <Arc><Symbol><FrontColor>FF5C6B7A</FrontColor><LineWidth>2</LineWidth></Symbol></Arc>
        <Node><Symbol><FrontColor>FFD08020</FrontColor><PointSize>7</PointSize></Symbol></Node></Layer>)",
     town, 40'000},
    {"Elevation", R"(<Layer type="DemLayer"><DbFile>hills.asc</DbFile><zf>2</zf>
        <EnableColorRelief>YES</EnableColorRelief><ColorRelief>
        <Item><Val>0</Val><Color>FF9CB88A</Color></Item><Item><Val>200</Val><Color>FFE0D6A8</Color></Item>
        <Item><Val>900</Val><Color>FFB08858</Color></Item></ColorRelief></Layer>)",
     town, 700'000},
    {"Single values", R"(<Layer type="ThemLayer"><DbFile>districts.geojson</DbFile>
        <ThemeType>SingleVal</ThemeType><ThemeField>kind</ThemeField><ValueList>
        <Item><Value>homes</Value><Symbol><BackColor>FFE3C55A</BackColor></Symbol></Item>
        <Item><Value>industry</Value><Symbol><BackColor>FF8F78C8</BackColor></Symbol></Item>
        <Item><Value>shops</Value><Symbol><BackColor>FF4FB5A2</BackColor></Symbol></Item></ValueList></Layer>)",
     town, 100'000},
    {"Graduated colours", R"(<Layer type="ThemLayer"><DbFile>accidents.geojson</DbFile>
        <ThemeType>ColorRelif</ThemeType><ThemeField>injured</ThemeField><SortType>1</SortType>
        <Gradual>1</Gradual><Symbol><FrontColor>FFB01010</FrontColor><PointSize>10</PointSize></Symbol><ValueList>
        <Item><Value>0</Value><Symbol><FrontColor>FF60A060</FrontColor><PointSize>6</PointSize></Symbol></Item>
        <Item><Value>3</Value><Symbol><FrontColor>FFE0A020</FrontColor><PointSize>8</PointSize></Symbol></Item>
        </ValueList></Layer>)",
     town, 40'000},
    {"Heat", R"(<Layer type="ThemLayer"><DbFile>accidents.geojson</DbFile>
        <ThemeType>HeatMap</ThemeType><ThemeField>injured</ThemeField></Layer>)",
     town, 60'000},
    {"Circles", R"(<Layer type="ThemLayer"><DbFile>customers.geojson</DbFile><ThemeType>AggMap</ThemeType>
        <Radio>70</Radio><MinRadio>11</MinRadio><MaxRadio>26</MaxRadio><RadioFactor>1.7</RadioFactor>
        <Symbol><FrontColor>FF5C6B7A</FrontColor></Symbol></Layer>)",
     town, 700'000},
    {"Arrows", R"(<Layer type="ThemLayer"><DbFile>one_way.geojson</DbFile>
        <ThemeType>FlowMap</ThemeType><ThemeField>way</ThemeField><Interval>45</Interval>
        <FlowList><Item><Value>against</Value><ALine>2</ALine></Item></FlowList>
        <Symbol><BackColor>FF5C6B7A</BackColor></Symbol></Layer>)",
     town, 20'000},
};

/// The larger streets as a network: arcs that know the nodes at their ends.
void writeNetwork(const QString& path)
{
    const QString degrees = CProjection::CreateProjection(4326)->GetDefinition();
    CGeoDataProvider::CreateDataset(
        path, u"town_ARC"_s,
        {makeFeild(u"Snode"_s, FeildType::Integer), makeFeild(u"Enode"_s, FeildType::Integer)}, degrees,
        FeatureType::PolyLine);
    CGeoDataProvider::CreateDataset(path, u"town_NODE"_s, {}, degrees, FeatureType::Point);
    const auto arcs = openDataset(path, u"town_ARC"_s), nodes = openDataset(path, u"town_NODE"_s);
    if (!arcs || !nodes || !arcs->BeginEdit() || !nodes->BeginEdit())
        throw Tour::Failure("the network can't be written");
    const demo::Town& streets = demo::Town::instance();
    std::map<int, int> ids;
    const auto placeOf = [&](int node) {
        const QPointF place = demo::Plane::toDegrees(streets.nodes[size_t(node)]);
        return PointD(place.x(), place.y());
    };
    const auto idOf = [&](int node) {
        if (!ids.contains(node)) {
            CGeoPoint point(placeOf(node));
            nodes->InsertElement(point, {});
            ids[node] = point.GetGraphID();
        }
        return qint64(ids[node]);
    };
    for (const demo::Road& road : streets.roads) {
        if (road.kind != demo::RoadKind::Trunk && road.kind != demo::RoadKind::Main)
            continue;
        for (size_t i = 1; i < road.nodes.size(); ++i) {
            const int from = road.nodes[i - 1], to = road.nodes[i];
            CGeoPolyLine arc(CCoordSequence({placeOf(from), placeOf(to)}));
            arcs->InsertElement(arc, {{u"Snode"_s, FeildType::Integer, idOf(from)},
                                      {u"Enode"_s, FeildType::Integer, idOf(to)}});
        }
    }
    for (const auto& store : {nodes, arcs})
        save(*store);
}

void everyKind(Tour& tour)
{
    const QTemporaryDir folder;
    if (!demo::writeTownData(folder.path()).isEmpty())
        throw Tour::Failure("the town's data can't be written");
    writeNetwork(folder.filePath(u"roads.dbx"_s));

    QWidget sheet;
    auto places = new QGridLayout(&sheet);
    std::vector<MapHostWindow*> maps;
    constexpr QSize size(350, 230);
    constexpr int columns = 3;
    for (const Kind& kind : kinds) {
        const QString path = folder.filePath(u"%1.xml"_s.arg(maps.size()));
        const QByteArray document =
            "<Map><Projection>+proj=merc +a=6378137 +b=6378137 +units=m +no_defs</Projection><Layers>" +
            QByteArray(kind.layer) + "</Layers></Map>";
        auto map = new MapHostWindow(size);
        map->setFixedSize(size);
        map->opening = 1;
        if (QString error; !writeFile(path, document) || !map->LoadMapFile(path, &error))
            throw Tour::Failure(error.toStdString());
        const int row = 2 * int(maps.size() / columns), column = int(maps.size() % columns);
        places->addWidget(new QLabel(QString::fromLatin1(kind.name)), row, column);
        places->addWidget(map, row + 1, column);
        maps.push_back(map);
    }
    sheet.show();
    for (size_t i = 0; i < maps.size(); ++i) {
        MapHostWindow& map = *maps[i];
        tour.waitFor(kinds[i].name, [&map] {
            const auto* points = dynamic_cast<CGeoPointThemeLayer*>(map.GetGeoLayerList()->GetLayer(0));
            return map.opening == 0 && (!points || points->IsLoaded());
        });
        if (!map.errors.isEmpty())
            throw Tour::Failure(map.errors.join(u'\n').toStdString());
        map.SetGeoMapScale(kinds[i].scale, 5);
        map.CenterMapInBL(kinds[i].center);
    }
    tour.waitUntilStill("the maps", sheet);
    tour.picture(u"map-layers"_s, &sheet);
}

} // namespace

const std::vector<Stop> mapLayerStops = {{"map-layers", everyKind}};
