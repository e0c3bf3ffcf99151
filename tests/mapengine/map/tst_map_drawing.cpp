// How a map is drawn while its window lives on, and what of its features can be seen.

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/core/wrapping_visitors.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr QRgb white = 0xffffffff, red = 0xffff0000, blue = 0xff0000ff;

/// Counts what is drawn; each feature takes a millisecond.
class BusyMap : public MapOnPaper
{
public:
    BusyMap() : MapOnPaper({200, 200})
    {
        SetWaterPrintString({});
        ShowLevel(1, {0, 0});
        Pass(1);
    }

    /// Of the map's picture, by map coordinates.
    QRgb colorAt(double x, double y)
    {
        const QPoint pixel = PJtoDev(PointD(x, y)).toPoint();
        return Paint().pixel(pixel);
    }

    int features = 0, overlays = 0;
    CGeoLayer* unwanted = nullptr; ///< removed when its first feature is drawn

private:
    bool LayerFilter(const CGeoLayer& layer, const CGeoDataSets&, const CFeature&) override
    {
        if (&layer == unwanted)
            GetGeoLayerList()->RemoveLayer(std::exchange(unwanted, nullptr));
        ++features;
        time += 1ms;
        return false;
    }
    void OnDrawExtern(CGeoRender&) override { ++overlays; }
};

/// A store with a column of names, which may keep its readers waiting.
class Store : public CGeoMemDataProvider
{
public:
    CGeoDataSets QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields,
                                  const QString& condition) override
    {
        return CGeoDataSets(
            std::make_unique<Rows>(CGeoMemDataProvider::QueryDataByBound(box, fields, condition), *this));
    }

    bool ready = true;

private:
    class Rows : public CWrappingVisitor
    {
    public:
        Rows(CGeoDataSets rows, const Store& store) : CWrappingVisitor(std::move(rows)), store(store) {}
        bool IsReady() const override { return store.ready; }
        const CFeature* GetNext() override { return inner.GetNext(); }
        const CGeoFeildList& GetFeildList() const override
        {
            static const CGeoFeildList fields{{.name = u"name"_s}};
            return fields;
        }
        QVariant GetFeildValue(int) const override { return u"of the store"_s; }

    private:
        const Store& store;
    };
};

CGeoVectLayer& addStore(CGeoMap& map, Store** store = nullptr)
{
    auto provider = std::make_unique<Store>();
    provider->BuildRTreeSpatialIndex();
    if (store)
        *store = provider.get();
    auto* layer = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"layer"_s));
    layer->SetDataProvider(std::move(provider));
    layer->layerStyle.BackColor = red;
    layer->layerStyle.FrontColor = red;
    return *layer;
}

void addSquares(CGeoVectLayer& layer, int count)
{
    for (int i = 0; i < count; ++i) {
        CGeoPolygon square = CGeoPolygon::CreateRectangle({-20, -20, 20, 20});
        layer.AddFeature(square);
    }
}

} // namespace

class MapDrawingTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { CRenderManager::GetRenderManager().InitRoot(u"."_s); }
    void inSlices();
    void oldPictureMovesMeanwhile();
    void waitsForStores();
    void layersGoAwayMeanwhile();
    void hostRemovesWhatIsDrawn();
    void overlaysByThemselves();
    void crowdedPoints();
    void namesOfStoresAndFeatures();
    void namesKeepClearOfSymbols();
    void endlessLines();
    void dashesMoveWithTheMap();
    void printsAtAnotherScale();
};

void MapDrawingTest::inSlices()
{
    BusyMap map;
    addSquares(addStore(map), 100);
    map.RedrawMap();
    auto before = map.time;
    map.OnTimer(DrawingTimer);
    QVERIFY(map.time - before < 10ms);
    QVERIFY(map.features < 10);
    QCOMPARE(map.colorAt(0, 0), white);
    map.Pass(200);
    QCOMPARE(map.features, 100);
    QCOMPARE(map.colorAt(0, 0), red);
    QVERIFY(!map.timers.contains(DrawingTimer));

    map.RedrawMap();
    map.OnTimer(DrawingTimer);
    map.ExportMap(); // wants all of it
    QCOMPARE(map.features, 200);
}

void MapDrawingTest::oldPictureMovesMeanwhile()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    addSquares(layer, 1000);
    map.RedrawMap();
    map.FinishDrawing();
    map.OffsetOrg({30, 0});
    QCOMPARE(map.colorAt(0, 0), red);
    QCOMPARE(map.colorAt(-25, 0), white);

    // A map that never rests is drawn too.
    map.features = 0;
    for (int i = 0; i < 200; ++i) {
        map.CenterMap({i % 2 ? 1.0 : -1.0, 0});
        map.Pass(10);
    }
    QVERIFY(map.features > 1900);

    // Stretched until there is something better: after a while, what is drawn so far.
    layer.layerStyle.BackColor = blue;
    map.SetLevel(2);
    QCOMPARE(map.GetRender().GetRender()->IsBitmapEmpty(), false);
    QCOMPARE(map.colorAt(19, 19), red);
    map.Pass(100);
    QCOMPARE(map.colorAt(15, 15), red);
    map.Pass(300);
    QCOMPARE(map.colorAt(15, 15), blue);
    QVERIFY(map.timers.contains(DrawingTimer));
}

