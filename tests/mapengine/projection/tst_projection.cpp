#include "mapengine/projection/converted_box.h"
#include "mapengine/projection/coord_convert.h"
#include "mapengine/projection/epsg_table.h"
#include "mapengine/projection/proj_transform.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
const QString webMercator =
    u"+proj=merc +lon_0=0 +k=1 +x_0=0 +y_0=0 +a=6378137 +b=6378137 +towgs84=0,0,0,0,0,0,0 +units=m +no_defs"_s;
const QString mapbar = u"+proj=longlat +ellps=MAPBAR +datum=MAPBAR +no_defs +towgs84=0,0,0"_s;

QString text(const PointD& point)
{
    return u"%1 %2"_s.arg(point.x, 0, 'f', 6).arg(point.y, 0, 'f', 6);
}

/// Fails with both points when they lie further apart than allowed.
#define COMPARE_POINTS(actual, expected, allowed)                                                            \
    QVERIFY2((actual).Distance(expected) <= (allowed),                                                       \
             qPrintable(text(actual) + u" instead of "_s + text(expected)))
} // namespace

class ProjectionTest : public Test
{
    Q_OBJECT

private slots:
    void definitionsFindTheirCodes_data();
    void definitionsFindTheirCodes();
    void unusableDefinitions();
    void everyCodeIsUsable();
    void boundsHoldTheirData();
    void webMapFormulas_data();
    void webMapFormulas();
    void systemsAgree();
    void datumShifts_data();
    void datumShifts();
    void namedDatumsKeepTheirShift();
    void noConverterTellsWhy();
    void impossiblePointsStay();
    void boxesHoldTheirPole();
};

void ProjectionTest::definitionsFindTheirCodes_data()
{
    QTest::addColumn<QString>("definition");
    QTest::addColumn<int>("code");
    QTest::newRow("web Mercator, cut") << webMercator.chopped(1) << 900913;
    QTest::newRow("web Mercator, leading blank") << u' ' + webMercator << 900913;
    QTest::newRow("Mapbar") << mapbar << 920002;
    // As earlier versions saved them.
    QTest::newRow("4326") << u" +proj=longlat +ellps=WGS84 +datum=WGS84 +no_defs +towgs84=0,0,0"_s << 4326;
    QTest::newRow("4610") << u"+proj=longlat +a=6378140 +b=6356755.288157528 +no_defs"_s << 4610;
    const QString taiwan =
        u"+proj=tmerc +lat_0=0 +lon_0=%1 +k=0.9999 +x_0=250000 +y_0=0 %2 +units=m +no_defs"_s;
    const QString grs80 = u"+ellps=GRS80 +towgs84=0,0,0,0,0,0,0"_s, australian = u"+ellps=aust_SA"_s;
    QTest::newRow("3825") << taiwan.arg(119).arg(grs80) << 3825;
    QTest::newRow("3826") << taiwan.arg(121).arg(grs80) << 3826;
    QTest::newRow("3827") << taiwan.arg(119).arg(australian) << 3827;
    QTest::newRow("3828") << taiwan.arg(121).arg(australian) << 3828;
    QTest::newRow("4269") << u"+proj=longlat +datum=NAD83 +no_defs +ellps=GRS80 +towgs84=0,0,0"_s << 4269;
    QTest::newRow("4267") << u"+proj=longlat +datum=NAD27 +no_defs +ellps=clrk66 "
                             "+nadgrids=@conus,@alaska,@ntv2_0.gsb,@ntv1_can.dat"_s
                          << 4267;
    // As other programs write them.
    QTest::newRow("32650") << u"+units=m +proj=utm +zone=50 +datum=WGS84 +type=crs"_s << 32650;
    QTest::newRow("WKT")
        << uR"(PROJCS["WGS 84 / UTM zone 50N",GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,)"
           uR"(298.257223563]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],)"
           uR"(PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",0],)"
           uR"(PARAMETER["central_meridian",117],PARAMETER["scale_factor",0.9996],)"
           uR"(PARAMETER["false_easting",500000],PARAMETER["false_northing",0],UNIT["metre",1]])"_s
        << 32650;
    QTest::newRow("unknown grid") << u"+proj=tmerc +lon_0=117.3 +ellps=krass"_s << -1;
}

void ProjectionTest::definitionsFindTheirCodes()
{
    QFETCH(QString, definition);
    const auto projection = CProjection::CreateProjection(definition);
    QVERIFY(projection);
    QTEST(projection->GetEpsgCode(), "code");
    // What is saved gives the same system again.
    const auto again = CProjection::CreateProjection(projection->GetDefinition());
    QVERIFY(again);
    QCOMPARE(again->GetDefinition(), projection->GetDefinition());
    QVERIFY(!CCoordConvert::Create(*projection, *again));
}

