// Rows of other programs hold more than features do. An edit changes only what was edited.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/projection/projection.h"
#include "mapengine/stores/engine/store_thread.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class RowsOfOthersTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { longestWait = std::chrono::seconds(60); }
    void cleanupTestCase() { server.reset(); }
    void rowsComeBackWhole_data();
    void rowsComeBackWhole();
    void heightsStay_data();
    void heightsStay();
    void systemsOfRows();

private:
    /// The first column of what a query gives.
    static QStringList ask(const QString& path, const QString& sql)
    {
        CGeoDataSets rows = openDataset(path, u"any"_s)->QueryAttribute(sql);
        QStringList all;
        while (rows.FetchNext())
            all << rows.GetFeildString(0);
        if (!rows.GetError().isEmpty())
            qWarning() << rows.GetError();
        return all;
    }

    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void RowsOfOthersTest::rowsComeBackWhole_data()
{
    QTest::addColumn<QString>("path");
    QTest::addColumn<QStringList>("statements");
    QTest::addColumn<QString>("all");
    QTest::newRow("file")
        << folder.filePath(u"whole.dbx"_s)
        << QStringList{u"CREATE TABLE houses(id INTEGER PRIMARY KEY,at timestamp,day date,size integer)"_s,
                       u"SELECT AddGeometryColumn('houses','geom',0,'POINT','XYZ')"_s,
                       u"INSERT INTO houses VALUES(1,'2024-02-29T12:00:00.123Z','2024-02-29',1.5,"
                       "MakePointZ(1,1,7,0))"_s}
        << u"SELECT at||' '||day||' '||size||AsText(geom) FROM houses"_s;
    if (!server->IsThere())
        return;
    QTest::newRow("server")
        << server->GetConnection()
        << QStringList{u"CREATE TABLE houses(id integer PRIMARY KEY,geom geometry(PointZ),at timestamptz,day "
                       "date,twice integer GENERATED ALWAYS AS (id*2) STORED)"_s,
                       u"INSERT INTO houses VALUES(1,ST_MakePoint(1,1,7),'2024-02-29 12:00:00.123456',"
                       "'2024-02-29')"_s}
        << u"SELECT houses::text FROM houses"_s;
}

/// When a change or their deletion is undone, with many others or alone.
void RowsOfOthersTest::rowsComeBackWhole()
{
    QFETCH(const QString, path);
    QFETCH(const QStringList, statements);
    QFETCH(const QString, all);
    run(path, statements);
    const QStringList before = ask(path, all);
    QCOMPARE(before.size(), 1);
    const auto houses = openDataset(path, u"houses"_s);
    CGeoDataSets rows = houses->FetchAll();
    QVERIFY(rows.GetNext());
    const std::unique_ptr<CFeature> house = rows.GetCur()->Clone();
    const std::vector<FieldAttrib> values = rows.GetFeildValues();
    QVERIFY(houses->BeginEdit());
    QVERIFY(houses->UpdateAttribute(1, {{u"at"_s, FeildType::DateTime, u"2025-01-01 00:00:00"_s}}));
    QVERIFY2(houses->UpdateAttribute(1, {values.front()}), qPrintable(houses->GetError()));
    QCOMPARE(save(*houses), QString());
    QCOMPARE(ask(path, all), before);
    for (const bool alone : {false, true}) {
        QVERIFY(houses->BeginEdit() && houses->RemoveFeature(1));
        QVERIFY2(alone ? houses->InsertElement(*house, values)
                       : houses->RestoreFeatures({{std::shared_ptr<CFeature>(house->Clone()), values}}),
                 qPrintable(houses->GetError()));
        QCOMPARE(save(*houses), QString());
        QCOMPARE(ask(path, all), before);
    }
}

void RowsOfOthersTest::heightsStay_data()
{
    QTest::addColumn<QString>("path");
    QTest::addColumn<QStringList>("statements");
    QTest::addColumn<bool>("takesFlatOnes");
    QTest::newRow("file") << folder.filePath(u"heights.dbx"_s)
                          << QStringList{u"CREATE TABLE towers(id INTEGER PRIMARY KEY)"_s,
                                         u"SELECT AddGeometryColumn('towers','geom',0,'POINT','XYZ')"_s,
                                         u"INSERT INTO towers VALUES(1,MakePointZ(1,1,7,0))"_s}
                          << false;
    if (server->IsThere())
        QTest::newRow("server, without a type")
            << server->GetConnection()
            << QStringList{u"CREATE TABLE towers(id serial PRIMARY KEY,geom geometry)"_s,
                           u"INSERT INTO towers(geom) VALUES(ST_MakePoint(1,1,7))"_s}
            << true;
}

