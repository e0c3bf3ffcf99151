// A window with the map of a platform and 100,000 houses on it.

#include <random>

#include <QWheelEvent>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/mapwindow/map_widget.h"
#include "support/base/files.h"
#include "tests/mapengine/map/platform_tiles.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class StreetMapTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void streetsFollowTheMouse();

private:
    const Home home;
};

void StreetMapTest::initTestCase()
{
    CGeoRender::InitRenderContext();
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
}

void StreetMapTest::streetsFollowTheMouse()
{
    constexpr QRgb background = qRgb(255, 0, 255);
    const DemoPlatform platform;
    MapWidget window;
    window.SetMapBkColor(background);
    auto* tiles = window.GetGeoLayerList()->AddLayer(std::make_unique<CGeoTileLayer>(window, u"maplayer"_s));
    tiles->SetTileProvider(PlatformTiles(platform));
    window.AdjustToTileLayer(*tiles);

    CGeoVectLayer* houses = window.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(
        window, u"houses"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    houses->layerStyle.PointStyle = 3;
    houses->layerStyle.FrontColor = 0xffb05030;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> way(-0.3, 0.3);
    for (int i = 0; i < 100000; ++i) {
        CGeoPoint house({townCenter.x + way(random), townCenter.y + way(random)});
        houses->AddFeature(house);
    }

    const auto blank = [&] { return CountPixels(window.grab().toImage(), background); };
    window.resize(900, 600);
    window.ShowLevelInBL(16, townCenter);
    window.show();
    QTRY_COMPARE(blank(), 0);

    // The border that a drag uncovers fills up.
    QTest::mousePress(&window, Qt::LeftButton, {}, {800, 300});
    QTest::mouseMove(&window, {100, 350});
    QTRY_COMPARE(blank(), 0);
    QTest::mouseRelease(&window, Qt::LeftButton, {}, {100, 350});

    // At the end of a zoom there is something to see at once.
    const QPointF mouse(450, 300);
    QWheelEvent event(mouse, window.mapToGlobal(mouse), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&window, &event);
    QTRY_VERIFY(std::abs(window.PJtoDev(RectB(0, 0, 1000, 1)).width() - 1000 * window.GetLevelScale(17)) < 1);
    QCOMPARE(blank(), 0);
}

QTEST_MAIN(StreetMapTest)
#include "tst_street_map.moc"