void ProjectionTest::unusableDefinitions()
{
    for (const QString& definition : {QString(), u"  "_s, u"+proj=longlat +ellps=nowhere"_s,
                                      mapbar + u" +k"_s, u"+proj=geocent +datum=WGS84"_s, u"nonsense"_s})
        QVERIFY2(!CProjection::CreateProjection(definition), qPrintable(definition));
    for (int code : {-1, 0, 3857, 999999})
        QVERIFY(!CProjection::CreateProjection(code));
}

void ProjectionTest::everyCodeIsUsable()
{
    int count = 0, shifted = 0;
    for (int code = 0; code < 40000; ++code) {
        const QString definition = epsgDefinition(code);
        if (definition.isEmpty())
            continue;
        ++count;
        shifted += definition.contains("+towgs84="_L1);
        const auto projection = CProjection::CreateProjection(code);
        QVERIFY2(projection, qPrintable(definition));
        QCOMPARE(projection->GetEpsgCode(), code);
        QCOMPARE(ProjTransform::normalDefinition(definition), definition);
    }
    QCOMPARE(count, 2483);
    QCOMPARE(shifted, 1789);
}

void ProjectionTest::boundsHoldTheirData()
{
    const double world = 20037508.342789244;
    QCOMPARE(CProjection::CreateProjection(4326)->GetBound(), RectB(-180, -90, 180, 90));
    QCOMPARE(CProjection::CreateProjection(32650)->GetBound(), RectB(-world, -world, world, world));
    // Easting with the zone's number in front: 39 500 000 is the middle of zone 39.
    const auto zone39 = CProjection::CreateProjection(2363);
    PointD point(117.2, 39.1);
    QVERIFY(zone39->BLtoPJ(point));
    QVERIFY(zone39->GetBound().ptInRect(point));
}

void ProjectionTest::webMapFormulas_data()
{
    QTest::addColumn<int>("code");
    QTest::addColumn<PointD>("lonLat");
    QTest::addColumn<PointD>("expected");
    QTest::addColumn<PointD>("back");
    const double world = 20037508.342789244;
    QTest::newRow("Mercator") << 900913 << PointD(121, 24) << PointD(13469658.386, 2753408.109)
                              << PointD(121, 24);
    QTest::newRow("Mercator, clamped")
        << 900913 << PointD(180, 89) << PointD(world, world) << PointD(180, 85.051128779807);
    QTest::newRow("Baidu") << 920001 << PointD(116.404, 39.915) << PointD(12958175, 4825923.77)
                           << PointD(116.404, 39.915);
    QTest::newRow("Baidu, wrapped and clamped")
        << 920001 << PointD(190, 80) << PointD(-18924519.349, 12474104.174) << PointD(-170, 74.000022);
    QTest::newRow("Baidu, southern band")
        << 920001 << PointD(-190, -30) << PointD(18924519.352, -3481856.847) << PointD(170, -29.998960);
}

void ProjectionTest::webMapFormulas()
{
    QFETCH(int, code);
    QFETCH(PointD, lonLat);
    QFETCH(PointD, expected);
    QFETCH(PointD, back);
    const auto projection = CProjection::CreateProjection(code);
    PointD point = lonLat;
    QVERIFY(projection->BLtoPJ(point));
    COMPARE_POINTS(point, expected, 0.01);
    QVERIFY(projection->PJtoBL(point));
    COMPARE_POINTS(point, back, 1e-6);
}

/// One place in many systems: from each, every other one must be reached.
void ProjectionTest::systemsAgree()
{
    const std::pair<int, PointD> places[] = {
        {4326, {121, 24}},
        {4214, {121, 24}}, // no shift is known
        {900913, {13469658.386, 2753408.109}},
        {920001, {13469804.949, 2735871.920}},
        {920002, {121, 30}},
        {32651, {296550.013, 2655671.205}},
        {3825, {453511.047, 2656468.225}},
        {3826, {250000, 2655023.125}},
        {3827, {452678.910, 2656672.721}},
        {3828, {249171.026, 2655228.971}},
    };
    for (const auto& [from, start] : places) {
        for (const auto& [to, end] : places) {
            const auto source = CProjection::CreateProjection(from),
                       target = CProjection::CreateProjection(to);
            bool failed = true;
            const auto convert = CCoordConvert::Create(*source, *target, &failed);
            QVERIFY(!failed);
            PointD point = start;
            if (convert)
                QVERIFY(convert->Convert(point));
            else
                QCOMPARE(from, to);
            const bool degrees = target->IsLatLong() || to == 920002;
            const double distance = point.Distance(end) * (degrees ? 111000 : 1);
            QVERIFY2(distance < 0.5, qPrintable(u"%1 to %2: %3"_s.arg(from).arg(to).arg(text(point))));
        }
    }
}

