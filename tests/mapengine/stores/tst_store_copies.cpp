// Features go from store to store and stay what they are.

#include <QGuiApplication>

#include "mapengine/stores/engine/store_thread.h"
#include "support/base/files.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/town.h"
#include "tests/mapengine/stores/stand_ins.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class StoreCopiesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase() { server.reset(); }
    void townThroughAllStores();
    void longNamesOfFields();
    void signsInNamesOfFields();
    void someAreRefused();
    void unsavedFeaturesGoAlong();
    void copiesCostNoEdit();

private:
    QTemporaryDir folder;
    std::unique_ptr<PostgisServer> server = std::make_unique<PostgisServer>();
};

void StoreCopiesTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    QDir::setCurrent(u"../map"_s); // where the town's picture is kept
    QFont font;
    font.setFamilies({u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    QGuiApplication::setFont(font); // of the scale bar
    CRenderManager::SetDpi(96, 96);
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
}

void StoreCopiesTest::townThroughAllStores()
{
    MapOnPaper map({800, 520});
    map.SetMapBkColor(0xffd6dcce);
    map.SetWaterPrintString({});
    const Town town(map);
    map.SetGeoMapScale(20000, 1);
    map.CenterMap({2000, 1150});
    map.scaleBar.shown = true;
    std::vector<CGeoVectLayer*> layers;
    for (int i = 0; i < map.GetGeoLayerList()->GetLayerCount(); ++i) {
        CGeoLayer* layer = map.GetGeoLayerList()->GetLayer(i);
        if (layer->GetLayerID() != CGeoLayerList::decorationId)
            layers.push_back(static_cast<CGeoVectLayer*>(layer));
    }
    const QString files = folder.path() + u'/';
    // %1 is the layer's name, for files that hold one dataset.
    QStringList stores = {files + u"%1.db"_s, files + u"town.dbx"_s, u"memory:town"_s, files + u"%1.shp"_s,
                          files + u"%1.tab"_s};
    if (server->IsThere()) {
        provideStandIns(*server);
        for (const QString& database : {server->GetConnection(), u"NetData=SQLServer;Server=somewhere"_s,
                                        u"NetData=Oracle;Server=somewhere"_s})
            stores.insert(stores.size() - 2, database);
    }

    bool isFirst = true;
    for (const QString& store : stores) {
        const bool isFile = store.endsWith(u".shp"_s) || store.endsWith(u".tab"_s);
        CGeoFeildList fields = everyFeild();
        if (isFile)
            fields.pop_back(); // they hold no bytes
        for (CGeoVectLayer* layer : layers) {
            const QString path = QString(store).replace(u"%1"_s, layer->GetLayerName());
            const FeatureType type = layer->SearchAllFeature().GetNext()->GetType();
            QCOMPARE(CGeoDataProvider::CreateDataset(path, layer->GetLayerName(), fields, {}, type),
                     QString());
            const auto target = openDataset(path, layer->GetLayerName());
            QVERIFY(target);
            if (isFirst) {
                QVERIFY(target->BeginEdit());
                CGeoDataSets rows = layer->SearchAllFeature();
                while (const CFeature* feature = rows.GetNext()) {
                    const auto own = feature->Clone();
                    own->SetGraphID(-1);
                    QVERIFY2(target->InsertElement(*own, everyValue(own->GetLabel(), own->GetLabel2())),
                             qPrintable(target->GetError()));
                }
                QCOMPARE(save(*target), QString());
            } else {
                const ImportResult result = copy(*layer->GetDataProvider(), *target);
                QCOMPARE(result.error, QString());
                QCOMPARE(result.reason, QString());
                QCOMPARE(result.copied, layer->GetDataProvider()->GetFeatureCount());
                QTRY_COMPARE(target->GetFeatureCount(), result.copied);
            }
            layer->labelField2 = u"name2"_s;
            layer->SetDataProvider(target);

            CGeoDataSets rows = layer->SearchAllFeature();
            QVERIFY(rows.FetchNext());
            const QString name = rows.GetFeildString(rows.GetFeildIndex(u"name")),
                          second = rows.GetFeildString(rows.GetFeildIndex(u"name2"));
            QVERIFY(!name.isEmpty() || layer->GetLayerName() == "town"_L1);
            for (const FieldAttrib& value : everyValue(name, second)) {
                int index = rows.GetFeildIndex(value.name);
                if (index < 0)
                    index = rows.GetFeildIndex(u'Z' + value.name); // bytes in SQL Server
                QVERIFY2(index >= 0 || (isFile && value.type == FeildType::Blob), qPrintable(value.name));
                if (index < 0 || (isFile && value.value.toString().isEmpty()))
                    continue;
                const bool isText = rows.GetFeildList()[size_t(index)].type == FeildType::Char;
                QVERIFY2(isText ? rows.GetFeildString(index) == value.value.toString()
                                : rows.GetFeildValue(index) == value.value,
                         qPrintable(path + u' ' + value.name + u' ' + rows.GetFeildString(index)));
            }
        }
        isFirst = false;
        map.RedrawMap();
        map.FinishDrawing();
        comparePicture(map.Paint(), u"town_96.png"_s);
        if (QTest::currentTestFailed()) {
            qInfo() << store.section(u';', 0, 0);
            return;
        }
    }
}

/// Shapefiles cut them, and there and back again nothing is lost.
void StoreCopiesTest::longNamesOfFields()
{
    const CGeoFeildList fields = {makeFeild(u"行政区划代码"_s, FeildType::Char, 20),
                                  makeFeild(u"population_men"_s, FeildType::Integer),
                                  makeFeild(u"population_women"_s, FeildType::Integer)};
    std::shared_ptr<CGeoDataProvider> last;
    for (const QString& name : {u"names.dbx"_s, u"names.shp"_s, u"again.dbx"_s, u"names.tab"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, u"names"_s, fields, {}, FeatureType::Point),
                 QString());
        const auto store = openDataset(path, u"names"_s);
        if (last)
            QCOMPARE(copy(*last, *store).copied, 1);
        else {
            CGeoPoint point({1, 1});
            QVERIFY(store->BeginEdit());
            QVERIFY(store->InsertElement(point, {{fields[0].name, FeildType::Char, u"420106"_s},
                                                 {fields[1].name, FeildType::Integer, 7},
                                                 {fields[2].name, FeildType::Integer, 8}}));
            QCOMPARE(save(*store), QString());
        }
        CGeoDataSets rows = store->FetchAll();
        QVERIFY(rows.GetNext());
        QStringList values;
        for (int i = 0; i < int(fields.size()); ++i)
            values << rows.GetFeildString(i);
        QCOMPARE(values.join(u' '), u"420106 7 8"_s);
        last = store;
    }
}

