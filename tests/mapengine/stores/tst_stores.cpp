// Every store answers the same questions in the same way.

#include <QElapsedTimer>
#include <QTcpServer>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/wkt.h"
#include "mapengine/projection/projection.h"
#include "mapengine/stores/engine/store_thread.h"
#include "tests/mapengine/stores/stand_ins.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using Ids = std::vector<int>;
using Provider = std::shared_ptr<CGeoDataProvider>;

Ids idsOf(CGeoDataSets rows)
{
    Ids ids;
    while (const CFeature* feature = rows.GetNext())
        ids.push_back(feature->GetGraphID());
    if (!rows.GetError().isEmpty())
        qWarning() << rows.GetError();
    std::sort(ids.begin(), ids.end());
    return ids;
}

/// The simple shapes of which a feature consists, and where the names of areas stand.
QStringList partsOf(const CFeature& feature)
{
    QStringList parts;
    if (const auto* several = dynamic_cast<const CGeoCollection*>(&feature)) {
        for (int i = 0; i < several->GetFeatureCount(); ++i)
            parts += partsOf(*several->GetSubFeature(i));
    } else {
        const auto* area = dynamic_cast<const CGeoPolygon*>(&feature);
        const PointD name = area ? area->CalLabelPos() : PointD();
        parts << ToWkt(feature) + u" %1 %2"_s.arg(name.x).arg(name.y);
    }
    parts.sort();
    return parts;
}

/// Another dataset in the store of the current row of everyStore_data().
Provider newDataset(const QString& name, FeatureType type)
{
    QFETCH(QString, path);
    QFETCH(const bool, several);
    const QString dataset = several ? name : u"maindata"_s;
    path.replace(u"Town.DB"_s, name + u".DB"_s);
    [&] { QCOMPARE(CGeoDataProvider::CreateDataset(path, dataset, {}, {}, type), QString()); }();
    return openDataset(path, dataset);
}

} // namespace

class StoresTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase() { server.reset(); }
    void everyStore_data();
    void everyStore();
    void searchesSeeEveryChange_data() { everyStore_data(); }
    void searchesSeeEveryChange();
    void sharedTransaction_data() { everyStore_data(); }
    void sharedTransaction();
    void shapesFitTheirDataset_data() { everyStore_data(); }
    void shapesFitTheirDataset();
    void collectionsStayWhole_data() { everyStore_data(); }
    void collectionsStayWhole();
    void slowStepsAreTakenBack();
    void tablesOfOthers();
    void connectionsHaveNames();
    void systemsWithoutCode();
    void peersThatDoNotAnswer();

private:
    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void StoresTest::initTestCase()
{
    longestWait = 60s;
    if (server->IsThere())
        provideStandIns(*server);
}

void StoresTest::everyStore_data()
{
    QTest::addColumn<QString>("path");
    QTest::addColumn<bool>("several");
    QTest::newRow("one dataset in a file") << folder.filePath(u"Town.DB"_s) << false;
    QTest::newRow("several in a file") << folder.filePath(u"town.dbx"_s) << true;
    QTest::newRow("in memory") << u"memory:town"_s << true;
    if (server->IsThere()) {
        QTest::newRow("PostGIS") << server->GetConnection() << true;
        QTest::newRow("SQL Server, as if") << u"NetData=SQLServer;Server=somewhere"_s << true;
        QTest::newRow("Oracle, as if") << u"NetData=Oracle;Server=somewhere"_s << true;
    }
}

