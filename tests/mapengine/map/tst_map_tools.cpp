// What the mouse does on a map.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/editing/measure_tools.h"
#include "mapengine/map/editing/view_tools.h"
#include "tests/mapengine/map/tool_map.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapToolsTest : public Test
{
    Q_OBJECT

private slots:
    void collectsPoints_data();
    void collectsPoints();
    void returnsToTheToolBefore();
    void toolsThatEndThemselves();
    void pans();
    void toolsChangeDuringADrag();
    void zoomsIn_data();
    void zoomsIn();
    void selects();
    void selectsAreas_data();
    void selectsAreas();
    void dragsWhatIsSelected();
    void createsFeatures();
    void measures();
    void anotherSystemMeanwhile();
    void drawingsStayOnTheGround();
    void clicksMoveNothing_data();
    void clicksMoveNothing();
};

static QString systemOf(int code)
{
    return CProjection::CreateProjection(code)->GetDefinition();
}

void MapToolsTest::collectsPoints_data()
{
    QTest::addColumn<ToolStyle>("style");
    QTest::addColumn<QString>("gesture");
    QTest::addColumn<QStringList>("heard");
    const QString drag = u"p100,100 m110,100 r120,90"_s,
                  line = u"p100,100 r100,100 p120,90 r120,90 d120,90 r120,90"_s;
    QTest::newRow("points") << STYLE_POINT << line << QStringList{u"done 0,0"_s, u"done 20,10"_s};
    for (const ToolStyle style : {STYLE_DRAG, STYLE_RECTANGLE, STYLE_CIRCLE})
        QTest::addRow("from press to release %d", style) << style << drag << QStringList{u"done 0,0 20,10"_s};
    for (const ToolStyle style : {STYLE_POLYLINE, STYLE_POLYGON})
        QTest::addRow("until a double click %d", style) << style << line << QStringList{u"done 0,0 20,10"_s};
    QTest::newRow("release only") << STYLE_RECTANGLE << u"r100,100"_s << QStringList();
    QTest::newRow("the map is dragged on the way")
        << STYLE_POLYLINE << u"p100,100 r100,100 b50,50 m60,50 e60,50 p110,100 d110,100"_s
        << QStringList{u"changed"_s, u"done 0,0 0,0"_s};
}

void MapToolsTest::collectsPoints()
{
    QFETCH(const ToolStyle, style);
    QFETCH(const QString, gesture);
    QFETCH(const QStringList, heard);
    ToolMap map;
    map.SetTool(std::make_unique<CGeoTools>(map, ToolType(1002), style, CURSOR_CROSS));
    map.mouse(gesture);
    QCOMPARE(map.heard, heard);
    QVERIFY(map.GetCurToolObject()->GetPoints().empty());
    QVERIFY(!map.captured);
}

void MapToolsTest::returnsToTheToolBefore()
{
    ToolMap map;
    map.SetTool(TOOL_SELECT);
    map.SetTool(ToolType(7)); // there is none
    QCOMPARE(map.GetCurTool(), TOOL_SELECT);
    const CGeoTools* select = map.GetCurToolObject();
    map.SetTool(TOOL_ZOOM_IN);
    map.SetTool(TOOL_DRAG_PAN);
    map.GetCurToolObject()->Cancel();
    QCOMPARE(map.GetCurToolObject(), select);
    map.SetTool(std::make_unique<CGeoTools>(map, ToolType(1002), STYLE_POLYGON, CURSOR_CROSS));
    map.GetCurToolObject()->Cancel();
    QCOMPARE(map.GetCurTool(), TOOL_PAN);
    map.GetCurToolObject()->Cancel();
    QCOMPARE(map.GetCurTool(), TOOL_PAN);
    QCOMPARE(map.heard, QStringList({u"cancel"_s, u"cancel"_s}));
}

/// Gives up when another tool takes its place.
class QuittingTool : public CGeoTools
{
public:
    using CGeoTools::CGeoTools;
    void OnDeActive() override { Cancel(); }
};