void MapDrawingTest::waitsForStores()
{
    BusyMap map;
    Store* store;
    addSquares(addStore(map, &store), 3);
    store->ready = false;
    map.RedrawMap();
    map.Pass(100);
    QCOMPARE(map.features, 0);
    QVERIFY(map.timers[DrawingTimer].interval > 0); // the window may sleep
    store->ready = true;
    map.Pass(100);
    QCOMPARE(map.colorAt(0, 0), red);

    // After a second the layers above are drawn without its data, which then comes below them.
    CGeoVectLayer& above = addStore(map);
    above.layerStyle.BackColor = blue;
    CGeoPolygon small = CGeoPolygon::CreateRectangle({-5, -5, 5, 5});
    above.AddFeature(small);
    store->ready = false;
    map.RedrawMap();
    map.Pass(900);
    QCOMPARE(map.colorAt(0, 0), red);
    map.Pass(300);
    QCOMPARE(map.colorAt(0, 0), blue);
    QCOMPARE(map.colorAt(15, 15), white);
    map.RedrawMap(); // nobody waits for it again
    above.layerStyle.BackColor = red;
    map.Pass(50);
    QCOMPARE(map.colorAt(0, 0), red);
    above.layerStyle.BackColor = blue;
    store->ready = true;
    map.Pass(200);
    QCOMPARE(map.colorAt(0, 0), blue);
    QCOMPARE(map.colorAt(15, 15), red);
    QVERIFY(!map.timers.contains(DrawingTimer));
}

void MapDrawingTest::layersGoAwayMeanwhile()
{
    BusyMap map;
    CGeoVectLayer &first = addStore(map), &second = addStore(map);
    second.layerStyle.BackColor = blue;
    addSquares(first, 50);
    addSquares(second, 50);
    map.RedrawMap();
    map.Pass(60);
    map.GetGeoLayerList()->RemoveLayer(&second);
    map.Pass(200);
    QCOMPARE(map.colorAt(0, 0), red);
    map.RedrawMap();
    map.Pass(1);
    first.SetDataProvider(nullptr);
    map.Pass(200);
    QCOMPARE(map.colorAt(0, 0), white);
}

/// Its drawing ends there, the others go on.
void MapDrawingTest::hostRemovesWhatIsDrawn()
{
    for (const bool prints : {false, true}) {
        BusyMap map;
        CGeoVectLayer &first = addStore(map), &second = addStore(map);
        second.layerStyle.BackColor = blue;
        addSquares(first, 5);
        addSquares(second, 5);
        map.RedrawMap();
        if (prints)
            map.FinishDrawing();
        map.unwanted = &second;
        if (prints)
            QVERIFY(!map.ShowLayoutLevel(1, {0, 0}, 1).isNull());
        else
            map.Pass(200);
        QVERIFY(!map.unwanted);
        map.FinishDrawing();
        QCOMPARE(map.colorAt(0, 0), red);
    }
}

void MapDrawingTest::overlaysByThemselves()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    addSquares(layer, 1);
    map.RedrawMap();
    map.FinishDrawing();
    const QImage before = map.Paint();
    map.features = map.overlays = 0;
    layer.SelectFeature(1);
    map.FreshExtern();
    map.FinishDrawing();
    QCOMPARE(map.overlays, 1);
    QCOMPARE(map.features, 1); // the selected one
    QVERIFY(map.Paint() != before);
    map.GetCurToolObject()->Cancel();
    map.FinishDrawing();
    QCOMPARE(map.Paint(), before);

    // The frame of a point outside of the window reaches into it.
    CGeoPoint point({-105, 0});
    layer.AddFeature(point);
    layer.SelectFeature(point.GetGraphID());
    map.FreshExtern();
    map.FinishDrawing();
    QVERIFY(map.Paint() != before);
}