void StoresTest::everyStore()
{
    QFETCH(const QString, path);
    QFETCH(const bool, several);
    const bool isSqlServer = path.contains(u"=SQLServer"_s), isOracle = path.contains(u"=Oracle"_s);
    // SQL Server's bytes have always been in columns of other names.
    const QString pictures = isSqlServer ? u"Zpicture"_s : u"picture"_s;
    std::vector<FieldAttrib> values = everyValue(u"东湖公园"_s, u"East Lake"_s);
    values.back().name = pictures;
    const QString degrees = u"+proj=longlat +datum=WGS84 +no_defs"_s,
                  name = several ? u"Places"_s : u"maindata"_s;
    QCOMPARE(CGeoDataProvider::CreateDataset(path, name, everyFeild(), degrees, FeatureType::Point),
             QString());
    QString error;
    const QStringList names = CGeoDataProvider::GetAllDatasetName(path, error);
    QCOMPARE(names.size(), 1);
    QCOMPARE(names[0].toLower(), name.toLower());

    Provider places = openDataset(path, name);
    QVERIFY(places);
    QCOMPARE(places->GetDataType(), FeatureType::Point);
    QCOMPARE(places->GetFeatureCount(), 0);
    QVERIFY(!places->GetBound().valid);
    QVERIFY(places->GetSpatialRef() && places->GetSpatialRef()->IsLatLong());
    QCOMPARE(places->GetFeildList().size(), everyFeild().size());
    QCOMPARE(places->GetFeildList()[0].GetLength(), 40);

    // Nothing outside of an edit.
    CGeoPoint first({116.5, 39.5});
    QVERIFY(!places->InsertElement(first));
    QVERIFY(!places->GetError().isEmpty());
    QVERIFY2(places->BeginEdit(), qPrintable(places->GetError()));
    QVERIFY2(places->InsertElement(first, values), qPrintable(places->GetError()));
    QCOMPARE(first.GetGraphID(), 1);
    CGeoPoint own({117, 40});
    own.SetGraphID(7);
    own.zLevel = 3;
    QVERIFY2(places->InsertElement(own), qPrintable(places->GetError()));
    QVERIFY(!places->InsertElement(own)); // the id is taken
    CGeoPolyLine line(CCoordSequence({{1, 1}, {2, 2}}));
    QVERIFY(!places->InsertElement(line)); // another kind
    CGeoPoint next({118, 41});
    QVERIFY2(places->InsertElement(next), qPrintable(places->GetError()));
    const int third = next.GetGraphID();
    QVERIFY(third != 1 && third != 7);
    QCOMPARE(save(*places), QString());

    // What is there, also after opening it anew.
    places.reset();
    places = openDataset(path, name);
    QCOMPARE(places->GetFeatureCount(), 3);
    QCOMPARE(places->GetBound(), RectB(116.5, 39.5, 118, 41));
    const Ids all = third < 7 ? Ids{1, third, 7} : Ids{1, 7, third};
    QCOMPARE(places->GetAllFeatureId().size(), 3u);
    QCOMPARE(idsOf(places->FetchAll()), all);
    CGeoDataSets rows = places->GetFeatureById({7, 99, 1});
    QCOMPARE(rows.GetNext()->GetGraphID(), 7);
    QCOMPARE(rows.GetCur()->zLevel, 3);
    QVERIFY(rows.IsNull(0));
    QVERIFY(rows.GetNext());
    for (const FieldAttrib& value : values) {
        const int index = rows.GetFeildIndex(value.name);
        QVERIFY2(rows.GetFeildValue(index) == value.value,
                 qPrintable(value.name + rows.GetFeildString(index)));
    }
    QVERIFY(!rows.GetNext());

    // With an index by place and without.
    for (int i = 0; i < 2; ++i) {
        QCOMPARE(idsOf(places->QueryDataByBound({116, 39, 117, 40}, QStringList(u"name"_s))), (Ids{1, 7}));
        const auto area = FromWkt(u"POLYGON ((116 39, 117.5 39, 117.5 40.5, 116 40.5, 116 39))"_s);
        QCOMPARE(idsOf(places->QueryByFeature(*area, CRelateOp::Within)), (Ids{1, 7}));
        QCOMPARE(idsOf(places->QueryByFeature(*area, CRelateOp::Disjoint)), Ids{third});
        QCOMPARE(answerTo([&](auto done) { places->BuildRTreeSpatialIndex(done); }), QString());
    }
    const QString table = isOracle                                   ? u"PLACES"_s
                          : isSqlServer                              ? name
                          : several && path.startsWith(u"NetData"_s) ? u"places"_s
                                                                     : name;
    const QString quoted = u'"' + table + u'"';
    QCOMPARE(idsOf(places->QueryDataBySql(u"SELECT * FROM "_s + quoted + u" WHERE "_s +
                                          (isOracle ? u"\"GID\""_s : u"gid"_s) + u"<>7"_s)),
             (Ids{1, third}));
    CGeoDataSets counted = places->QueryAttribute(u"SELECT count(*) AS n FROM "_s + quoted);
    QVERIFY(counted.FetchNext());
    QCOMPARE(counted.GetFeildInt(counted.GetFeildIndex(u"n")), 3);
    CGeoDataSets refused = places->QueryAttribute(u"SELECT nothing FROM nowhere"_s);
    QVERIFY(!refused.FetchNext() && !refused.GetError().isEmpty());

    // Changes, and one that is cancelled.
    QVERIFY(places->BeginEdit());
    first.SetPoint({110, 30});
    QVERIFY2(places->UpdateFeature(first), qPrintable(places->GetError()));
    QVERIFY2(places->UpdateAttribute(
                 1, {{u"name"_s, FeildType::Char, u"O'Neill; --"_s}, {u"year"_s, FeildType::SmallInt, {}}}),
             qPrintable(places->GetError()));
    QVERIFY(!places->UpdateAttribute(99, {{u"name"_s, FeildType::Char, u"nobody"_s}}));
    QVERIFY(places->RemoveFeature(7));
    QVERIFY(!places->RemoveFeature(7));
    if (path == server->GetConnection()) {
        CGeoDataSets added =
            places->InsertRecordWithId(u"gid"_s, u"INSERT INTO places (name) VALUES ('new')"_s);
        QVERIFY2(added.FetchNext(), qPrintable(added.GetError()));
        const int id = added.GetFeildInt(added.GetFeildIndex(u"gid"));
        QVERIFY(id > third && places->RemoveFeature(id));
        // Nor does one that nobody wants any more, as when the map moves on.
        const CGeoDataSets slow = places->QueryAttribute(u"SELECT pg_sleep(30)"_s);
        QTest::qWait(200);
    }
    // A query that is refused takes no edits with it.
    QVERIFY(!places->QueryAttribute(u"SELECT nothing FROM nowhere"_s).FetchNext());
    QCOMPARE(save(*places), QString());
    QVERIFY(places->BeginEdit());
    QVERIFY(places->RemoveAll());
    places->CancelEdit();
    const bool keeps = path.startsWith(u"memory:"_s);
    QCOMPARE(idsOf(places->FetchAll()), keeps ? Ids() : (Ids{1, third}));
    if (keeps)
        return;
    rows = places->GetFeatureById({1});
    QCOMPARE(rows.GetNext()->GetEnvelope(), RectB(110, 30, 110, 30));
    QCOMPARE(rows.GetFeildString(rows.GetFeildIndex(u"name")), u"O'Neill; --"_s);
    QVERIFY(rows.IsNull(rows.GetFeildIndex(u"year")));

    // Fields and their indexes.
    QCOMPARE(answerTo([&](auto done) { places->BuildBTreeAttriIndex(u"order"_s, done); }), QString());
    QCOMPARE(places->GetFeildList()[size_t(GetFeildIndex(places->GetFeildList(), u"order"))].index, 1);
    QVERIFY2(places->DeleteFeild(u"order"_s), qPrintable(places->GetError()));
    QVERIFY2(places->AddFeild(makeFeild(u"desc"_s, FeildType::DateTime)), qPrintable(places->GetError()));
    QVERIFY(!places->AddFeild(makeFeild(u"a b"_s, FeildType::Char)));
    QVERIFY(GetFeildIndex(places->GetFeildList(), u"desc") >= 0);

    // A dataset of that name is replaced, or not.
    places.reset();
    const QString again = CGeoDataProvider::CreateDataset(path, name, {}, {}, FeatureType::None);
    QCOMPARE(again.isEmpty(), several);
    if (several) {
        places = openDataset(path, name);
        QCOMPARE(places->GetFeatureCount(), 0);
        QVERIFY(!places->GetSpatialRef());
    }
    QVERIFY(!openDataset(several ? path : path + u".not"_s, u"nowhere"_s));
}

