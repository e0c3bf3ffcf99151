// The layers of a map, and what can be done with their features.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/vect_layer.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

CGeoVectLayer* addLayer(CGeoMap& map, const QString& name, const CGeoLayer* before = nullptr)
{
    return map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, name), before);
}

/// All but the decoration layer, from below.
QStringList order(const CGeoMap& map)
{
    QStringList names;
    for (int i = 0; i + 1 < map.GetGeoLayerList()->GetLayerCount(); ++i)
        names << map.GetGeoLayerList()->GetLayer(i)->GetLayerName();
    return names;
}

template <typename Feature>
int add(CGeoVectLayer& layer, Feature feature)
{
    layer.AddFeature(feature);
    return feature.GetGraphID();
}

/// Notes what happens to features.
class ListeningMap : public MapOnPaper
{
public:
    ListeningMap() : MapOnPaper({400, 400}) { ShowLevel(1, {0, 0}); }

    QStringList heard;

private:
    void OnFeatureAdd(int id, CGeoLayer&) override { heard << u"add %1"_s.arg(id); }
    void OnFeatureRemove(int id, CGeoLayer&) override { heard << u"remove %1"_s.arg(id); }
    void OnFeatureSelect(int id, CGeoLayer&) override { heard << u"select %1"_s.arg(id); }
};

} // namespace

class MapLayersTest : public Test
{
    Q_OBJECT

private slots:
    void order_();
    void projectionOfTheFirst();
    void dataComesDuringAZoom();
    void systemsTurnedAgainstEachOther();
    void crossingLayers();
    void scaleRange();
    void editsAndSelection();
    void hits();
    void nearestFeature_data();
    void nearestFeature();
};

void MapLayersTest::order_()
{
    CGeoMap map;
    CGeoLayerList& layers = *map.GetGeoLayerList();
    CGeoLayer* roads = addLayer(map, u"Roads"_s);
    CGeoLayer* more = addLayer(map, u"Roads"_s);
    CGeoLayer* lowest = addLayer(map, u"Roads"_s, roads);
    QCOMPARE(order(map), QStringList({u"Roads2"_s, u"Roads"_s, u"Roads1"_s}));
    QCOMPARE(lowest->GetLayerID(), 4);
    QCOMPARE(layers.GetLayerByName(u"Roads1"_s), more);
    more->SetLayerName(u"Ways"_s);
    QCOMPARE(layers.GetLayerByName(u"Ways"_s), more);

    layers.UpLayer(lowest);
    layers.DownLayer(roads);
    QCOMPARE(order(map), QStringList({u"Roads2"_s, u"Ways"_s, u"Roads"_s}));
    layers.TopLayer(roads);
    QCOMPARE(order(map), QStringList({u"Roads"_s, u"Roads2"_s, u"Ways"_s}));

    layers.SetCurLayerName(u"Ways"_s);
    QVERIFY(layers.RemoveLayer(more) && !layers.RemoveLayer(more));
    QCOMPARE(layers.GetCurLayerId(), CGeoLayerList::decorationId);
    QVERIFY(!layers.RemoveLayer(layers.GetLayerByID(CGeoLayerList::decorationId)));
    layers.RemoveAllLayer();
    QCOMPARE(layers.GetLayerCount(), 1);
    QVERIFY(layers.GetLayerByName(u"装饰图层"_s));
}

void MapLayersTest::projectionOfTheFirst()
{
    CGeoMap map;
    const auto addProjected = [&map](int code) {
        return map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(
            map, u"layer"_s, CProjection::CreateProjection(code)->GetDefinition()));
    };
    CGeoVectLayer* mercator = addProjected(900913);
    CGeoVectLayer* degrees = addProjected(4326);
    QCOMPARE(map.GetSpatialRef()->GetEpsgCode(), 900913);
    const PointD place = degrees->Ds2PJ(PointD(180, 0));
    QVERIFY(std::abs(place.x - 20037508.34) < 1 && std::abs(place.y) < 1);
    QVERIFY(std::abs(degrees->Ds2PJ(PointD(500, 0)).x - place.x) < 1); // no farther than its system goes
    QVERIFY(degrees->PJ2Ds(place).Distance({180, 0}) < 1e-6);
    QVERIFY(mercator->Ds2PJ(PointD(5, 6)) == PointD(5, 6));

    map.GetGeoLayerList()->RemoveLayer(mercator);
    QVERIFY(map.GetSpatialRef());
    map.GetGeoLayerList()->RemoveLayer(degrees);
    QVERIFY(!map.GetSpatialRef());
}

