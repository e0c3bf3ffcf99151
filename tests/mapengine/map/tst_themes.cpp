// Layers that show features by the value of an attribute.

#include <random>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/themes/color_theme.h"
#include "mapengine/map/themes/flow_theme.h"
#include "mapengine/map/themes/point_clusters.h"
#include "mapengine/map/themes/value_theme.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/valued_store.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb white = 0xffffffff, red = 0xffff0000, green = 0xff00ff00, blue = 0xff0000ff;

/// A pixel for a map unit, (0, 0) in the middle.
class Map : public MapOnPaper
{
public:
    explicit Map(const QSize& size = {800, 600}) : MapOnPaper(size)
    {
        SetWaterPrintString({});
        for (int level = 1; level <= 5; ++level)
            SetLevelScale(level, std::pow(2, level - 3));
        ShowLevel(3, {0, 0});
    }

    QRgb colorAt(double x, double y)
    {
        RedrawMap();
        for (QDeadlineTimer end(10000); timers.contains(DrawingTimer) && !end.hasExpired();) {
            Pass(10);
            QTest::qSleep(1); // other threads work
        }
        return Paint().pixel(PJtoDev(PointD(x, y)).toPoint());
    }
};

/// A theme over a new store, in a map.
template <typename Theme>
std::pair<Theme&, ValuedStore&> addTheme(CGeoMap& map)
{
    auto store = std::make_shared<ValuedStore>();
    store->BuildRTreeSpatialIndex();
    Theme* theme = map.GetGeoLayerList()->AddLayer(std::make_unique<Theme>(map, u"theme"_s));
    theme->SetDataProvider(store);
    theme->SetColorFeild(u"value"_s);
    return {*theme, *store};
}

/// Filled, without an outline.
SYMBOL_STYLE fill(QRgb color)
{
    return {.FrontColor = color, .BackColor = color};
}

} // namespace

class ThemesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { CRenderManager::GetRenderManager().InitRoot(u"."_s); }
    void stylesByValue();
    void translucentPoints();
    void stylesByNumber();
    void highNumbersOnTop();
    void heat();
    void heatAtEveryResolution();
    void circlesAddUp();
    void arrows();
};

void ThemesTest::stylesByValue()
{
    Map map;
    auto [theme, store] = addTheme<CGeoIndValueLayer>(map);
    const int home = store.addSquare(-100, 0, u"home"_s), shop = store.addSquare(0, 0, u"shop"_s);
    store.addSquare(100, 0, u"school"_s);
    store.addSquare(200, 0, {});
    theme.otherValues.style = fill(blue);
    theme.AddVal(u"home"_s, u"Homes"_s, fill(red));
    theme.AddVal(u"home"_s, u"again"_s, fill(green));
    theme.AddVal(u"shop"_s, u"Shops"_s, fill(green), false);
    QCOMPARE(map.colorAt(-100, 0), red);
    QCOMPARE(map.colorAt(0, 0), white);
    QCOMPARE(map.colorAt(100, 0), blue);
    QCOMPARE(map.colorAt(200, 0), blue);

    const auto pixel = [&map](double x) { return map.PJtoDev(PointD(x, 0)).toPoint(); };
    QCOMPARE(theme.GetFeatureAtPoint(pixel(-100)), home);
    QCOMPARE(theme.GetFeatureAtPoint(pixel(0)), -1);
    theme.SelectFeaturesByArea(CGeoPolygon::CreateRectangle({-150, -50, 50, 50}));
    QCOMPARE(theme.GetSelectFeatureIds(), std::set{home});
    theme.RemoveAllSelect();

    // What is hidden is not marked either.
    theme.SelectFeature(home);
    theme.SelectFeature(shop);
    QVERIFY(map.colorAt(-100, 0) != red);
    QCOMPARE(map.colorAt(0, 0), white);

    theme.SetVisible(u"shop"_s, true);
    theme.RemoveAllSelect();
    QCOMPARE(map.colorAt(0, 0), green);

    std::optional<QString> error;
    theme.AddAllValue(1, [&error](const QString& told) { error = told; });
    QTRY_COMPARE(error, QString());
    QCOMPARE(theme.GetSymbolData().size(), size_t(3));
    QVERIFY(theme.GetSymbolData().contains(u"school"_s));

    theme.SetColorFeild(u"nothing"_s);
    QCOMPARE(theme.GetSymbolData().size(), size_t(0));
    QCOMPARE(map.colorAt(-100, 0), white);
}

/// Lines that cross have casings; points have none, and are drawn once.
void ThemesTest::translucentPoints()
{
    Map map;
    auto [theme, store] = addTheme<CGeoIndValueLayer>(map);
    store.add(CGeoPoint({0, 0}), u"a"_s);
    theme.otherValues.style = {.PointWidth = 40, .PointHeight = 40, .FrontColor = 0x80ff0000};
    const QRgb once = map.colorAt(0, 0);
    theme.seftCross = true;
    QCOMPARE(map.colorAt(0, 0), once);
}

