// A server that freezes and dies holds up neither the window nor the other layers.

#include <future>

#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QTcpServer>
#include <QTcpSocket>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/core/map_context.h"
#include "mapengine/map/themes/point_theme.h"
#include "mapengine/stores/ogr/ogr_dataset.h"
#include "mapengine/stores/postgis/postgis_dialect.h"
#include "mapengine/stores/postgis/pq_connection.h"
#include "mapengine/stores/sqlite/sqlite_connection.h"
#include "tests/mapengine/map_host_window.h"
#include "tests/mapengine/stores/stand_ins.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class SilentStoreTest : public Test
{
    Q_OBJECT

private slots:
    void serverFreezesAndDies();
    void unusableConnectionsAreClosed();
    void editsComeBack();
    void stoppedQueriesFail();
    void droppedQueriesEndBetweenStatements();
    void droppedFilesAreLeft();
    void droppedFilesAreReadAnew();
    void pointsTakeNobodysPlace();
    void busyFilesCanBeRead();
};

/// Less than the window would wait for a store, and more than a busy machine needs.
static constexpr int noWait = 1500;

static QRgb colorAt(MapHostWindow& map, double x, double y)
{
    return map.grab().toImage().pixel(map.PJtoDev(PointD(x, y)).toPoint());
}

static CGeoVectLayer* addSquare(CGeoVectLayer* layer, double half, QRgb color)
{
    layer->layerStyle.BackColor = layer->layerStyle.FrontColor = color;
    CGeoPolygon square = CGeoPolygon::CreateRectangle({-half, -half, half, half});
    if (!layer->AddFeature(square))
        qWarning() << layer->GetDataProvider()->GetError();
    return layer;
}

void SilentStoreTest::serverFreezesAndDies()
{
    constexpr QRgb red = 0xffff0000, blue = 0xff0000ff;
    InitMapContext();
    QTemporaryDir logs;
    CLogCenter::GetInstance().SetLogPath(logs.path());
    PostgisServer server;
    if (!server.IsThere())
        QSKIP("no PostGIS server");
    const QString connection = server.GetConnection();
    QCOMPARE(CGeoDataProvider::CreateDataset(connection, u"squares"_s, {}, {}, FeatureType::Polygon),
             QString());

    auto map = std::make_unique<MapHostWindow>(QSize(300, 300));
    map->ShowLevel(1, {0, 0});
    CGeoVectLayer* below = map->AddDataset(connection, u"squares"_s);
    QTRY_COMPARE(map->opening, 0);
    QCOMPARE(map->errors, QStringList());
    QVERIFY(below->GetDataProvider()->BeginEdit());
    addSquare(below, 60, red);
    QCOMPARE(save(*below->GetDataProvider()), QString());
    CGeoVectLayer* above = map->GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(*map, u"above"_s));
    addSquare(above, 20, blue);
    map->RedrawMap();
    QTRY_COMPARE(colorAt(*map, 0, 0), blue);
    QTRY_COMPARE(colorAt(*map, 40, 40), red);

    // Frozen, in the middle of an edit and a drag.
    QVERIFY(below->GetDataProvider()->BeginEdit());
    addSquare(below, 50, red);
    server.Signal(SIGSTOP);
    above->layerStyle.BackColor = 0xff00ff00;
    qint64 longest = 0;
    QTest::mousePress(map.get(), Qt::LeftButton, {}, {150, 150});
    for (int i = 0; i < 60; ++i) {
        QElapsedTimer event;
        event.start();
        QMouseEvent move(QEvent::MouseMove, QPointF(150 + i % 20, 150),
                         map->mapToGlobal(QPointF(150 + i % 20, 150)), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(map.get(), &move);
        map->RedrawMap();
        QApplication::processEvents();
        longest = std::max(longest, event.elapsed());
        QTest::qWait(40);
    }
    QTest::mouseRelease(map.get(), Qt::LeftButton, {}, {150, 150});
    QVERIFY2(longest < noWait, qPrintable(QString::number(longest)));
    QTRY_COMPARE(colorAt(*map, 0, 0), 0xff00ff00);

    // A click waits, but not for ever, and the next one not at all.
    QElapsedTimer click;
    click.start();
    QCOMPARE(below->GetFeatureAtPoint({150, 150}), -1);
    QVERIFY(click.elapsed() < 6000);
    click.restart();
    CGeoPolygon square = CGeoPolygon::CreateRectangle({0, 0, 1, 1});
    QVERIFY(!below->AddFeature(square));
    QCOMPARE(below->GetFeatureAtPoint({150, 150}), -1);
    QVERIFY(click.elapsed() < noWait);

    // Killed: what was being edited is lost, and somebody hears of it.
    QString lost;
    below->GetDataProvider()->CommitEdit([&](const QString& error) { lost = error; });
    server.Signal(SIGKILL);
    server.WaitForEnd();
    server.Start();
    QElapsedTimer back;
    back.start();
    QTRY_VERIFY_WITH_TIMEOUT(colorAt(*map, 40, 40) == red, 20000);
    qInfo() << "features are back after" << back.elapsed() << "ms";
    QTRY_VERIFY(!lost.isEmpty());

    server.Signal(SIGSTOP);
    map->RedrawMap();
    QTest::qWait(50);
    click.restart();
    map.reset();
    QVERIFY(click.elapsed() < noWait);

    for (const QFileInfo& file : QDir(logs.path()).entryInfoList(QDir::Files)) {
        QFile log(file.filePath());
        QVERIFY(log.open(QIODevice::ReadOnly));
        const QByteArray text = log.readAll();
        QVERIFY(text.contains("the connection is lost"));
        QVERIFY(!text.contains("secret"));
    }
}