void StoresTest::sharedTransaction()
{
    QFETCH(const QString, path);
    QFETCH(const bool, several);
    if (!several || path.startsWith(u"memory:"_s))
        return;
    for (const QString& name : {u"a"_s, u"b"_s})
        QCOMPARE(CGeoDataProvider::CreateDataset(path, name, {}, {}, FeatureType::Point), QString());
    const Provider a = openDataset(path, u"a"_s), b = openDataset(path, u"b"_s);
    CGeoPoint point({1, 1});
    QVERIFY(a->BeginEdit() && b->BeginEdit() && a->InsertElement(point));
    point.SetGraphID(-1);
    QVERIFY(b->InsertElement(point));
    b->CancelEdit();
    QVERIFY(save(*a) != QString());
    QCOMPARE(idsOf(a->FetchAll()), Ids());

    // Who has changed nothing takes nothing with it.
    QVERIFY(a->BeginEdit() && b->BeginEdit());
    point.SetGraphID(-1);
    QVERIFY(a->InsertElement(point));
    const auto steps = a->GetHistory().Now();
    b->CancelEdit();
    QVERIFY(!steps.expired());
    QCOMPARE(save(*a), QString());
    QVERIFY(a->BeginEdit() && a->RemoveAll());
    QCOMPARE(save(*a), QString());

    // A commit ends no edit of another one.
    QVERIFY(a->BeginEdit() && b->BeginEdit());
    point.SetGraphID(-1);
    QVERIFY(a->InsertElement(point));
    QCOMPARE(save(*a), QString());
    point.SetGraphID(-1);
    QVERIFY(b->InsertElement(point));
    b->CancelEdit();
    QCOMPARE(idsOf(a->FetchAll()).size(), 1u);
    QCOMPARE(idsOf(b->FetchAll()).size(), 0u);
}