/// What would lose them is refused, and costs no other edit.
void RowsOfOthersTest::heightsStay()
{
    QFETCH(const QString, path);
    QFETCH(const QStringList, statements);
    QFETCH(const bool, takesFlatOnes);
    run(path, statements);
    const auto towers = openDataset(path, u"towers"_s), any = openDataset(path, u"any"_s);
    CGeoPoint other({1, 1}), moved({2, 2}), same({1, 1}), added({3, 3});
    moved.SetGraphID(1);
    same.SetGraphID(1);
    QVERIFY(any->BeginEdit() && any->InsertElement(other) && towers->BeginEdit());
    QVERIFY(!towers->UpdateFeature(moved));
    QVERIFY2(towers->GetError().contains(u"heights"_s), qPrintable(towers->GetError()));
    QVERIFY2(towers->UpdateFeature(same), qPrintable(towers->GetError()));
    QCOMPARE(towers->InsertElement(added), takesFlatOnes);
    QCOMPARE(save(*any), QString());
    QCOMPARE(save(*towers), QString());
    QCOMPARE(any->GetFeatureCount(), 1);
    QCOMPARE(ask(path, u"SELECT ST_Z(geom) FROM towers WHERE id=1"_s), QStringList(u"7"_s));
}

/// A column without a type leaves them to each row.
void RowsOfOthersTest::systemsOfRows()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const QString path = server->GetConnection();
    run(path, {u"CREATE TABLE chosen(id serial,note text,geom geometry,PRIMARY KEY(id) INCLUDE(note))"_s,
               u"INSERT INTO chosen(geom) VALUES(ST_SetSRID(ST_MakePoint(1,1),4326))"_s});
    const auto chosen = openDataset(path, u"chosen"_s);
    QVERIFY(chosen->GetSpatialRef() && chosen->GetSpatialRef()->IsLatLong());
    CGeoPoint moved({2, 2}), added({3, 3});
    moved.SetGraphID(1);
    QVERIFY2(chosen->BeginEdit(), qPrintable(chosen->GetError()));
    QVERIFY2(chosen->UpdateFeature(moved) && chosen->InsertElement(added), qPrintable(chosen->GetError()));
    QCOMPARE(save(*chosen), QString());
    QCOMPARE(ask(path, u"SELECT ST_AsEWKT(geom) FROM chosen ORDER BY id"_s),
             QStringList({u"SRID=4326;POINT(2 2)"_s, u"SRID=4326;POINT(3 3)"_s}));

    // Also when others have gone, and with several systems in one table.
    const auto draw = [](double x) { return std::make_shared<CGeoPoint>(PointD(x, x)); };
    QVERIFY(chosen->BeginEdit() && chosen->RemoveFeatures({1, 2}).size() == 2);
    QCOMPARE(save(*chosen), QString());
    QVERIFY(chosen->BeginEdit() && chosen->InsertElement(*draw(4)));
    QCOMPARE(save(*chosen), QString());
    run(path, {u"INSERT INTO chosen(geom) VALUES(ST_SetSRID(ST_MakePoint(5,5),3857))"_s});
    const auto mixed = openDataset(path, u"chosen"_s);
    const auto wgs = draw(4), mercator = draw(5);
    wgs->SetGraphID(3);
    mercator->SetGraphID(4);
    QVERIFY(mixed->BeginEdit() && mixed->RemoveFeatures({3, 4}).size() == 2);
    QVERIFY2(mixed->RestoreFeatures({{wgs, {}}, {mercator, {}}}), qPrintable(mixed->GetError()));
    QCOMPARE(save(*mixed), QString());
    QCOMPARE(ask(path, u"SELECT ST_AsEWKT(geom) FROM chosen ORDER BY id"_s),
             QStringList({u"SRID=4326;POINT(4 4)"_s, u"SRID=3857;POINT(5 5)"_s}));
}

QTEST_GUILESS_MAIN(RowsOfOthersTest)
#include "tst_rows_of_others.moc"
