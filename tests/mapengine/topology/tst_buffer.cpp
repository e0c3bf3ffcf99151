/*
 * Checks CBufferOp on shapes that are turned into a graph, buffered and read back as a Shape.
 * Where corners stay sharp, the result is compared as exact text. Where arcs appear, the tests
 * look at the distance from the centre, at the number of polygons and holes, or at an area from a
 * formula, with a tolerance. Numbers that are not finite have to come back as an error.
 */
#include <cmath>

#include "mapengine/topology/buffer_op.h"
#include "tests/mapengine/topology/shapes.h"
#include "tests/testing/test.h"

class BufferTest : public Test
{
    Q_OBJECT

private slots:
    void pointBecomesACircle();
    void cornersWithoutArcs_data();
    void cornersWithoutArcs();
    void areas_data();
    void areas();
    void denseLinesAreBufferedInParts();
    void brokenNumbersAreAnError();
};

static const double pi = std::acos(-1.0);

void BufferTest::pointBecomesACircle()
{
    const TopoResult result = CBufferOp{.distance = 1}.Buffer(Shape("point 7 3").graph());
    QVERIFY(result.geometry);
    const Shape circle(result.geometry.get());
    QCOMPARE(circle.polygons.size(), size_t(1));
    // 120 steps around, 30 to each quarter, and the closing point.
    QCOMPARE(circle.polygons[0].exterior.getSize(), 121);
    for (const PointD& point : circle.polygons[0].exterior)
        QVERIFY(std::abs(point.Distance({7, 3}) - 1) < 1e-12);
}

void BufferTest::cornersWithoutArcs_data()
{
    QTest::addColumn<std::string>("shape");
    QTest::addColumn<CBufferOp>("buffer");
    QTest::addColumn<std::string>("result");
    using P = BufferParam;
    // Results are compared as text, so start and direction count: each expected ring begins at its
    // lower left corner and goes up first.
    const std::string line = "line 0 0, 10 0", square = "polygon 0 0, 0 10, 10 10, 10 0";
    const auto flat = [](double distance, P::BufSide side) { return CBufferOp{distance, 30, side, P::Flat}; };
    QTest::newRow("flat ends") << line << flat(2, P::Both) << std::string("polygon 0 -2, 0 2, 10 2, 10 -2");
    QTest::newRow("left side") << line << flat(2, P::Left) << std::string("polygon 0 0, 0 2, 10 2, 10 0");
    QTest::newRow("right side") << line << flat(2, P::Right) << std::string("polygon 0 -2, 0 0, 10 0, 10 -2");
    QTest::newRow("square ends") << line << CBufferOp{2, 30, P::Both, P::Square}
                                 << std::string("polygon -2 -2, -2 2, 12 2, 12 -2");
    QTest::newRow("square around a point") << std::string("point 5 5") << CBufferOp{1, 30, P::Both, P::Square}
                                           << std::string("polygon 4 4, 4 6, 6 6, 6 4");
    // The line comes from the right and turns up, so its right side is the inner one, and the two
    // strips meet at 2 2.
    QTest::newRow("inside of a corner") << std::string("line 10 0, 0 0, 0 10") << flat(2, P::Right)
                                        << std::string("polygon 0 0, 0 10, 2 10, 2 2, 10 2, 10 0");

    QTest::newRow("shrunk") << square << CBufferOp{-2} << std::string("polygon 2 2, 2 8, 8 8, 8 2");
    QTest::newRow("shrunk to nothing") << square << CBufferOp{-6} << std::string();
    // The largest circle in this triangle has a radius of (12 + 12 - 16.97) / 2 = 3.5, which is
    // less than 4.
    QTest::newRow("a triangle shrunk to nothing")
        << std::string("polygon 0 0, 12 0, 0 12") << CBufferOp{-4} << std::string();
    QTest::newRow("not at all") << square << CBufferOp{0} << square;
    // Shrunk one by one, they would leave a gap from 4 to 6 along the edge they share.
    QTest::newRow("two that border shrink as one")
        << std::string("polygon 0 0, 5 0, 5 10, 0 10; polygon 5 0, 10 0, 10 10, 5 10") << CBufferOp{-1}
        << std::string("polygon 1 1, 1 9, 9 9, 9 1");

    // Only polygons shrink, and a flat point has no extent.
    QTest::newRow("line below 0") << line << CBufferOp{-1} << std::string();
    QTest::newRow("point at 0") << std::string("point 1 1") << CBufferOp{0} << std::string();
    QTest::newRow("flat point") << std::string("point 1 1") << flat(1, P::Both) << std::string();
    QTest::newRow("a line as long as a point")
        << std::string("line 5 5, 5 5") << CBufferOp{1, 30, P::Both, P::Square}
        << std::string("polygon 4 4, 4 6, 6 6, 6 4");
    QTest::newRow("a ring as wide as a point")
        << std::string("polygon 5 5, 5 5, 5 5") << CBufferOp{1, 30, P::Both, P::Square}
        << std::string("polygon 4 4, 4 6, 6 6, 6 4");
}