/// Although what was read for a part of the map is kept.
void StoresTest::searchesSeeEveryChange()
{
    QFETCH(const QString, path);
    const Provider places = newDataset(u"seen"_s, FeatureType::Point);
    const auto found = [&places](double size) {
        return idsOf(places->QueryDataByBound({0, 0, size, size}, QStringList())).size();
    };
    CGeoPoint point({1, 1});
    QVERIFY(places->BeginEdit() && places->InsertElement(point));
    QCOMPARE(save(*places), QString());
    QCOMPARE(found(10), 1u);
    QCOMPARE(found(10), 1u);
    QCOMPARE(found(0.5), 0u);

    CGeoMemDataProvider others; // they come over another connection
    others.BuildRTreeSpatialIndex();
    for (const double x : {2, 3}) {
        CGeoPoint other({x, x});
        others.InsertElement(other);
    }
    const ImportResult copied = copy(others, *places);
    QVERIFY2(copied.copied == 2, qPrintable(copied.error + copied.reason));
    QCOMPARE(found(10), 3u);
    QVERIFY(places->BeginEdit());
    point.SetPoint({100, 100});
    QVERIFY(places->UpdateFeature(point));
    QCOMPARE(found(10), 2u);
    places->CancelEdit();
    if (!path.startsWith(u"memory:"_s))
        QCOMPARE(found(10), 3u);
}

/// What is drawn is one area; datasets often want several.
void StoresTest::shapesFitTheirDataset()
{
    const Provider areas = newDataset(u"areas"_s, FeatureType::MultiPolygon);
    QVERIFY(areas->BeginEdit());
    CGeoPolygon area = CGeoPolygon::CreateRectangle({0, 0, 2, 1}), nothing;
    QVERIFY2(areas->InsertElement(area), qPrintable(areas->GetError()));
    QVERIFY(!areas->InsertElement(nothing));
    CGeoDataSets rows = areas->GetFeatureById({area.GetGraphID()});
    QCOMPARE(rows.GetNext()->GetType(), FeatureType::MultiPolygon);
    QCOMPARE(rows.GetCur()->GetEnvelope(), RectB(0, 0, 2, 1));
    areas->CancelEdit();
}