void MapToolsTest::toolsThatEndThemselves()
{
    ToolMap map;
    map.SetTool(std::make_unique<CGeoTools>(map, ToolType(1001), STYLE_RECTANGLE, CURSOR_CROSS));
    map.mouse(u"p100,100 r120,90"_s); // its host sets another one, see OnToolDone
    QCOMPARE(map.GetCurTool(), TOOL_PAN);
    map.SetTool(std::make_unique<QuittingTool>(map, ToolType(1002), STYLE_RECTANGLE, CURSOR_CROSS));
    map.mouse(u"p100,100"_s);
    map.SetTool(TOOL_SELECT);
    QCOMPARE(map.GetCurTool(), TOOL_SELECT);
    QVERIFY(!map.captured);
}

void MapToolsTest::pans()
{
    ToolMap map;
    map.mouse(u"p50,50 r50,50 p50,50 m60,55 m65,45 r65,45"_s);
    QCOMPARE(map.heard, QStringList({u"click"_s, u"changed"_s}));
    QCOMPARE(map.PJtoDev(PointD()), QPointF(115, 95));
    map.mouse(u"p50,50"_s);
    map.ShrinkLevel(2, {115, 95});
    map.mouse(u"m60,60 r60,60"_s); // only the release counts while it zooms
    QVERIFY(!map.captured);
    map.Pass(200);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(115, 95));
    map.SetLevel(1);
    map.CenterMap({-15, -5});
    map.SetTool(TOOL_DRAG_PAN);
    map.SetLimitBound({-115, -105, 85, 95}); // the window
    map.mouse(u"p50,50 m60,50 r60,50"_s);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(115, 95));
}

/// The map stays where it was dragged to, and is drawn there.
void MapToolsTest::toolsChangeDuringADrag()
{
    for (const auto& [begin, end] : {std::pair(u"p50,50 m60,55"_s, u"m90,90 r90,90"_s),
                                     std::pair(u"b50,50 m60,55"_s, u"m90,90 e90,90"_s)}) {
        ToolMap map;
        map.SetTool(std::make_unique<CPan>(map));
        map.mouse(begin);
        map.SetTool(TOOL_SELECT);
        QCOMPARE(map.heard, QStringList(u"changed"_s));
        map.mouse(end);
        QCOMPARE(map.PJtoDev(PointD()), QPointF(110, 105));
        map.OffsetMap(5, 0); // has no effect during a drag
        QCOMPARE(map.PJtoDev(PointD()), QPointF(115, 105));
    }

    // A drag that the limit held up for a while ends where it began.
    ToolMap map;
    map.SetLimitBound({-110, -110, 110, 110});
    map.mouse(u"p50,50 m55,50 m90,50 m50,50 r50,50"_s);
    QCOMPARE(map.PJtoDev(PointD()), QPointF(100, 100));

    // The release may go to a dialog that opens meanwhile.
    for (const auto& begin : {u"p50,50 m55,50"_s, u"b50,50 m55,50"_s}) {
        map.heard.clear();
        map.mouse(begin);
        map.held = {};
        map.mouse(u"m90,90"_s);
        QVERIFY(!map.captured);
        QCOMPARE(map.heard, QStringList(u"changed"_s));
    }
    QCOMPARE(map.PJtoDev(PointD()), QPointF(110, 100));
}

void MapToolsTest::zoomsIn_data()
{
    QTest::addColumn<QString>("gesture");
    QTest::addColumn<int>("level"); // from 1
    QTest::newRow("click") << u"p120,80 r120,80"_s << 2;
    QTest::newRow("half") << u"p20,20 r119,119"_s << 2;
    QTest::newRow("quarter") << u"p20,20 r68,60"_s << 3;
    QTest::newRow("backwards") << u"p68,60 r20,20"_s << 3;
    QTest::newRow("very small") << u"p20,20 r24,21"_s << 5;
}

