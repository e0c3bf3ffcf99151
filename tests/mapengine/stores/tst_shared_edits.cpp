// Layers of one database share a connection: while one is edited, the others are opened, searched and
// changed.

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/stores/engine/store_thread.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

using Provider = std::shared_ptr<CGeoDataProvider>;

class SharedEditsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { longestWait = std::chrono::seconds(60); }
    void cleanupTestCase() { server.reset(); }
    void searchesCostNoEdit();
    void searchesOfFilesCostNoEdit();
    void openingCostsNoEdit_data();
    void openingCostsNoEdit();
    void doneIsDone_data() { databases(); }
    void doneIsDone();
    void reasonsAreTold();
    void rowsThatOthersDelete();

private:
    void databases()
    {
        QTest::addColumn<QString>("path");
        QTest::newRow("file") << folder.filePath(u"shared.dbx"_s);
        if (server->IsThere())
            QTest::newRow("server") << server->GetConnection();
    }
    static Provider create(const QString& path, const QString& name)
    {
        const QString system = CProjection::CreateProjection(4326)->GetDefinition(),
                      error = CGeoDataProvider::CreateDataset(
                          path, name, {makeFeild(u"name"_s, FeildType::Char, 9)}, system, FeatureType::Point);
        if (!error.isEmpty())
            qWarning() << error;
        return openDataset(path, name);
    }
    /// A layer on a connection of its own.
    Provider another(const QString& name = u"shown"_s) const
    {
        return openDataset(server->GetConnection() + u";Port=5432"_s, name);
    }
    static bool somebodyWaits(CGeoDataProvider& store)
    {
        return store.QueryAttribute(u"SELECT pid FROM pg_locks WHERE NOT granted"_s).FetchNext();
    }
    static bool addPoint(CGeoDataProvider& store)
    {
        CGeoPoint point({1, 1});
        return store.InsertElement(point);
    }

    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

/// One fails, and the map moves on before the server has said all about it.
void SharedEditsTest::searchesCostNoEdit()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const QString path = server->GetConnection();
    const Provider edited = create(path, u"edited"_s), shown = create(path, u"shown"_s), other = another();
    QVERIFY(edited->BeginEdit() && addPoint(*edited));
    QVERIFY(other->BeginEdit() && other->ExecSql(u"LOCK TABLE spatial_ref_sys"_s));
    {
        const CGeoDataSets rows = shown->QueryDataByBound({0, 0, 2, 2}, QStringList(), u"AND missing > 1"_s);
        QTRY_VERIFY(somebodyWaits(*other));
    }
    QTRY_VERIFY(!somebodyWaits(*other));
    other->CancelEdit();
    QCOMPARE(save(*edited), QString());
    QCOMPARE(edited->GetFeatureCount(), 1);
}

/// The map moves on, and a spatial index keeps a statement open as long as the edit.
void SharedEditsTest::searchesOfFilesCostNoEdit()
{
    const Provider edited = create(folder.filePath(u"indexed.dbx"_s), u"edited"_s);
    QCOMPARE(answerTo([&edited](auto done) { edited->BuildRTreeSpatialIndex(done); }), QString());
    constexpr int edits = 50;
    for (int i = 0; i < edits; ++i) {
        QVERIFY2(edited->BeginEdit() && addPoint(*edited), qPrintable(edited->GetError()));
        for (const double right : {100, 101, 102}) {
            CGeoDataSets rows = edited->QueryDataByBound({0, 2, right, 0});
            while (rows.GetNext())
                ;
        }
        QCOMPARE(save(*edited), QString());
    }
    QCOMPARE(edited->GetAllFeatureId().size(), size_t(edits));
}

void SharedEditsTest::openingCostsNoEdit_data()
{
    QTest::addColumn<bool>("givenUp");
    QTest::newRow("given up") << true;
    QTest::newRow("fails") << false;
}

