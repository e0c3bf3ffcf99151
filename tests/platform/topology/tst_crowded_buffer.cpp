#include <cmath>

#include "platform/topology/buffer_op.h"
#include "tests/platform/topology/shapes.h"
#include "tests/testing/test.h"

/// Thousands of places much closer together than a buffer reaches, as of vehicles in a depot or one that
/// stood there all night. Every circle crosses every other: taken all at once, they would fill the memory.
class CrowdedBufferTest : public Test
{
    Q_OBJECT

private slots:
    void growsAsOne_data();
    void growsAsOne();
};

void CrowdedBufferTest::growsAsOne_data()
{
    Shape vehicles, track;
    std::vector<PointD> way;
    for (int row = 0; row <= 50; ++row) {
        for (int column = 0; column <= 60; ++column)
            way.emplace_back(row / 50.0, (row % 2 ? 60 - column : column) / 60.0);
    }
    vehicles.points = way;
    track.lines.emplace_back(std::move(way));
    QTest::addColumn<Shape>("shape");
    QTest::newRow("points") << vehicles;
    QTest::newRow("line") << track;
}

void CrowdedBufferTest::growsAsOne()
{
    QFETCH(Shape, shape);
    const TopoResult result = CBufferOp{.distance = 100, .quadrantSegments = 8}.Buffer(shape.graph());
    QCOMPARE(result.error, std::string());
    const Shape buffer(result.geometry.get());
    QCOMPARE(buffer.polygons.size(), size_t(1));
    QCOMPARE(buffer.polygons[0].holes.size(), size_t(0));
    const double expected = 1 + 4 * 100 + std::acos(-1.0) * 100 * 100; // around a square of side 1
    QVERIFY2(std::abs(buffer.area() - expected) < expected * 1e-2, std::to_string(buffer.area()).c_str());
}

QTEST_APPLESS_MAIN(CrowdedBufferTest)
#include "tst_crowded_buffer.moc"