void MapToolsTest::zoomsIn()
{
    QFETCH(const QString, gesture);
    QFETCH(const int, level);
    ToolMap map;
    map.SetLevelCount(5);
    map.SetTool(TOOL_ZOOM_IN);
    map.mouse(gesture);
    QCOMPARE(map.GetCurLevel(), level);
    if (level == 2 && gesture.startsWith(u"p120"))
        QCOMPARE(map.PJtoDev(PointD(20, 20)), QPointF(100, 100));
}

void MapToolsTest::selects()
{
    ToolMap map;
    const auto addLayer = [&](std::initializer_list<PointD> places) {
        auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s));
        for (const PointD& place : places) {
            CGeoPoint point(place);
            layer->AddFeature(point);
        }
        return layer;
    };
    const CGeoVectLayer &lower = *addLayer({{0, 0}, {50, 0}}), &upper = *addLayer({{0, 0}, {-50, 0}});
    const auto selected = [&] { return std::pair(lower.GetSelectFeatureIds(), upper.GetSelectFeatureIds()); };
    using Selected = std::pair<std::set<int>, std::set<int>>;
    map.SetTool(TOOL_SELECT);
    map.mouse(u"p100,100 r100,100"_s);
    QCOMPARE(selected(), Selected({}, {1}));
    map.modifiers = Qt::ShiftModifier;
    map.mouse(u"p50,100 r50,100 p150,100 r150,100"_s); // only in the layer where something is selected
    QCOMPARE(selected(), Selected({}, {1, 2}));
    map.mouse(u"p100,100 r100,100"_s);
    QCOMPARE(selected(), Selected({}, {2}));
    map.modifiers = {};
    map.heard.clear();
    map.mouse(u"d50,100 d150,100"_s);
    QCOMPARE(map.heard, QStringList(u"open 2"_s));
    map.mouse(u"p150,100 r150,100"_s);
    QCOMPARE(selected(), Selected({2}, {}));
    map.mouse(u"p100,150 r100,150"_s);
    QCOMPARE(selected(), Selected({}, {}));

    map.SetTool(TOOL_INFO_VIEW);
    map.heard.clear();
    map.mouse(u"p50,100 r50,100"_s);
    QCOMPARE(selected(), Selected({}, {2}));
    QCOMPARE(map.heard, QStringList(u"open 2"_s));
}

void MapToolsTest::selectsAreas_data()
{
    QTest::addColumn<ToolType>("tool");
    QTest::addColumn<QString>("gesture");
    QTest::addColumn<std::set<int>>("expected"); // points at 60, 100 and 140
    QTest::newRow("rectangle") << TOOL_RECT_SELECT << u"p110,110 m50,90 r50,90"_s << std::set{1, 2};
    QTest::newRow("click") << TOOL_RECT_SELECT << u"p101,101 r101,101"_s << std::set{2};
    QTest::newRow("circle") << TOOL_CIRCLE_SELECT << u"p120,100 m145,100 r145,100"_s << std::set{2, 3};
    QTest::newRow("beside the circle")
        << TOOL_CIRCLE_SELECT << u"p120,100 m120,110 r120,110"_s << std::set<int>();
    QTest::newRow("polygon") << TOOL_POLY_SELECT << u"p40,50 r40,50 p110,50 r110,50 p60,150 r60,150 d60,150"_s
                             << std::set{1};
    QTest::newRow("no polygon") << TOOL_POLY_SELECT << u"p50,50 r50,50 p110,150 r110,150 d110,150"_s
                                << std::set<int>();
}

void MapToolsTest::selectsAreas()
{
    QFETCH(const ToolType, tool);
    QFETCH(const QString, gesture);
    QFETCH(const std::set<int>, expected);
    ToolMap map;
    auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s));
    for (const double x : {-40, 0, 40}) {
        CGeoPoint point({x, 0});
        layer->AddFeature(point);
    }
    map.SetTool(tool);
    map.mouse(gesture);
    QCOMPARE(layer->GetSelectFeatureIds(), expected);
    map.modifiers = Qt::ShiftModifier;
    map.SetTool(TOOL_RECT_SELECT);
    map.mouse(u"p140,100 r140,100"_s);
    std::set<int> more = expected;
    more.insert(3);
    QCOMPARE(layer->GetSelectFeatureIds(), more);
}

