// Where shapefiles and MapInfo files lie: here, and on the maps of other programs.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/projection/coord_convert.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/gdal.h"
#include "tests/mapengine/stores/file_of_others.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class FilePlacesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void systemsOfOthers_data();
    void systemsOfOthers();
    void datumsWithoutName();
    void systemsThatFewUse_data();
    void systemsThatFewUse();
    void systemsWithGridFiles();
    void oneFarPoint();

private:
    QTemporaryDir folder;
};

void FilePlacesTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    PrepareGdal();
}

void FilePlacesTest::systemsOfOthers_data()
{
    QTest::addColumn<int>("system");
    QTest::addColumn<PointD>("stored");
    QTest::addColumn<PointD>("place"); ///< its longitude and latitude
    QTest::newRow("Massachusetts, metres")
        << 26986 << PointD(236000, 900000) << PointD(-71.063068, 42.349667);
    QTest::newRow("Tennessee, feet") << 2204 << PointD(2000000, 100000) << PointD(-86, 34.666666);
    QTest::newRow("Iowa, feet") << 3417 << PointD(4921250, 3280833.3333) << PointD(-93.5, 41.5);
    QTest::newRow("Switzerland") << 2056 << PointD(2600000, 1200000) << PointD(7.438632, 46.951083);
    QTest::newRow("Vietnam") << 3405 << PointD(587000, 2325000) << PointD(105.839104, 21.022726);
    QTest::newRow("Britain") << 27700 << PointD(530000, 180000) << PointD(-0.128354, 51.503991);
    QTest::newRow("Tokyo's plane grid") << 30169 << PointD(0, 0) << PointD(139.830098, 36.003238);
    // Its shifts hold for single basins: none is made.
    QTest::newRow("Beijing 1954") << 21420 << PointD(20500000, 3300000) << PointD(117, 29.818025);
}

/// Longitude and latitude of a file's first point.
static PointD placeHere(const QString& path)
{
    const auto store = openDataset(path, {});
    CGeoDataSets rows = store->FetchAll();
    const CFeature* point = rows.GetNext();
    PointD place = point ? PointD(point->GetEnvelope().minX, point->GetEnvelope().minY) : PointD();
    const auto convert = CCoordConvert::Create(*store->GetSpatialRef(), *CProjection::CreateProjection(4326));
    return convert && convert->Convert(place) ? place : PointD();
}

static bool isNear(const PointD& found, const PointD& place)
{
    constexpr double degree = 111'320, metres = 20;
    const double off =
        degree * std::hypot((found.x - place.x) * std::cos(place.y * M_PI / 180), found.y - place.y);
    if (off >= metres)
        qInfo("%.1f m off", off);
    return off < metres;
}

/// Files lie where they belong, and so do their copies.
void FilePlacesTest::systemsOfOthers()
{
    QFETCH(const int, system);
    QFETCH(const PointD, stored);
    QFETCH(const PointD, place);
    for (const QString& name : {u"theirs.shp"_s, u"theirs.tab"_s}) {
        constexpr int vietnam = 3405;
        if (system == vietnam && name.endsWith(u"tab"_s))
            continue; // other programs leave its datum out there
        const QString path = folder.filePath(name);
        FileOfOthers(path, system).Add(stored);
        QVERIFY2(isNear(placeHere(path), place), qPrintable(name));
        const auto source = openDataset(path, {});
        for (const QString& copied : {u"copied.shp"_s, u"copied.tab"_s}) {
            const QString target = folder.filePath(copied);
            QCOMPARE(CGeoDataProvider::CreateDataset(target, {}, {}, DefinitionOf(source->GetSpatialRef()),
                                                     FeatureType::Point),
                     QString());
            QCOMPARE(copy(*source, *openDataset(target, {})).copied, 1);
            QVERIFY2(isNear(placeHere(target), place), qPrintable(name + u" to "_s + copied));
        }
        QVERIFY2(isNear(FileOfOthers::PlaceIn(folder.filePath(u"copied.shp"_s)), place), qPrintable(name));
    }
}