void BufferTest::cornersWithoutArcs()
{
    QFETCH(std::string, shape);
    QFETCH(CBufferOp, buffer);
    const TopoResult result = buffer.Buffer(Shape(shape).graph());
    QCOMPARE(result.error, std::string());
    QTEST(Shape(result.geometry.get()).text(), "result");
}

void BufferTest::areas_data()
{
    QTest::addColumn<std::string>("shape");
    QTest::addColumn<double>("distance");
    QTest::addColumn<int>("polygons");
    QTest::addColumn<int>("holes");
    QTest::addColumn<double>("area");
    const std::string square = "polygon 0 0, 30 0, 30 30, 0 30";
    // A square, the strips along its sides and four quarter circles: side 30 and distance 2 give
    // 900 + 240 + 12.57.
    const auto grown = [](double side, double distance) {
        return side * side + 4 * side * distance + pi * distance * distance;
    };
    QTest::newRow("far points") << std::string("point 0 0; point 100 0") << 10.0 << 2 << 0 << 200 * pi;
    QTest::newRow("near points") << std::string("point 0 0; point 5 0") << 10.0 << 1 << 0 << 413.11;
    QTest::newRow("square") << square << 2.0 << 1 << 0 << grown(30, 2);
    // The hole with a side of 20 loses 2 at each edge and keeps its sharp corners: 16 * 16 = 256.
    QTest::newRow("a hole narrows") << (square + "; hole 5 5, 25 5, 25 25, 5 25") << 2.0 << 1 << 1
                                    << grown(30, 2) - 256;
    QTest::newRow("a hole fills up") << (square + "; hole 5 5, 17 5, 5 17") << 4.0 << 1 << 0 << grown(30, 4);
    QTest::newRow("a hole widens") << (square + "; hole 10 10, 20 10, 20 20, 10 20") << -3.0 << 1 << 1
                                   << 576 - grown(10, 3);
    // The outer square shrinks to 24 by 24. The hole grows to y from 11 to 19 and past both sides,
    // which leaves two strips of 24 by 8, together 384, and 1.92 beside its round corners.
    QTest::newRow("a hole cuts in two")
        << (square + "; hole 5 14, 25 14, 25 16, 5 16") << -3.0 << 2 << 0 << 385.92;
    QTest::newRow("a flat polygon") << std::string("polygon 0 0, 10 0, 5 0") << 1.0 << 1 << 0 << 20 + pi;
    QTest::newRow("a small loop has no middle")
        << std::string("line 0 0, 1 0, 1 1, 0 1, 0 0") << 5.0 << 1 << 0 << grown(1, 5);
}

void BufferTest::areas()
{
    QFETCH(std::string, shape);
    QFETCH(double, distance);
    QFETCH(double, area);
    const TopoResult result = CBufferOp{distance}.Buffer(Shape(shape).graph());
    const Shape buffer(result.geometry.get());
    QTEST(int(buffer.polygons.size()), "polygons");
    // A failed comparison leaves the test, so polygons[0] exists here: every row expects at least
    // one polygon.
    QTEST(int(buffer.polygons[0].holes.size()), "holes");
    // A circle of 120 straight steps has about 0.05 % less area than a true one, within the 0.1 %
    // allowed.
    QVERIFY2(std::abs(buffer.area() - area) < area * 1e-3, std::to_string(buffer.area()).c_str());
}

void BufferTest::denseLinesAreBufferedInParts()
{
    // Half a circle, whose points lie much closer together than the buffer reaches.
    Shape shape;
    CCoordSequence line;
    for (int i = 0; i <= 2000; ++i)
        line.insert(100 * std::cos(pi * i / 2000), 100 * std::sin(pi * i / 2000));
    shape.lines.push_back(line);
    const TopoResult result = CBufferOp{.distance = 50}.Buffer(shape.graph());
    QVERIFY(result.geometry);
    // Half a ring between the radii 50 and 150 has pi * (22500 - 2500) / 2 = pi * 10000, and the
    // two round ends make one circle of radius 50, pi * 2500.
    const double area = Shape(result.geometry.get()).area(), expected = pi * (10000 + 2500);
    QVERIFY2(std::abs(area - expected) < expected * 1e-3, std::to_string(area).c_str());
}

void BufferTest::brokenNumbersAreAnError()
{
    const CGeometryGraph graph = Shape("point 1 1").graph();
    // Here the distance is broken and the point is good, below it is the coordinate, so each has
    // to be noticed by itself.
    QVERIFY(!CBufferOp{std::numeric_limits<double>::quiet_NaN()}.Buffer(graph).error.empty());
    CGeometryGraph broken;
    broken.AddPoint({std::numeric_limits<double>::infinity(), 0});
    QVERIFY(!CBufferOp().Buffer(broken).error.empty());
}

QTEST_APPLESS_MAIN(BufferTest)
#include "tst_buffer.moc"
