// The layers of a map in a tree: what its boxes, groups and order do to the map.

#include <QTemporaryDir>

#include "mapengine/map/core/topology_layer.h"
#include "mapengine/map/themes/value_theme.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/map/tiles/wms_tile_provider.h"
#include "mapengine/mapwindow/layer_tree.h"
#include "mapengine/mapwindow/map_x_wnd.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// Clicks boxes and drops branches, as the mouse does it.
class Tree : public CLayerTreeCtrl
{
public:
    using CLayerTreeCtrl::CLayerTreeCtrl;

    QTreeWidgetItem* item(const QString& text) const
    {
        const QList<QTreeWidgetItem*> found = findItems(text, Qt::MatchExactly | Qt::MatchRecursive);
        return found.value(0);
    }
    void check(const QString& text, bool on)
    {
        SetItemState(item(text), on ? Qt::Checked : Qt::Unchecked, true);
        emit itemChecked(item(text));
    }
    bool drop(const QString& dragged, const QString& target)
    {
        const auto place = DealDragTree(item(dragged), item(target));
        if (!place || place->after == item(dragged))
            return false;
        MoveBranch(item(dragged), *place);
        emit branchMoved(item(dragged));
        return true;
    }
};

/// Each item with its box (-, + or ~) and depth.
QStringList rows(const QTreeWidget& tree)
{
    QStringList all;
    for (QTreeWidgetItemIterator each(const_cast<QTreeWidget*>(&tree)); *each; ++each) {
        QString depth;
        for (const QTreeWidgetItem* above = (*each)->parent(); above; above = above->parent())
            depth += u' ';
        constexpr char16_t boxes[] = u"-~+";
        all << depth + boxes[(*each)->checkState(0)] + (*each)->text(0);
    }
    return all;
}

QStringList order(CMapXWnd& map)
{
    QStringList names;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i)
        names << map.GetGeoLayerList()->GetLayer(i)->GetLayerName();
    return names;
}

template <typename Layer>
Layer* add(CMapXWnd& map, const QString& name)
{
    return map.GetGeoLayerList()->AddLayer(std::make_unique<Layer>(map, name));
}

} // namespace

class LayerTreeTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { CGeoRender::InitRenderContext(); }
    void boxesSayWhatIsDrawn();
    void layersOfAMapService();
    void layersThatHaveGone();
    void orderAndGroups();
    void documents();
};

void LayerTreeTest::boxesSayWhatIsDrawn()
{
    CMapXWnd map;
    auto* theme = add<CGeoIndValueLayer>(map, u"districts"_s);
    auto* roads = add<CQuillonLayer>(map, u"roads"_s);
    theme->AddVal(u"1"_s, u"homes"_s, {});
    theme->AddVal(u"2"_s, u"shops"_s, {}, false);
    theme->visible = false;
    roads->GetNodeData().visible = false;
    Tree tree(map);
    tree.decorationLayer = false;
    tree.LoadMap();
    QCOMPARE(rows(tree), QStringList({u"-districts"_s, u" -homes"_s, u" -shops"_s, u"~roads"_s, u" +arc"_s,
                                      u" -node"_s}));

    tree.check(u"shops"_s, true);
    QVERIFY(theme->visible && theme->IsVisible(u"2"_s) && !theme->IsVisible(u"1"_s));
    tree.check(u"arc"_s, false);
    QVERIFY(!roads->visible);
    tree.check(u"node"_s, true);
    QVERIFY(roads->visible && roads->GetNodeData().visible && !roads->GetArcData().visible);
    tree.check(u"districts"_s, true);
    QVERIFY(theme->IsVisible(u"1"_s));

    // Classes that came later, while the layer still draws the values that have none.
    for (const QString& value : {u"1"_s, u"2"_s})
        theme->SetVisible(value, false);
    theme->AddVal(u"3"_s, u"parks"_s, {}, false);
    emit map.layerOpened(theme, {});
    QCOMPARE(rows(tree).mid(0, 4), QStringList({u"~districts"_s, u" -homes"_s, u" -shops"_s, u" -parks"_s}));

    // While somebody is at work in the tree, data comes again: the rows stay where they are.
    tree.setCurrentItem(tree.item(u"parks"_s));
    theme->SetVisible(u"3"_s, true);
    emit map.layerOpened(theme, {});
    QCOMPARE(tree.currentItem(), tree.item(u"parks"_s));
    QCOMPARE(tree.currentItem()->checkState(0), Qt::Checked);
}