void StoresTest::collectionsStayWhole()
{
    const Provider mixed = newDataset(u"mixed"_s, FeatureType::None);
    QVERIFY(mixed->BeginEdit());
    CGeoCollection collection;
    CGeoMultiPolygon areas;
    for (const double x : {100, 200}) {
        CGeoPolygon area = CGeoPolygon::CreateRectangle({x, 0, x + 10, 10});
        area.labelPos = {x + 1, 2};
        areas.CopyFeature(area);
    }
    collection.AddFeature(areas.Clone());
    for (const QString& part : {u"LINESTRING (0 0, 3 4)"_s, u"MULTIPOINT (1 2, 3 4)"_s, u"POINT (5 6)"_s})
        collection.AddFeature(FromWkt(part));
    collection.symbolStyle.FrontColor = 0xffff0000;
    QVERIFY2(mixed->InsertElement(collection), qPrintable(mixed->GetError()));
    CGeoDataSets rows = mixed->GetFeatureById({collection.GetGraphID()});
    const CFeature* stored = rows.GetNext();
    QVERIFY(stored);
    QCOMPARE(partsOf(*stored), partsOf(collection));
    QCOMPARE(stored->symbolStyle, collection.symbolStyle);
    mixed->CancelEdit();
}

/// Nobody waits for a step that takes long, and it leaves nothing; what was done before stays.
void StoresTest::slowStepsAreTakenBack()
{
    QStringList paths = {folder.filePath(u"slow.dbx"_s)};
    if (server->IsThere())
        paths << server->GetConnection();
    for (const QString& path : paths) {
        QCOMPARE(CGeoDataProvider::CreateDataset(path, u"slow"_s, {makeFeild(u"n"_s, FeildType::Integer)}, {},
                                                 FeatureType::Point),
                 QString());
        const Provider slow = openDataset(path, u"slow"_s);
        CGeoPoint point({1, 1});
        const auto value = [](int n) { return std::vector<FieldAttrib>{{u"n"_s, FeildType::Integer, n}}; };
        QVERIFY(slow->BeginEdit() && slow->InsertElement(point, value(1)));
        longestWait = 100ms;
        QVERIFY(
            !slow->ExecSql(u"UPDATE slow SET n=(WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM c "
                           "WHERE x<4000000) SELECT count(*) FROM c)"_s));
        point.SetGraphID(-1);
        longestWait = 60s;
        bool isBack = false;
        QTRY_VERIFY_WITH_TIMEOUT(isBack || (isBack = slow->InsertElement(point, value(2))), 60000);
        QCOMPARE(save(*slow), QString());
        CGeoDataSets sum = slow->QueryAttribute(u"SELECT sum(n) AS s FROM slow"_s);
        QVERIFY(sum.FetchNext());
        QCOMPARE(sum.GetFeildInt(0), 3);
    }
}

/// Shapes with heights, and columns that this program never makes.
void StoresTest::tablesOfOthers()
{
    const QString file = folder.filePath(u"others.dbx"_s);
    std::vector<std::pair<QString, QStringList>> stores = {
        {file,
         {u"CREATE TABLE high(id INTEGER PRIMARY KEY,day date)"_s,
          u"SELECT AddGeometryColumn('high','geom',0,'POINTZ','XYZ')"_s,
          u"INSERT INTO high(geom,day) VALUES(MakePointZ(1,2,3,0),'2026-03-01')"_s}}};
    if (server->IsThere())
        stores.push_back(
            {server->GetConnection(),
             {u"CREATE TABLE high(id serial PRIMARY KEY,day date,geom geometry(PointZM),part real,"
              "span interval,tags text[],at timestamptz)"_s,
              u"INSERT INTO high(geom,day,part,span,tags) "
              "VALUES(ST_MakePoint(1,2,3,4),'2026-03-01',0.3,'90 min','{a,b}')"_s}});
    for (const auto& [path, statements] : stores) {
        QCOMPARE(CGeoDataProvider::CreateDataset(path, u"any"_s, {}, {}, FeatureType::Point), QString());
        const Provider any = openDataset(path, u"any"_s);
        for (const QString& statement : statements)
            QVERIFY2(any->ExecSql(statement), qPrintable(any->GetError()));
        const Provider high = openDataset(path, u"high"_s);
        QCOMPARE(high->GetFeildList()[0].type, FeildType::DateTime);
        CGeoDataSets rows = high->FetchAll();
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetCur()->GetEnvelope(), RectB(1, 2, 1, 2));
        if (path == file)
            continue;
        const auto text = [&rows](QStringView name) { return rows.GetFeildString(rows.GetFeildIndex(name)); };
        QCOMPARE(text(u"part"), u"0.3"_s);
        QCOMPARE(text(u"span"), u"01:30:00"_s);
        QCOMPARE(text(u"tags"), u"{a,b}"_s);
        QVERIFY(high->BeginEdit());
        QVERIFY(high->UpdateAttribute(1, {{u"at"_s, FeildType::DateTime, u"2026-03-01 08:00:00"_s}}));
        rows = high->FetchAll();
        QVERIFY(rows.GetNext());
        QCOMPARE(text(u"at"), u"2026-03-01 08:00:00"_s);
        high->CancelEdit();
    }
}

