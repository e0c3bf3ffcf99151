#include "mapengine/map/tiles/wms_tile_provider.h"
#include "support/http/http.h"
#include "tests/testing/test.h"
#include "tests/testing/web_peer.h"

using namespace Qt::StringLiterals;

using Factory = std::unique_ptr<CTMSTileProvider> (*)();

class TestTileSources : public Test
{
    Q_OBJECT

private slots:
    void addresses_data();
    void addresses();
    void serversTakeTurns();
    void grid();
    void mapServer();
    void mapServerSaysWhatItHas_data();
    void mapServerSaysWhatItHas();
    void newestImagery();
    void chinaOffsets();
};

void TestTileSources::addresses_data()
{
    using Source = CTMSTileProvider;
    QTest::addColumn<Factory>("create");
    QTest::addColumn<TileId>("tile");  // level, row, column
    QTest::addColumn<QString>("path"); // what follows the server

    QTest::newRow("google map") << Factory([] { return Source::CreateGoogleMap(); }) << TileId{3, 1, 2}
                                << "/vt/lyrs=m@248000000&hl=zh-CN&gl=cn&x=2&y=1&z=2&s=Galileo";
    QTest::newRow("google imagery") << Factory(Source::CreateGoogleEearth) << TileId{3, 1, 2}
                                    << "/kh?hl=zh-CN&v=144&x=2&y=1&z=2&s=Galileo";
    QTest::newRow("google labels") << Factory(Source::CreateGoogleLabel) << TileId{3, 1, 2}
                                   << "/vt/imgtp=png32&lyrs=h@248000000&hl=zh-CN&gl=cn&x=2&y=1&z=2&s=Galileo";
    QTest::newRow("tianditu imagery")
        << Factory(Source::CreateTiandiEarth) << TileId{3, 1, 2} << "/DataServer?T=img_w&x=2&y=1&l=2";
    QTest::newRow("tianditu map") << Factory(Source::CreateTiandiMap) << TileId{3, 1, 2}
                                  << "/DataServer?T=vec_w&x=2&y=1&l=2";
    QTest::newRow("tianditu labels") << Factory(Source::CreateTiandiLable) << TileId{3, 1, 2}
                                     << "/DataServer?T=cia_w&x=2&y=1&l=2";
    QTest::newRow("tianditu map labels")
        << Factory(Source::CreateTiandiVectLable) << TileId{3, 1, 2} << "/DataServer?T=cva_w&x=2&y=1&l=2";
    QTest::newRow("baidu north-west") << Factory(Source::CreateBaiduMap) << TileId{1, 0, 0}
                                      << "/tile/?qt=tile&styles=pl&udt=20140110&x=M2&y=1&z=3";
    QTest::newRow("baidu south-east") << Factory(Source::CreateBaiduMap) << TileId{1, 2, 2}
                                      << "/tile/?qt=tile&styles=pl&udt=20140110&x=0&y=M1&z=3";
    QTest::newRow("bing map") << Factory(Source::CreateBingMap) << TileId{3, 1, 2}
                              << "/tiles/r12.png?g=101&mkt=zh-cn";
    QTest::newRow("bing imagery") << Factory(Source::CreateBingEarth) << TileId{5, 9, 5}
                                  << "/tiles/a2103.jpeg?g=875&mkt=en&n=z";
    QTest::newRow("bing without a first level") << Factory(Source::CreateBingMap) << TileId{1, 0, 0} << "";
    QTest::newRow("amap") << Factory(Source::CreateAMapStreet) << TileId{3, 1, 2}
                          << "/appmaptile?lang=zh_cn&size=1&scale=1&style=8&x=2&y=1&z=2";
    QTest::newRow("mapabc") << Factory(Source::CreateMapabc) << TileId{3, 1, 2}
                            << "/mapabc/maptile?&x=2&y=1&z=2";
    QTest::newRow("51ditu without a first level") << Factory(Source::Create51ditu) << TileId{1, 0, 0} << "";
    // (-1, 0) from the middle: 1 * 2^40 + 0xfffff
    QTest::newRow("51ditu") << Factory(Source::Create51ditu) << TileId{2, 0, 0} << "/1/1099512676351.png";
    // (300, 20): folders of 256, then of 16 tiles
    QTest::newRow("51ditu in folders")
        << Factory(Source::Create51ditu) << TileId{11, 491, 812} << "/10/0100/0201/10995137249580.png";
    // (5000, 1000): each folder is counted from the one above it alone
    QTest::newRow("51ditu deep") << Factory(Source::Create51ditu) << TileId{15, 7191, 13192}
                                 << "/14/0100/0303/26414/15394211369864.png";
    // (-2, 1) from the middle
    QTest::newRow("mapbar world") << Factory(Source::CreateMapbar) << TileId{1, 0, 0}
                                  << "/maplite/mapbank/mapbar/W/0_0/-2_1.png";
    // (113, 25) in blocks of 10
    QTest::newRow("mapbar") << Factory(Source::CreateMapbar) << TileId{7, 87, 293}
                            << "/maplite/mapbank/mapbar/5/11_2/3_5.png";
    // (56600, 14101) in blocks of 50
    QTest::newRow("mapbar streets") << Factory(Source::CreateMapbar) << TileId{15, 42148, 146600}
                                    << "/maplite/mapbank/mapbar/13/1132/1132_282/0_1.png";
}