void MapToolsTest::dragsWhatIsSelected()
{
    ToolMap map;
    auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s));
    for (const double x : {0, 40}) {
        CGeoPoint point({x, 0});
        layer->AddFeature(point);
        layer->SelectFeature(point.GetGraphID());
    }
    map.GetGeoLayerList()->SetCurLayerId(layer->GetLayerID());
    map.SetTool(TOOL_SELECT);
    const auto at = [&](int id) { return layer->SearchByFsId(id).GetNext()->GetEnvelope().GetCenterPoint(); };
    const auto drag = [&](const QString& end) {
        map.mouse(u"p100,100"_s);
        map.Pass(400);
        map.mouse(end);
    };

    map.mouse(u"p100,100 m110,120 r110,120"_s); // too short a press
    QCOMPARE(at(1), PointD(0, 0));
    const QImage before = map.Paint();
    drag(u"m110,120"_s);
    QVERIFY(map.captured && map.Paint() != before);
    map.mouse(u"r110,120"_s);
    QVERIFY(!map.captured);
    QCOMPARE(at(1), PointD(10, -20));
    QCOMPARE(at(2), PointD(50, -20));

    // Undo gives the next drag up first.
    map.mouse(u"p110,120"_s);
    map.Pass(400);
    QVERIFY(map.GetUnReManager().Undo());
    map.mouse(u"m150,150 r150,150"_s);
    QCOMPARE(at(1), PointD(0, 0));
    QCOMPARE(at(2), PointD(40, 0));

    for (bool* flag : {&layer->drag, &layer->editable}) {
        *flag = false;
        drag(u"m110,120 r110,120"_s);
        QCOMPARE(at(1), PointD(0, 0));
        *flag = true;
    }
}