void LayerTreeTest::layersOfAMapService()
{
    CMapXWnd map;
    auto* tiles = add<CGeoTileLayer>(map, u"service"_s);
    auto source = CWMSTileProvider::CreateObject();
    CWMSTileProvider* service = source.get();
    tiles->SetTileProvider(std::move(source));
    Tree tree(map);
    tree.LoadMap();
    QCOMPARE(rows(tree)[0], u"+service"_s);

    // It answers.
    service->SetCapabilities(R"(<WMT_MS_Capabilities><Capability><Layer><Title>All</Title>
        <Layer><name>ground</name><Layer><Name>woods</Name></Layer><Layer><Name>water</Name></Layer></Layer>
        <LAYER><Name>names</Name></LAYER></Layer></Capability></WMT_MS_Capabilities>)");
    emit map.layerOpened(tiles, {});
    QCOMPARE(rows(tree).mid(0, 5),
             QStringList({u"+service"_s, u" +ground"_s, u"  +woods"_s, u"  +water"_s, u" +names"_s}));
    QVERIFY(service->GetVisibleLayers().empty()); // nothing was switched

    using Names = std::set<QString>;
    tree.check(u"names"_s, false);
    QCOMPARE(service->GetVisibleLayers(), Names{u"ground"_s});
    tree.check(u"woods"_s, false);
    QCOMPARE(service->GetVisibleLayers(), Names{u"water"_s});
    tree.LoadMap();
    QCOMPARE(rows(tree).mid(0, 5),
             QStringList({u"~service"_s, u" ~ground"_s, u"  -woods"_s, u"  +water"_s, u" -names"_s}));
    QCOMPARE(service->GetVisibleLayers(), Names{u"water"_s});
    tree.check(u"water"_s, false);
    QVERIFY(!tiles->visible); // asked for no layer, the service would send all
}

/// New layers get their ids.
void LayerTreeTest::layersThatHaveGone()
{
    CMapXWnd map;
    auto* theme = add<CGeoIndValueLayer>(map, u"districts"_s);
    theme->AddVal(u"1"_s, u"homes"_s, {});
    Tree tree(map);
    tree.LoadMap();
    tree.expandAll();
    tree.show();
    map.GetGeoLayerList()->RemoveLayer(theme);
    auto* roads = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"roads"_s));
    tree.AddNewLayer(*roads);
    tree.grab();
    QVERIFY(!tree.GetLayer(tree.item(u"homes"_s)));
    tree.check(u"homes"_s, false);
    QVERIFY(roads->visible);
    tree.check(u"roads"_s, false);
    QVERIFY(!roads->visible);
}

void LayerTreeTest::orderAndGroups()
{
    CMapXWnd map;
    for (const QString& name : {u"photo"_s, u"areas"_s, u"roads"_s})
        add<CGeoVectLayer>(map, name);
    map.GetGeoLayerList()->GetLayerByName(u"roads"_s)->visible = false;
    Tree tree(map);
    tree.LoadMap();
    const QString decoration = order(map).last();
    const QTreeWidgetItem* town = tree.AddCatalog(nullptr, u"Town"_s);
    QCOMPARE(town, tree.topLevelItem(0));
    QVERIFY(!tree.AddCatalog(nullptr, u"TOWN"_s));
    QVERIFY(!tree.AddCatalog(tree.item(u"photo"_s), u"other"_s));

    QVERIFY(tree.drop(u"roads"_s, u"Town"_s));
    QVERIFY(tree.drop(u"areas"_s, u"roads"_s));
    QVERIFY(!tree.drop(u"photo"_s, decoration)); // it is there
    QVERIFY(!tree.drop(decoration, u"photo"_s));
    QCOMPARE(rows(tree),
             QStringList({u"~Town"_s, u" -roads"_s, u" +areas"_s, u"+photo"_s, u'+' + decoration}));
    QCOMPARE(order(map), QStringList({u"roads"_s, u"areas"_s, u"photo"_s, decoration}));

    tree.check(u"Town"_s, false);
    QVERIFY(!map.GetGeoLayerList()->GetLayerByName(u"areas"_s)->visible);
    tree.check(u"areas"_s, true);
    QVERIFY(!map.GetGeoLayerList()->GetLayerByName(u"roads"_s)->visible);

    // Without it in the tree, the decoration layer stays on top too.
    tree.decorationLayer = false;
    tree.LoadMap();
    QVERIFY(tree.drop(u"roads"_s, u"photo"_s));
    QCOMPARE(order(map), QStringList({u"areas"_s, u"photo"_s, u"roads"_s, decoration}));

    tree.AddCatalog(nullptr, u"Town"_s);
    QVERIFY(tree.drop(u"roads"_s, u"Town"_s));
    tree.DeleteLayer(tree.item(u"Town"_s), true);
    QCOMPARE(order(map), QStringList({u"areas"_s, u"photo"_s, decoration}));
}

void LayerTreeTest::documents()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"town.xml"_s);
    QVERIFY(writeFile(path, R"(<Map><Layers><Layer type="VectorLayer"><LayerName>roads</LayerName></Layer>
        <Layer type="Catalog"><LayerName>Land</LayerName><Layer type="Catalog"><LayerName>Empty</LayerName></Layer>
        <Layer type="VectorLayer"><LayerName>woods</LayerName><Property><Visible>NO</Visible></Property></Layer>
        </Layer></Layers></Map>)"));
    CMapXWnd map;
    auto* before = add<CGeoVectLayer>(map, u"roads"_s);
    Tree tree(map);
    tree.LoadMap();
    QString error;
    QVERIFY(!tree.LoadMxf(folder.filePath(u"none.xml"_s), &error));
    QVERIFY(!error.isEmpty());
    QCOMPARE(tree.topLevelItemCount(), 2); // as before

    QVERIFY2(tree.LoadMxf(path, &error), qPrintable(error));
    QCOMPARE(rows(tree).mid(0, 4), QStringList({u"+roads1"_s, u"-Land"_s, u" -Empty"_s, u" -woods"_s}));
    QVERIFY(tree.GetLayer(tree.topLevelItem(0)) != before);
}

QTEST_MAIN(LayerTreeTest)
#include "tst_layer_tree.moc"