void TestTileSources::addresses()
{
    QFETCH(const Factory, create);
    QFETCH(const TileId, tile);
    QFETCH(const QString, path);
    const std::unique_ptr<CTMSTileProvider> source = create();
    if (source->GetHttpServers().isEmpty())
        source->AddHttpServer(u"https://host"_s);
    const QString address = source->GetTilePath(tile);
    QCOMPARE(address.section(u'/', 3), path.mid(1));
    QCOMPARE(source->IsTileValid(tile), !path.isEmpty());
}

void TestTileSources::serversTakeTurns()
{
    const auto source = CTMSTileProvider::CreateCommon();
    QCOMPARE(source->GetTilePath({1, 0, 0}), QString());
    for (const auto& server : {u"a"_s, u"b"_s, u"c"_s})
        source->AddHttpServer(server);
    QCOMPARE(source->GetTilePath({3, 0, 0}), u"a&x=0&y=0&z=2"_s);
    QCOMPARE(source->GetTilePath({3, 0, 1}), u"b&x=1&y=0&z=2"_s);
    QCOMPARE(source->GetTilePath({3, 1, 0}), u"c&x=0&y=1&z=2"_s);
    QCOMPARE(source->GetTilePath({3, 1, 1}), u"a&x=1&y=1&z=2"_s);
}

void TestTileSources::grid()
{
    const auto source = CTMSTileProvider::CreateCommon();
    source->AddHttpServer(u"a"_s);
    QVERIFY(source->IsTileValid({3, 3, 3}));
    QVERIFY(!source->IsTileValid({3, 4, 3}));
    QCOMPARE(source->GetTileBound({3, 1, 3}), RectB(90, 0, 180, 45));
    QCOMPARE(source->GetCoarserTiles({3, 1, 3}), (std::vector{TileId{2, 0, 1}, TileId{1, 0, 0}}));

    // The whole world and more around it.
    const TileRange all = source->GetTilesIn(2, RectB(-500, -500, 500, 500));
    QVERIFY(all.firstRow == 0 && all.firstColumn == 0 && all.endRow == 2 && all.endColumn == 2);
    QVERIFY(source->GetTilesIn(2, RectB(181, 0, 200, 10)).IsEmpty());

    const auto mapbar = CTMSTileProvider::CreateMapbar();
    QCOMPARE(mapbar->GetBound(7), RectB(-180, -113, 180, 113));
    QCOMPARE(mapbar->GetLevelRowCols(7).endRow, 226);
    QVERIFY(!mapbar->GetBound(16).valid);
}

void TestTileSources::mapServer()
{
    const auto source = CWMSTileProvider::CreateObject();
    source->AddHttpServer(u"http://host/map"_s);
    QCOMPARE(source->GetTilePath({2, 0, 1}),
             u"http://host/map?service=wms&request=getmap"
             "&BBOX=0.000000000000000,0.000000000000000,180.000000000000000,90.000000000000000"
             "&scalex=1.422222222222222&scaley=2.844444444444445&WIDTH=256&HEIGHT=256"
             "&SRS=EPSG:4326&version=1.0.0&FORMAT=image/png"_s);
    source->AddVisibleLayer(u"地面"_s);
    source->AddVisibleLayer(u"roads"_s);
    QVERIFY(source->GetTilePath({2, 0, 1}).endsWith("&LAYERS=%72%6F%61%64%73%2C%E5%9C%B0%E9%9D%A2"_L1));
    source->RemoveVisibleLayer(u"地面"_s);
    QVERIFY(source->GetTilePath({2, 0, 1}).endsWith("&LAYERS=%72%6F%61%64%73"_L1));

    source->SetFirstLevel(1, 2, RectB(0, 0, 200, 100), {});
    QVERIFY(source->GetTilePath({1, 0, 1}).contains("BBOX=100.000000000000000,0.000000000000000,200."_L1));
    QVERIFY(source->GetTilePath({1, 0, 1}).contains("SRS=EPSG:999999&"_L1));
}