void ProjectionTest::datumShifts_data()
{
    QTest::addColumn<int>("from");
    QTest::addColumn<PointD>("start");
    QTest::addColumn<int>("to");
    QTest::addColumn<PointD>("end");
    const PointD grid(3571769.723, 5540887.028), mercator(1113194.908, 6446275.841);
    QTest::newRow("grid to web map") << 31467 << grid << 900913 << mercator;
    QTest::newRow("web map to grid") << 900913 << mercator << 31467 << grid;
    QTest::newRow("lon/lat to grid") << 4326 << PointD(10, 50) << 31467 << grid;
    // Of several shifts, the one for most of the country.
    QTest::newRow("Britain") << 27700 << PointD(400000, 300000) << 4326 << PointD(-2.001433, 52.597792);
    QTest::newRow("Netherlands") << 28992 << PointD(155000, 463000) << 4326 << PointD(5.387204, 52.155172);
    QTest::newRow("between lon/lat") << 4326 << PointD(10, 50) << 4314 << PointD(10.001186, 50.001143);
    QTest::newRow("web maps take any lon/lat") << 4314 << PointD(10, 50) << 900913 << mercator;
}

void ProjectionTest::datumShifts()
{
    QFETCH(int, from);
    QFETCH(int, to);
    QFETCH(PointD, start);
    QFETCH(PointD, end);
    const auto convert =
        CCoordConvert::Create(*CProjection::CreateProjection(from), *CProjection::CreateProjection(to));
    QVERIFY(convert);
    QVERIFY(convert->Convert(start));
    COMPARE_POINTS(start, end, to < 5000 ? 1e-5 : 0.01);
}

void ProjectionTest::namedDatumsKeepTheirShift()
{
    const auto source = CProjection::CreateProjection(u"+proj=longlat +datum=potsdam"_s);
    const auto convert = CCoordConvert::Create(*source, *CProjection::CreateProjection(4326));
    PointD point(10, 50);
    QVERIFY(convert->Convert(point));
    COMPARE_POINTS(point, PointD(9.998811, 49.998857), 1e-5);
}

void ProjectionTest::noConverterTellsWhy()
{
    const auto earth = CProjection::CreateProjection(32650);
    const auto moon = CProjection::CreateProjection(u"+proj=longlat +R=1737400"_s);
    bool failed = true;
    QVERIFY(!CCoordConvert::Create(*earth, *CProjection::CreateProjection(32650), &failed));
    QVERIFY(!failed);
    QVERIFY(!CCoordConvert::Create(*moon, *earth, &failed));
    QVERIFY(failed);
}

void ProjectionTest::impossiblePointsStay()
{
    const double infinity = std::numeric_limits<double>::infinity();
    const auto lonLat = CProjection::CreateProjection(4326);
    for (int code : {900913, 920001, 32650, 31467}) {
        const auto projection = CProjection::CreateProjection(code);
        const auto convert = CCoordConvert::Create(*lonLat, *projection);
        PointD point(infinity, 30);
        QVERIFY(!convert->Convert(point));
        QVERIFY(!projection->BLtoPJ(point));
        QCOMPARE(point, PointD(infinity, 30));
    }

    const auto convert = CCoordConvert::Create(*lonLat, *CProjection::CreateProjection(32650));
    PointD beyondThePole(117, 95), good(117, 39);
    QVERIFY(!convert->Convert(beyondThePole));
    QCOMPARE(beyondThePole, PointD(117, 95));
    QVERIFY(convert->Convert(good));
    COMPARE_POINTS(good, PointD(500000, 4316776.583), 0.01);
}

void ProjectionTest::boxesHoldTheirPole()
{
    const auto polar = CProjection::CreateProjection(u"+proj=stere +lat_0=-90 +lat_ts=-71 +datum=WGS84"_s);
    const auto toLonLat = [&polar](PointD& point) { return polar->PJtoBL(point); };
    const RectB around = ConvertBox({-1e6, -1e6, 2e6, 1e6}, polar.get(), toLonLat);
    QCOMPARE(around.minY, -90.0);
    QVERIFY(around.maxY > -81 && around.maxY < -60);
    QVERIFY(around.minX < -179.9999 && around.maxX > 179.9999);
    const RectB beside = ConvertBox({1e5, 1e5, 1e6, 1e6}, polar.get(), toLonLat);
    QVERIFY(beside.minY > -89 && beside.minX > 0 && beside.maxX < 90);
}

QTEST_APPLESS_MAIN(ProjectionTest)
#include "tst_projection.moc"
