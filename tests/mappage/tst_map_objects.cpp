// Fences, route lines and the sphere they are measured on.

#include "mappage/map_objects.h"
#include "support/geometry/sphere.h"
#include "tests/testing/test.h"

class MapObjectsTest : public Test
{
    Q_OBJECT

private slots:
    void limitsFences();
    void limitsLines();
    void rings();
    void circleIsRound();
};

static GIS_ENCLOSURE fence(int id, EnclosureKind kind)
{
    return {
        .id = id, .kind = kind, .radius = 100, .points = {{.lng = 113, .lat = 25}, {.lng = 114, .lat = 26}}};
}

void MapObjectsTest::limitsFences()
{
    MapObjects objects;
    MapObjects::Limits limits;
    limits.fences[size_t(EnclosureKind::Circle)] = 2;
    QCOMPARE(objects.NextFenceId(), 0);
    QCOMPARE(objects.Add(fence(7, EnclosureKind::Circle), limits), Added);
    QCOMPARE(objects.Add(fence(7, EnclosureKind::Polygon), limits), NotAdded);
    QCOMPARE(objects.fences[7].kind, EnclosureKind::Circle);
    QCOMPARE(objects.Add(fence(3, EnclosureKind::Circle), limits), Added);
    QCOMPARE(objects.Add(fence(4, EnclosureKind::Circle), limits), LimitReached);
    QCOMPARE(objects.Add(fence(4, EnclosureKind::Rectangle), limits), Added);
    QCOMPARE(objects.Add(fence(5, EnclosureKind(3)), limits), UnknownKind);
    QCOMPARE(objects.CountFences(EnclosureKind::Circle), 2);
    QCOMPARE(objects.NextFenceId(), 8);
}

void MapObjectsTest::limitsLines()
{
    MapObjects objects;
    GIS_PRELINE line{.id = 1, .points = {{.lng = 113}, {.lng = 114}, {.lng = 114, .lat = 1}}};
    QCOMPARE(objects.Add(GIS_PRELINE{.id = 2, .points = {}}, {}), NotAdded);
    QCOMPARE(objects.Add(line, {}), Added);
    QCOMPARE(objects.Add(line, {}), LineExists);
    QCOMPARE(objects.Add(GIS_PRELINE{.id = 2, .points = line.points}, {.lines = 1}), LimitReached);
    const auto& points = objects.lines[1].points;
    QCOMPARE(points[0].length, 0.);
    QVERIFY(std::abs(points[2].length - (111319.5 + 110574.4)) < 1);
    line.id = 2;
    line.points[1].length = 120'000;
    QCOMPARE(objects.Add(line, {}), Added);
    QCOMPARE(objects.lines[2].points[1].length, 120'000.);
}

void MapObjectsTest::rings()
{
    const std::vector<PointD> rectangle = FenceRing(fence(1, EnclosureKind::Rectangle));
    QCOMPARE(rectangle, (std::vector<PointD>{{113, 25}, {113, 26}, {114, 26}, {114, 25}, {113, 25}}));
    QCOMPARE(FenceRing(fence(1, EnclosureKind::Polygon)).size(), 3u);
    QVERIFY(FenceRing({.kind = EnclosureKind::Polygon, .points = {}}).empty());
}

void MapObjectsTest::circleIsRound()
{
    const PointD center(179.99, 60);
    for (const PointD& corner : GeodesicCircle(center, 5000))
        QVERIFY(std::abs(Sphere::Distance(center, corner) - 5000) < 0.01);
    QCOMPARE(GeodesicCircle(center, 5000).size(), 73u);
}

QTEST_GUILESS_MAIN(MapObjectsTest)
#include "tst_map_objects.moc"
