// Tables that other programs made, and change while they are shown.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/stores/engine/store_thread.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

using Provider = std::shared_ptr<CGeoDataProvider>;

class TablesOfOthersTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { longestWait = std::chrono::seconds(60); }
    void cleanupTestCase() { server.reset(); }
    void onlyOneRowIsDeleted_data();
    void onlyOneRowIsDeleted();
    void fieldsOfCopies();
    void columnsGoMeanwhile();
    void numbersOfTheServer();
    void webMaps();
    void rightsThatAreGone();
    void countAfterLostCommit();
    void whatCannotBeShown();
    void hugeValuesAreRefused();
    void endlessTablesEndWithTheirMap();
    void fullDisk();

private:
    QStringList paths() const
    {
        QStringList paths = {folder.filePath(u"others.dbx"_s)};
        if (server->IsThere())
            paths << server->GetConnection();
        return paths;
    }
    /// Where its points lie.
    static std::vector<double> placesIn(const CGeoDataProvider& store, CGeoDataSets rows)
    {
        std::vector<double> places;
        while (const CFeature* feature = rows.GetNext())
            places.push_back(feature->GetEnvelope().minX);
        if (!rows.GetError().isEmpty())
            qWarning() << rows.GetError() << store.GetError();
        std::sort(places.begin(), places.end());
        return places;
    }

    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void TablesOfOthersTest::onlyOneRowIsDeleted_data()
{
    QTest::addColumn<QString>("columns");
    QTest::addColumn<QString>("keys"); ///< of three points
    QTest::addColumn<bool>("editedInFiles");
    QTest::addColumn<bool>("editedInPostgis");
    QTest::newRow("two columns") << u"a integer,b integer,PRIMARY KEY(a,b)"_s << u"1,1;1,2;2,1"_s << true
                                 << false;
    QTest::newRow("texts") << u"a text PRIMARY KEY,b text"_s << u"'a','';'0','';'c',''"_s << true << false;
    QTest::newRow("large numbers") << u"a bigint PRIMARY KEY,b text"_s << u"1,'';4294967297,'';3,''"_s << true
                                   << false;
    QTest::newRow("large rows") << u"a integer PRIMARY KEY,b text"_s << u"1,'';2147483647,'';3,''"_s << true
                                << true;
    QTest::newRow("gid is no key") << u"a integer PRIMARY KEY,gid integer"_s << u"4,1;5,2;6,1"_s << true
                                   << true;
    QTest::newRow("gid alone") << u"gid integer,rowid integer"_s << u"1,1;2,1;1,1"_s << true << false;
}

/// Or none: what can't be told apart is only shown.
void TablesOfOthersTest::onlyOneRowIsDeleted()
{
    QFETCH(const QString, columns);
    QFETCH(const QString, keys);
    QFETCH(const bool, editedInFiles);
    QFETCH(const bool, editedInPostgis);
    for (const QString& path : paths()) {
        const bool isFile = path.endsWith(u".dbx"_s);
        QStringList statements = {u"DROP TABLE IF EXISTS houses"_s,
                                  u"CREATE TABLE houses(%1)"_s.arg(columns)};
        statements << (isFile ? u"SELECT AddGeometryColumn('houses','geom',0,'POINT',2)"_s
                              : u"ALTER TABLE houses ADD COLUMN geom geometry(Point)"_s);
        int x = 0;
        for (const QString& key : keys.split(u';'))
            statements << u"INSERT INTO houses VALUES(%1,%2(%3,1))"_s.arg(
                key, isFile ? u"MakePoint"_s : u"ST_MakePoint"_s, QString::number(++x));
        if (isFile)
            statements.replaceInStrings(u",1))"_s, u",1,0))"_s);
        run(path, statements);
        const Provider houses = openDataset(path, u"houses"_s);
        QVERIFY(houses);
        QCOMPARE(placesIn(*houses, houses->FetchAll()), (std::vector<double>{1, 2, 3}));
        const bool edited = isFile ? editedInFiles : editedInPostgis;
        QCOMPARE(houses->IsReadOnly(), !edited);
        QCOMPARE(houses->BeginEdit(), edited);
        if (edited) {
            CGeoDataSets rows = houses->QueryDataByBound({0.5, 0.5, 1.5, 1.5});
            const CFeature* first = rows.GetNext();
            QVERIFY(first);
            QVERIFY2(houses->RemoveFeature(first->GetGraphID()), qPrintable(houses->GetError()));
            QCOMPARE(placesIn(*houses, houses->FetchAll()), (std::vector<double>{2, 3}));
            houses->CancelEdit();
        } else
            QVERIFY(houses->GetError().contains(u"only shown"_s));
        if (isFile)
            run(path, {u"SELECT DiscardGeometryColumn('houses','geom')"_s});
    }
}

