#include <cmath>

#include "mapengine/topology/buffer_op.h"
#include "tests/mapengine/topology/shapes.h"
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
    // Depots one above the other, among vehicles on the road.
    Shape fleet;
    for (int depot = 0; depot < 40; ++depot) {
        for (int vehicle = 0; vehicle < 80; ++vehicle)
            fleet.points.emplace_back(vehicle % 10 / 9.0, 1000 * depot + vehicle / 10 / 7.0);
    }
    for (int vehicle = 1; vehicle <= 100; ++vehicle)
        fleet.points.emplace_back(1000 * vehicle, 300 * vehicle);

    const double circle = std::acos(-1.0) * 100 * 100,
                 crowd = 1 + 4 * 100 + circle; // around a square of side 1
    QTest::addColumn<Shape>("shape");
    QTest::addColumn<int>("polygons");
    QTest::addColumn<double>("area");
    QTest::newRow("points") << vehicles << 1 << crowd;
    QTest::newRow("line") << track << 1 << crowd;
    QTest::newRow("many crowds") << fleet << 140 << 40 * crowd + 100 * circle;
}

void CrowdedBufferTest::growsAsOne()
{
    QFETCH(Shape, shape);
    QFETCH(double, area);
    const TopoResult result = CBufferOp{.distance = 100, .quadrantSegments = 8}.Buffer(shape.graph());
    QCOMPARE(result.error, std::string());
    const Shape buffer(result.geometry.get());
    QTEST(int(buffer.polygons.size()), "polygons");
    QCOMPARE(buffer.polygons[0].holes.size(), size_t(0));
    QVERIFY2(std::abs(buffer.area() - area) < area * 1e-2, std::to_string(buffer.area()).c_str());
}

QTEST_APPLESS_MAIN(CrowdedBufferTest)
#include "tst_crowded_buffer.moc"
