// The platform's map server as a layer: its own layers are in the tree, and leave the map there.

#include <QElapsedTimer>

#include "demo/map/map_picture.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/mapwindow/layer_tree.h"
#include "mapengine/mapwindow/map_x_wnd.h"
#include "tests/mapengine/map/platform_tiles.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

static constexpr QRgb background = qRgb(255, 0, 255);

class MapServiceTest : public Test
{
    Q_OBJECT

private slots:
    void layersComeLaterAndGo();

private:
    const Home home;
};

/// Whether a map shows what the server would draw in one piece, without names, which lie otherwise there.
static bool showsTownWithoutNames(CMapXWnd& map)
{
    const RectB view = map.GetViewBox();
    const QSize size = map.GetClientBound().size();
    const QImage wanted = demo::drawMap(QRectF(QPointF(view.minX, view.minY), QPointF(view.maxX, view.maxY)),
                                        false, size, demo::GroundLayer | demo::RoadLayer);
    const QImage seen = map.ExportMap();
    int different = 0;
    for (int y = 0; y < size.height() - 40; ++y) { // above the version
        for (int x = 0; x < size.width(); ++x)
            different += std::abs(qGray(seen.pixel(x, y)) - qGray(wanted.pixel(x, y))) > 8;
    }
    return different < 100;
}

void MapServiceTest::layersComeLaterAndGo()
{
    CGeoRender::InitRenderContext();
    DemoPlatform platform;
    CMapXWnd map;
    map.SetWaterPrintString({});
    map.SetMapBkColor(background);
    map.resize(400, 300);
    map.show();
    CLayerTreeCtrl tree(map);
    tree.resize(300, 300);
    tree.show();
    auto* tiles = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(map, u"platform"_s));
    tiles->SetTileProvider(PlatformTiles(platform));
    map.AdjustToTileLayer(*tiles);
    // The corner of a tile in the middle of the window: pixels of tiles are pixels of the map.
    const CTileProvider& grid = *tiles->GetTileProvider();
    const PointD center = map.BLtoPJ(townCenter);
    const TileId tile = grid.GetTilesIn(16, RectB(center, center)).OnLevel(16).front();
    map.ShowLevel(16, grid.GetTileBound(tile).GetLeftTop());
    tree.LoadMap();
    QTreeWidgetItem* service = tree.topLevelItem(0);
    service->setExpanded(true);

    // Nothing waits for a slow server.
    platform.reply("getcapabilities", {.delay = 2s});
    QVERIFY(tiles->Open(u"http://127.0.0.1:%1/Hallowel.exe"_s.arg(platform.mapPort()), {}));
    QElapsedTimer sinceLast;
    sinceLast.start();
    qint64 longest = 0;
    QTRY_VERIFY_WITH_TIMEOUT((longest = std::max(longest, sinceLast.restart()), service->childCount() > 0),
                             30000);
    QVERIFY2(longest < 1000, qPrintable(QString::number(longest)));
    QStringList names;
    for (int i = 0; i < service->childCount(); ++i)
        names << service->child(i)->text(0);
    QCOMPARE(names, QStringList({u"ground"_s, u"roads"_s, u"names"_s}));
    QCOMPARE(service->checkState(0), Qt::Checked);
    QTRY_COMPARE_WITH_TIMEOUT(CountPixels(map.ExportMap(), background), 0, 30000);
    QVERIFY(!showsTownWithoutNames(map));

    const QRect row = tree.visualItemRect(service->child(2));
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, {row.left() + 9, row.center().y()});
    QCOMPARE(service->child(2)->checkState(0), Qt::Unchecked);
    QTRY_VERIFY_WITH_TIMEOUT(showsTownWithoutNames(map), 30000);
}

QTEST_MAIN(MapServiceTest)
#include "tst_map_service.moc"