void MapToolsTest::createsFeatures()
{
    ToolMap map;
    map.SetProject(CProjection::CreateProjection(900913)->GetDefinition());
    auto* layer = map.GetGeoLayerList()->AddLayer(
        CGeoVectLayer::CreateMemLayer(map, u"layer"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    map.GetGeoLayerList()->SetCurLayerId(layer->GetLayerID());
    map.symbolStyle.LineWidth = 7;
    const auto draw = [&](ToolType tool, const QString& gesture) {
        map.SetTool(tool);
        map.mouse(gesture);
        return layer->GetDataProvider()->GetFeatureCount();
    };
    QCOMPARE(draw(TOOL_CREATE_POINT, u"p150,50 r150,50"_s), 1);
    QCOMPARE(draw(TOOL_CREATE_POLYLINE, u"p50,50 r50,50 d50,50"_s), 1); // one point is no line
    QCOMPARE(draw(TOOL_CREATE_POLYLINE, u"p50,50 r50,50 p60,50 r60,50 d60,50"_s), 2);
    QCOMPARE(draw(TOOL_CREATE_POLYGON, u"p50,50 r50,50 p60,50 r60,50 p60,90 r60,90 d60,90"_s), 3);
    layer->editable = false;
    QCOMPARE(draw(TOOL_CREATE_POINT, u"p150,50 r150,50"_s), 3);

    CGeoDataSets rows = layer->SearchByFsId(1);
    const CFeature* point = rows.GetNext();
    QCOMPARE(point->symbolStyle.LineWidth, 7.f);
    const PointD place = point->GetEnvelope().GetCenterPoint(); // 50 metres from 0, 0
    QVERIFY(place.x > 4e-4 && place.x < 5e-4 && place.y > 4e-4 && place.y < 5e-4);
    for (int left = 2; left >= 0; --left) {
        QVERIFY(map.GetUnReManager().Undo());
        QCOMPARE(layer->GetDataProvider()->GetFeatureCount(), left);
    }
}

void MapToolsTest::measures()
{
    ToolMap map;
    map.SetTool(TOOL_DISTANCE);
    const auto& distance = static_cast<const CGeoDistance&>(*map.GetCurToolObject());
    map.mouse(u"p50,100 r50,100 p50,140 r50,140 p80,140 r80,140"_s);
    QCOMPARE(distance.GetLength(), 70.);
    map.OnRButtonDown({{80, 140}, Qt::RightButton, {}});
    QCOMPARE(distance.GetLength(), 40.);
    map.mouse(u"p50,140 r50,140 d50,140 r50,140"_s);
    QCOMPARE(distance.GetLength(), 0.); // a new one begins

    map.SetProject(CProjection::CreateProjection(900913)->GetDefinition());
    map.mouse(u"p50,100 r50,100 p150,100 r150,100"_s);
    QVERIFY(std::abs(distance.GetLength() - 100) < 1);

    map.SetTool(TOOL_POLY_AREA);
    const auto& area = static_cast<const CGeoPolyArea&>(*map.GetCurToolObject());
    map.mouse(u"p50,100 r50,100 p150,100 r150,100 p150,50 r150,50"_s);
    QVERIFY(std::abs(area.GetArea() - 2500) < 50);
}

/// The map gets another coordinate system while somebody draws, drags or measures.
void MapToolsTest::anotherSystemMeanwhile()
{
    ToolMap map;
    CGeoVectLayer* layer =
        map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"layer"_s, systemOf(4326)));
    map.GetGeoLayerList()->SetCurLayerId(layer->GetLayerID());
    const auto change = [&](int code) {
        const PointD center = map.PJtoBL(map.GetScreenCenter());
        map.SetProject(systemOf(code));
        map.SetLevelScale(1, code == 4326 ? 100 : 1e-3);
        map.ShowLevelInBL(1, center);
    };
    change(4326);
    map.ShowLevelInBL(1, {113, 23});

    const auto under = [&](int x, int y) { return layer->Dev2Ds(QPointF(x, y)); };
    const PointD first = under(60, 60);
    map.SetTool(TOOL_CREATE_POLYLINE);
    map.mouse(u"p60,60 r60,60"_s);
    map.SetTool(TOOL_PAN); // and back
    change(900913);
    map.GetCurToolObject()->CGeoTools::Cancel();
    QCOMPARE(map.GetCurTool(), TOOL_CREATE_POLYLINE);
    const PointD second = under(140, 140);
    map.mouse(u"p140,140 r140,140 d140,140"_s);
    CGeoDataSets rows = layer->SearchAllFeature();
    const auto* line = dynamic_cast<const CGeoPolyLine*>(rows.GetNext());
    QVERIFY(line && line->GetCoordPairs().getAt(0).Distance(first) < 1e-9);
    QVERIFY(line->GetCoordPairs().getAt(1).Distance(second) < 1e-9);

    map.ShowLevelInBL(1, first);
    map.SetTool(TOOL_SELECT);
    map.mouse(u"p100,100"_s);
    map.Pass(400);
    map.Paint();
    change(4326);
    const PointD end = under(150, 100);
    map.Paint();
    map.mouse(u"m150,100 r150,100"_s);
    rows = layer->SearchAllFeature();
    line = dynamic_cast<const CGeoPolyLine*>(rows.GetNext());
    QVERIFY(line && line->GetCoordPairs().getAt(0).Distance(end) < 1e-2);

    // What can't be shown in the new one is given up: a web map ends at 85 degrees.
    for (const auto& [latitude, next] : {std::pair(23., QString()), {89.5, systemOf(900913)}}) {
        change(4326);
        map.ShowLevelInBL(1, {113, latitude});
        map.SetTool(TOOL_DISTANCE);
        map.mouse(u"p100,100 r100,100"_s);
        QCOMPARE(map.GetCurToolObject()->GetPoints().size(), 1u);
        map.SetProject(next);
        QVERIFY(map.GetCurToolObject()->GetPoints().empty());
    }
}

