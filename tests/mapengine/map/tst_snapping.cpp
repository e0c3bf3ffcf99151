// The mouse hits what is drawn exactly.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/map/editing/snap_manager.h"
#include "tests/mapengine/map/tool_map.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

/// A map whose line tool snaps to a layer.
class SnapMap : public ToolMap
{
public:
    explicit SnapMap(int modes)
    {
        layer = GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(*this, u"layer"_s));
        layer->snap = true;
        CSnapManager& snapping = GetSnapManager();
        snapping.RegSnapTool(TOOL_CREATE_POLYLINE);
        snapping.EnableSnap(modes, true);
        snapping.ShutSnap(false);
        SetTool(TOOL_CREATE_POLYLINE);
    }

    int line(std::vector<PointD> points)
    {
        CGeoPolyLine feature{CCoordSequence(std::move(points))};
        layer->AddFeature(feature);
        redraw();
        return feature.GetGraphID();
    }
    void redraw()
    {
        RedrawMap();
        FinishDrawing();
    }
    PointD at(const QString& gesture)
    {
        mouse(gesture);
        return GetCoordProvider().GetCoord();
    }

    CGeoVectLayer* layer;
};

} // namespace

class SnappingTest : public Test
{
    Q_OBJECT

private slots:
    void catches_data();
    void catches();
    void offOrOtherTools();
    void holdsThePointer();
    void letsGo();
    void linesThroughPoints();
    void cornersOfOtherSystems();
    void reshapes();
};

void SnappingTest::catches_data()
{
    QTest::addColumn<int>("modes");
    QTest::addColumn<QString>("gesture");
    QTest::addColumn<PointD>("expected");
    // Pixel (100, 100) is (0, 0). Two lines cross at (20, 0).
    const int all = SNAP_VERTEX | SNAP_MIDPOINT | SNAP_INTERSECTION | SNAP_PERPENDICULAR | SNAP_NEAREST;
    QTest::newRow("corner") << all << u"m58,106"_s << PointD(-40, 0);
    QTest::newRow("too far from it") << int(SNAP_VERTEX) << u"m51,100"_s << PointD(-49, 0);
    QTest::newRow("middle") << int(SNAP_MIDPOINT) << u"m104,103"_s << PointD(0, 0);
    QTest::newRow("crossing") << all << u"m122,103"_s << PointD(20, 0);
    QTest::newRow("nearest on an edge") << all << u"m85,104"_s << PointD(-15, 0);
    QTest::newRow("a farther corner before a nearer edge") << all << u"m66,101"_s << PointD(-40, 0);
    QTest::newRow("foot of a perpendicular")
        << int(SNAP_PERPENDICULAR) << u"p80,50 r80,50 m84,103"_s << PointD(-20, 0);
    QTest::newRow("no perpendicular without a point")
        << int(SNAP_PERPENDICULAR) << u"m84,103"_s << PointD(-16, -3);
}

void SnappingTest::catches()
{
    QFETCH(const int, modes);
    QFETCH(const QString, gesture);
    QFETCH(const PointD, expected);
    SnapMap map(modes);
    map.line({{-40, 0}, {40, 0}});
    map.line({{20, 50}, {20, -30}});
    QCOMPARE(map.at(gesture), expected);
}

void SnappingTest::offOrOtherTools()
{
    SnapMap map(SNAP_VERTEX);
    map.line({{-40, 0}, {40, 0}});
    map.SetTool(TOOL_CREATE_POINT);
    QCOMPARE(map.at(u"m58,103"_s), PointD(-42, -3));
    map.SetTool(TOOL_CREATE_POLYLINE);
    map.layer->snap = false;
    map.redraw();
    QCOMPARE(map.at(u"m58,103"_s), PointD(-42, -3));
    map.layer->snap = true;
    map.GetSnapManager().ShutSnap(true);
    QCOMPARE(map.at(u"m58,103"_s), PointD(-42, -3));
}

void SnappingTest::holdsThePointer()
{
    SnapMap map(SNAP_VERTEX);
    map.line({{-40, 0}, {40, 0}});
    const QImage before = map.Paint();
    map.mouse(u"m58,103"_s);
    QCOMPARE(map.pointer, QPoint(60, 100));
    QVERIFY(map.Paint() != before); // a mark shows it
    for (int i = 0; i < 11; ++i) {
        map.mouse(u"m62,101"_s);
        QCOMPARE(map.pointer, QPoint(60, 100));
    }
    map.mouse(u"m62,101"_s);
    QCOMPARE(map.pointer, QPoint(70, 100)); // clear of it
    QCOMPARE(map.at(u"m70,100"_s), PointD(-30, 0));

    map.mouse(u"m58,103"_s);
    QCOMPARE(map.at(u"m120,130"_s), PointD(20, -30)); // a quick movement stays where it went

    map.pointerMoves = false;
    QCOMPARE(map.at(u"m58,103"_s), PointD(-40, 0));
    QCOMPARE(map.at(u"m69,103"_s), PointD(-40, 0));
    QCOMPARE(map.at(u"m70,103"_s), PointD(-30, -3));
}

void SnappingTest::letsGo()
{
    SnapMap map(SNAP_VERTEX);
    map.pointerMoves = false;
    const int id = map.line({{-40, 0}, {40, 0}});
    QCOMPARE(map.at(u"m58,103"_s), PointD(-40, 0));
    map.OffsetMap(30, 0); // under the resting mouse
    QCOMPARE(map.GetCoordProvider().GetCoord(), PointD(-72, -3));
    map.OffsetMap(-30, 0);
    QCOMPARE(map.at(u"m58,103"_s), PointD(-40, 0));
    map.layer->DeleteFeature(id);
    map.redraw();
    QCOMPARE(map.GetCoordProvider().GetCoord(), PointD(-42, -3));

    CGeoPoint point({-40, 0});
    map.layer->AddFeature(point);
    map.redraw();
    map.mouse(u"m10,190"_s);
    QCOMPARE(map.at(u"m58,103"_s), PointD(-40, 0));
    map.redraw();
    QCOMPARE(map.GetCoordProvider().GetCoord(), PointD(-40, 0));
    map.layer->DeleteFeature(point.GetGraphID());
    map.redraw();
    QCOMPARE(map.GetCoordProvider().GetCoord(), PointD(-42, -3));
}

