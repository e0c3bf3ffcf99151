// A network of roads: what is found, drawn and selected of it, and that edits keep its arcs and nodes
// together.

#include <random>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/topology_layer.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/map/editing/snap_manager.h"
#include "mapengine/stores/engine/store_thread.h"
#include "support/base/files.h"
#include "tests/mapengine/map/tool_map.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

const CGeoFeildList arcFields = {makeFeild(u"Snode"_s, FeildType::Integer),
                                 makeFeild(u"Enode"_s, FeildType::Integer),
                                 makeFeild(u"name"_s, FeildType::Char, 20)};

/// A network in a file, which is being edited.
struct Network
{
    explicit Network(const QString& path)
        : layer(*map.GetGeoLayerList()->AddLayer(std::make_unique<CQuillonLayer>(map, u"roads"_s)))
    {
        CGeoDataProvider::CreateDataset(path, u"town_ARC"_s, arcFields, {}, FeatureType::PolyLine);
        CGeoDataProvider::CreateDataset(path, u"town_NODE"_s, {}, {}, FeatureType::Point);
        layer.Open(path, u"town"_s);
        const bool open = QTest::qWaitFor([this] { return layer.GetNodeData().GetDataProvider(); }, 20000);
        if (!open || !arcs().BeginEdit() || !nodes().BeginEdit())
            qWarning("the network cannot be edited");
    }

    CGeoDataProvider& arcs() { return *layer.GetArcData().GetDataProvider(); }
    CGeoDataProvider& nodes() { return *layer.GetNodeData().GetDataProvider(); }

    /// The node at a place, which is made if there is none.
    int nodeAt(const PointD& place, CGeoBatchCommand* step = nullptr)
    {
        if (const int found = layer.GetNodeByCoord(place); found >= 0)
            return found;
        CGeoPoint node(place);
        if (layer.GetNodeData().AddFeature(node) && step)
            step->AddCmd(std::make_unique<CGeoInsertCommand>(layer.GetNodeData(), node.GetGraphID()));
        return node.GetGraphID();
    }
    bool add(const PointD& from, const PointD& to, CGeoBatchCommand* step = nullptr)
    {
        const int start = nodeAt(from, step), end = nodeAt(to, step);
        CGeoPolyLine arc{CCoordSequence({from, to})};
        return layer.AddArc(arc, start, end, false, step);
    }

    /// All that is stored. A warning when an arc and its nodes don't fit together.
    QStringList content()
    {
        QStringList all;
        std::set<int> unused;
        std::map<int, PointD> places;
        CGeoDataSets points = nodes().FetchAll();
        while (const CFeature* node = points.GetNext()) {
            const PointD place = static_cast<const CGeoPoint*>(node)->GetPosition();
            places[node->GetGraphID()] = place;
            unused.insert(node->GetGraphID());
            all << u"node %1 %2 %3"_s.arg(node->GetGraphID()).arg(place.x, 0, 'a').arg(place.y, 0, 'a');
        }
        CGeoDataSets lines = arcs().FetchAll();
        while (const CFeature* arc = lines.GetNext()) {
            const CCoordSequence& way = static_cast<const CGeoPolyLine*>(arc)->GetCoordPairs();
            const int start = int(lines.GetFeildInt(0)), end = int(lines.GetFeildInt(1));
            if (places[start] != way.getStart() || places[end] != way.getAt(way.getSize() - 1))
                qWarning("arc %d has lost a node", arc->GetGraphID());
            unused.erase(start);
            unused.erase(end);
            all << u"arc %1 %2 %3"_s.arg(arc->GetGraphID()).arg(start).arg(end);
        }
        if (!unused.empty())
            qWarning("a node is left over");
        all.sort();
        return all;
    }

    ToolMap map;
    CQuillonLayer& layer;
};

QList<int> idsOf(CGeoDataSets rows)
{
    QList<int> ids;
    while (rows.FetchNext())
        ids << rows.GetFeatureId();
    std::sort(ids.begin(), ids.end());
    return ids;
}

} // namespace

class RoadNetworkTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { longestWait = std::chrono::seconds(60); }
    void cleanupTestCase() { server.reset(); }
    void searches_data() { stores(u"searches"_s); }
    void searches();
    void edits_data() { stores(u"edits"_s); }
    void edits();
    void anyEdits();
    void olmuFiles();
    void refusesOtherSources();
    void onTheMap();
    void casings();