void ThemesTest::stylesByNumber()
{
    Map map;
    auto [theme, store] = addTheme<CGeoColorRelifThemeLayer>(map);
    theme.layerStyle = fill(blue);
    theme.AddVal(20, fill(0xff00c800));
    theme.AddVal(10, fill(0xff000000));
    const auto back = [&theme](double value) { return theme.GetSS(value).BackColor; };
    QCOMPARE(back(5), 0xff000000);
    QCOMPARE(back(15), 0xff000000);
    QCOMPARE(back(20), blue);
    theme.gradual = true;
    QCOMPARE(theme.GetSS(15).FrontColor, 0xff006400); // of lines and points, as in a mixture
    QCOMPARE(back(15), 0xff000000);
    QCOMPARE(back(25), blue);
    QCOMPARE(back(std::numeric_limits<double>::quiet_NaN()), blue); // what a text may say

    store.addSquare(0, 0, u"25"_s);
    QCOMPARE(map.colorAt(0, 0), blue);
}

void ThemesTest::highNumbersOnTop()
{
    Map map;
    auto [theme, store] = addTheme<CGeoColorRelifThemeLayer>(map);
    theme.AddVal(0, fill(green));
    theme.AddVal(9, fill(red));
    theme.AddVal(100, fill(blue));
    store.addSquare(0, 0, u"10"_s); // as text it would come before the next one
    store.addSquare(0, 0, u"8"_s);
    QCOMPARE(map.colorAt(0, 0), green);
    theme.sortType = SortType::Ascending;
    QCOMPARE(map.colorAt(0, 0), red);
    theme.sortType = SortType::Descending;
    QCOMPARE(map.colorAt(0, 0), green);

    store.addSquare(100, 0, u"8"_s);
    store.addSquare(100, 0, u"10"_s);
    QCOMPARE(map.colorAt(100, 0), green);
    theme.sortType = SortType(7); // from a file
    QCOMPARE(map.colorAt(100, 0), red);
}

void ThemesTest::heat()
{
    Map map;
    auto [theme, store] = addTheme<CGeoHeatMapLayer>(map);
    for (const double x : {-100, 100}) {
        for (int i = 0; i < 4; ++i)
            store.add(CGeoPoint({x, 0}), x < 0 ? u"4"_s : u"16"_s);
    }
    store.add(CGeoPolygon::CreateRectangle({-5, -5, 5, 5}), u"100"_s); // no point
    theme.plotRadio = 2;
    theme.MapProjUpdate();
    QTRY_VERIFY(map.colorAt(100, 0) != white);
    QCOMPARE(theme.maxWeight, 14); // (c³ + d³) / (c² + d²) over the pixels' sums, 8 and 16
    QVERIFY(map.colorAt(-100, 0) != white);
    QVERIFY(map.colorAt(119, 0) != map.colorAt(110, 0));
    QCOMPARE(map.colorAt(121, 0), white);
    QCOMPARE(map.colorAt(0, 0), white);

    // More come while those are being drawn.
    map.RedrawMap();
    map.Pass(0);
    for (int i = 0; i < 4; ++i)
        store.add(CGeoPoint({116, 0}), u"16"_s);
    theme.MapProjUpdate();
    QTRY_VERIFY(theme.IsLoaded());
    const QColor between(map.colorAt(108, 0));
    QCOMPARE(theme.maxWeight, 15);
    // Each warms it by 16 x 12 x 255 / 20 / 2 / 15 = 81.6, and both by a + b - a b / 256 = 137.2.
    const auto blended = [](int from, int to) {
        return 255 + (from + (137.2 - 125) / 25 * (to - from) - 255) * 137 / 255;
    };
    QVERIFY2(std::abs(between.red() - blended(0xe9, 0xf3)) < 2 &&
                 std::abs(between.green() - blended(0x53, 0x7a)) < 2 &&
                 std::abs(between.blue() - blended(0x0e, 0)) < 2,
             qPrintable(between.name()));

    theme.radio = theme.maxRadio = 90;
    QVERIFY(map.colorAt(116 + 80, 0) != white);
    QCOMPARE(map.colorAt(116 + 97, 0), white);

    // What a file may say.
    theme.radio = theme.maxRadio = theme.plotRadio = 0;
    theme.heatStyle = 77;
    QTRY_VERIFY(map.colorAt(100, 0) != white);
    theme.radio = theme.maxRadio = std::numeric_limits<int>::max();
    map.colorAt(0, 0);
    theme.radio = theme.maxRadio = 20;

    // Another coordinate system: the points are read anew.
    map.SetProject(u"+proj=merc +a=6378137 +b=6378137 +units=m"_s);
    QTRY_VERIFY(map.colorAt(100, 0) != white);
}