void MapDrawingTest::crowdedPoints()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    layer.layerStyle.PointStyle = 3;
    layer.layerStyle.PointWidth = layer.layerStyle.PointHeight = 10;
    for (const double x : {0, 7, 14}) {
        CGeoPoint point({x, 0});
        layer.AddFeature(point);
    }
    const auto shown = [&] {
        map.RedrawMap();
        map.FinishDrawing();
        return std::array{map.colorAt(-4, 0) == red, map.colorAt(7, 0) == red, map.colorAt(17, 0) == red};
    };
    QCOMPARE(shown(), (std::array{true, true, true}));
    layer.symbolOverlap = false;
    QCOMPARE(shown(), (std::array{true, false, true}));
    layer.symbolOverlap = true;
    layer.pointDensity = {15, 1};
    QCOMPARE(shown(), (std::array{true, false, false}));
    layer.pointDensity = {};
    layer.symbolLabelSimul = true; // the names of the others find no room
    layer.labelField = u"name"_s;
    QCOMPARE(shown(), (std::array{true, false, false}));
}

void MapDrawingTest::namesOfStoresAndFeatures()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    CGeoPoint point({-90, 0});
    point.SetLabel(u"i"_s);
    layer.AddFeature(point);
    const auto width = [&] {
        map.RedrawMap();
        map.FinishDrawing();
        int last = 0;
        for (int x = 0; x < 200; ++x) {
            for (int y = 90; y < 110; ++y) {
                if (map.GetLabelRender().GetRender()->GetImage().pixel(x, y))
                    last = x;
            }
        }
        return last;
    };
    QCOMPARE(width(), 0); // no names without a field
    layer.labelField = u"name"_s;
    QVERIFY(width() > 50);
    layer.labelField = u"title"_s; // not in the store
    QVERIFY(width() > 0 && width() < 30);
    layer.minLabelLevel = 1;
    QCOMPARE(width(), 0);
}

void MapDrawingTest::namesKeepClearOfSymbols()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    CGeoMultiPoint points;
    points.AddFeature(std::make_unique<CGeoPoint>(PointD(-50, 0)));
    points.AddFeature(std::make_unique<CGeoPoint>(PointD(50, 0)));
    layer.AddFeature(points);
    map.RedrawMap();
    map.FinishDrawing();
    const auto isTaken = [&](double x) {
        return map.GetLabelManager().IsSymbolCover(QRectF(map.PJtoDev(PointD(x, 0)), QSizeF(1, 1)));
    };
    QVERIFY(isTaken(-50) && isTaken(50) && !isTaken(0));

    // Another manager decides instead.
    class NoRoom : public CLabelManager
    {
        std::optional<QRectF> TryShowLabel(const QRectF&, int, int, bool) const override { return {}; }
    };
    const QImage nameless = map.ExportMap();
    layer.labelField = u"name"_s;
    map.RedrawMap();
    QVERIFY(map.ExportMap() != nameless);
    map.SetLabelManager(std::make_unique<NoRoom>());
    QCOMPARE(map.ExportMap(), nameless);
}

void MapDrawingTest::endlessLines()
{
    BusyMap map;
    CGeoVectLayer& layer = addStore(map);
    layer.labelField = u"name"_s;
    for (const double far : {1e18, 1e300, 1.7e308}) {
        CGeoPolyLine line(CCoordSequence({{far, 3}, {-far, -far}, {-far, far}}));
        layer.AddFeature(line);
    }
    for (const bool scattered : {false, true}) {
        for (const int repeated : {0, 50}) {
            layer.labelInfo.FontAline = true;
            layer.labelInfo.LabelScatter = scattered;
            layer.labelInfo.LabelRepeat = repeated;
            map.RedrawMap();
            map.FinishDrawing();
        }
    }
}

/// Also those of a line that begins and ends far away.
void MapDrawingTest::dashesMoveWithTheMap()
{
    BusyMap map;
    map.versionMark = false;
    CGeoVectLayer& layer = addStore(map);
    layer.layerStyle.LineStyle = 2;
    layer.layerStyle.LineWidth = 3;
    CGeoPolyLine line(CCoordSequence({{-1000.5, 0}, {1000, 0}}));
    layer.AddFeature(line);
    map.RedrawMap();
    const QRect inside(20, 80, 150, 40);
    const QImage before = map.ExportMap().copy(inside);
    map.OffsetMap(5, 0);
    QCOMPARE(map.ExportMap().copy(inside.translated(5, 0)), before);
    QVERIFY(map.ExportMap().copy(inside) != before); // it has dashes
}

void MapDrawingTest::printsAtAnotherScale()
{
    BusyMap map;
    addSquares(addStore(map), 1); // 40 pixels wide
    map.RedrawMap();
    const QImage shown = map.ExportMap();
    const QImage layout = map.ShowLayoutLevel(1, {20, 0}, 3);
    QCOMPARE(layout.size(), shown.size());
    QCOMPARE(layout.pixel(95, 100), red);
    QCOMPARE(layout.pixel(105, 100), 0u); // right of the square, whose edge is in the middle
    QCOMPARE(layout.pixel(95, 45), red);
    QCOMPARE(map.ExportMap(), shown);
}

QTEST_MAIN(MapDrawingTest)
#include "tst_map_drawing.moc"