private:
    QString path(const QString& name) const { return folder.filePath(name); }
    /// Where networks can be edited.
    void stores(const QString& name) const
    {
        QTest::addColumn<QString>("store");
        QTest::newRow("file") << path(name + u".dbx"_s);
        if (server->IsThere())
            QTest::newRow("PostGIS") << server->GetConnection();
    }

    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void RoadNetworkTest::searches()
{
    QFETCH(const QString, store);
    Network network(store);
    CQuillonLayer& layer = network.layer;
    QVERIFY(network.add({0.1, 0.2}, {3, 0}) && network.add({3, 0}, {0.1, 0.2}) &&
            network.add({3, 0}, {5, 5}));
    const int first = layer.GetNodeByCoord({0.1, 0.2}), second = layer.GetNodeByCoord({3, 0});
    QCOMPARE(layer.GetNodeByCoord({0.1, 0.20000001}), -1);
    QCOMPARE(layer.GetNodeById(first), PointD(0.1, 0.2));
    QVERIFY(!layer.GetNodeById(99));
    QCOMPARE(idsOf(layer.SearchArcByStartNode(second)), QList({2, 3}));
    QCOMPARE(idsOf(layer.SearchArcByEndNode(second)), QList({1}));
    QCOMPARE(idsOf(layer.SearchArcByNode(first)), QList({1, 2}));
    QCOMPARE(idsOf(layer.GetArc(second, first)), QList({2}));
    QVERIFY(!network.add({3, 0}, {5, 5})); // there is one already
    QCOMPARE(layer.GetBound(), RectB(0.1, 0, 5, 5));
}

void RoadNetworkTest::edits()
{
    // Three roads meet at (0, 0); the first two lead to the same place.
    QFETCH(const QString, store);
    Network network(store);
    QVERIFY(network.add({0, 0}, {1, 0}) && network.add({1, 0}, {0, 0}) && network.add({0, 0}, {0, 1}));
    QVERIFY(network.add({0, 1}, {0, 2}));
    CQuillonLayer& layer = network.layer;
    QVERIFY(layer.DeleteArc(1)); // the other one still needs its nodes
    QCOMPARE(network.nodes().GetFeatureCount(), 4);
    QVERIFY(!layer.DeleteArc(1));
    QVERIFY(layer.DeleteNode(layer.GetNodeByCoord({0, 0})));
    QCOMPARE(idsOf(network.arcs().FetchAll()), QList({4}));
    QCOMPARE(layer.GetNodeByCoord({1, 0}), -1);
    QCOMPARE(network.nodes().GetFeatureCount(), 2);
    QVERIFY(layer.DeleteArc(4));
    QCOMPARE(network.content(), QStringList());
}