/// A copy has what its source shows.
void StoreCopiesTest::unsavedFeaturesGoAlong()
{
    CGeoPoint point({1, 1});
    for (const QString& name : {u"unsaved.dbx"_s, u"unsaved.shp"_s}) {
        const QString from = folder.filePath(name), to = folder.filePath(name + u".db"_s);
        for (const QString& path : {from, to})
            QCOMPARE(CGeoDataProvider::CreateDataset(path, u"unsaved"_s, {}, {}, FeatureType::Point),
                     QString());
        const auto source = openDataset(from, u"unsaved"_s), target = openDataset(to, {});
        point.SetGraphID(-1);
        QVERIFY(source->BeginEdit() && source->InsertElement(point));
        QCOMPARE(copy(*source, *target).copied, 1);
    }
}

/// Both would put new files in the place of the old ones: whichever comes second is refused.
void StoreCopiesTest::copiesCostNoEdit()
{
    CGeoPoint tree({1, 1});
    for (const QString& name : {u"trees.shp"_s, u"trees.tab"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
        const auto trees = openDataset(path, {});
        QVERIFY(trees->BeginEdit() && trees->InsertElement(tree));
        QVERIFY(!copy(*trees, *trees).error.isEmpty());
        QCOMPARE(save(*trees), QString());

        std::optional<ImportResult> result;
        trees->Import(*trees, {}, [&result](const ImportResult& copied) { result = copied; });
        QVERIFY(!trees->BeginEdit());
        QTRY_VERIFY(result);
        QCOMPARE(result->copied, 1);
        QVERIFY(trees->BeginEdit() && trees->InsertElement(tree));
        trees->CommitEdit(); // which still goes on
        QCOMPARE(copy(*trees, *trees).copied, 3);
        QCOMPARE(trees->GetAllFeatureId().size(), 6u);
    }
}

/// Which other programs allow.
void StoreCopiesTest::signsInNamesOfFields()
{
    const QString path = folder.filePath(u"rivers.dbx"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, u"rivers"_s, {makeFeild(u"dist_m"_s, FeildType::Integer)},
                                             {}, FeatureType::Point),
             QString());
    for (const QString& name : {u"dist.m"_s, u"长 km"_s})
        QVERIFY(openDataset(path, u"rivers"_s)
                    ->ExecSql(u"ALTER TABLE rivers ADD COLUMN \"%1\" integer"_s.arg(name)));
    const auto rivers = openDataset(path, u"rivers"_s);
    const CGeoFeildList fields = rivers->GetFeildList();
    std::vector<FieldAttrib> values;
    for (const CFeildDef& field : fields)
        values.push_back({field.name, field.type, qint64(values.size())});
    CGeoPoint point({1, 1});
    QVERIFY(rivers->BeginEdit() && rivers->InsertElement(point, values));
    QCOMPARE(save(*rivers), QString());
    for (const QString& target : {u"copy.dbx"_s, u"copy.shp"_s, u"copy.tab"_s}) {
        const QString copied = folder.filePath(target);
        QCOMPARE(CGeoDataProvider::CreateDataset(copied, u"copy"_s, fields, {}, FeatureType::Point),
                 QString());
        const auto store = openDataset(copied, u"copy"_s);
        QCOMPARE(copy(*rivers, *store).copied, 1);
        CGeoDataSets rows = store->FetchAll();
        QVERIFY(rows.GetNext());
        QStringList all;
        for (int i = 0; i < int(fields.size()); ++i)
            all << store->GetFeildList()[size_t(i)].name + u'=' + rows.GetFeildString(i);
        QCOMPARE(all, QStringList({u"dist_m=0"_s, u"dist_m_1=1"_s, u"长_km=2"_s}));
    }
}

