#include <limits>

#include "tests/mapengine/topology/shapes.h"
#include "tests/testing/test.h"

class OverlayTest : public Test
{
    Q_OBJECT

private slots:
    void results_data();
    void results();
    void dispositions_data();
    void dispositions();
    void resultTypes_data();
    void resultTypes();
    void brokenCoordinatesAreAnError_data();
    void brokenCoordinatesAreAnError();
};

namespace {
const std::string square = "polygon 0 0, 10 0, 10 10, 0 10";
const std::string frame = square + "; hole 2 2, 8 2, 8 8, 2 8";
constexpr double nan = std::numeric_limits<double>::quiet_NaN(),
                 infinity = std::numeric_limits<double>::infinity();

TopoResult overlay(const std::string& first, const std::string& second, COverlayOp::OpCode op)
{
    const CGeometryGraph a = Shape(first).graph(), b = Shape(second).graph();
    return COverlayOp(a, b).getOpResult(op);
}
} // namespace

void OverlayTest::results_data()
{
    QTest::addColumn<std::string>("first");
    QTest::addColumn<std::string>("second");
    QTest::addColumn<COverlayOp::OpCode>("op");
    QTest::addColumn<std::string>("result");
    const auto both = COverlayOp::Intersection, either = COverlayOp::Union, first = COverlayOp::Difference,
               oneOf = COverlayOp::SymmetricDifference;

    const std::string shifted = "polygon 5 5, 15 5, 15 15, 5 15";
    QTest::newRow("common square") << square << shifted << both
                                   << std::string("polygon 5 5, 5 10, 10 10, 10 5");
    QTest::newRow("union of squares")
        << square << shifted << either
        << std::string("polygon 0 0, 0 10, 5 10, 5 15, 15 15, 15 5, 10 5, 10 0");
    QTest::newRow("either square alone")
        << square << shifted << oneOf
        << std::string(
               "polygon 0 0, 0 10, 5 10, 5 5, 10 5, 10 0; polygon 5 10, 5 15, 15 15, 15 5, 10 5, 10 10");
    QTest::newRow("what is cut out") << square << std::string("polygon 3 3, 3 4, 4 4") << first
                                     << std::string("polygon 0 0, 0 10, 10 10, 10 0; hole 3 3, 4 4, 3 4");

    // Touching shapes have lines and points in common.
    QTest::newRow("common side") << square << std::string("polygon 10 2, 20 2, 20 8, 10 8") << both
                                 << std::string("line 10 2, 10 8");
    QTest::newRow("common corner") << square << std::string("polygon 10 10, 20 10, 20 20") << both
                                   << std::string("point 10 10");
    QTest::newRow("neighbours grow together")
        << square << std::string("polygon 10 0, 20 0, 20 10, 10 10") << either
        << std::string("polygon 0 0, 0 10, 10 10, 20 10, 20 0, 10 0");
    QTest::newRow("nothing left") << square << square << first << std::string();

    const std::string road = "line -5 5, 5 5, 5 15";
    QTest::newRow("road inside") << square << road << both << std::string("line 0 5, 5 5, 5 10");
    QTest::newRow("road outside") << road << square << first
                                  << std::string("line -5 5, 0 5; line 5 10, 5 15");
    QTest::newRow("square and road") << square << road << either
                                     << std::string(
                                            "polygon 0 0, 0 5, 0 10, 5 10, 10 10, 10 0; line -5 5, 0 5; "
                                            "line 5 10, 5 15");
    QTest::newRow("a line keeps its direction")
        << std::string("line 9 1, 5 1, -5 1") << square << first << std::string("line 0 1, -5 1");
    QTest::newRow("a line without a point is whole")
        << std::string("line 0 0, 4 0, 9 9") << std::string("point 4 0") << first
        << std::string("line 0 0, 4 0, 9 9");

    // Parts of one shape may border on each other, overlap and lie in each other's holes.
    QTest::newRow("bordering parts") << std::string(
                                            "polygon 0 0, 5 0, 5 10, 0 10; polygon 5 0, 10 0, 10 10, 5 10")
                                     << std::string("polygon 2 2, 8 2, 8 8, 2 8") << both
                                     << std::string("polygon 2 2, 2 8, 5 8, 8 8, 8 2, 5 2");
    QTest::newRow("island in a hole")
        << (frame + "; polygon 4 4, 6 4, 6 6, 4 6") << std::string("polygon 5 -1, 11 -1, 11 11, 5 11")
        << first
        << std::string("polygon 0 0, 0 10, 5 10, 5 8, 2 8, 2 2, 5 2, 5 0; polygon 4 4, 4 6, 5 6, 5 4");
    QTest::newRow("island that touches the hole from inside")
        << frame << std::string("polygon 2 2, 5 2, 5 5; polygon 20 20, 21 20, 21 21") << either
        << std::string("polygon 0 0, 0 10, 10 10, 10 0; hole 2 2, 5 5, 5 2, 8 2, 8 8, 2 8; polygon 20 20, 21 "
                       "21, 21 20");
    QTest::newRow("mixed parts are kept")
        << (square + "; line 20 0, 30 0; point 40 40")
        << std::string("polygon 5 5, 5 15, 15 15, 15 5; point 25 0; point 5 5") << either
        << std::string(
               "polygon 0 0, 0 10, 5 10, 5 15, 15 15, 15 5, 10 5, 10 0; line 20 0, 25 0, 30 0; point 40 40");
    QTest::newRow("rings that touch in a corner stay two")
        << std::string("polygon 0 0, 4 0, 4 4, 0 4") << std::string("polygon 4 4, 8 4, 8 8, 4 8") << either
        << std::string("polygon 0 0, 0 4, 4 4, 4 0; polygon 4 4, 4 8, 8 8, 8 4");
    QTest::newRow("two frames") << frame << std::string("polygon 5 -5, 5 15, 7 15, 7 -5") << oneOf
                                << std::string("polygon 0 0, 0 10, 5 10, 5 8, 2 8, 2 2, 5 2, 5 0; polygon 5 "
                                               "-5, 5 0, 7 0, 7 -5; polygon 5 2, 5 8, "
                                               "7 8, 7 2; polygon 5 10, 5 15, 7 15, 7 10; polygon 7 0, 7 2, "
                                               "8 2, 8 8, 7 8, 7 10, 10 10, 10 0");

    // Metres in the millions; the borders cross at no round number.
    QTest::newRow("far from the origin")
        << std::string("polygon 12000000 2000000, 12000003 2000000, 12000003 2000001")
        << std::string("polygon 12000001 2000000, 12000002 2000000, 12000002 2000001, 12000001 2000001")
        << both
        << std::string("polygon 12000001 2000000, 12000001 2000000.3333333333, 12000002 2000000.6666666667, "
                       "12000002 2000000");
}

