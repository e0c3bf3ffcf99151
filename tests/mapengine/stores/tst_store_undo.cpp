// What was changed in a database is taken back and made again, with all attributes.

#include <random>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/editing/edit_commands.h"
#include "mapengine/stores/engine/store_thread.h"
#include "tests/mapengine/map/tool_map.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class StoreUndoTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { longestWait = std::chrono::seconds(60); }
    void cleanupTestCase() { server.reset(); }
    void anyChanges_data();
    void anyChanges();
    void goesOnBeforeWhatLasts_data();
    void goesOnBeforeWhatLasts();
    void refusedMovesAreNoSteps();

private:
    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

static QStringList contentOf(CGeoDataProvider& store)
{
    QStringList content;
    CGeoDataSets rows = store.FetchAll();
    while (const CFeature* feature = rows.GetNext()) {
        QString row = QString::number(feature->GetGraphID()) + u':';
        feature->ForEachVertex(
            [&row](const PointD& point) { row += u"%1 %2,"_s.arg(point.x, 0, 'a').arg(point.y, 0, 'a'); });
        row += QString::number(feature->symbolStyle.LineWidth);
        for (const FieldAttrib& value : rows.GetFeildValues())
            row += u' ' +
                   (value.value.isValid() ? QString::fromUtf8(value.value.toByteArray().toHex()) : u"-"_s);
        content << row;
    }
    CGeoDataSets records = store.QueryAttribute(u"SELECT gid,name,serial FROM town WHERE the_geom IS NULL"_s);
    while (records.FetchNext())
        content << u"record %1 %2 %3"_s.arg(records.GetFeatureId())
                       .arg(records.GetFeildString(1), records.GetFeildString(2));
    for (const QString& error : {rows.GetError(), records.GetError()}) {
        if (!error.isEmpty())
            qWarning() << error;
    }
    content.sort();
    return content;
}

void StoreUndoTest::anyChanges_data()
{
    QTest::addColumn<QString>("path");
    QTest::newRow("SpatiaLite") << folder.filePath(u"town.dbx"_s);
    if (server->IsThere())
        QTest::newRow("PostGIS") << server->GetConnection();
}

void StoreUndoTest::anyChanges()
{
    QFETCH(const QString, path);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"town"_s, everyFeild(), {}, FeatureType::PolyLine),
             QString());
    const auto store = openDataset(path, u"town"_s);
    QVERIFY(store && store->BeginEdit());
    MapOnPaper map({100, 100});
    CGeoVectLayer& layer = *map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"town"_s));
    layer.SetDataProvider(store);
    CUnReDoManager& steps = map.GetUnReManager();

    const unsigned seed = qEnvironmentVariableIsSet("DUNMARROW_SEED")
                              ? qEnvironmentVariable("DUNMARROW_SEED").toUInt()
                              : std::random_device()();
    qInfo("seed %u", seed);
    std::mt19937 random(seed);
    const auto below = [&random](size_t limit) { return int(random() % limit); };
    const auto deleting = [](int id) { return u"DELETE FROM town WHERE gid = %1"_s.arg(id); };
    std::vector<int> records; // rows without geometry; some may be gone
    const auto change = [&]() -> std::unique_ptr<CGeoCommand> {
        std::vector<int> ids;
        CGeoDataSets all = store->FetchAll();
        while (all.FetchNext())
            ids.push_back(all.GetFeatureId());
        const int kind = ids.empty() ? 0 : below(9);
        if (kind == 7) {
            std::vector<FieldAttrib> record = everyValue(u"记录"_s, {});
            records.push_back(100000 - int(records.size())); // new features get higher ones
            record.push_back({u"gid"_s, FeildType::Integer, records.back()});
            return store->InsertRecord(record)
                       ? std::make_unique<CGeoInsertRecordCommand>(layer, deleting(records.back()), record)
                       : nullptr;
        }
        if (kind == 8 && !records.empty()) {
            const int id = records[size_t(below(records.size()))];
            CGeoDataSets row = store->QueryAttribute(u"SELECT * FROM town WHERE gid = %1"_s.arg(id));
            if (row.FetchNext()) {
                auto command = std::make_unique<CGeoDeleteRecordCommand>(layer, deleting(id), row);
                return store->ExecSql(deleting(id)) ? std::move(command) : nullptr;
            }
        }
        if (kind == 0) {
            CGeoPolyLine line(CCoordSequence({{below(100) * 0.1, 0.3}, {1, below(100) * 0.7}}));
            const bool added = layer.AddFeature(line, everyValue(u"街 %1"_s.arg(below(1000)), {}));
            return added ? std::make_unique<CGeoInsertCommand>(layer, line.GetGraphID()) : nullptr;
        }
        const int id = ids[size_t(below(ids.size()))];
        CGeoDataSets rows = store->GetFeatureById({id});
        const std::unique_ptr<CFeature> before = rows.GetNext()->Clone(), after = before->Clone();
        switch (kind) {
        case 1: {
            auto command = std::make_unique<CGeoDeleteCommand>(layer, id);
            return layer.DeleteFeature(id) ? std::move(command) : nullptr;
        }
        case 2:
            after->Move({0, 0}, {0.1, 0.7});
            if (!layer.UpdateFeature(*after))
                return nullptr;
            return std::make_unique<CGeoMoveCommand>(layer, *before, PointD(0, 0), PointD(0.1, 0.7));
        case 3:
            after->UpdatePoint(1, {below(100) * 0.3, 1});
            if (!layer.UpdateFeature(*after))
                return nullptr;
            return std::make_unique<CGeoUpdateFeatureCommand>(layer, *after, *before);
        case 4:
            after->symbolStyle.LineWidth = float(below(100));
            if (!layer.UpdateFeature(*after))
                return nullptr;
            return std::make_unique<CGeoUpdateStyleCommand>(layer, id, before->symbolStyle,
                                                            after->symbolStyle);
        case 5: {
            const int people = rows.GetFeildIndex(u"people");
            const QString set = u"UPDATE town SET people = %1 WHERE gid = %2"_s;
            const QString old = rows.IsNull(people) ? u"NULL"_s : rows.GetFeildString(people);
            const QString redo = set.arg(below(1000)).arg(id);
            return store->ExecSql(redo) ? std::make_unique<CGeoSQLCommand>(layer, set.arg(old).arg(id), redo)
                                        : nullptr;
        }
        default: {
            const FieldAttrib value{u"serial"_s, FeildType::BigInt, qint64(9007199254740993) + below(9)};
            const QVariant old = rows.GetFeildValue(rows.GetFeildIndex(value.name));
            return layer.UpdateAttribute(id, {value})
                       ? std::make_unique<CGeoUpdateAttributeCommand>(layer, id, value, old)
                       : nullptr;
        }
        }
    };

    std::vector<QStringList> past{contentOf(*store)};
    size_t now = 0;
    for (int round = 0; round < 300; ++round) {
        const int what = below(10);
        if (what < 4) {
            auto step = std::make_unique<CGeoBatchCommand>();
            for (int i = 1 + below(2); i > 0; --i) {
                auto command = change();
                QVERIFY2(command, qPrintable(store->GetError()));
                step->AddCmd(std::move(command));
            }
            steps.AddCmd(std::move(step));
            past.resize(++now);
            past.push_back(contentOf(*store));
        } else if (what < 7) {
            QCOMPARE(steps.Undo(), now > 0);
            now -= now > 0;
        } else {
            const bool more = now + 1 < past.size();
            QCOMPARE(steps.Redo(), more);
            now += more;
        }
        QCOMPARE(contentOf(*store), past[now]);
    }

    // A cancelled edit takes its steps with it.
    store->CancelEdit();
    QVERIFY(!steps.CanUndo() && !steps.CanRedo() && contentOf(*store).isEmpty());
}

