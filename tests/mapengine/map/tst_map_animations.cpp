// Marks that move on a map for a while.

#include <QTemporaryDir>

#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/vect_layer.h"
#include "support/base/files.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

class WatchedMap : public MapOnPaper
{
public:
    WatchedMap() : MapOnPaper({100, 100})
    {
        ShowLevel(1, {0, 0});
        Pass(1);
    }

    /// A letter for each 100 milliseconds: x while there is something red near the middle.
    QString Watch(int pictures)
    {
        QString seen;
        for (int i = 0; i < pictures; ++i) {
            seen += Paint().pixelColor(44, 50).green() < 250 ? u'x' : u'.';
            Pass(100);
        }
        return seen;
    }
};

} // namespace

class MapAnimationsTest : public Test
{
    Q_OBJECT

private slots:
    void growsAndFades();
    void flashes();
    void endsWithItsLayer();
    void movingPictures();
};

void MapAnimationsTest::growsAndFades()
{
    WatchedMap map;
    // Of 20 pixels: 5, 9, 12, 15 and so on, until it has faded away.
    auto circle = std::make_unique<CGeoAnimate>(PointD(0, 0), 0xffff0000, 0xffff0000, 20, 10);
    circle->SetShowTime(2);
    map.AddAnimate(1, std::move(circle));
    QCOMPARE(map.Watch(24), u".xxxxx.....xxxxx........"_s);
    QVERIFY(!map.timers.contains(AnimationTimer));
    map.AddAnimate(1, std::make_unique<CGeoAnimate>(PointD(0, 0), 0xffff0000, 0xffff0000, 20, 10));
    map.RemoveAnimate(1);
    QCOMPARE(map.Watch(5), u"....."_s);
}

void MapAnimationsTest::flashes()
{
    WatchedMap map;
    auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s));
    auto line = std::make_unique<CGeoPolygon>(CGeoPolygon::CreateRectangle({-6, -6, 6, 6}));
    auto flashing = std::make_unique<CGeoFeatureAnimate>(*layer, std::move(line), 0xffff0000, 3);
    flashing->SetShowTime(4);
    flashing->SetShowInterval(250);
    map.AddAnimate(1, std::move(flashing));
    QCOMPARE(map.Watch(18), u"....xxx...xxx....."_s);
}

void MapAnimationsTest::endsWithItsLayer()
{
    WatchedMap map;
    auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s));
    auto line = std::make_unique<CGeoPolygon>(CGeoPolygon::CreateRectangle({-6, -6, 6, 6}));
    map.AddAnimate(1, std::make_unique<CGeoFeatureAnimate>(*layer, std::move(line), 0xffff0000, 3));
    QCOMPARE(map.Watch(1), u"x"_s);
    map.GetGeoLayerList()->RemoveLayer(layer);
    QCOMPARE(map.Watch(2), u".."_s);
    QVERIFY(!map.timers.contains(AnimationTimer));
}

void MapAnimationsTest::movingPictures()
{
    WatchedMap map;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"mark.gif"_s);
    QVERIFY(writeFile(path, "no picture"));
    QVERIFY(!CGeoMediaAnimate::CreateGif({0, 0}, path));
    // One pixel, red and then white.
    QVERIFY(writeFile(path, QByteArray::fromHex("47494638396101000100800000ff0000ffffff"
                                                "2c0000000001000100000202440100"
                                                "2c00000000010001000002024c0100"
                                                "3b")));
    auto picture = CGeoMediaAnimate::CreateGif({-6, 0}, path);
    picture->SetShowTime(2);
    map.AddAnimate(1, std::move(picture));
    QCOMPARE(map.Watch(6), u"x.x..."_s);
}

QTEST_MAIN(MapAnimationsTest)
#include "tst_map_animations.moc"
