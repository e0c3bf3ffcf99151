#include "demo/demo_platform.h"
#include "demo/town/town.h"
#include "routekit/google_kit.h"
#include "routekit/route_decoder.h"
#include "tests/testing/test.h"
#include "tests/testing/web_peer.h"

using namespace Qt::StringLiterals;

class RouteKitTest : public Test
{
    Q_OBJECT

private slots:
    void asksForAllPlaces_data();
    void asksForAllPlaces();
    void findsThePoints_data();
    void findsThePoints();
    void readsLines_data();
    void readsLines();
    void tellsWhetherPointsCame();
    void drivesThroughTheTown();
};

void RouteKitTest::asksForAllPlaces_data()
{
    QTest::addColumn<int>("places");
    QTest::addColumn<QByteArray>("via");
    QTest::addColumn<QByteArray>("further");
    QTest::newRow("none") << 0 << QByteArray() << QByteArray();
    QTest::newRow("one") << 1 << QByteArray() << QByteArray();
    QTest::newRow("two") << 2 << QByteArray() << QByteArray();
    QTest::newRow("five") << 5 << QByteArray("1,2,3")
                          << QByteArray("+to:39.908700,118.397500+to:39.908700,119.397500"
                                        "+to:39.908700,120.397500");
}

void RouteKitTest::asksForAllPlaces()
{
    QFETCH(int, places);
    QFETCH(QByteArray, via);
    QFETCH(QByteArray, further);
    const WebPeer service(
        [](const QByteArray&) { return WebPeer::document(R"({"polylines":[{"points":"_p~iF~ps|U"}]})"); });
    CCoordSequence waypoints, route;
    for (int i = 0; i < places; ++i)
        waypoints.insert(116.3975 + i, 39.9087);
    QCOMPARE(CGoogleKit().GetPath(service.address(), waypoints, route), places >= 2);
    if (places < 2) {
        QVERIFY(service.received().empty());
        return;
    }
    QCOMPARE(service.received().begin()->first,
             "/maps?mra=dp&via=" + via +
                 "&jsv=475c&vpsrc=0&output=dragdir&doflg=s&saddr=39.908700,116.397500"
                 "&daddr=39.908700,117.397500" +
                 further);
    QCOMPARE(route.getSize(), 1);
    QCOMPARE(route.getStart(), PointD(-120.2, 38.5));
}

void RouteKitTest::findsThePoints_data()
{
    QTest::addColumn<QByteArray>("document");
    QTest::addColumn<QByteArray>("points");
    const auto row = [](const char* name, const QByteArray& document, const QByteArray& points = {}) {
        QTest::newRow(name) << document << points;
    };
    row("plain", R"({"polylines":[{"points":"a"},{"points":"b"}]})", "a");
    row("in objects", R"({"a":{"b":{"polylines":[{"c":{"points":"a"}}]}}})", "a");
    row("in a list", R"({"a":[{"polylines":[{"points":"a"}]}]})");
    row("no line", R"({"polylines":[]})");
    row("no list", R"({"polylines":"a"})");
    row("no points", R"({"polylines":[{"levels":"a"}]})");
    row("a number", R"({"polylines":[{"points":7}]})");
    row("a list as the whole", R"([{"polylines":[{"points":"a"}]}])");
    row("no JSON", "<html>");
    row("too deep", QByteArray(2000, '[') + QByteArray(2000, ']'));
}

void RouteKitTest::findsThePoints()
{
    QFETCH(QByteArray, document);
    QTEST(FindPoints(document), "points");
}

void RouteKitTest::readsLines_data()
{
    using Points = std::vector<PointD>;
    QTest::addColumn<QByteArray>("line");
    QTest::addColumn<Points>("points");
    const Points three{{-120.2, 38.5}, {-120.95, 40.7}, {-126.453, 43.252}};
    const QByteArray line = "_p~iF~ps|U_ulLnnqC_mqNvxq`@";
    QTest::newRow("none") << QByteArray() << Points{};
    QTest::newRow("zero") << QByteArray("??") << Points{{0, 0}};
    QTest::newRow("three") << line << three;
    QTest::newRow("cut between two numbers") << line.first(14) << Points{three[0]};
    QTest::newRow("cut in a number") << line.chopped(1) << Points{three[0], three[1]};
    QTest::newRow("overlong") << "_p~iF~ps|U" + QByteArray(100, '~') + "??" << Points{three[0]};
    QTest::newRow("other characters") << QByteArray("_p~iF~ps|U \n??") << Points{three[0]};
    // 179 degrees, and a step of a metre from there
    QTest::newRow("far east") << QByteArray("?_}oca@?A") << Points{{179.0, 0}, {179.00001, 0}};
}

void RouteKitTest::readsLines()
{
    QFETCH(QByteArray, line);
    QFETCH(std::vector<PointD>, points);
    CCoordSequence route;
    DecodePolyline(line, route);
    QCOMPARE(route.getSize(), int(points.size()));
    for (int i = 0; i < route.getSize(); ++i)
        QVERIFY(route.getAt(i).Distance(points[size_t(i)]) < 1e-9);
}

void RouteKitTest::tellsWhetherPointsCame()
{
    const WebPeer service([](const QByteArray& path) {
        return WebPeer::document(path == "/empty" ? "{}" : R"({"polylines":[{"points":"??"}]})",
                                 path == "/missing" ? "404 Not Found" : "200 OK");
    });
    CCoordSequence route;
    route.insert(1, 2);
    for (const QString& path : {u"/empty"_s, u"/missing"_s})
        QVERIFY(!CGoogleKit().GetPath2(service.address() + path, route));
    QVERIFY(!CGoogleKit().GetPath2(service.address().remove(u"//"_s), route));
    QCOMPARE(route.getSize(), 1);
    QVERIFY(CGoogleKit().GetPath2(service.address() + u"/route"_s, route));
    QCOMPARE(route.getSize(), 2);
}

void RouteKitTest::drivesThroughTheTown()
{
    const DemoPlatform platform;
    CCoordSequence stations, route;
    for (const demo::Place& place : demo::Town::instance().places) {
        if (place.kind == demo::PlaceKind::PetrolStation && stations.getSize() < 4) {
            const QPointF degrees = demo::Plane::toDegrees(place.position);
            stations.insert(degrees.x(), degrees.y());
        }
    }
    QVERIFY(CGoogleKit().GetPath(u"http://127.0.0.1:%1"_s.arg(platform.mapPort()), stations, route));

    // It passes each station in turn, about as near as the road before its door.
    constexpr double nearby = 0.004;
    int point = 0;
    for (const PointD& station : stations) {
        while (point < route.getSize() && route.getAt(point).Distance(station) > nearby)
            ++point;
        QVERIFY(point < route.getSize());
    }
    QVERIFY(route.getSize() > 10);
}

QTEST_GUILESS_MAIN(RouteKitTest)
#include "tst_routekit.moc"