void SnappingTest::linesThroughPoints()
{
    SnapMap map(SNAP_VERTEX | SNAP_TRACKING | SNAP_INTERSECTION);
    map.line({{-40, 0}, {-60, 0}});
    map.line({{30, 50}, {30, 70}});
    const auto rest = [&map](const QString& at) {
        map.mouse(at);
        map.Pass(600);
        map.mouse(u"m10,190"_s);
    };
    rest(u"m61,101"_s);
    QCOMPARE(map.at(u"m150,103"_s), PointD(50, 0)); // level with the corner
    map.mouse(u"m10,190"_s);
    rest(u"m131,51"_s);
    QCOMPARE(map.at(u"m133,104"_s), PointD(30, 0)); // where the lines through both cross
    map.mouse(u"m10,190"_s);
    map.mouse(u"m61,101 m10,190"_s); // touched again, it is forgotten at once
    QCOMPARE(map.at(u"m150,103"_s), PointD(50, -3));
}

void SnappingTest::cornersOfOtherSystems()
{
    SnapMap map(SNAP_VERTEX | SNAP_MIDPOINT);
    map.SetProject(CProjection::CreateProjection(900913)->GetDefinition());
    CGeoVectLayer* degrees = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(
        map, u"degrees"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    degrees->snap = true;
    const std::vector<PointD> corners = {{0.1, 0.1}, {0.30000000000000004, 0.1}, {0.2, 0.7}, {0.1, 0.1}};
    CGeoPolygon old{CCoordSequence(corners)};
    degrees->AddFeature(old);
    map.GetGeoLayerList()->SetCurLayerId(degrees->GetLayerID());
    map.ShowBound(map.GetMapBound());
    map.SetGeoMapScale(map.GetGeoMapScale() * 1.7, 3);
    map.CenterMap(degrees->Ds2PJ(PointD(0.2, 0.4)));
    map.redraw();

    // Drawn from corner to corner, over the middle of an edge.
    const PointD middle(0.2, 0.1);
    for (const PointD& corner : {corners[0], corners[2], corners[1], middle}) {
        const QPoint pixel = degrees->Ds2Dev(corner).toPoint() + QPoint(2, 1);
        map.mouse(u"m%1,%2"_s.arg(pixel.x()).arg(pixel.y()));
        map.mouse(u"p%1,%2 r%1,%2"_s.arg(map.pointer.x()).arg(map.pointer.y()));
    }
    map.mouse(u"d%1,%2"_s.arg(map.pointer.x()).arg(map.pointer.y()));
    CGeoDataSets rows = degrees->SearchByFsId(2);
    const auto* drawn = dynamic_cast<const CGeoPolyLine*>(rows.GetNext());
    QVERIFY(drawn);
    const CCoordSequence& points = drawn->GetCoordPairs();
    QCOMPARE(points.getSize(), 4);
    QCOMPARE(points.getAt(0), corners[0]); // to the last bit
    QCOMPARE(points.getAt(1), corners[2]);
    QCOMPARE(points.getAt(2), corners[1]);
    QCOMPARE(points.getAt(3).y, 0.1); // on the edge
    QVERIFY(std::abs(points.getAt(3).x - 0.2) < 1e-9);
}

void SnappingTest::reshapes()
{
    SnapMap map(SNAP_VERTEX);
    const int id = map.line({{-40, 0}, {0, 20}, {40, 0}});
    map.GetSnapManager().RegSnapTool(TOOL_RESHAPE);
    map.SetTool(TOOL_RESHAPE);
    const auto corner = [&](int index) {
        CGeoDataSets rows = map.layer->SearchByFsId(id);
        return static_cast<const CGeoPolyLine*>(rows.GetNext())->GetCoordPairs().getAt(index);
    };
    map.mouse(u"p80,90 r80,90"_s); // selects
    QCOMPARE(map.layer->GetSelectFeatureIds(), std::set{id});
    map.FinishDrawing();
    map.mouse(u"m102,81"_s);
    QCOMPARE(map.pointer, QPoint(100, 80));
    const QImage before = map.Paint();
    map.mouse(u"p100,80 m110,60"_s);
    QVERIFY(map.Paint() != before);
    map.mouse(u"r110,60"_s);
    QCOMPARE(corner(1), PointD(10, 40));
    QVERIFY(!map.captured);
    QVERIFY(map.GetUnReManager().Undo());
    map.redraw();
    QCOMPARE(corner(1), PointD(0, 20));

    // What has changed meanwhile is not written back.
    map.mouse(u"m101,81 p100,80 m110,60"_s);
    CGeoPolyLine other{CCoordSequence({{-40, 0}, {5, 5}, {40, 0}})};
    other.SetGraphID(id);
    map.layer->UpdateFeature(other);
    map.mouse(u"r110,60"_s);
    QCOMPARE(corner(1), PointD(5, 5));

    map.layer->editable = false;
    map.redraw();
    map.mouse(u"m106,96 p105,95 m120,60 r120,60"_s);
    QCOMPARE(corner(1), PointD(5, 5));
}

QTEST_MAIN(SnappingTest)
#include "tst_snapping.moc"