/// A thousand changes, some of them refused half-way, are taken back one by one and made again.
void RoadNetworkTest::anyEdits()
{
    const unsigned seed = qEnvironmentVariableIsSet("DUNMARROW_SEED")
                              ? qEnvironmentVariable("DUNMARROW_SEED").toUInt()
                              : std::random_device()();
    qInfo("seed %u", seed);
    std::mt19937 random(seed);
    const auto below = [&random](size_t limit) { return int(random() % limit); };
    const auto place = [&] { return PointD(below(5) * 0.1, below(4) * 0.7); };

    Network network(path(u"any.dbx"_s));
    CUnReDoManager& steps = network.map.GetUnReManager();
    std::vector<QStringList> past{network.content()};
    const auto stored = [&past](const QString& kind) {
        QList<int> ids;
        for (const QString& each : past.back().filter(kind))
            ids << each.section(u' ', 1, 1).toInt();
        return ids;
    };
    const QStringList refusable = {u"DELETE ON town_NODE"_s, u"DELETE ON town_ARC"_s,
                                   u"INSERT ON town_ARC"_s};
    std::map<QString, int> refused;
    for (int round = 0; round < 1000; ++round) {
        auto step = std::make_unique<CGeoBatchCommand>();
        const QList<int> arcs = stored(u"arc"_s), nodes = stored(u"node"_s);
        const QString refuses = below(4) ? QString() : refusable[below(3)];
        const auto setTrigger = [&](const QString& sql) {
            return refuses.isEmpty() || network.nodes().ExecSql(sql);
        };
        QVERIFY(setTrigger(
            u"CREATE TRIGGER refuse BEFORE %1 BEGIN SELECT RAISE(ABORT,'refused'); END"_s.arg(refuses)));
        bool done;
        if (arcs.size() < 3 || below(3) > 0) {
            const PointD from = place();
            PointD to = place();
            while (to == from)
                to = place();
            const CQuillonLayer& layer = network.layer;
            const QList<int> same = idsOf(layer.GetArc(layer.GetNodeByCoord(from), layer.GetNodeByCoord(to)));
            done = network.add(from, to, step.get());
            refused[same.isEmpty() ? refuses : u"there is one"_s] += !done;
            if (!done)
                step->Undo();
        } else {
            done = below(2) ? network.layer.DeleteArc(arcs[below(size_t(arcs.size()))], step.get())
                            : network.layer.DeleteNode(nodes[below(size_t(nodes.size()))], step.get());
            refused[refuses] += !done;
        }
        QVERIFY(setTrigger(u"DROP TRIGGER refuse"_s));
        if (done) {
            steps.AddCmd(std::move(step));
            past.push_back(network.content());
        } else {
            QCOMPARE(network.content(), past.back());
        }
    }
    QCOMPARE(refused[{}], 0);
    for (const QString& edit : refusable)
        QVERIFY2(refused[edit] > 0, qPrintable(edit));
    for (size_t now = past.size() - 1; now > 0; --now) {
        QVERIFY(steps.Undo());
        QCOMPARE(network.content(), past[now - 1]);
    }
    QVERIFY(!steps.CanUndo());
    while (steps.Redo()) {
    }
    QCOMPARE(network.content(), past.back());
}

/// Two files side by side, which are only read.
void RoadNetworkTest::olmuFiles()
{
    const QString arcs = path(u"old.db"_s), nodes = path(u"old_n.db"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(arcs, {}, arcFields, {}, FeatureType::PolyLine), QString());
    QCOMPARE(CGeoDataProvider::CreateDataset(nodes, {}, {}, {}, FeatureType::Point), QString());
    {
        const auto lines = openDataset(arcs, {}), points = openDataset(nodes, {});
        QVERIFY(lines->BeginEdit() && points->BeginEdit());
        CGeoPoint node({1, 2});
        QVERIFY(points->InsertElement(node));
        CGeoPolyLine arc{CCoordSequence({{1, 2}, {3, 4}})};
        QVERIFY(lines->InsertElement(arc, {{u"Snode"_s, FeildType::Integer, qint64(node.GetGraphID())}}));
        QCOMPARE(save(*lines), QString());
        QCOMPARE(save(*points), QString());
    }
    QVERIFY(QFile::rename(arcs, path(u"old.SSA"_s)) && QFile::rename(nodes, path(u"old_n.ssn"_s)));
    MapOnPaper map({100, 100});
    CQuillonLayer layer(map, u"old"_s);
    QVERIFY(layer.Open(path(u"old.SSA"_s), u"old-roads"_s)); // a name that such files don't have
    QTRY_VERIFY(layer.GetNodeData().GetDataProvider());
    const int node = layer.GetNodeByCoord({1, 2});
    QCOMPARE(idsOf(layer.SearchArcByNode(node)), QList({1}));
    QVERIFY(!layer.DeleteArc(1));
    QCOMPARE(idsOf(layer.SearchArcByNode(node)), QList({1}));
}

void RoadNetworkTest::refusesOtherSources()
{
    MapOnPaper map({100, 100});
    CQuillonLayer layer(map, u"roads"_s);
    QVERIFY(!layer.Open(path(u"roads.shp"_s), u"roads"_s));
    QVERIFY(!layer.Open(path(u"searches.dbx"_s), u"x; drop table town"_s));
    QVERIFY(!layer.DeleteArc(1) && !layer.DeleteNode(1) && layer.GetNodeByCoord({}) == -1);
}