void ThemesTest::heatAtEveryResolution()
{
    QImage pictures[2];
    for (const int zoom : {1, 2}) {
        CRenderManager::SetDpi(96 * zoom, 96 * zoom);
        const auto restored = qScopeGuard([] { CRenderManager::SetDpi(96, 96); });
        Map map(QSize(200, 200) * zoom);
        map.SetLevelScale(1, zoom);
        map.ShowLevel(1, {0, 0});
        auto [theme, store] = addTheme<CGeoHeatMapLayer>(map);
        for (int i = 0; i < 20; ++i)
            store.add(CGeoPoint({double(i * 7 % 31), double(i * 11 % 37)}), {});
        theme.MapProjUpdate();
        QTRY_VERIFY(map.colorAt(10, 15) != white);
        pictures[zoom - 1] = map.Paint();
    }
    const QImage smaller = pictures[1].scaled(200, 200, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int y = 0; y < 150; y += 5) {
        for (int x = 0; x < 200; x += 5) {
            const QColor a = pictures[0].pixelColor(x, y), b = smaller.pixelColor(x, y);
            QVERIFY2(std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) < 40,
                     qPrintable(u"%1, %2"_s.arg(x).arg(y)));
        }
    }
}

void ThemesTest::circlesAddUp()
{
    std::minstd_rand random(7);
    std::normal_distribution<> place(0, 1000);
    std::uniform_int_distribution<> weight(1, 9);
    std::vector<WeightedPoint> points;
    double sum = 0;
    for (int i = 0; i < 3000; ++i) {
        points.push_back({{place(random), place(random)}, double(weight(random))});
        sum += points.back().weight;
    }
    std::ranges::sort(points, {}, [](const WeightedPoint& point) { return point.place.x; });
    const std::atomic<bool> unwanted = false;
    const QRectF everywhere(-1e9, -1e9, 2e9, 2e9);
    for (const double scale : {0.001, 0.03, 0.3, 1.0, 20.0}) {
        const auto clusters = ClusterPoints(points, {scale, scale}, everywhere, 100, unwanted);
        double all = 0;
        for (const PointCluster& cluster : clusters)
            all += cluster.weight;
        QCOMPARE(all, sum);
        // What lies far away changes nothing.
        const QRectF near(-50, -50, 300, 200);
        const auto part = ClusterPoints(points, {scale, scale}, near, 100, unwanted);
        for (const PointCluster& cluster : clusters) {
            if (near.contains(cluster.center))
                QVERIFY(std::ranges::any_of(part, [&cluster](const PointCluster& other) {
                    return other.center == cluster.center && other.weight == cluster.weight;
                }));
        }
    }

    // As a circle: its radius is the root of the weight, within limits.
    Map map;
    auto [theme, store] = addTheme<CGeoAggMapLayer>(map);
    theme.layerStyle = fill(red);
    theme.layerStyle.LabelStyle = -1;
    theme.minRadio = 5;
    for (int i = 0; i < 4; ++i)
        store.add(CGeoPoint({double(i % 2), double(i / 2)}), u"100"_s);
    theme.MapProjUpdate();
    QTRY_COMPARE(map.colorAt(-17, 0), red);
    QCOMPARE(map.colorAt(-21, 0), white);
    theme.maxRadio = 10;
    QCOMPARE(map.colorAt(-17, 0), white);
    QCOMPARE(map.colorAt(-8, 0), red);
}

void ThemesTest::arrows()
{
    Map map;
    auto [theme, store] = addTheme<CGeoFlowLayer>(map);
    theme.layerStyle = fill(red);
    theme.arrowHeight = 4;
    store.add(CGeoPolyLine(CCoordSequence({{-300, 0}, {300, 0}})), u"to"_s);
    store.add(CGeoPolyLine(CCoordSequence({{-300, 100}, {300, 100}})), u"fro"_s);
    store.add(CGeoPolyLine(CCoordSequence({{-50, -100}, {50, -100}})), {});
    store.add(CGeoPolyLine(CCoordSequence({{200, -100}, {205, -100}})), {}); // too short
    theme.AddVal(u"fro"_s, CGeoFlowLayer::Direction::Backward);

    // Arrows stand 256 pixels apart, from where the line begins; their backs are wide.
    QCOMPARE(map.colorAt(-44, 0), red);
    QCOMPARE(map.colorAt(212, 0), red);
    QCOMPARE(map.colorAt(-100, 0), white);
    QCOMPARE(map.colorAt(-48, 2), red);
    QCOMPARE(map.colorAt(-41, 3), white);
    QCOMPARE(map.colorAt(44, 100), red);
    QCOMPARE(map.colorAt(48, 102), red);
    QCOMPARE(map.colorAt(41, 103), white);
    QCOMPARE(map.colorAt(0, -100), red);
    QCOMPARE(map.colorAt(202, -100), white);

    theme.interval = theme.arrowWid = -1;
    QCOMPARE(map.colorAt(-44, 0), red);

    // Seen from near by, most of a line lies outside.
    theme.interval = 1;
    store.add(CGeoPolyLine(CCoordSequence({{-1e12, 200}, {1e12, 200}})), {});
    QCOMPARE(map.colorAt(0, 200), red);
    store.add(CGeoPolyLine(CCoordSequence({{-1e17, -200}, {1e17, -200}})),
              {}); // where a pixel counts nothing
    map.colorAt(0, 200);
}

QTEST_MAIN(ThemesTest)
#include "tst_themes.moc"