void TestTileSources::mapServerSaysWhatItHas_data()
{
    QTest::addColumn<QByteArray>("document");
    QTest::addColumn<bool>("accepted");
    QTest::newRow("layers")
        << QByteArray("<wmt_ms_capabilities><Capability><Layer/></Capability></wmt_ms_capabilities>") << true;
    QTest::newRow("no layer") << QByteArray("<WMT_MS_Capabilities><Capability/></WMT_MS_Capabilities>")
                              << false;
    QTest::newRow("version 1.3")
        << QByteArray("<WMS_Capabilities><Capability><Layer/></Capability></WMS_Capabilities>") << false;
    QTest::newRow("no document") << QByteArray("sorry") << false;
    QTest::newRow("nothing") << QByteArray() << false;
}

void TestTileSources::mapServerSaysWhatItHas()
{
    QFETCH(const QByteArray, document);
    QFETCH(const bool, accepted);
    const WebPeer peer([&](const QByteArray&) { return WebPeer::document(document); });
    const auto source = CWMSTileProvider::CreateObject();
    HttpClient http;
    QCOMPARE(source->Open(peer.address() + "/map"_L1, http), accepted);
    QCOMPARE(source->GetCapabilities(), accepted ? document : QByteArray());
    QCOMPARE(peer.received().count("/map?SERVICE=WMS&REQUEST=GetCapabilities"), 1u);
}

void TestTileSources::newestImagery()
{
    QByteArray page = R"(a='http://khm/kh/lyrs=s@161\x26hl=en')";
    const WebPeer peer([&](const QByteArray&) { return WebPeer::document(page); });
    const auto source = CTMSTileProvider::CreateGoogleEearth();
    HttpClient http;
    QVERIFY(source->Open(peer.address(), http));
    QVERIFY(source->GetTilePath({1, 0, 0}).contains("&v=161&"_L1));
    page = R"(a='http://khm/kh/lyrs=s@99\x26hl=en')";
    QVERIFY(source->Open(peer.address(), http));
    QVERIFY(source->GetTilePath({1, 0, 0}).contains("&v=161&"_L1));
    page = "a='lyrs=s@200'";
    QVERIFY(!source->Open(peer.address(), http));
    QVERIFY(source->GetTilePath({1, 0, 0}).contains("&v=161&"_L1));
}

void TestTileSources::chinaOffsets()
{
    const auto near = [](const PointD& a, const PointD& b) { return a.Distance(b) < 1e-9; };
    const PointD beijing(116.404, 39.915);
    QVERIFY(near(WgsToMarsByType(MarsType::Gcj02, beijing), {116.41024449916938, 39.91640428150164}));
    QVERIFY(near(GcjToBd(beijing), {116.41036949371029, 39.92133699351022}));
    QVERIFY(near(BdToGcj(beijing), {116.39762729119315, 39.90865673957631}));
    QVERIFY(near(WgsToMarsByType(MarsType::None, beijing), beijing));

    for (const PointD& place : {beijing, PointD(113.25, 25.35)}) {
        QVERIFY(near(MarsToWgsByType(MarsType::Gcj02, WgsToGcj(place)), place));
        // BD-09 has no exact way back.
        const PointD there = WgsToMarsByType(MarsType::Bd09, place);
        QVERIFY(MarsToWgsByType(MarsType::Bd09, there).Distance(place) < 1e-5);
    }
    const PointD border(72.004, 30);
    QVERIFY(!near(WgsToGcj(border), border));
    const PointD paris(2.35, 48.86);
    double residual = 1;
    QCOMPARE(WgsToGcj(paris), paris);
    QCOMPARE(GcjToWgs(paris, &residual), paris);
    QCOMPARE(residual, 0.0);
}

QTEST_GUILESS_MAIN(TestTileSources)
#include "tst_tile_sources.moc"
