#include "support/geometry/coord_sequence.h"
#include "support/geometry/geo_algorithm.h"
#include "tests/testing/test.h"

class GeometryTest : public Test
{
    Q_OBJECT

private slots:
    void boxesMeetAndGrow();
    void sequencesCloseAndSimplify();
    void ringAreasDoNotDependOnDirection();
    void linesAndRingsMeetBoxes_data();
    void linesAndRingsMeetBoxes();
    void ellipsoidMeasures();
};

void GeometryTest::boxesMeetAndGrow()
{
    const RectB box(10, 0, 0, 20); // any two opposite corners
    QCOMPARE(box, RectB(PointD(0, 0), PointD(10, 20)));
    QVERIFY(box.Intersect(RectB(10, 20, 30, 30)));
    QVERIFY(!box.Intersect(RectB(10.1, 0, 11, 1)));
    QVERIFY(!box.Intersect(RectB()));
    QVERIFY(!RectB().Intersect(RectB()));

    RectB grown;
    grown.UionBox(box);
    QCOMPARE(grown, box);
    grown.UionBox(RectB());
    QCOMPARE(grown, box);
    grown.UionPoint({-5, 5});
    QCOMPARE(grown, RectB(-5, 0, 10, 20));
    grown.IntersectWith(RectB(100, 100, 101, 101));
    QVERIFY(!grown.valid);
    QVERIFY(RectB(3, 3, 3, 9).IsEmpty());
    QCOMPARE(box.distance2(PointD(13, 24)), 25.0);
    QCOMPARE(box.distance2(RectB(9, 20, 12, 21)), 0.0);

    RectL common;
    QVERIFY(common.IntersectRect({0, 0, 10, 10}, {5, 5, 20, 20}));
    QCOMPARE(common, (RectL{5, 5, 10, 10}));
    QVERIFY(!common.IntersectRect({0, 0, 10, 10}, {10, 0, 20, 10}));
    QCOMPARE(common, RectL());
}

void GeometryTest::sequencesCloseAndSimplify()
{
    CCoordSequence ring({{0, 0}, {4, 0}, {4, 0}, {4, 3}});
    ring.Close();
    ring.Close();
    QCOMPARE(ring.getSize(), 5);
    QVERIFY(ring.IsClosed());
    QCOMPARE(ring.copyNoRepeatedPoints().getSize(), 4);

    CCoordSequence line({{0, 0}, {1, 0.1}, {2, 5}, {3, 0.1}, {4, 0}});
    std::vector<char> keep(5, 1);
    line.simplifySection(0, 4, keep, 1.0);
    QCOMPARE(keep, (std::vector<char>{1, 0, 1, 0, 1}));
    QCOMPARE(line.Simplify(1.0), CCoordSequence({{0, 0}, {2, 5}, {4, 0}}));

    int segment = -1;
    PointD nearest;
    QVERIFY(line.getNearestPoint({5, 0}, segment, nearest));
    QCOMPARE(segment, 3);
    QCOMPARE(nearest, PointD(4, 0));
    QVERIFY(!CCoordSequence().getNearestPoint({0, 0}, segment, nearest));

    CCoordSequence backwards = line;
    backwards.setAt({0, 1}, 0);
    CCoordSequence forwards = backwards;
    backwards.reverse();
    QCOMPARE(CCoordSequence::increasingDirection(forwards), -CCoordSequence::increasingDirection(backwards));
}

void GeometryTest::ringAreasDoNotDependOnDirection()
{
    std::vector<PointD> ring{{5e6, 5e6}, {5e6 + 2, 5e6}, {5e6 + 2, 5e6 + 3}, {5e6, 5e6 + 3}};
    QCOMPARE(CGeoAlgorithm::GetRingArea(ring.data(), 4), 6.0);
    std::reverse(ring.begin(), ring.end());
    QCOMPARE(CGeoAlgorithm::GetRingArea(ring.data(), 4), 6.0);
}

void GeometryTest::linesAndRingsMeetBoxes_data()
{
    QTest::addColumn<std::vector<PointD>>("points");
    QTest::addColumn<bool>("lineMeets");
    QTest::addColumn<bool>("ringMeets");
    QTest::addColumn<bool>("ringContains");
    using Points = std::vector<PointD>;
    // The box is 0,0 to 10,10.
    QTest::newRow("through") << Points{{-5, 5}, {15, 6}, {15, 30}} << true << true << false;
    QTest::newRow("past a corner") << Points{{-6, 5}, {5, 16}, {-6, 16}} << false << false << false;
    QTest::newRow("touching a corner") << Points{{-5, 5}, {5, -5}, {-5, -5}} << true << true << false;
    QTest::newRow("around") << Points{{-5, -5}, {15, -5}, {15, 15}, {-5, 15}} << false << true << true;
    QTest::newRow("exactly the box") << Points{{0, 0}, {10, 0}, {10, 10}, {0, 10}} << true << true << true;
    QTest::newRow("notched") << Points{{-5, -5}, {15, -5}, {15, 15}, {5, 5}, {-5, 15}} << true << true
                             << false;
    QTest::newRow("inside") << Points{{2, 2}, {3, 2}, {3, 3}} << true << true << false;
}

void GeometryTest::linesAndRingsMeetBoxes()
{
    QFETCH(std::vector<PointD>, points);
    const RectB box(0, 0, 10, 10);
    const int count = int(points.size());
    QTEST(CGeoAlgorithm::PolyLineCrossBox(points.data(), count, box), "lineMeets");
    QTEST(CGeoAlgorithm::PolygonCrossBox(points.data(), count, box), "ringMeets");
    QTEST(CGeoAlgorithm::PolygonContainBox(points.data(), count, box), "ringContains");
}

void GeometryTest::ellipsoidMeasures()
{
    // One degree along the equator, and a one-degree cell there.
    QVERIFY(std::abs(CGeoAlgorithm::getDistanceByLonLat({113, 0}, {114, 0}) - 111319.49) < 0.01);
    const PointD cell[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    QVERIFY(std::abs(CGeoAlgorithm::getAreaByLonLat(cell, 4) / 1e6 - 12308.78) < 0.01);

    QVERIFY(!CGeoAlgorithm::getPerpendicular({-1, 1}, {0, 0}, {4, 0}));
    QCOMPARE(CGeoAlgorithm::getPerpendicular({3, 1}, {0, 0}, {4, 0}), std::optional(PointD(3, 0)));
    QCOMPARE(CGeoAlgorithm::closestPoint({-1, 1}, {0, 0}, {4, 0}), PointD(0, 0));
}

QTEST_APPLESS_MAIN(GeometryTest)
#include "tst_geometry.moc"