void RoadNetworkTest::onTheMap()
{
    ToolMap map;
    auto& layer = *map.GetGeoLayerList()->AddLayer(std::make_unique<CQuillonLayer>(map, u"roads"_s));
    for (CGeoVectLayer* half : {&layer.GetArcData(), &layer.GetNodeData()}) {
        auto store = std::make_shared<CGeoMemDataProvider>();
        store->BuildRTreeSpatialIndex();
        half->SetDataProvider(store);
        half->layerStyle.LineWidth = 3;
        half->layerStyle.PointStyle = 5;
        QVERIFY(map.GetGeoLayerList()->IsLayerVaild(half));
        QCOMPARE(map.GetGeoLayerList()->GetLayerByID(half->GetLayerID()), half);
    }
    CGeoPolyLine arc{CCoordSequence({{-50, 0}, {50, 0}})};
    QVERIFY(layer.GetArcData().AddFeature(arc));
    CGeoPoint node({50, 0});
    QVERIFY(layer.GetNodeData().AddFeature(node));
    layer.GetArcData().snap = true;
    map.GetSnapManager().RegSnapTool(TOOL_SELECT);
    map.GetSnapManager().EnableSnap(SNAP_VERTEX, true);
    map.SetTool(TOOL_SELECT);
    map.GetSnapManager().ShutSnap(false);
    map.FinishDrawing();

    const auto selected = [&] {
        return std::pair(layer.GetArcData().GetSelectFeatureCount(),
                         layer.GetNodeData().GetSelectFeatureCount());
    };
    map.mouse(u"p100,100 r100,100"_s);
    QCOMPARE(selected(), std::pair(1, 0));
    map.mouse(u"p150,100 r150,100 d150,100"_s);
    QCOMPARE(selected(), std::pair(0, 1));
    QCOMPARE(map.heard.last(), u"open 1"_s);
    map.mouse(u"m52,101"_s);
    QCOMPARE(map.GetCoordProvider().GetCoord(), PointD(-50, 0));
    map.mouse(u"p100,20 r100,20"_s);
    QCOMPARE(selected(), std::pair(0, 0));

    // Where a store can't say which other arcs there are, all stays.
    QVERIFY(!layer.DeleteArc(arc.GetGraphID()) && !layer.DeleteNode(node.GetGraphID()));
    QCOMPARE(layer.GetArcData().GetDataProvider()->GetFeatureCount(), 1);

    // A half that is hidden is neither drawn nor hit.
    for (CGeoVectLayer* half : {&layer.GetArcData(), &layer.GetNodeData()}) {
        half->screenCache = true;
        const QPoint pixel(half == &layer.GetArcData() ? 70 : 150, 100);
        for (const bool visible : {true, false}) {
            half->visible = visible;
            map.RedrawMap();
            QCOMPARE(map.TrackElement(pixel).layerId, visible ? half->GetLayerID() : 0);
            QCOMPARE(layer.FindFeature(pixel).layer == half, visible);
        }
        half->visible = true;
        half->screenCache = false;
    }
}

/// Roads lie on the casings of those that they cross, and keep their own.
void RoadNetworkTest::casings()
{
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
    MapOnPaper map({100, 100});
    map.SetGeoMapScale(5000, 1);
    map.CenterMap({0, 0});
    auto& layer = *map.GetGeoLayerList()->AddLayer(std::make_unique<CQuillonLayer>(map, u"roads"_s));
    CGeoVectLayer& roads = layer.GetArcData();
    auto store = std::make_shared<CGeoMemDataProvider>();
    store->BuildRTreeSpatialIndex();
    roads.SetDataProvider(store);
    roads.layerStyle.LineStyle = 1003;
    CGeoPolyLine first{CCoordSequence({{-1000, 0}, {1000, 0}})},
        second{CCoordSequence({{0, -1000}, {0, 1000}})};
    const auto draw = [&map] {
        map.RedrawMap();
        return map.ExportMap();
    };
    QVERIFY(roads.AddFeature(first));
    const QImage one = draw();
    roads.selfCross = true;
    QCOMPARE(draw(), one);
    QVERIFY(roads.AddFeature(second));
    const QImage crossing = draw();
    roads.selfCross = false;
    QVERIFY(draw() != crossing);
}

QTEST_MAIN(RoadNetworkTest)
#include "tst_road_network.moc"