/// On the map's own layer, when the map gets another coordinate system; also when a step from before is taken
/// back.
void MapToolsTest::drawingsStayOnTheGround()
{
    const PointD town(113, 30), east(113.5, 30);
    ToolMap map;
    map.SetProject(systemOf(4326));
    map.SetLevelScale(1, 100);
    map.ShowLevelInBL(1, town);
    map.SetTool(TOOL_CREATE_POINT);
    map.mouse(u"p100,100 r100,100"_s);
    map.SetTool(TOOL_SELECT);
    map.mouse(u"p100,100"_s);
    map.Pass(400);
    map.mouse(u"m150,100 r150,100"_s);

    auto* drawings =
        static_cast<CGeoVectLayer*>(map.GetGeoLayerList()->GetLayerByID(CGeoLayerList::decorationId));
    const auto distanceFrom = [&](const PointD& place) {
        CGeoDataSets rows = drawings->SearchAllFeature();
        return map.PJtoBL(drawings->Ds2PJ(rows.GetNext()->GetEnvelope().GetCenterPoint())).Distance(place);
    };
    QVERIFY(distanceFrom(east) < 1e-9);
    map.SetProject({}); // between two documents
    map.SetProject(systemOf(900913));
    QVERIFY(distanceFrom(east) < 1e-9);
    QVERIFY(map.GetUnReManager().Undo());
    QVERIFY(distanceFrom(town) < 1e-9);

    // Once they are gone, hosts draw in the coordinates of the next system.
    drawings->GetDataProvider()->RemoveAll();
    map.GetUnReManager().Clear();
    map.SetProject({});
    map.SetProject(systemOf(900913));
    CGeoPoint mark(map.BLtoPJ(east));
    QVERIFY(drawings->AddFeature(mark));
    QVERIFY(distanceFrom(east) < 1e-9);
}

void MapToolsTest::clicksMoveNothing_data()
{
    QTest::addColumn<ToolType>("tool");
    QTest::newRow("reshape") << TOOL_RESHAPE;
    QTest::newRow("select") << TOOL_SELECT;
}

/// Also when the map gets another coordinate system between press and release. What is selected when the tool
/// is chosen can be changed at once.
void MapToolsTest::clicksMoveNothing()
{
    QFETCH(const ToolType, tool);
    const PointD town(113, 30);
    ToolMap map;
    map.SetProject(systemOf(4326));
    map.SetLevelScale(1, 100);
    map.ShowLevelInBL(1, {town.x + 0.3, town.y + 0.2});
    auto* roads = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"x"_s, systemOf(4326)));
    map.GetGeoLayerList()->SetCurLayerId(roads->GetLayerID());
    CGeoPolyLine road(CCoordSequence({{town.x - 0.5, town.y - 0.5}, town, {town.x + 0.5, town.y - 0.5}}));
    roads->AddFeature(road);
    roads->SelectFeature(road.GetGraphID());
    map.FinishDrawing();
    const auto distance = [&] {
        CGeoDataSets rows = roads->SearchAllFeature();
        return static_cast<const CGeoPolyLine*>(rows.GetNext())->GetCoordPairs().getAt(1).Distance(town);
    };
    map.SetTool(tool);
    map.FinishDrawing();
    const auto drag = [&](int code, const QString& end) {
        map.mouse(u"m70,120 p70,120"_s);
        map.Pass(400);
        map.SetProject(systemOf(code));
        map.mouse(end);
        return distance();
    };
    QCOMPARE(drag(900913, u"r70,120"_s), 0.);
    map.SetProject(systemOf(4326));
    map.FinishDrawing();
    QVERIFY(std::abs(drag(4326, u"m100,120 r100,120"_s) - 0.3) < 1e-6);
}

QTEST_MAIN(MapToolsTest)
#include "tst_map_tools.moc"