/// Another layer doesn't open, or is removed before it has.
void SharedEditsTest::openingCostsNoEdit()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    QFETCH(const bool, givenUp);
    const QString path = server->GetConnection();
    const Provider edited = create(path, u"edited"_s), shown = create(path, u"shown"_s), other = another();
    QVERIFY(edited->BeginEdit() && addPoint(*edited));
    if (givenUp) {
        QVERIFY(other->BeginEdit() && other->ExecSql(u"LOCK TABLE shown"_s));
        MapOnPaper map({100, 100});
        auto* layer = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"shown"_s));
        layer->Open(path, u"shown"_s);
        QTRY_VERIFY(somebodyWaits(*other));
        map.GetGeoLayerList()->RemoveAllLayer();
        QTRY_VERIFY(!somebodyWaits(*other));
        other->CancelEdit();
    } else {
        QVERIFY(other->ExecSql(u"INSERT INTO shown(name) VALUES('a')"_s));
        QVERIFY(other->ExecSql(u"CREATE VIEW broken AS SELECT * FROM shown WHERE 1 / (gid - gid) > 0"_s));
        QString error;
        QVERIFY(!CGeoDataProvider::OpenDataset(path, u"broken"_s, 0, error));
    }
    QVERIFY2(addPoint(*edited), qPrintable(edited->GetError()));
    QCOMPARE(save(*edited), QString());
    QCOMPARE(edited->GetFeatureCount(), 2);
}

/// What is changed outside of an edit would go when another layer cancels its own: it is refused until then.
void SharedEditsTest::doneIsDone()
{
    QFETCH(const QString, path);
    const Provider edited = create(path, u"edited"_s), changed = create(path, u"changed"_s);
    const CFeildDef height = makeFeild(u"height"_s, FeildType::Integer);
    const QString sql = u"INSERT INTO changed(name) VALUES('a')"_s;
    QVERIFY(edited->BeginEdit() && addPoint(*edited));
    QVERIFY(!changed->AddFeild(height));
    QVERIFY2(changed->GetError().contains(u"another layer"_s), qPrintable(changed->GetError()));
    QVERIFY(!changed->ExecSql(sql));
    QVERIFY(!changed->InsertRecordWithId(u"gid"_s, sql).GetError().isEmpty());
    for (const QString& query :
         {sql, u"WITH new(name) AS (SELECT 'a')\nINSERT INTO changed(name) SELECT * FROM new"_s}) {
        CGeoDataSets rows = changed->QueryAttribute(query);
        QVERIFY(!rows.FetchNext() && !rows.GetError().isEmpty());
    }
    QVERIFY(!answerTo([&](auto done) { changed->BuildRTreeSpatialIndex(done); }).isEmpty());

    // In an edit of its own it belongs to that.
    QVERIFY(changed->BeginEdit() && changed->AddFeild(height));
    QCOMPARE(save(*changed), QString());
    edited->CancelEdit();
    QVERIFY2(changed->ExecSql(sql), qPrintable(changed->GetError()));
    QCOMPARE(openDataset(path, u"changed"_s)->GetFeildList().size(), 2u);
    QCOMPARE(changed->GetAllFeatureId().size(), 1u);
    QCOMPARE(edited->GetAllFeatureId().size(), 1u); // what it had changed was saved with the other one
}

/// Also when the file itself undoes everything for it.
void SharedEditsTest::reasonsAreTold()
{
    const Provider edited = create(folder.filePath(u"reasons.dbx"_s), u"edited"_s);
    QVERIFY(edited->BeginEdit() && addPoint(*edited));
    QVERIFY(!edited->ExecSql(u"UPDATE edited SET the_geom=GeomFromText('LINESTRING(0 0,1 1)',4326)"_s));
    QVERIFY2(edited->GetError().contains(u"constraint"_s), qPrintable(edited->GetError()));
    QVERIFY(!addPoint(*edited));
    QVERIFY2(edited->GetError().contains(u"undone"_s), qPrintable(edited->GetError()));
    QVERIFY(!save(*edited).isEmpty());
}

/// Nobody hears that a feature has moved which another program is taking away.
void SharedEditsTest::rowsThatOthersDelete()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const Provider edited = create(server->GetConnection(), u"moved"_s), other = another(u"moved"_s);
    CGeoPoint point({1, 1});
    QVERIFY(edited->BeginEdit() && edited->InsertElement(point));
    QCOMPARE(save(*edited), QString());
    QVERIFY(other->BeginEdit() && other->RemoveFeature(point.GetGraphID()) && edited->BeginEdit());
    QVERIFY(!edited->UpdateFeature(point));
    QVERIFY2(edited->GetError().contains(u"lock"_s), qPrintable(edited->GetError()));
    QCOMPARE(save(*other), QString());
    QVERIFY(!edited->UpdateFeature(point));
}

QTEST_MAIN(SharedEditsTest)
#include "tst_shared_edits.moc"