/// MapInfo files have no name for that of Hong Kong.
void FilePlacesTest::datumsWithoutName()
{
    const QString path = folder.filePath(u"kowloon.tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(
                 path, {}, {}, CProjection::CreateProjection(2326)->GetDefinition(), FeatureType::Point),
             QString());
    const auto store = openDataset(path, {});
    CGeoPoint origin({836694.05, 819069.8});
    QVERIFY(store->BeginEdit() && store->InsertElement(origin));
    QCOMPARE(save(*store), QString());
    const PointD place(114.181003, 22.310604);
    QVERIFY(isNear(placeHere(path), place) && isNear(FileOfOthers::PlaceIn(path), place));
}

void FilePlacesTest::systemsThatFewUse_data()
{
    QTest::addColumn<QString>("system");
    QTest::addColumn<PointD>("place"); ///< in it
    const QString austria = u"+proj=tmerc +lat_0=0 +lon_0=%1 +k=1 +x_0=%2 +y_0=%3 +ellps=bessel +pm=ferro "
                            "+towgs84=577.326,90.129,463.919,5.137,1.474,5.297,2.4232 +units=m +no_defs"_s;
    QTest::newRow("central Austria") << austria.arg(31).arg(0).arg(-5'000'000) << PointD(0, 250'000);
    QTest::newRow("Austria, M31") << austria.arg(31).arg(450'000).arg(0) << PointD(450'000, 5'250'000);
    QTest::newRow("Popayan") << u"+proj=col_urban +lat_0=2.45615988333333 +lon_0=-76.6060916361111 "
                                "+x_0=1052430.525 +y_0=763366.548 +h_0=1740 +ellps=GRS80 "
                                "+towgs84=0,0,0,0,0,0,0 +units=m +no_defs"_s
                             << PointD(1'052'430, 763'366);
}

/// Files are made in them and lie where they belong, or it is said why not.
void FilePlacesTest::systemsThatFewUse()
{
    QFETCH(const QString, system);
    QFETCH(const PointD, place);
    const QTemporaryDir made;
    for (const QString& name : {u"town.shp"_s, u"town.tab"_s}) {
        const QString path = made.filePath(name);
        const QString error = CGeoDataProvider::CreateDataset(path, {}, {}, system, FeatureType::Point);
        QCOMPARE(QFile::exists(path), error.isEmpty());
        if (!error.isEmpty())
            continue;
        const auto convert = CCoordConvert::Create(*CProjection::CreateProjection(system),
                                                   *openDataset(path, {})->GetSpatialRef());
        PointD there = place;
        QVERIFY(!convert || convert->Convert(there));
        constexpr double datum = 1000;
        QVERIFY2(there.Distance(place) < datum, qPrintable(name));
    }
}

/// They may be missing here; the features are there all the same.
void FilePlacesTest::systemsWithGridFiles()
{
    const QString path = folder.filePath(u"grids.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(
                 path, {}, {}, u"+proj=utm +zone=18 +ellps=clrk66 +nadgrids=@conus +units=m +no_defs"_s,
                 FeatureType::Point),
             QString());
    const auto store = openDataset(path, {});
    CGeoPoint point({500000, 4500000});
    QVERIFY(store->BeginEdit() && store->InsertElement(point));
    QCOMPARE(save(*store), QString());
    QCOMPARE(store->GetAllFeatureId().size(), 1u);
}

/// A mistyped one moves no others, whether it is taken or not.
void FilePlacesTest::oneFarPoint()
{
    const QString path = folder.filePath(u"cities.tab"_s);
    const std::vector<PointD> cities = {{114.123456, 30.654321}, {121.474853, 31.230456}};
    for (const double mistyped : {1143.5, 11412345.6}) {
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
        const auto store = openDataset(path, {});
        QVERIFY(store->BeginEdit());
        for (const PointD& city : cities) {
            CGeoPoint point(city);
            QVERIFY(store->InsertElement(point));
        }
        CGeoPoint far({mistyped, 30.65});
        store->InsertElement(far);
        QCOMPARE(save(*store), QString());
        CGeoDataSets rows = store->FetchAll();
        for (const PointD& city : cities) {
            const CFeature* stored = rows.GetNext();
            QVERIFY(stored);
            QVERIFY(PointD(stored->GetEnvelope().minX, stored->GetEnvelope().minY).Distance(city) < 1e-5);
        }
    }
}

QTEST_GUILESS_MAIN(FilePlacesTest)
#include "tst_file_places.moc"
