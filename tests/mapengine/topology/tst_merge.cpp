#include "mapengine/topology/merge.h"
#include "tests/mapengine/topology/shapes.h"
#include "tests/testing/test.h"

class MergeTest : public Test
{
    Q_OBJECT

private slots:
    void lines_data();
    void lines();
    void linesAreMergedOnce();
    void polygons_data();
    void polygons();
    void brokenCoordinatesAreAnError();
};

void MergeTest::lines_data()
{
    QTest::addColumn<std::string>("added");
    QTest::addColumn<std::string>("merged");
    QTest::newRow("nothing") << std::string("polygon 0 0, 9 0, 9 9") << std::string();
    QTest::newRow("end to end, either way round")
        << std::string("line 2 0, 1 0; line 2 0, 3 1, 4 0") << std::string("line 1 0, 2 0, 3 1, 4 0");
    QTest::newRow("a fork ends them") << std::string("line 0 0, 5 0; line 5 0, 9 0; line 5 0, 5 5")
                                      << std::string("line 0 0, 5 0; line 5 0, 9 0; line 5 0, 5 5");
    QTest::newRow("a loop") << std::string("line 0 0, 5 0; line 5 5, 5 0; line 5 5, 0 0")
                            << std::string("line 0 0, 5 0, 5 5, 0 0");
    QTest::newRow("crossing is not meeting")
        << std::string("line 0 0, 4 4; line 0 4, 4 0") << std::string("line 0 0, 4 4; line 0 4, 4 0");
}

void MergeTest::lines()
{
    QFETCH(std::string, added);
    CHugeLineMerge merge;
    merge.AddGeometry(Shape(added).graph());
    const TopoResult result = merge.getResult();
    QCOMPARE(result.error, std::string());
    QTEST(Shape(result.geometry.get()).text(), "merged");
}

void MergeTest::linesAreMergedOnce()
{
    CHugeLineMerge merge;
    merge.AddGeometry(Shape("line 0 0, 5 0").graph());
    QVERIFY(merge.getResult().geometry);
    QVERIFY(!merge.getResult().geometry);
    merge.AddGeometry(Shape("line 5 0, 9 9").graph());
    QCOMPARE(Shape(merge.getResult().geometry.get()).text(), std::string("line 9 9, 5 0, 0 0"));
}

void MergeTest::polygons_data()
{
    QTest::addColumn<std::string>("added");
    QTest::addColumn<std::string>("merged");
    const std::string square = "polygon 0 0, 0 10, 10 10, 10 0";
    QTest::newRow("nothing") << std::string("line 0 0, 9 0, 9 9, 0 0") << std::string();
    QTest::newRow("the same twice") << (square + "; polygon 0 0, 10 0, 10 10, 0 10") << square;
    QTest::newRow("apart") << (square + "; polygon 20 0, 20 5, 25 0")
                           << (square + "; polygon 20 0, 20 5, 25 0");
    QTest::newRow("around a court") << std::string("polygon 0 0, 9 0, 9 3, 0 3; polygon 0 0, 3 0, 3 9, 0 9; "
                                                   "polygon 0 6, 9 6, 9 9, 0 9; polygon 6 0, 9 0, 9 9, 6 9")
                                    << std::string(
                                           "polygon 0 0, 0 3, 0 6, 0 9, 3 9, 6 9, 9 9, 9 6, 9 3, 9 0, 6 0, "
                                           "3 0; hole 3 3, 6 3, 6 6, 3 6");
    // The island begins level with a corner of the frame's hole.
    QTest::newRow("island in a hole")
        << (square + "; hole 2 2, 8 2, 8 8, 2 8; polygon 4 2.5, 4 8, 6 8, 6 2.5; "
                     "polygon 3 4, 3 5, 3.5 5, 3.5 4")
        << (square + "; hole 2 2, 8 2, 8 8, 6 8, 6 2.5, 4 2.5, 4 8, 2 8; polygon 3 4, "
                     "3 5, 3.5 5, 3.5 4");
}

void MergeTest::polygons()
{
    QFETCH(std::string, added);
    CHugePolygonMerge merge;
    const Shape shape(added);
    for (const Shape::Polygon& polygon : shape.polygons) {
        Shape one;
        one.polygons.push_back(polygon);
        merge.AddGeometry(one.graph());
    }
    const TopoResult result = merge.getResult();
    QCOMPARE(result.error, std::string());
    QTEST(Shape(result.geometry.get()).text(), "merged");
}

void MergeTest::brokenCoordinatesAreAnError()
{
    Shape broken("polygon 0 0, 9 0, 9 9; line 0 0, 1 1");
    const PointD nowhere(std::numeric_limits<double>::infinity(), 0);
    broken.polygons[0].exterior.setAt(nowhere, 1);
    broken.lines[0].setAt(nowhere, 1);
    CHugePolygonMerge polygons;
    polygons.AddGeometry(broken.graph());
    QVERIFY(!polygons.getResult().error.empty());
    CHugeLineMerge lines;
    lines.AddGeometry(broken.graph());
    QVERIFY(!lines.getResult().error.empty());
}

QTEST_APPLESS_MAIN(MergeTest)
#include "tst_merge.moc"
