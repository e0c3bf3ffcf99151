#include "mapengine/topology/relate_op.h"
#include "mapengine/topology/topo_algorithms.h"
#include "tests/mapengine/topology/shapes.h"
#include "tests/testing/test.h"

class RelateTest : public Test
{
    Q_OBJECT

private slots:
    void relations_data();
    void relations();
    void closestPoints_data();
    void closestPoints();
    void brokenCoordinatesCannotBeJudged();
    void hitTests();
};

namespace {
const std::string square = "polygon 0 0, 10 0, 10 10, 0 10";
const std::string frame = square + "; hole 2 2, 8 2, 8 8, 2 8";
} // namespace

void RelateTest::relations_data()
{
    QTest::addColumn<std::string>("first");
    QTest::addColumn<std::string>("second");
    QTest::addColumn<std::string>("codes"); // those that hold
    const std::string apart = "2", touching = "3 7", within = "4 7", crossing = "7", around = "7 8",
                      equal = "4 7 8";

    QTest::newRow("point in a square") << square << std::string("point 5 5") << within;
    QTest::newRow("point at its edge") << square << std::string("point 0 5") << std::string("3 4 7");
    QTest::newRow("point in a hole") << frame << std::string("point 5 5") << apart;
    QTest::newRow("equal points") << std::string("point 1 1") << std::string("point 1 1") << equal;
    QTest::newRow("neighbours") << square << std::string("polygon 10 2, 10 8, 20 8") << touching;
    QTest::newRow("neighbours, rings reversed") << std::string("polygon 0 0, 0 10, 10 10, 10 0")
                                                << std::string("polygon 10 2, 20 8, 10 8") << touching;
    QTest::newRow("small in large") << square << std::string("polygon 4 4, 6 4, 6 6") << within;
    QTest::newRow("large around small") << std::string("polygon 4 4, 6 4, 6 6") << square << around;
    QTest::newRow("overlapping") << square << std::string("polygon 5 5, 15 5, 15 15") << crossing;
    QTest::newRow("filling the hole") << frame << std::string("polygon 2 2, 8 2, 8 8, 2 8") << touching;
    QTest::newRow("over the hole") << frame << std::string("polygon 1 1, 9 1, 9 9, 1 9") << crossing;

    QTest::newRow("crossing lines") << std::string("line 0 0, 4 4") << std::string("line 0 4, 4 0")
                                    << crossing;
    QTest::newRow("end to end") << std::string("line 0 0, 4 4") << std::string("line 4 4, 9 4") << touching;
    QTest::newRow("bent line and itself")
        << std::string("line 0 0, 4 4, 8 0") << std::string("line 8 0, 4 4, 0 0") << equal;
    QTest::newRow("line out of a square") << square << std::string("line 5 5, 15 5") << crossing;
    QTest::newRow("line up to a square") << square << std::string("line 15 5, 10 5") << touching;
    QTest::newRow("line along a side lies within") << square << std::string("line 10 2, 10 8") << within;
    QTest::newRow("line past the end of a side") << square << std::string("line 10 2, 10 18") << touching;

    // Every part counts, not only the first.
    QTest::newRow("second part inside") << square << std::string("point 20 20; point 5 5") << crossing;
    QTest::newRow("one part outside")
        << std::string("polygon 20 0, 30 0, 30 9; polygon 1 1, 2 1, 2 2") << square << crossing;
    QTest::newRow("across two bordering parts")
        << std::string("polygon 0 0, 5 0, 5 10, 0 10; polygon 5 0, 10 0, 10 10, 5 10")
        << std::string("polygon 2 2, 8 2, 8 8, 2 8") << within;
    QTest::newRow("a flat box selects what it crosses")
        << std::string("polygon 0 5, 9 5, 9 5, 0 5") << std::string("line 4 0, 4 9") << crossing;
}

void RelateTest::relations()
{
    QFETCH(std::string, first);
    QFETCH(std::string, second);
    const CGeometryGraph a = Shape(first).graph(), b = Shape(second).graph();
    std::string codes;
    for (int code = 0; code < 10; ++code) {
        if (CRelateOp(a, b).getResult(code).value())
            codes += (codes.empty() ? "" : " ") + std::to_string(code);
    }
    QTEST(codes, "codes");
}