/// Endless texts stay whole, and a field that has the name of a database's own column gets another one.
void TablesOfOthersTest::fieldsOfCopies()
{
    const QString exported = folder.filePath(u"exported.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(exported, {},
                                             {makeFeild(u"gid"_s, FeildType::Integer),
                                              makeFeild(u"xmin"_s, FeildType::Integer),
                                              makeFeild(u"gid_1"_s, FeildType::Integer)},
                                             {}, FeatureType::Point),
             QString());
    const Provider source = openDataset(exported, {});
    CGeoPoint point({1, 1});
    QVERIFY(source->BeginEdit() && source->InsertElement(point, {{u"gid"_s, FeildType::Integer, 77},
                                                                 {u"xmin"_s, FeildType::Integer, 78},
                                                                 {u"gid_1"_s, FeildType::Integer, 79}}));
    QCOMPARE(save(*source), QString());
    for (const QString& path : paths()) {
        QCOMPARE(
            CGeoDataProvider::CreateDataset(path, u"taken"_s, source->GetFeildList(), {}, FeatureType::Point),
            QString());
        const Provider taken = openDataset(path, u"taken"_s);
        QCOMPARE(copy(*source, *taken).copied, 1);
        CGeoDataSets rows = taken->FetchAll();
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetFeildInt(rows.GetFeildIndex(u"gid_2")), 77);
        QCOMPARE(rows.GetFeildInt(rows.GetFeildIndex(u"xmin_1")), 78);
        QCOMPARE(rows.GetFeildInt(rows.GetFeildIndex(u"gid_1")), 79);
    }
    if (!server->IsThere())
        return;
    const QString path = server->GetConnection();
    run(path, {u"CREATE TABLE notes(gid serial PRIMARY KEY,note text,geom geometry(Point))"_s,
               u"INSERT INTO notes(note,geom) VALUES(repeat('x',3000),ST_MakePoint(1,1))"_s});
    const Provider notes = openDataset(path, u"notes"_s);
    QCOMPARE(
        CGeoDataProvider::CreateDataset(path, u"notes2"_s, notes->GetFeildList(), {}, FeatureType::Point),
        QString());
    const Provider copied = openDataset(path, u"notes2"_s);
    QCOMPARE(copy(*notes, *copied).copied, 1);
    CGeoDataSets rows = copied->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0).size(), 3000);
}

void TablesOfOthersTest::columnsGoMeanwhile()
{
    for (const QString& path : paths()) {
        const CGeoFeildList fields = {makeFeild(u"kept"_s, FeildType::Char, 9),
                                      makeFeild(u"lost"_s, FeildType::Char, 9)};
        QCOMPARE(CGeoDataProvider::CreateDataset(path, u"changing"_s, fields, {}, FeatureType::Point),
                 QString());
        const Provider changing = openDataset(path, u"changing"_s);
        CGeoPoint point({1, 1});
        QVERIFY(changing->BeginEdit() &&
                changing->InsertElement(
                    point, {{u"kept"_s, FeildType::Char, u"a"_s}, {u"lost"_s, FeildType::Char, u"b"_s}}));
        QCOMPARE(save(*changing), QString());
        run(path, {u"ALTER TABLE changing DROP COLUMN lost"_s});
        QVERIFY(changing->BeginEdit());
        point.SetPoint({1.5, 1});
        QVERIFY2(changing->UpdateFeature(point), qPrintable(changing->GetError()));
        QCOMPARE(save(*changing), QString());
        for (int i = 0; i < 2; ++i) {
            CGeoDataSets rows = changing->QueryDataByBound({0, 0, 2, 2});
            QVERIFY2(rows.GetNext(), qPrintable(rows.GetError()));
            QCOMPARE(rows.GetFeildString(rows.GetFeildIndex(u"kept")), u"a"_s);
            QVERIFY(rows.IsNull(rows.GetFeildIndex(u"lost")));
        }
    }
}

/// Which it gives alone, unless it is told otherwise; and what its times are without end.
void TablesOfOthersTest::numbersOfTheServer()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    run(server->GetConnection(),
        {u"CREATE TABLE modern(gid int GENERATED ALWAYS AS IDENTITY PRIMARY KEY,day date,at timestamptz,"
         "geom geometry(Point))"_s,
         u"INSERT INTO modern(day,at,geom) VALUES('infinity','-infinity',ST_MakePoint(1,1))"_s});
    const Provider modern = openDataset(server->GetConnection(), u"modern"_s);
    CGeoDataSets rows = modern->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0), u"infinity"_s);
    QCOMPARE(rows.GetFeildString(1), u"-infinity"_s);
    CGeoPoint point({3, 3});
    QVERIFY(modern->BeginEdit() && modern->InsertElement(point) && modern->RemoveFeature(point.GetGraphID()));
    QVERIFY2(modern->InsertElement(point), qPrintable(modern->GetError()));
    modern->CancelEdit();
}

/// Their system has another number there, and is the map's own all the same.
void TablesOfOthersTest::webMaps()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    run(server->GetConnection(), {u"CREATE TABLE web(gid serial PRIMARY KEY,geom geometry(Point,3857))"_s});
    QCOMPARE(openDataset(server->GetConnection(), u"web"_s)->GetSpatialRef()->GetEpsgCode(), 900913);
}