void StoresTest::connectionsHaveNames()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    auto& connections = CDataInstanceMgr::GetDataInstanceMgr();
    connections.SetName(server->GetConnection(), u"fleet"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(u"Fleet"_s, u"depots"_s, {}, {}, FeatureType::Point), QString());
    QVERIFY(openDataset(u"fleet"_s, u"depots"_s));
    const QString shown = CDataInstanceMgr::WithoutPassword(server->GetConnection());
    QVERIFY(shown.contains(u"Uid=mapper"_s) && !shown.contains(u"secret"_s));
    QString error;
    QVERIFY(!CGeoDataProvider::OpenDataset(u"PG:host=nowhere password=secret"_s, {}, 0, error));
    QVERIFY(error.contains(u"nowhere"_s) && !error.contains(u"secret"_s));
}

/// They are registered in the database, and found there again.
void StoresTest::systemsWithoutCode()
{
    QStringList paths = {folder.filePath(u"systems.dbx"_s)};
    if (server->IsThere())
        paths << server->GetConnection();
    const QStringList systems = {
        CProjection::CreateProjection(920001)->GetDefinition(),
        u"+proj=tmerc +lat_0=0 +lon_0=113.5 +k=1 +x_0=380000 +y_0=0 +ellps=krass +units=m +no_defs"_s};
    for (const QString& path : paths) {
        for (const QString& system : systems) {
            QCOMPARE(CGeoDataProvider::CreateDataset(path, u"local"_s, {}, system, FeatureType::Point),
                     QString());
            const auto local = openDataset(path, u"local"_s);
            QVERIFY(local && local->GetSpatialRef());
            QCOMPARE(local->GetSpatialRef()->GetDefinition(),
                     CProjection::CreateProjection(system)->GetDefinition());
            QVERIFY(local->BeginEdit());
            CGeoPoint point({1, 1});
            QVERIFY2(local->InsertElement(point), qPrintable(local->GetError()));
            local->CancelEdit();
        }
        const auto local = openDataset(path, u"local"_s);
        CGeoDataSets told = // other programs
            local->QueryAttribute(u"SELECT srtext FROM spatial_ref_sys WHERE auth_name='velmora'"_s);
        for (qsizetype i = 0; i < systems.size(); ++i) {
            QVERIFY(told.FetchNext());
            QVERIFY2(told.GetFeildString(0).startsWith(u"PROJCS["_s), qPrintable(told.GetFeildString(0)));
        }
    }
}

void StoresTest::peersThatDoNotAnswer()
{
    const auto ask = [](const QString& address) {
        QString error;
        QElapsedTimer time;
        time.start();
        QVERIFY(!CGeoDataProvider::OpenDataset(
            u"NetData=SQLServer;Server=%1;Database=town;Uid=mapper;Pwd=a=secret"_s.arg(address), u"places"_s,
            0, error));
        QVERIFY(time.elapsed() < 30000);
        QVERIFY(!error.isEmpty() && !error.contains(u"secret"_s));
    };
    constexpr quint16 any = 0, usual = 1433;
    for (const auto& [address, port] :
         {std::pair(u"127.0.0.1;Port="_s, any), {u"127.0.0.1,"_s, any}, {u"127.0.0.1"_s, usual}}) {
        QTcpServer silent;
        if (!silent.listen(QHostAddress::LocalHost, port))
            continue; // somebody else has the usual one
        ask(port == usual ? address : address + QString::number(silent.serverPort()));
        QVERIFY2(silent.waitForNewConnection(5000), qPrintable(address));
    }
    ask(u"127.0.0.1;Port=1"_s); // refused at once
}

QTEST_GUILESS_MAIN(StoresTest)
#include "tst_stores.moc"