/// A server that is going down may let somebody in, and then refuse the first statement.
void SilentStoreTest::unusableConnectionsAreClosed()
{
    QTcpServer server;
    QVERIFY(server.listen(QHostAddress::LocalHost));
    const PostgisDialect dialect(ConnectionText(
        u"NetData=PostGis;Server=127.0.0.1;Port=%1;Database=a;Uid=a"_s.arg(server.serverPort())));
    auto refused = std::async(std::launch::async, [&dialect] {
        try {
            dialect.Connect();
        } catch (const StoreError& error) {
            return error.text;
        }
        return QString();
    });
    QVERIFY(server.waitForNewConnection(60'000));
    QTcpSocket& client = *server.nextPendingConnection();
    const QByteArray ready = QByteArray::fromHex("5a0000000549"),
                     welcome = QByteArray::fromHex("520000000800000000") + ready,
                     shuttingDown = QByteArray::fromHex("4500000012") + QByteArray("C57P01\0Mgone\0\0", 14);
    for (QByteArrayList answers = {welcome, shuttingDown + ready}; !answers.isEmpty(); client.flush()) {
        QVERIFY(client.waitForReadyRead(60'000));
        // Twice by those who have a Kerberos ticket.
        const bool asksForEncryption = client.readAll().size() == 8;
        client.write(asksForEncryption ? "N" : answers.takeFirst());
    }
    QTRY_COMPARE(client.state(), QAbstractSocket::UnconnectedState);
    QCOMPARE(refused.get(), u"gone"_s);
}

/// Also without a map that asks for features all the time.
void SilentStoreTest::editsComeBack()
{
    PostgisServer server;
    if (!server.IsThere())
        QSKIP("no PostGIS server");
    QCOMPARE(CGeoDataProvider::CreateDataset(server.GetConnection(), u"points"_s, {}, {}, FeatureType::Point),
             QString());
    const auto store = openDataset(server.GetConnection(), u"points"_s);
    const auto startAnew = [&server] {
        server.Signal(SIGKILL);
        server.WaitForEnd();
        server.Start();
    };
    startAnew();
    QVERIFY2(store->BeginEdit(), qPrintable(store->GetError()));
    startAnew();
    const QString error = save(*store);
    QVERIFY2(error.contains(u"perhaps"_s), qPrintable(error));
    server.Signal(SIGSTOP);
    QVERIFY(!store->BeginEdit());
    startAnew();
    QTRY_VERIFY(store->BeginEdit());
}

/// A query that takes longer than the server allows, or ends its connection, would do so the next time, too.
void SilentStoreTest::stoppedQueriesFail()
{
    PostgisServer server;
    if (!server.IsThere())
        QSKIP("no PostGIS server");
    QCOMPARE(CGeoDataProvider::CreateDataset(server.GetConnection(), u"points"_s, {}, {}, FeatureType::Point),
             QString());
    const auto store = openDataset(server.GetConnection(), u"points"_s);
    QVERIFY(store->BeginEdit());
    QVERIFY(store->ExecSql(u"SET statement_timeout = 100"_s));
    QCOMPARE(save(*store), QString());
    for (const QString& sql : {u"SELECT pg_sleep(9)"_s, u"SELECT pg_terminate_backend(pg_backend_pid())"_s}) {
        const CGeoDataSets rows = store->QueryAttribute(sql);
        QTRY_VERIFY(rows.IsReady());
        QVERIFY(!rows.GetError().isEmpty());
    }
}

/// Who drops a query may do so before its next statement has begun.
void SilentStoreTest::droppedQueriesEndBetweenStatements()
{
    PostgisServer server;
    if (!server.IsThere())
        QSKIP("no PostGIS server");
    const QScopedValueRollback longer(longestWait, std::chrono::milliseconds(60'000));
    const QString sleep = u"WITH a AS (SELECT pg_sleep(9)) SELECT * FROM a"_s,
                  endless = u"VALUES((WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM c) "
                            "SELECT count(*) FROM c))"_s;
    const std::pair<std::shared_ptr<ISqlConnection>, QString> connections[] = {
        {standInConnection(server, u"postgres"_s, {}), sleep},
        {std::make_shared<PqConnection>(ConnectionText(server.GetConnection())), sleep},
        {std::make_shared<SqliteConnection>(u"memory:dropped"_s, SqliteConnection::Mode::Create), endless}};
    for (const auto& [connection, query] : connections) {
        std::promise<void> running, cancelled;
        std::promise<bool> stopped;
        StoreThread thread([&] {
            connection->Cancel();
            cancelled.set_value();
        });
        const auto task = thread.Post([&](StoreThread::Task&) {
            connection->Execute(u"BEGIN"_s);
            running.set_value();
            cancelled.get_future().wait();
            bool hasStopped = false;
            try {
                connection->Execute(query);
            } catch (const StoreError& error) {
                hasStopped = error.stopped;
            }
            connection->Execute(u"ROLLBACK"_s);
            stopped.set_value(hasStopped);
            return true;
        });
        running.get_future().wait();
        thread.Drop(task);
        QVERIFY(stopped.get_future().get());
        int answer = 0;
        QVERIFY(thread.Run([&](StoreThread::Task&) {
            answer = connection->GetValue(u"SELECT 1"_s).toInt();
            return true;
        }));
        QCOMPARE(answer, 1);
    }
}

/// Views in files that GDAL reads may be endless, too.
void SilentStoreTest::droppedFilesAreLeft()
{
    const QScopedValueRollback longer(longestWait, std::chrono::milliseconds(60'000));
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"endless.sqlite"_s);
    SqliteConnection(path, SqliteConnection::Mode::Create)
        .Execute(u"CREATE VIEW a AS WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM c) "
                 "SELECT count(*) FROM c"_s);
    std::promise<void> running;
    StoreThread thread([] {});
    const auto task = thread.Post([&](StoreThread::Task&) {
        running.set_value();
        OgrDataset(path).Describe();
        return true;
    });
    running.get_future().wait();
    QTest::qWait(100);
    thread.Drop(task);
    QVERIFY(thread.Run([](StoreThread::Task&) { return true; }));
}

/// A file that others have changed is opened by the next search, which may be dropped meanwhile.
void SilentStoreTest::droppedFilesAreReadAnew()
{
    struct Ids : IRowSink
    {
        void Begin(const CGeoFeildList&) override {}
        bool Add(FoundRow row) override { return found.insert(row.id).second; }
        std::set<int> found;
    };
    constexpr int many = 20'000; // in each layer
    const QScopedValueRollback longer(longestWait, std::chrono::milliseconds(60'000));
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"layers.sqlite"_s);
    SqliteConnection file(path, SqliteConnection::Mode::Create);
    for (const QString& layer : {u"a"_s, u"b"_s}) {
        file.Execute(u"CREATE TABLE %1 AS WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x+1 FROM c "
                     "LIMIT %2) SELECT x FROM c"_s.arg(layer)
                         .arg(many));
    }
    OgrDataset dataset(path);
    dataset.Describe();
    file.Execute(u"CREATE TABLE c AS SELECT * FROM a"_s);

    DatasetQuery all;
    all.withShapes = false;
    StoreThread thread([] {});
    std::promise<void> running;
    const auto task = thread.Post([&](StoreThread::Task& task) {
        running.set_value();
        while (!task.IsDropped())
            task.Sleep(longestWait);
        Ids ids;
        dataset.Find(all, ids);
        return true;
    });
    running.get_future().wait();
    thread.Drop(task);
    Ids ids;
    QVERIFY(thread.Run([&](StoreThread::Task&) {
        dataset.Find(all, ids);
        return true;
    }));
    QCOMPARE(ids.found.size(), size_t(3 * many));
}

/// Themes wait for all of their points, however long it takes.
void SilentStoreTest::pointsTakeNobodysPlace()
{
    PostgisServer server;
    if (!server.IsThere())
        QSKIP("no PostGIS server");
    QCOMPARE(CGeoDataProvider::CreateDataset(server.GetConnection(), u"points"_s, {}, {}, FeatureType::Point),
             QString());
    const std::shared_ptr<CGeoDataProvider> points = openDataset(server.GetConnection(), u"points"_s);
    MapHostWindow map(QSize(300, 300));
    server.Signal(SIGSTOP);
    constexpr int moreThanThreads = 40;
    CGeoHeatMapLayer* heat = nullptr;
    for (int i = 0; i < moreThanThreads; ++i) {
        heat = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoHeatMapLayer>(map, u"heat"_s));
        heat->SetDataProvider(points);
        heat->MapProjUpdate();
    }
    const auto done = std::make_shared<std::atomic<bool>>();
    runInBackground([done] { *done = true; });
    QTRY_VERIFY(*done);
    server.Signal(SIGCONT);
    QTRY_VERIFY_WITH_TIMEOUT(heat->IsLoaded(), 20'000);
}

/// Another program is changing a file. Who wants to edit it hears so soon, and then the map is drawn again.
void SilentStoreTest::busyFilesCanBeRead()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"busy.db"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
    const auto store = openDataset(path, {});
    SqliteConnection other(path, SqliteConnection::Mode::Write);
    other.Execute(u"INSERT INTO maindata(ZLEVEL) VALUES(1)"_s);
    other.Execute(u"BEGIN IMMEDIATE"_s);
    const QScopedValueRollback shorter(longestWait, std::chrono::milliseconds(500));
    QVERIFY(!store->BeginEdit());
    QTRY_VERIFY_WITH_TIMEOUT(store->GetAllFeatureId().size() == 1, 5000);
}

QTEST_MAIN(SilentStoreTest)
#include "tst_silent_store.moc"
