// Where a map lies in its window, and how it moves.

#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/vect_layer.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QSize window(800, 600);
const QString webMercator = CProjection::CreateProjection(900913)->GetDefinition();

/// Counts what it is told.
class CountingMap : public MapOnPaper
{
public:
    explicit CountingMap(const QSize& size = window) : MapOnPaper(size) {}

    int changes = 0, redraws = 0;

private:
    void OnMapChanged() override { ++changes; }
    void DrawUserData(CGeoRender&) override { ++redraws; }
};

bool near(const PointD& a, const PointD& b, double tolerance = 1e-6)
{
    return a.Distance(b) < tolerance;
}

/// Tiles of 256 pixels on the whole world.
class WorldTiles : public CGeoLayer
{
public:
    explicit WorldTiles(CGeoMap& map) : CGeoLayer(map, u"tiles"_s, LayerType::Tile) {}

    const CProjection* GetSpatialRef() const override { return system.get(); }
    std::optional<QSizeF> GetTileScale(int level) const override
    {
        const double scale = std::ldexp(256, level - 1) / system->GetBound().Width();
        return level <= 18 ? std::optional(QSizeF(scale, scale)) : std::nullopt;
    }

private:
    std::unique_ptr<CProjection> system = CProjection::CreateProjection(900913);
};

} // namespace

class MapViewTest : public Test
{
    Q_OBJECT

private slots:
    void levels();
    void showsBoxes_data();
    void showsBoxes();
    void worldOfTiles();
    void keepsItsMiddle();
    void animatedZoom();
    void glides();
    void scrollsAtTheBorder();
    void dragsToTheLimit();
};

void MapViewTest::levels()
{
    CountingMap map;
    for (const auto& [level, scale] : {std::pair(1, 1.0), {2, 2.0}, {31, std::exp2(30)}, {0, 0.0}, {32, 0.0}})
        QCOMPARE(map.GetLevelScale(level), scale);

    map.ShowLevel(3, {10, 20});
    QCOMPARE(map.PJtoDev(PointD(10, 20)), QPointF(400, 300));
    QCOMPARE(map.PJtoDev(PointD(11, 21)), QPointF(404, 296));
    map.SetLevelCount(99);
    map.SetLevel(99);
    QCOMPARE(map.GetCurLevel(), 31);
    QVERIFY(!map.UpLevel(false));
    map.SetMinVisibleLevel(4);
    map.SetLevel(0);
    QCOMPARE(map.GetCurLevel(), 4);
    QVERIFY(!map.DownLevel(false) && map.UpLevel(false));
    QVERIFY(near(map.GetScreenCenter(), {10, 20}));

    map.SetLevel(9);
    map.SetLevelCount(7);
    QVERIFY(!map.UpLevel(false) && map.DownLevel(false)); // from a level that is there no more
    QCOMPARE(map.GetCurLevel(), 7);

    map.SetGeoMapScale(10000, 5);
    QVERIFY(std::abs(map.GetPrintScale() - 10000) < 1e-6);
    QCOMPARE(map.GetLevelScale(6), 2 * map.GetLevelScale(5));
}

void MapViewTest::showsBoxes_data()
{
    QTest::addColumn<RectB>("box");
    QTest::addColumn<int>("level"); // of scales 1, 2, 4, ...; 7 is where the map was
    QTest::newRow("just fits") << RectB(0, 0, 400, 200) << 2;
    QTest::newRow("a little too large") << RectB(0, 0, 401, 200) << 1;
    QTest::newRow("larger than level 1") << RectB(0, 0, 10000, 200) << 1;
    QTest::newRow("around zero") << RectB(-100, -75, 100, 75) << 3;
    QTest::newRow("a point") << RectB(5, 5, 5, 5) << 31;
    QTest::newRow("zeros, an unset home") << RectB(0, 0, 0, 0) << 7;
    QTest::newRow("none") << RectB() << 7;
}

void MapViewTest::showsBoxes()
{
    QFETCH(const RectB, box);
    QFETCH(const int, level);
    CountingMap map;
    map.ShowLevel(7, {1, 1});
    map.ShowBound(box);
    QCOMPARE(map.GetCurLevel(), level);
    if (level != 7)
        QVERIFY(near(map.GetScreenCenter(), box.GetCenterPoint()));
}

void MapViewTest::worldOfTiles()
{
    CountingMap map;
    map.ShrinkLevel(2, {0, 0}); // ends when the scales change
    map.AdjustToTileLayer(WorldTiles(map));
    QCOMPARE(map.GetSpatialRef()->GetDefinition(), webMercator);
    QCOMPARE(map.GetLevelScale(18), std::exp2(17) * map.GetLevelScale(1));

    map.ShowLevelInBL(10, {120, 60});
    QVERIFY(near(map.PJtoBL(map.GetScreenCenter()), {120, 60}));
    QVERIFY(std::abs(map.GetPrintScale() / 1155581 - 1) < 1e-5); // on the equator
    QVERIFY(std::abs(map.GetGeoMapScale() / map.GetPrintScale() - 0.5) < 1e-3);
    // What lies outside of the world is its edge.
    map.ShowLevel(1, {0, 0});
    QVERIFY(near(map.PJtoBL(map.DevtoPJ(QPointF(0, 300))), {-180, 0}));
    const double scale = map.GetPrintScale();
    map.OffsetMap(5000, 0); // out of sight
    QVERIFY(std::abs(map.GetPrintScale() / scale - 1) < 1e-6);
}