void OverlayTest::results()
{
    QFETCH(std::string, first);
    QFETCH(std::string, second);
    QFETCH(COverlayOp::OpCode, op);
    QFETCH(std::string, result);
    const TopoResult computed = overlay(first, second, op);
    QCOMPARE(computed.error, std::string());
    QCOMPARE(computed.disposition, TopoResult::Computed);
    QCOMPARE(Shape(computed.geometry.get()).text(), Shape(result).text());
}

void OverlayTest::dispositions_data()
{
    QTest::addColumn<std::string>("first");
    QTest::addColumn<std::string>("second");
    QTest::addColumn<TopoResult::Disposition>("disposition");
    const std::string inner = "polygon 4 4, 6 4, 6 6, 4 6";
    QTest::newRow("apart") << square << std::string("line 20 0, 20 5") << TopoResult::Disjoint;
    QTest::newRow("in the hole") << frame << inner << TopoResult::Disjoint;
    QTest::newRow("around") << square << inner << TopoResult::FirstContainsSecond;
    QTest::newRow("within") << std::string("line 1 1, 2 9") << square << TopoResult::SecondContainsFirst;

    // Only what is true of every part counts.
    QTest::newRow("one part outside") << square << (inner + "; point 20 20") << TopoResult::Computed;
    QTest::newRow("a hole inside the other")
        << std::string(square + "; hole 4.5 4.5, 5 5, 4.5 5") << inner << TopoResult::Computed;
    QTest::newRow("only touching") << square << std::string("point 10 5") << TopoResult::Computed;
}

void OverlayTest::dispositions()
{
    QFETCH(std::string, first);
    QFETCH(std::string, second);
    QFETCH(TopoResult::Disposition, disposition);
    for (const auto op : {COverlayOp::Intersection, COverlayOp::Union}) {
        const TopoResult result = overlay(first, second, op);
        QCOMPARE(result.disposition, disposition);
        QCOMPARE(result.geometry == nullptr, disposition != TopoResult::Computed);
    }
    QCOMPARE(overlay(first, second, COverlayOp::SymmetricDifference).disposition, TopoResult::Computed);
}

void OverlayTest::resultTypes_data()
{
    QTest::addColumn<std::string>("shape");
    QTest::addColumn<CTopoGeometry::Type>("type");
    QTest::newRow("point") << std::string("point 1 1") << CTopoGeometry::Point;
    QTest::newRow("line") << std::string("line 1 1, 2 2") << CTopoGeometry::LineString;
    QTest::newRow("polygon") << square << CTopoGeometry::Polygon;
    QTest::newRow("points") << std::string("point 1 1; point 2 2") << CTopoGeometry::MultiPoint;
    QTest::newRow("lines") << std::string("line 1 1, 2 2; line 3 3, 4 4") << CTopoGeometry::MultiLineString;
    QTest::newRow("polygons") << (square + "; polygon 20 0, 30 0, 30 9") << CTopoGeometry::MultiPolygon;
    QTest::newRow("mixed") << (square + "; point 20 20") << CTopoGeometry::Collection;
}

void OverlayTest::resultTypes()
{
    QFETCH(std::string, shape);
    const TopoResult result = overlay(shape, "point 99 99", COverlayOp::Difference);
    QVERIFY(result.geometry);
    QTEST(result.geometry->getGeoType(), "type");
}

void OverlayTest::brokenCoordinatesAreAnError_data()
{
    QTest::addColumn<double>("value");
    QTest::newRow("no number") << std::numeric_limits<double>::quiet_NaN();
    QTest::newRow("infinite") << std::numeric_limits<double>::infinity();
    QTest::newRow("too large") << -1e300;
}

void OverlayTest::brokenCoordinatesAreAnError()
{
    QFETCH(double, value);
    Shape broken(square);
    broken.polygons[0].exterior.setAt({value, 0}, 1);
    const CGeometryGraph good = Shape(square).graph(), bad = broken.graph();
    for (const auto op : {COverlayOp::Intersection, COverlayOp::Union, COverlayOp::Difference}) {
        const TopoResult result = COverlayOp(good, bad).getOpResult(op);
        QVERIFY(!result.error.empty());
        QVERIFY(!result.geometry);
    }
}

QTEST_APPLESS_MAIN(OverlayTest)
#include "tst_overlay.moc"