/// The table is there all the same.
void TablesOfOthersTest::rightsThatAreGone()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const QString path = server->GetConnection(), guest = QString(path).replace(u"=mapper"_s, u"=guest"_s);
    run(path, {u"CREATE ROLE guest LOGIN"_s, u"GRANT SELECT ON \"any\" TO guest"_s});
    const Provider seen = openDataset(guest, u"any"_s);
    QVERIFY(openDataset(path, u"any"_s)->ExecSql(u"REVOKE ALL ON \"any\" FROM guest"_s));
    CGeoDataSets rows = seen->QueryDataByBound({0, 0, 2, 2});
    QVERIFY(!rows.GetNext());
    QString error;
    QVERIFY(!CGeoDataProvider::OpenDataset(guest, u"any"_s, 0, error));
    for (const QString& told : {rows.GetError(), error})
        QVERIFY2(told.contains(u"permission denied"_s), qPrintable(told));
}

void TablesOfOthersTest::countAfterLostCommit()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const QString path = server->GetConnection();
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"cut"_s, {}, {}, FeatureType::Point), QString());
    const Provider cut = openDataset(path, u"cut"_s);
    CGeoPoint point({1, 1});
    QVERIFY(cut->BeginEdit() && cut->InsertElement(point));
    const Provider other = openDataset(path + u";Port=5432"_s, u"cut"_s); // over a connection of its own
    QVERIFY(other
                ->QueryAttribute(u"SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE "
                                 "pid<>pg_backend_pid() AND datname='postgres'"_s)
                .FetchNext());
    QVERIFY(!save(*cut).isEmpty());
    QTRY_COMPARE_WITH_TIMEOUT(cut->GetFeatureCount(), 0, 20'000);
}

/// A copy tells of what it leaves out.
void TablesOfOthersTest::whatCannotBeShown()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    run(server->GetConnection(),
        {u"CREATE TABLE curves(gid serial PRIMARY KEY,geom geometry)"_s,
         u"INSERT INTO curves(geom) VALUES(ST_MakePoint(1,1)),(ST_GeomFromText('TRIANGLE((0 0,0 9,9 0,0 "
         u"0))')),"
         "(ST_GeomFromText('CURVEPOLYGON(CIRCULARSTRING(0 0,4 0,4 4,0 4,0 0))'))"_s});
    const Provider curves = openDataset(server->GetConnection(), u"curves"_s);
    const QString path = folder.filePath(u"curves.dbx"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"curves"_s, {}, {}, FeatureType::None), QString());
    const Provider target = openDataset(path, u"curves"_s);
    const ImportResult result = copy(*curves, *target);
    QCOMPARE(result.copied, 1);
    QCOMPARE(result.refused, 2);
}

/// Some bytes in a file may ask for more memory than there is.
void TablesOfOthersTest::hugeValuesAreRefused()
{
    const QString path = folder.filePath(u"huge.dbx"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"huge"_s, {}, {}, FeatureType::Point), QString());
    run(path,
        {u"DROP TABLE huge"_s, u"CREATE VIEW huge AS SELECT 1 AS gid,zeroblob(900000000) AS the_geom"_s});
    QString error;
    QVERIFY(!CGeoDataProvider::OpenDataset(path, u"huge"_s, 0, error));
    QVERIFY2(error.contains(u"too big"_s), qPrintable(error));
}

void TablesOfOthersTest::endlessTablesEndWithTheirMap()
{
    const QString path = folder.filePath(u"endless.dbx"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"endless"_s, {}, {}, FeatureType::Point), QString());
    run(path,
        {u"DROP TABLE endless"_s, u"CREATE VIEW endless AS WITH RECURSIVE c(gid) AS (SELECT 1 UNION ALL "
                                  "SELECT gid+1 FROM c) SELECT gid,x'00' AS the_geom FROM c"_s});
    const QString other = folder.filePath(u"endless.sqlite"_s); // is read by GDAL
    QVERIFY(QFile::copy(path, other));
    // Seconds that other threads than this one compute in half a second.
    const auto others = [] {
        const auto used = [] {
            timespec own{};
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &own);
            return double(std::clock()) / CLOCKS_PER_SEC - double(own.tv_sec) - double(own.tv_nsec) / 1e9;
        };
        const double before = used();
        QTest::qWait(500);
        return used() - before;
    };
    constexpr double some = 0.01;
    for (const QString& file : {path, other}) {
        auto map = std::make_unique<MapHostWindow>(QSize(300, 300));
        map->AddDataset(file, u"endless"_s);
        QTest::qWait(1000);
        QTRY_VERIFY_WITH_TIMEOUT(others() > some, 20'000);
        QCOMPARE(map->opening, 1);
        map.reset();
        QTRY_VERIFY_WITH_TIMEOUT(others() < some, 20'000);
    }
}

void TablesOfOthersTest::fullDisk()
{
    const FullDisk full(100'000);
    const QString error =
        CGeoDataProvider::CreateDataset(folder.filePath(u"full.db"_s), {}, {}, {}, FeatureType::Point);
    QVERIFY2(error.contains(u"disk"_s, Qt::CaseInsensitive), qPrintable(error));
    QCOMPARE(QDir(folder.path()).entryList({u"full*"_s}), QStringList());
}

QTEST_MAIN(TablesOfOthersTest)
#include "tst_tables_of_others.moc"