void MapViewTest::keepsItsMiddle()
{
    CGeoMap map;
    map.ShowLevel(2, {50, 60}); // before there is a window
    MapOnPaper paper(window);
    map.CreateMapObject(paper, {0, 0, 0, 0});
    map.SetClientBound({10, 10, 500, 400});
    QVERIFY(near(map.GetScreenCenter(), {50, 60}));
    map.SetClientBound({0, 0, 700, 300});
    QVERIFY(near(map.GetScreenCenter(), {50, 60}));
    map.SetClientBound({});
    map.ShowBound({0, 0, 100, 100}); // waits for the window
    map.SetClientBound({0, 0, 400, 400});
    QCOMPARE(map.GetCurLevel(), 3);
    map.SetClientBound({});
    map.ShowBound({0, 0, 100, 100});
    map.ShowLevel(5, {50, 60}); // the last word counts
    map.SetClientBound({0, 0, 400, 400});
    QCOMPARE(map.GetCurLevel(), 5);
}

void MapViewTest::animatedZoom()
{
    CountingMap map;
    map.ShowLevel(3, {0, 0});
    map.Pass(1);
    map.changes = map.redraws = 0;
    const QPointF anchor(600, 100);
    const PointD anchored = map.DevtoPJ(anchor);
    map.ShrinkLevel(3, anchor); // is there already
    map.ShrinkLevel(40, anchor);
    QVERIFY(!map.timers.contains(ZoomTimer));
    map.ShrinkLevel(4, anchor);
    QCOMPARE(map.GetCurLevel(), 4);
    map.Pass(190);
    // Nothing else moves the map meanwhile.
    map.SetLevel(1);
    map.CenterMap({500, 500});
    map.OffsetMap(10, 10);
    map.SetLevelScale(4, 1);
    QCOMPARE(map.changes, 0);
    QCOMPARE(map.PJtoDev(anchored), anchor);
    map.Pass(11);
    QCOMPARE(map.changes, 1);
    QCOMPARE(map.redraws, 1);
    QCOMPARE(map.PJtoDev(anchored), anchor);
    QCOMPARE(map.PJtoDev(RectB(0, 0, 1, 1)).width(), 8);

    // A second one goes on from where the first one is.
    const PointD second = map.DevtoPJ(QPointF(100, 100));
    map.ShrinkLevel(5, anchor);
    map.Pass(100);
    map.ShrinkLevel(2, {100, 100});
    map.Pass(201);
    QVERIFY(!map.timers.contains(ZoomTimer));
    QCOMPARE(map.GetCurLevel(), 2);
    QVERIFY(near(map.DevtoPJ(QPointF(100, 100)), second));
}

void MapViewTest::glides()
{
    CountingMap map({200, 100});
    map.BeginAutoPan(0.5, 0);
    map.Pass(12);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(100 + 5, 50)); // of 12 ms * 0.5 * 0.988
    map.Pass(2000);
    const double way = map.PJtoDev(PointD()).x() - 100;
    QVERIFY(way > 300 && way < 500);
    QVERIFY(!map.timers.contains(PanTimer));

    map.BeginAutoPan(2, 1);
    map.Pass(100);
    const QPointF stopped = map.PJtoDev(PointD());
    map.OnLButtonDown({{5, 5}, Qt::LeftButton, {}});
    map.Pass(100);
    QCOMPARE(map.PJtoDev(PointD()), stopped);
}

void MapViewTest::scrollsAtTheBorder()
{
    CountingMap map;
    map.SetTool(std::make_unique<CGeoTools>(map, ToolType(1001), STYLE_RECTANGLE, CURSOR_ARROW));
    const auto dragTo = [&](QPoint point) { map.OnMouseMove({point, Qt::LeftButton, {}}); };
    map.OnLButtonDown({{300, 300}, Qt::LeftButton, {}});
    dragTo({799, 300});
    map.Pass(200);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(400, 300)); // not enabled
    map.EnableAutoPan(true);
    dragTo({798, 2});
    map.Pass(100);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(200, 500));
    dragTo({400, 300});
    map.Pass(100);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(200, 500));
}

void MapViewTest::dragsToTheLimit()
{
    CountingMap map;
    map.ShowLevel(1, {500, 500});
    map.Pass(1);
    map.redraws = 0;
    map.SetLimitBound({0, 0, 1000, 1000}); // 100 pixels wider than the window on both sides
    QVERIFY(map.OffsetOrg({100, 0}));
    QVERIFY(!map.OffsetOrg({1, 0}));
    QVERIFY(map.OffsetOrg({-200, 0}));
    QVERIFY(!map.OffsetOrg({-1, 0}));
    map.OffsetMap(50, 0); // not during a drag
    QCOMPARE(map.PJtoDev(PointD()).x(), -200);
    map.Pass(100);
    QCOMPARE(map.redraws, 0);
}

QTEST_MAIN(MapViewTest)
#include "tst_map_view.moc"