void RelateTest::closestPoints_data()
{
    QTest::addColumn<std::string>("first");
    QTest::addColumn<std::string>("second");
    QTest::addColumn<std::string>("closest");
    QTest::newRow("squares side by side")
        << square << std::string("polygon 12 5, 20 0, 20 9") << std::string("point 10 5; point 12 5");
    QTest::newRow("foot on a line") << std::string("point 3 4; point 90 90") << std::string("line 0 0, 9 0")
                                    << std::string("point 3 4; point 3 0");
    QTest::newRow("two points") << std::string("point 0 0; point 5 0") << std::string("point 7 0; point 99 0")
                                << std::string("point 5 0; point 7 0");
    QTest::newRow("in a hole") << frame << std::string("point 5 7") << std::string("point 5 8; point 5 7");
    QTest::newRow("crossing") << std::string("line 0 0, 4 4") << std::string("line 0 4, 4 0")
                              << std::string();
    QTest::newRow("nothing to be near") << square << std::string() << std::string();
}

void RelateTest::closestPoints()
{
    QFETCH(std::string, first);
    QFETCH(std::string, second);
    const auto closest = getGeomClosetPoints(Shape(first).graph(), Shape(second).graph());
    Shape found;
    if (closest)
        found.points = {closest->first, closest->second};
    QTEST(found.text(), "closest");
}

void RelateTest::brokenCoordinatesCannotBeJudged()
{
    CGeometryGraph broken;
    broken.AddPoint({1, std::numeric_limits<double>::quiet_NaN()});
    const CGeometryGraph good = Shape(square).graph(), empty;
    for (const CGeometryGraph* other : {&good, &empty}) {
        for (const int code : {2, 3, 4, 7, 8}) {
            QVERIFY(!CRelateOp(*other, broken).getResult(code));
            QVERIFY(!CRelateOp(broken, *other).getResult(code));
        }
        QVERIFY(!getGeomClosetPoints(broken, *other));
    }
}

void RelateTest::hitTests()
{
    const CCoordSequence ring = Shape(square).polygons[0].exterior;
    const CCoordSequence line({{0, 0}, {4, 4}, {8, 4}});
    CCoordSequence closed = line;
    closed.Close();
    using Algorithms = CTopoAlgorithms;
    QCOMPARE(Algorithms::pointLocInRing({5, 5}, ring), Algorithms::Interior);
    QCOMPARE(Algorithms::pointLocInRing({10, 5}, ring), Algorithms::Boundary);
    QCOMPARE(Algorithms::pointLocInRing({5, 0}, ring), Algorithms::Boundary);
    QCOMPARE(Algorithms::pointLocInRing({11, 10}, ring), Algorithms::Exterior);
    QCOMPARE(Algorithms::pointLocInLineString({2, 2}, line), Algorithms::Interior);
    QCOMPARE(Algorithms::pointLocInLineString({8, 4}, line), Algorithms::Boundary);
    QCOMPARE(Algorithms::pointLocInLineString({8, 4}, closed), Algorithms::Interior);
    QCOMPARE(Algorithms::pointLocInLineString({9, 4}, line), Algorithms::Exterior);

    // What lies within 2^-52 counts as on the line, but 2^-52 itself does not.
    QCOMPARE(Algorithms::orientationIndex({0, 0}, {1, 0}, {0, 0x1p-53}), 0);
    QCOMPARE(Algorithms::orientationIndex({0, 0}, {1, 0}, {0, 0x1p-52}), 1);
    QCOMPARE(Algorithms::computeSegmentIntersection({0, 0}, {1, 1}, {5, 0}, {5, 1}),
             std::optional(PointD(5, 5)));
    QCOMPARE(Algorithms::computeSegmentIntersection({0, 0}, {1, 2}, {0, 3}, {1, 1}),
             std::optional(PointD(0.75, 1.5)));
    QVERIFY(!Algorithms::computeSegmentIntersection({0, 0}, {1, 0}, {5, 1}, {9, 1}));
}

QTEST_APPLESS_MAIN(RelateTest)
#include "tst_relate.moc"