void StoreUndoTest::goesOnBeforeWhatLasts_data()
{
    QTest::addColumn<QString>("file");
    QTest::addColumn<bool>("saved");
    QTest::addColumn<bool>("editedAgain");
    QTest::addColumn<int>("left");
    QTest::newRow("saved") << u"saved.db"_s << true << false << 1;
    QTest::newRow("saved and edited again") << u"again.db"_s << true << true << 0;
    QTest::newRow("file that only grows") << u"grows.shp"_s << false << false << 1;
}

/// What a store can't take back any more doesn't hold up the steps of other layers.
void StoreUndoTest::goesOnBeforeWhatLasts()
{
    QFETCH(const QString, file);
    QFETCH(const bool, saved);
    QFETCH(const bool, editedAgain);
    QFETCH(const int, left);
    MapOnPaper map({100, 100});
    const auto draw = [&](const QString& path) {
        const QString error = CGeoDataProvider::CreateDataset(
            path, {}, {makeFeild(u"name"_s, FeildType::Char, 9)}, {}, FeatureType::PolyLine);
        const auto store = error.isEmpty() ? openDataset(path, {}) : nullptr;
        auto* layer = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, path));
        layer->SetDataProvider(store);
        CGeoPolyLine line(CCoordSequence({{0, 0}, {1, 1}}));
        if (store && store->BeginEdit() && layer->AddFeature(line))
            map.GetUnReManager().AddCmd(std::make_unique<CGeoInsertCommand>(*layer, line.GetGraphID()));
        return store;
    };
    const auto first = draw(folder.filePath(u"before_"_s + file + u".db"_s)),
               last = draw(folder.filePath(file));
    QVERIFY(first && last && first->GetFeatureCount() == 1 && last->GetFeatureCount() == 1);
    if (saved)
        QCOMPARE(save(*last), QString());
    QVERIFY(!editedAgain || last->BeginEdit());
    while (map.GetUnReManager().Undo())
        ;
    QCOMPARE(last->GetFeatureCount(), left);
    QCOMPARE(first->GetFeatureCount(), 0);
}

/// A feature is dragged that its file lets nobody move. What was taken back before can still be made again.
void StoreUndoTest::refusedMovesAreNoSteps()
{
    const QString path = folder.filePath(u"trees.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
    ToolMap map;
    CUnReDoManager& steps = map.GetUnReManager();
    auto* marks = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"marks"_s, {}));
    CGeoPoint mark({50, 50});
    QVERIFY(marks->AddFeature(mark));
    steps.AddCmd(std::make_unique<CGeoInsertCommand>(*marks, mark.GetGraphID()));
    QVERIFY(steps.Undo() && steps.CanRedo());

    auto* trees = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(map, u"trees"_s));
    const auto store = openDataset(path, {});
    trees->SetDataProvider(store);
    map.GetGeoLayerList()->SetCurLayerId(trees->GetLayerID());
    CGeoPoint tree(map.DevtoPJ(QPointF(100, 100)));
    QVERIFY(store->BeginEdit() && trees->AddFeature(tree));
    map.FinishDrawing();
    map.SetTool(TOOL_SELECT);
    map.mouse(u"m100,100 p100,100"_s);
    map.Pass(400); // a drag begins only then
    map.mouse(u"m120,100 r120,100"_s);
    QVERIFY(!store->GetError().isEmpty());
    QVERIFY(!steps.CanUndo() && steps.CanRedo());
}

QTEST_MAIN(StoreUndoTest)
#include "tst_store_undo.moc"
