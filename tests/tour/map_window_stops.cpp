// The window that other programs may build of the map engine's: layers of every kind in their tree.

#include <QTemporaryDir>

#include "demo/layers/town_data.h"
#include "mapengine/map/core/topology_layer.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "support/base/files.h"
#include "tests/mapengine/map/platform_tiles.h"
#include "tests/mapengine/map_workshop.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {

/// What the town of the demo platform has, in groups. %1 is the platform's map server.
constexpr QStringView document = uR"(<Map>
  <Projection>+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6378137 +b=6378137 +towgs84=0,0,0,0,0,0,0 +units=m +no_defs</Projection>
  <Layers>
    <Layer type="TileLayer">
      <LayerName>平台地图 Platform</LayerName><DbFile>%1</DbFile>
      <DataSource>WMS</DataSource><ServerList><Server>%1</Server></ServerList>
      <LayerBound>
        <minx>-20037508.3428</minx><miny>-20037508.3428</miny><maxx>20037508.3428</maxx><maxy>20037508.3428</maxy>
      </LayerBound>
      <Projection>+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6378137 +b=6378137 +towgs84=0,0,0,0,0,0,0 +units=m +no_defs</Projection>
    </Layer>
    <Layer type="Catalog"><LayerName>地形 Land</LayerName>
      <Layer type="DemLayer"><LayerName>Hills</LayerName><DbFile>hills.asc</DbFile>
        <Property><Visible>NO</Visible></Property></Layer>
      <Layer type="RasterLayer"><LayerName>Photo</LayerName><DbFile>photo.jpg</DbFile></Layer>
    </Layer>
    <Layer type="Catalog"><LayerName>公司 Company</LayerName>
      <Layer type="ThemLayer"><LayerName>Districts</LayerName><DbFile>districts.geojson</DbFile>
        <ThemeType>SingleVal</ThemeType><ThemeField>kind</ThemeField>
        <ValueList>
          <Item><Value>homes</Value><Label>Homes</Label>
            <Symbol><BackColor>60E3C55A</BackColor><LineWidth>1.5</LineWidth></Symbol></Item>
          <Item><Value>industry</Value><Label>Factories</Label><Visible>NO</Visible>
            <Symbol><BackColor>608F78C8</BackColor></Symbol></Item>
          <Item><Value>shops</Value><Label>Shops</Label>
            <Symbol><BackColor>604FB5A2</BackColor></Symbol></Item>
        </ValueList></Layer>
      <Layer type="ThemLayer"><LayerName>Accidents</LayerName><DbFile>accidents.geojson</DbFile>
        <ThemeType>HeatMap</ThemeType><ThemeField>injured</ThemeField></Layer>
      <Layer type="VectorLayer"><LayerName>Border lines</LayerName><DbFile>districts.geojson</DbFile>
        <Property><Visible>NO</Visible></Property></Layer>
      <Layer type="VectorLayer"><LayerName>One-way streets</LayerName><DbFile>one_way.geojson</DbFile></Layer>
      <Layer type="VectorLayer"><LayerName>Customers</LayerName><DbFile>customers.geojson</DbFile></Layer>
    </Layer>
  </Layers>
</Map>)";

void mapWindow(Tour& tour)
{
    if (!tour.platform)
        return;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"town.xml"_s),
                  server = u"http://127.0.0.1:%1/Hallowel.exe"_s.arg(tour.platform->mapPort());
    if (!demo::writeTownData(folder.path()).isEmpty() ||
        !writeFile(path, document.toString().arg(server).toUtf8()))
        throw Tour::Failure("the town's data can't be written");

    MapWorkshop window;
    int opened = 0;
    QStringList errors;
    QObject::connect(&window.map, &CMapXWnd::layerOpened, &window,
                     [&](CGeoLayer* layer, const QString& error) {
                         ++opened;
                         if (!error.isEmpty())
                             errors << layer->GetLayerName() + u": "_s + error;
                     });
    window.openFile(path);
    auto* network =
        window.map.GetGeoLayerList()->AddLayer(std::make_unique<CQuillonLayer>(window.map, u"道路 Roads"_s));
    window.tree.AddNewLayer(*network);
    tour.waitFor("the layers' data", [&] { return opened == 8; });
    if (!errors.isEmpty())
        throw Tour::Failure(errors.join(u'\n').toStdString());
    auto* tiles = window.map.GetGeoLayerList()->GetLayer(0);
    window.map.AdjustToTileLayer(*tiles);
    window.map.ShowLevelInBL(13, townCenter);
    window.tree.expandAll();
    tour.waitUntilStill("the map", window);
    tour.picture(u"map-window"_s, &window);
}

} // namespace

const std::vector<Stop> mapWindowStops = {{"map-window", mapWindow}};
