// A town drawn by a map, compared with the pictures kept here.

#include "support/base/files.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/town.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapPicturesTest : public Test
{
    Q_OBJECT

private slots:
    void town_data();
    void town();
    void roadsGrowWithTheScale();
    void symbolsAtTheEdge();
};

void MapPicturesTest::town_data()
{
    QTest::addColumn<int>("dpi");
    QTest::newRow("96") << 96;
    QTest::newRow("192") << 192;
}

static void loadSymbols(int dpi)
{
    CRenderManager::DeleteObject();
    CRenderManager::SetDpi(dpi, dpi);
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
}

void MapPicturesTest::town()
{
    useKeptFont(); // of the scale bar
    QFETCH(const int, dpi);
    loadSymbols(dpi);
    MapOnPaper map(QSize(800, 520) * dpi / 96);
    map.SetMapBkColor(0xffd6dcce);
    map.SetWaterPrintString({});
    const Town town(map);
    map.SetGeoMapScale(20000, 1);
    map.CenterMap({2000, 1150});
    map.scaleBar.shown = true;
    map.Pass(1);
    comparePicture(map.Paint(), u"town_%1.png"_s.arg(dpi));
}

void MapPicturesTest::roadsGrowWithTheScale()
{
    loadSymbols(96);
    MapOnPaper map({100, 100});
    map.SetMapBkColor(0xff000000);
    auto* roads = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"roads"_s));
    roads->layerStyle.LineStyle = 1003;
    CGeoPolyLine road(CCoordSequence({{-1000, 0}, {1000, 0}}));
    roads->AddFeature(road);
    const auto width = [&](int denominator) {
        map.SetGeoMapScale(denominator, 1);
        map.CenterMap({0, 0});
        const QImage picture = map.ExportMap();
        int pixels = 0;
        for (int y = 0; y < picture.height(); ++y)
            pixels += qRed(picture.pixel(50, y)) > 240;
        return pixels;
    };
    QVERIFY(width(200000) < 3);
    QVERIFY(width(5000) > 14);
}

void MapPicturesTest::symbolsAtTheEdge()
{
    loadSymbols(96);
    MapOnPaper map({100, 100});
    map.SetWaterPrintString({});
    map.ShowLevel(1, {0, 0});
    const QImage empty = map.ExportMap();
    auto* places = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"places"_s));
    places->layerStyle.PointStyle = 9910003;
    CGeoPoint outside({-60, 0}); // by 10 pixels, the marker is larger
    places->AddFeature(outside);
    map.RedrawMap();
    QVERIFY(map.ExportMap() != empty);
}

QTEST_MAIN(MapPicturesTest)
#include "tst_map_pictures.moc"