void StoreCopiesTest::someAreRefused()
{
    if (!server->IsThere())
        QSKIP("no PostGIS server");
    const QString file = folder.filePath(u"many.dbx"_s);
    const CGeoFeildList longer = {makeFeild(u"name"_s, FeildType::Char, 100),
                                  makeFeild(u"only"_s, FeildType::Char, 9)},
                        shorter = {makeFeild(u"name"_s, FeildType::Char, 10)};
    QCOMPARE(CGeoDataProvider::CreateDataset(file, u"many"_s, longer, {}, FeatureType::None), QString());
    const auto many = openDataset(file, u"many"_s);
    QVERIFY(many->BeginEdit());
    for (int i = 0; i < 2500; ++i) {
        CGeoPoint point({double(i), 1});
        CGeoPolyLine line(CCoordSequence({{1, 1}, {2, 2}}));
        const QString name = i == 700 ? u"much too long for that"_s : QString::number(i);
        QVERIFY(many->InsertElement(i == 1500 ? static_cast<CFeature&>(line) : point,
                                    {{u"name"_s, FeildType::Char, name}}));
    }
    QCOMPARE(save(*many), QString());

    QCOMPARE(
        CGeoDataProvider::CreateDataset(server->GetConnection(), u"many"_s, shorter, {}, FeatureType::Point),
        QString());
    const auto target = openDataset(server->GetConnection(), u"many"_s);
    const ImportResult first = copy(*many, *target);
    QCOMPARE(first.copied, 2498);
    QCOMPARE(first.refused, 2);
    QVERIFY(!first.reason.isEmpty());
    QTRY_COMPARE(target->GetFeatureCount(), 2498);
    const ImportResult second = copy(*target, *target);
    QCOMPARE(second.copied, 2498);
    QTRY_COMPARE(target->GetFeatureCount(), 2 * 2498);
}

QTEST_MAIN(StoreCopiesTest)
#include "tst_store_copies.moc"