/// And it is that of the first layer, whose system the map takes.
void MapLayersTest::dataComesDuringAZoom()
{
    ListeningMap map;
    CGeoLayerList& layers = *map.GetGeoLayerList();
    auto* slow = layers.AddLayer(std::make_unique<CGeoVectLayer>(map, u"slow"_s));
    const auto systemOf = [](int code) { return CProjection::CreateProjection(code)->GetDefinition(); };
    layers.AddLayer(CGeoVectLayer::CreateMemLayer(map, u"quick"_s, systemOf(900913)));
    for (int level = 1; level <= 20; ++level)
        map.SetLevelScale(level, std::ldexp(1e-5, level));
    map.ShowLevelInBL(10, {113, 25});
    map.ShrinkLevel(11, {200, 200});
    auto store = std::make_shared<CGeoMemDataProvider>();
    store->SetSpatialRef(systemOf(4326));
    slow->SetDataProvider(store);
    layers.LayerOpened(*slow);
    map.Pass(1000);
    QVERIFY(map.GetSpatialRef()->IsLatLong());
    QVERIFY(map.GetScreenCenter().Distance({113, 25}) < 0.1);
    QCOMPARE(map.GetCurLevel(), 11);
}

/// Degrees on a map of another meridian, where north is not quite up.
void MapLayersTest::systemsTurnedAgainstEachOther()
{
    MapOnPaper map({800, 600});
    map.SetProject(u"+proj=tmerc +lat_0=0 +lon_0=114 +k=1 +x_0=500000 +y_0=0 +ellps=GRS80 +units=m"_s);
    CGeoVectLayer* degrees = map.GetGeoLayerList()->AddLayer(
        CGeoVectLayer::CreateMemLayer(map, u"layer"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    map.SetLevelScale(1, 0.01);
    map.ShowLevelInBL(1, {117, 35});
    const RectB searched = degrees->PJ2Ds(map.GetViewBox());
    for (int x = 0; x <= 800; x += 10) {
        for (const int y : {1, 599})
            QVERIFY(searched.ptInRect(degrees->Dev2Ds(QPointF(x, y))));
    }
    const RectB view = map.PJtoBL(map.GetViewBox());
    QVERIFY(view.ptInRect(map.PJtoBL(map.DevtoPJ(QPointF(400, 0.1)))));

    // The pole lies nowhere on this one: what reaches there ends before it.
    map.SetProject(u"+proj=lcc +lat_1=25 +lat_2=47 +lat_0=0 +lon_0=105 +ellps=GRS80 +units=m"_s);
    CCoordSequence coast;
    for (int lng = -180; lng <= 180; lng += 10)
        coast.insert(lng, -70);
    coast.insert(180, -90);
    coast.insert(-180, -90);
    coast.insert(-180, -70);
    CGeoPolygon antarctica(coast);
    QVERIFY(degrees->AddFeature(antarctica));
    map.SetLevelScale(1, 1e-4);
    map.ShowLevelInBL(1, {105, 30});
    map.SetWaterPrintString({});
    map.versionMark = false;
    const QImage shown = map.ExportMap();
    QCOMPARE(shown.pixel(400, 300), 0xffffffff);
    QCOMPARE(shown.pixel(400, 590), 0xffffffff);
    QVERIFY(degrees->Ds2PJ(PointD(105, -90)).IsNull());
}

void MapLayersTest::crossingLayers()
{
    CGeoMap map;
    CGeoVectLayer *one = addLayer(map, u"1"_s), *two = addLayer(map, u"2"_s), *plain = addLayer(map, u"3"_s),
                  *own = addLayer(map, u"4"_s), *last = addLayer(map, u"5"_s),
                  *hidden = addLayer(map, u"6"_s);
    one->eatchCross = two->eatchCross = last->eatchCross = hidden->eatchCross = true;
    own->selfCross = true;
    hidden->visible = false;
    auto turns = map.GetGeoLayerList()->GetDrawOrder();
    turns.erase(turns.end() - 2); // of the decoration layer, which ends the last crossing
    const std::vector<CGeoLayerList::Turn> expected = {{one, true},  {two, true},    {one, false},
                                                       {two, false}, {plain, false}, {own, true},
                                                       {own, false}, {last, true}};
    QVERIFY(std::equal(expected.begin(), expected.end(), turns.begin()));
}

void MapLayersTest::scaleRange()
{
    MapOnPaper map({400, 400});
    CGeoVectLayer* layer = addLayer(map, u"layer"_s);
    map.SetGeoMapScale(10000.5, 5);
    for (const auto& [largest, smallest, shown] :
         {std::tuple(0, 0, true), {10000, 0, true}, {9999, 0, false}, {0, 10000, true}, {0, 10001, false}}) {
        layer->minLevel = largest;
        layer->maxLevel = smallest;
        QCOMPARE(layer->InSight(), shown);
    }
}

void MapLayersTest::editsAndSelection()
{
    ListeningMap map;
    CGeoVectLayer& layer = *addLayer(map, u"layer"_s);
    const int a = add(layer, CGeoPoint({-50, 0})), b = add(layer, CGeoPoint({50, 0}));
    const int c = add(layer, CGeoPolyLine(CCoordSequence({{-100, -100}, {100, 100}})));
    QCOMPARE(map.heard, QStringList({u"add 1"_s, u"add 2"_s, u"add 3"_s}));
    QVERIFY(map.GetMapBound() == RectB(-100, -100, 100, 100));

    map.heard.clear();
    layer.SelectFeaturesByBound({-60, -10, -40, 10}, false); // the line only comes near
    layer.SelectFeaturesByBound({40, -10, 60, 10}, true);
    QCOMPARE(layer.GetSelectFeatureIds(), std::set({a, b}));
    QCOMPARE(map.GetGeoLayerList()->GetSelectLayerPtr(), &layer);
    map.GetGeoLayerList()->ReverseSelect();
    QCOMPARE(layer.GetSelectFeatureIds(), std::set({c}));

    QVERIFY(layer.DeleteFeature(c) && !layer.DeleteFeature(c));
    QCOMPARE(map.heard, QStringList({u"select 1"_s, u"select 2"_s, u"remove 3"_s}));
    QCOMPARE(map.GetGeoLayerList()->GetSelectLayer(), -1);
    layer.ReverseSelect();
    QCOMPARE(layer.GetSelectFeatureCount(), 0);

    // A store that keeps what it should remove
    class Keeping : public CGeoMemDataProvider
    {
        bool RemoveFeature(int) override { return false; }
    };
    layer.SelectFeature(a);
    auto keeping = std::make_unique<Keeping>();
    keeping->BuildRTreeSpatialIndex();
    layer.SetDataProvider(std::move(keeping));
    QCOMPARE(layer.GetSelectFeatureCount(), 0); // its features are others
    const int kept = add(layer, CGeoPoint({1, 1}));
    map.heard.clear();
    QVERIFY(!layer.DeleteFeature(kept) && map.heard.isEmpty());
}

void MapLayersTest::hits()
{
    ListeningMap map; // (0, 0) lies at the pixel (200, 200)
    CGeoVectLayer& layer = *addLayer(map, u"layer"_s);
    layer.screenCache = true;
    const int area = add(layer, CGeoPolygon::CreateRectangle({-100, -100, 0, 100}));
    const int line = add(layer, CGeoPolyLine(CCoordSequence({{-50, -100}, {150, 100}})));
    const int point = add(layer, CGeoPoint({-50, 50}));
    for (const auto& [x, y, id] :
         {std::tuple(120, 180, area), {203, 251, line}, {300, 155, line}, {164, 145, point}, {300, 250, -1}})
        QCOMPARE(layer.GetFeatureAtPoint({x, y}), id);
    QCOMPARE(layer.GetFeatureAtPoint({175, 150}), area);
    CRenderManager::SetDpi(192, 192); // symbols are larger
    QCOMPARE(layer.GetFeatureAtPoint({175, 150}), point);
    CRenderManager::SetDpi(96, 96);

    const CGeoMap::Tracked tracked = map.TrackElement({152, 152}); // draws the map first
    QCOMPARE(tracked.layerId, layer.GetLayerID());
    QCOMPARE(tracked.feature->GetGraphID(), point);
    QCOMPARE(map.TrackElement(layer.GetLayerID(), {-50, 55}, 10)->GetGraphID(), area);
    QCOMPARE(map.TrackElement(layer.GetLayerID(), {50, 5}, 10)->GetGraphID(), line);
    QVERIFY(!map.TrackElement(layer.GetLayerID(), {100, 0}, 10));
}

void MapLayersTest::nearestFeature_data()
{
    QTest::addColumn<int>("system");
    QTest::addColumn<double>("distance");
    QTest::addColumn<MapUnit>("unit");
    QTest::addColumn<int>("nearest");
    QTest::addColumn<int>("found");
    // One feature lies 1 unit east, the other 2 units north.
    QTest::newRow("plain") << 0 << 2.0 << MapUnit::Kilometre << 1 << 2;
    QTest::newRow("plain, too far") << 0 << 0.5 << MapUnit::Metre << -1 << 0;
    QTest::newRow("metres") << 900913 << 0.0015 << MapUnit::Kilometre << 1 << 1;
    QTest::newRow("degrees") << 4326 << 1.5 << MapUnit::Degree << 1 << 1;
    QTest::newRow("degrees on the ground") << 4326 << 112.0 << MapUnit::Kilometre << 1 << 1;
    QTest::newRow("degrees in miles") << 4326 << 60.0 << MapUnit::Mile << -1 << 0;
}

void MapLayersTest::nearestFeature()
{
    QFETCH(const int, system);
    QFETCH(const double, distance);
    QFETCH(const MapUnit, unit);
    QFETCH(const int, nearest);
    QFETCH(const int, found);
    CGeoMap map;
    const auto projection = CProjection::CreateProjection(system);
    const auto layer =
        CGeoVectLayer::CreateMemLayer(map, u"layer"_s, projection ? projection->GetDefinition() : QString());
    add(*layer, CGeoPoint({1, 0}));
    add(*layer, CGeoPoint({0, 2}));
    QCOMPARE(layer->SearchNearestFeature(CGeoPoint(), distance, unit), nearest);
    CGeoDataSets rows = layer->SearchByDistance(CGeoPoint(), distance, unit);
    int count = 0;
    while (rows.GetNext())
        ++count;
    QCOMPARE(count, found);
}

QTEST_MAIN(MapLayersTest)
#include "tst_map_layers.moc"
