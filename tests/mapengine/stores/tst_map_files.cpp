// Files of others: what GDAL reads, and what it reads of ours.

#include <ogrsf_frmts.h>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/projection/web_map_projections.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/ogr_dataset.h"
#include "mapengine/stores/sqlite/sqlite_connection.h"
#include "support/base/files.h"
#include "support/base/text.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/stores/postgis_server.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapFilesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void editsReplaceTheFiles_data();
    void editsReplaceTheFiles();
    void othersChangeTheFiles();
    void stepsAreTakenBack();
    void onlySomeKindsAreMade();
    void placesInNewFiles_data();
    void placesInNewFiles();
    void webMapsByOtherNames();
    void outdatedSystems();
    void theFirstFeatureDecides();
    void nothingIsLostOnAFullDisk();
    void oldTexts();
    void valuesThatTheFileLacks_data();
    void valuesThatTheFileLacks();
    void valuesWithoutEnd();
    void rowsWithoutShape();
    void indexesOfOthers();
    void longChineseTexts();
    void textsOfGb2312_data();
    void textsOfGb2312();
    void oldSpatialiteFiles();
    void refusedShapesCostNoOthers();
    void largeBlocks();
    void olmuFiles();
    void othersReadOurs();

private:
    QTemporaryDir folder;
};

void MapFilesTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    PrepareGdal();
}

void MapFilesTest::editsReplaceTheFiles_data()
{
    QTest::addColumn<QString>("name");
    QTest::newRow("shapefile") << u"places.shp"_s;
    QTest::newRow("MapInfo") << u"places.TAB"_s;
}

void MapFilesTest::editsReplaceTheFiles()
{
    QFETCH(const QString, name);
    const QString path = folder.filePath(name);
    QFile neighbour(folder.filePath(u"places.txt"_s));
    QVERIFY(neighbour.open(QIODevice::WriteOnly));
    const CGeoFeildList fields = {makeFeild(u"name"_s, FeildType::Char, 30),
                                  makeFeild(u"size"_s, FeildType::Double)};
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, fields, {}, FeatureType::Point), QString());
    MapOnPaper map({100, 100});
    CGeoVectLayer layer(map, u"places"_s);
    layer.SetDataProvider(openDataset(path, {}));
    CGeoDataProvider& store = *layer.GetDataProvider();
    QVERIFY(!store.IsReadOnly());

    const auto add = [&](const QString& place, double size) {
        CGeoPoint point({size, 1});
        return layer.AddFeature(point,
                                {{u"name"_s, FeildType::Char, place}, {u"size"_s, FeildType::Double, size}});
    };
    QVERIFY(!add(u"too early"_s, 1));
    QVERIFY2(store.BeginEdit(), qPrintable(store.GetError()));
    QVERIFY2(add(u"望江楼"_s, 3.14159), qPrintable(store.GetError()));
    QCOMPARE(save(store), QString());
    QVERIFY(store.BeginEdit());
    QVERIFY(add(u"cancelled"_s, 2));
    // Longer than the field: kept whole, or refused.
    QCOMPARE(add(QString(31, u'x'), 3), name == "places.shp"_L1);
    store.CancelEdit();
    const int id = store.GetAllFeatureId().at(0);
    QVERIFY(store.BeginEdit());
    QVERIFY2(layer.UpdateAttribute(id, {{u"name"_s, FeildType::Char, u"水塔"_s}}),
             qPrintable(store.GetError()));
    QCOMPARE(save(store), QString());

    const auto again = openDataset(path, {});
    QCOMPARE(again->GetFeatureCount(), 1);
    CGeoDataSets rows = again->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0), u"水塔"_s);
    QCOMPARE(rows.GetFeildDouble(1), 3.14159);
    const auto has = [&again](const QString& condition) {
        return again->QueryDataByBound({-1e6, -1e6, 1e6, 1e6}, QStringList(), condition).GetNext() != nullptr;
    };
    QVERIFY(has(u"\"size\" > 3"_s) && !has(u"\"size\" > 4"_s));
    QVERIFY(neighbour.exists());
    QCOMPARE(QDir(folder.path()).entryList({u".edit*"_s}, QDir::Dirs | QDir::Hidden), QStringList());
}

void MapFilesTest::othersChangeTheFiles()
{
    const QString path = folder.filePath(u"shared.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
    const auto a = openDataset(path, {}), b = openDataset(path, {});
    CGeoPoint point({1, 1});
    QVERIFY(a->BeginEdit() && b->BeginEdit() && a->InsertElement(point) && b->InsertElement(point));
    QCOMPARE(save(*a), QString());
    QVERIFY(save(*b) != QString()); // it would replace that of a
    QVERIFY(a->BeginEdit() && a->InsertElement(point));
    QCOMPARE(save(*a), QString());
    QCOMPARE(b->GetAllFeatureId().size(), 2u);

    // Another program may write the values alone, and spell names in capitals.
    const QString values = path.chopped(3) + u"DBF"_s;
    QVERIFY(QFile::rename(path.chopped(3) + u"dbf"_s, values));
    QVERIFY(b->BeginEdit() && b->InsertElement(point));
    QVERIFY(writeFile(values, readFile(values).value_or(QByteArray()) + ' '));
    QVERIFY(save(*b) != QString());

    // Gone for a while, as on a disk that is pulled out.
    const QString away = path + u".away"_s;
    QVERIFY(QFile::rename(path, away));
    for (int query = 0; query < 2; ++query)
        QVERIFY(b->GetAllFeatureId().empty());
    QVERIFY(QFile::rename(away, path));
    QCOMPARE(b->GetAllFeatureId().size(), 2u);
}

void MapFilesTest::stepsAreTakenBack()
{
    for (const QString& name : {u"steps.shp"_s, u"steps.tab"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"n"_s, FeildType::Integer)}, {},
                                                 FeatureType::Point),
                 QString());
        OgrDataset file(path);
        const auto value = [](int n) { return std::vector<FieldAttrib>{{u"n"_s, FeildType::Integer, n}}; };
        const CGeoPoint point({1, 1});
        file.Begin();
        file.BeginStep();
        const int first = file.Insert(point, value(1));
        file.EndStep(true);
        file.BeginStep();
        file.Insert(point, value(2));
        file.UpdateAttribute(first, value(3));
        file.EndStep(false);
        file.Commit();
        const auto store = openDataset(path, {});
        QCOMPARE(store->GetFeatureCount(), 1);
        CGeoDataSets rows = store->FetchAll();
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetFeildInt(0), 1);
        QVERIFY(!rows.GetNext());
    }
}

void MapFilesTest::onlySomeKindsAreMade()
{
    const QString other = folder.filePath(u"town.geojson"_s), olmu = folder.filePath(u"new.ssd"_s);
    for (const QString& path : {other, olmu}) {
        QVERIFY(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point) != QString());
        QVERIFY(!QFile::exists(path));
    }
    // MapInfo files have no word for polar maps of that kind.
    const QString polar = folder.filePath(u"polar.tab"_s),
                  system = u"+proj=stere +lat_0=-90 +lon_0=0 +k=0.994 +x_0=2000000 +y_0=2000000 +datum=WGS84 "
                           "+units=m +no_defs"_s;
    QVERIFY(CGeoDataProvider::CreateDataset(polar, {}, {}, system, FeatureType::Point) != QString());
    QVERIFY(!QFile::exists(polar));
}

void MapFilesTest::placesInNewFiles_data()
{
    QTest::addColumn<QString>("system");
    QTest::addColumn<QList<PointD>>("places");
    QTest::addColumn<PointD>("outside");
    const QString zone =
        u"+proj=tmerc +lat_0=0 +lon_0=114 +k=1 +x_0=%1 +y_0=0 +ellps=krass +units=m +no_defs"_s;
    QTest::newRow("degrees") << u"+proj=longlat +datum=WGS84 +no_defs"_s
                             << QList<PointD>{{114.123456, 30.654321}, {-180, 90}} << PointD(500, 0);
    QTest::newRow("web map") << QString(webMercatorDefinition) << QList<PointD>{{12704123.456, 3588123.456}}
                             << PointD(0, 9e7);
    QTest::newRow("zone") << zone.arg(500000) << QList<PointD>{{512345.678, 3394567.891}} << PointD(0, 9e7);
    QTest::newRow("zone with its number")
        << zone.arg(38500000) << QList<PointD>{{38512345.678, 3394567.891}} << PointD(9e7, 0);
    QTest::newRow("none") << QString() << QList<PointD>{{114.123456, 30.654321}, {-180, 90}}
                          << PointD(9e8, 0);
    QTest::newRow("none, metres later")
        << QString() << QList<PointD>{{12.5, 0.25}, {38512345.678, 3394567.891}} << PointD(9e8, 0);
}

/// A new MapInfo file knows its system before it has features, and keeps them in place.
void MapFilesTest::placesInNewFiles()
{
    QFETCH(const QString, system);
    QFETCH(const QList<PointD>, places);
    QFETCH(const PointD, outside);
    const QString path = folder.filePath(u"placed.tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"名称"_s, FeildType::Char, 20)}, system,
                                             FeatureType::Point),
             QString());
    const auto store = openDataset(path, {});
    const auto wanted = CProjection::CreateProjection(system);
    QCOMPARE(DefinitionOf(store->GetSpatialRef()), DefinitionOf(wanted.get()));
    QVERIFY(store->BeginEdit());
    for (const PointD& place : places) {
        CGeoPoint point(place);
        QVERIFY2(store->InsertElement(point, {{u"名称"_s, FeildType::Char, u"望江楼"_s}}),
                 qPrintable(store->GetError()));
    }
    CGeoPoint far(outside);
    QVERIFY(!store->InsertElement(far));
    QCOMPARE(save(*store), QString());
    QCOMPARE(DefinitionOf(store->GetSpatialRef()), DefinitionOf(wanted.get()));
    CGeoDataSets rows = store->FetchAll();
    for (const PointD& place : places) {
        const CFeature* stored = rows.GetNext();
        QVERIFY(stored);
        const bool degrees = std::abs(place.x) <= 180;
        const PointD found(stored->GetEnvelope().minX, stored->GetEnvelope().minY);
        QVERIFY(found.Distance(place) < (degrees && places.size() == 1 ? 1e-6 : 0.06));
        QCOMPARE(rows.GetFeildString(0), u"望江楼"_s);
    }
    QVERIFY(!rows.GetNext());
}

/// Other programs call the system of most web maps EPSG:3857.
void MapFilesTest::webMapsByOtherNames()
{
    for (const QString& name : {u"web.shp"_s, u"web.tab"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, webMercatorDefinition, FeatureType::Point),
                 QString());
        QCOMPARE(openDataset(path, {})->GetSpatialRef()->GetEpsgCode(), 900913);
    }
    const GDALDatasetUniquePtr file{
        GDALDataset::Open(folder.filePath(u"web.shp"_s).toUtf8().data(), GDAL_OF_VECTOR)};
    OGRSpatialReference theirs;
    QCOMPARE(theirs.importFromEPSG(3857), OGRERR_NONE);
    QVERIFY(file->GetLayer(0)->GetSpatialRef()->IsSame(&theirs));
}

/// Later ones, which have other numbers, don't take their place.
void MapFilesTest::outdatedSystems()
{
    const auto poland = CProjection::CreateProjection(2171);
    const QString path = folder.filePath(u"poland.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, poland->GetDefinition(), FeatureType::Point),
             QString());
    PointD warsaw(21.01, 52.23), stored = warsaw;
    QVERIFY(poland->BLtoPJ(warsaw) && openDataset(path, {})->GetSpatialRef()->BLtoPJ(stored));
    QVERIFY(stored.Distance(warsaw) < 1000); // metres
}

/// A shapefile that was made for every kind of geometry holds one.
void MapFilesTest::theFirstFeatureDecides()
{
    const QString path = folder.filePath(u"any.shp"_s);
    const CGeoPoint point({1, 1});
    const CGeoPolygon area{CCoordSequence({{1, 1}, {2, 1}, {2, 2}, {1, 1}})};
    for (const CFeature* first :
         {static_cast<const CFeature*>(&area), static_cast<const CFeature*>(&point)}) {
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"n"_s, FeildType::Integer)}, {},
                                                 FeatureType::None),
                 QString());
        const auto store = openDataset(path, {});
        QCOMPARE(store->GetDataType(), FeatureType::None);
        const auto insert = [&store](const CFeature& feature, qint64 number) {
            const std::unique_ptr<CFeature> copy(feature.Clone());
            return store->InsertElement(*copy, {{u"n"_s, FeildType::Integer, number}});
        };
        const CFeature& other = first == &point ? static_cast<const CFeature&>(area) : point;
        QVERIFY(store->BeginEdit());
        QVERIFY(!insert(other, qint64(1) << 40)); // decides nothing
        QVERIFY2(insert(*first, 1), qPrintable(store->GetError()));
        QVERIFY(!insert(other, 2));
        QVERIFY(insert(*first, 3));
        QCOMPARE(save(*store), QString());
        QCOMPARE(store->GetAllFeatureId().size(), 2u);
    }
}

/// What was taken is there afterwards, or nothing has changed and it is told.
void MapFilesTest::nothingIsLostOnAFullDisk()
{
    for (const QString& name : {u"full.tab"_s, u"full.shp"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"c"_s, FeildType::Char, 100)}, {},
                                                 FeatureType::Point),
                 QString());
        OgrDataset file(path);
        size_t stored = 0;
        for (const rlim_t size : {100'000'000, 100'000}) {
            file.Begin();
            const FullDisk full(size);
            size_t taken = 0;
            for (int i = 0; i < 1000; ++i) {
                try {
                    file.BeginStep();
                    file.Insert(CGeoPoint({1, 1}), {{u"c"_s, FeildType::Char, u"text"_s}});
                    ++taken;
                } catch (const StoreError&) {
                    break; // the disk is full
                }
            }
            try {
                file.Commit();
                stored += taken;
            } catch (const StoreError&) {
                QVERIFY(stored > 0);
            }
        }
        CGeoDataSets rows = openDataset(path, {})->FetchAll();
        size_t found = 0;
        while (rows.GetNext())
            found += rows.GetFeildString(0) == "text"_L1;
        QCOMPARE(found, stored);
    }
}

void MapFilesTest::valuesThatTheFileLacks_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QByteArray>("encoding");
    QTest::newRow("MapInfo") << u"lacks.tab"_s << QByteArray();
    QTest::newRow("shapefile") << u"lacks.shp"_s << QByteArray("GBK");
    QTest::newRow("shapefile of Windows") << u"lacks.shp"_s << QByteArray("ANSI 936");
}

/// They are refused, and nothing else takes their place.
void MapFilesTest::valuesThatTheFileLacks()
{
    QFETCH(const QString, name);
    QFETCH(const QByteArray, encoding);
    const QString path = folder.filePath(name);
    QCOMPARE(CGeoDataProvider::CreateDataset(
                 path, {}, {makeFeild(u"name"_s, FeildType::Char, 40), makeFeild(u"n"_s, FeildType::Integer)},
                 {}, FeatureType::Point),
             QString());
    if (!encoding.isEmpty())
        QVERIFY(writeFile(path.chopped(3) + u"cpg"_s, encoding));
    const auto store = openDataset(path, {});
    QVERIFY(store->BeginEdit());
    CGeoPoint point({1, 1});
    QVERIFY(store->InsertElement(point, {{u"name"_s, FeildType::Char, u"望江楼 "_s},
                                         {u"n"_s, FeildType::Integer, qint64(-2147483647)}}));
    const int id = point.GetGraphID();
    for (const FieldAttrib& value : std::vector<FieldAttrib>{{u"name"_s, FeildType::Char, u"Ürümqi"_s},
                                                             {u"name"_s, FeildType::Char, u"서울"_s},
                                                             {u"n"_s, FeildType::Integer, qint64(1) << 31},
                                                             {u"n"_s, FeildType::Integer, -3e9}}) {
        QVERIFY(!store->InsertElement(point, {value}));
        QVERIFY(!store->UpdateAttribute(id, {value}));
    }
    QCOMPARE(save(*store), QString());
    CGeoDataSets rows = store->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0).trimmed(), u"望江楼"_s);
    QCOMPARE(rows.GetFeildInt(1), -2147483647);
    QVERIFY(!rows.GetNext());
}

/// Numbers and times without end are kept, or refused where a file has none.
void MapFilesTest::valuesWithoutEnd()
{
    for (const QString& name : {u"endless.tab"_s, u"endless.shp"_s}) {
        const QString path = folder.filePath(name);
        QCOMPARE(CGeoDataProvider::CreateDataset(
                     path, {},
                     {makeFeild(u"x"_s, FeildType::Double), makeFeild(u"until"_s, FeildType::DateTime)}, {},
                     FeatureType::Point),
                 QString());
        const auto store = openDataset(path, {});
        QVERIFY(store->BeginEdit());
        CGeoPoint point({1, 1});
        for (const double number : {qInf(), qQNaN()})
            QVERIFY2(store->InsertElement(point, {{u"x"_s, FeildType::Double, number}}),
                     qPrintable(store->GetError()));
        const bool hasWords = name.endsWith(u"shp"_s);
        for (const QString& time : {u"infinity"_s, u"08:15:00"_s})
            QCOMPARE(store->InsertElement(point, {{u"until"_s, FeildType::DateTime, time}}), hasWords);
        store->CancelEdit();
    }
}

/// A copy tells that it leaves them out.
void MapFilesTest::rowsWithoutShape()
{
    const QString path = folder.filePath(u"bare.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
    {
        const GDALDatasetUniquePtr file{
            GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR | GDAL_OF_UPDATE)};
        for (const bool hasShape : {true, false}) {
            OGRFeature row(file->GetLayer(0)->GetLayerDefn());
            const OGRPoint point(1, 1);
            row.SetGeometry(hasShape ? &point : nullptr);
            QCOMPARE(file->GetLayer(0)->CreateFeature(&row), OGRERR_NONE);
        }
    }
    const auto source = openDataset(path, {});
    const QString copied = folder.filePath(u"bare.db"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(copied, {}, {}, {}, FeatureType::Point), QString());
    const auto target = openDataset(copied, {});
    const ImportResult result = copy(*source, *target);
    QCOMPARE(result.copied, 1);
    QCOMPARE(result.refused, 1);
}

/// They don't hide what is added.
void MapFilesTest::indexesOfOthers()
{
    const QString path = folder.filePath(u"indexed.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"n"_s, FeildType::Integer)}, {},
                                             FeatureType::Point),
             QString());
    const auto store = openDataset(path, {});
    for (const int number : {1, 50}) {
        QVERIFY(store->BeginEdit());
        CGeoPoint point({double(number), 1});
        QVERIFY(store->InsertElement(point, {{u"n"_s, FeildType::Integer, number}}));
        QCOMPARE(save(*store), QString());
        const GDALDatasetUniquePtr file{
            GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR | GDAL_OF_UPDATE)};
        for (const char* index : {"CREATE SPATIAL INDEX ON indexed", "CREATE INDEX ON indexed USING n"}) {
            if (number == 1)
                file->ExecuteSQL(index, nullptr, nullptr);
        }
    }
    QVERIFY(store->QueryDataByBound({49, 0, 51, 2}, QStringList(), u"n = 50"_s).GetNext());
}

/// MapInfo files have 31 bytes for a name and 254 for a text, two for each letter.
void MapFilesTest::longChineseTexts()
{
    const QString name = u"二零二六年第一季度各区交通事故统计"_s, text(120, u'江');
    const CGeoFeildList fields = {makeFeild(name + u"数量"_s, FeildType::Char, 5),
                                  makeFeild(name + u"金额"_s, FeildType::Char, 254),
                                  makeFeild(u"number_of_accidents_in_each_quarter"_s, FeildType::Integer),
                                  makeFeild(u"field_0"_s, FeildType::Integer)};
    CGeoPoint point({1, 1});
    std::vector<std::shared_ptr<CGeoDataProvider>> stores;
    for (const QString& file : {u"long.db"_s, u"long.tab"_s}) {
        const QString path = folder.filePath(file);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, fields, {}, FeatureType::Point), QString());
        stores.push_back(openDataset(path, {}));
    }
    QVERIFY(stores[0]->BeginEdit());
    QVERIFY(stores[0]->InsertElement(point, {{fields[0].name, FeildType::Char, u"二十三万五"_s},
                                             {fields[1].name, FeildType::Char, text},
                                             {fields[2].name, FeildType::Integer, 3},
                                             {fields[3].name, FeildType::Integer, 4}}));
    QCOMPARE(save(*stores[0]), QString());
    const ImportResult result = copy(*stores[0], *stores[1]);
    QVERIFY2(result.copied == 1, qPrintable(result.reason + result.error));
    CGeoDataSets rows = stores[1]->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0), u"二十三万五"_s);
    QCOMPARE(rows.GetFeildString(1), text);
    QCOMPARE(rows.GetFeildInt(2), 3);
    QCOMPARE(rows.GetFeildInt(3), 4);
}

void MapFilesTest::textsOfGb2312_data()
{
    QTest::addColumn<QString>("name");
    QTest::newRow("MapInfo, neutral") << u"gb.tab"_s;
    QTest::newRow("shapefile") << u"gb.shp"_s;
}

/// Files that say so, or nothing, have all letters of code page 936; an edit leaves them as they are.
void MapFilesTest::textsOfGb2312()
{
    QFETCH(const QString, name);
    const QString path = folder.filePath(name);
    const bool isTable = name.endsWith(u"tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(
                 path, {},
                 {makeFeild(u"name"_s, FeildType::Char, 10), makeFeild(u"kind"_s, FeildType::Char, 10)}, {},
                 FeatureType::Point),
             QString());
    CGeoPoint point({1, 1});
    {
        const auto store = openDataset(path, {});
        QVERIFY(store->BeginEdit());
        QVERIFY(store->InsertElement(point, {{u"name"_s, FeildType::Char, u"ABCDEF"_s}}));
        QCOMPARE(save(*store), QString());
    }
    const QString values = path.chopped(3) + (isTable ? u"dat"_s : u"dbf"_s);
    const QByteArray old = toGbk(u"李喆路"_s);
    QVERIFY(writeFile(values, readFile(values).value_or(QByteArray()).replace("ABCDEF", old)));
    if (isTable)
        QVERIFY(
            writeFile(path, readFile(path).value_or(QByteArray()).replace("WindowsSimpChinese", "Neutral")));
    else
        QVERIFY(writeFile(path.chopped(3) + u"cpg"_s, "GB2312"));

    const auto store = openDataset(path, {});
    CGeoDataSets rows = store->FetchAll();
    QVERIFY(rows.FetchNext());
    QCOMPARE(rows.GetFeildString(0), u"李喆路"_s);
    QVERIFY(store->BeginEdit());
    QVERIFY(store->UpdateAttribute(point.GetGraphID(), {{u"kind"_s, FeildType::Char, u"住宅"_s}}));
    QCOMPARE(save(*store), QString());
    const QByteArray bytes = readFile(values).value_or(QByteArray());
    QVERIFY(bytes.contains(old) && bytes.contains(toGbk(u"住宅"_s)));
}

void MapFilesTest::oldTexts()
{
    // Nobody says in which encoding, and it is that of Chinese systems.
    const QString path = folder.filePath(u"old.shp"_s);
    const char* const options[] = {"ENCODING=", nullptr};
    auto* file = GetGDALDriverManager()
                     ->GetDriverByName("ESRI Shapefile")
                     ->Create(path.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr);
    OGRLayer* layer = file->CreateLayer("old", nullptr, wkbPoint25D, const_cast<char**>(options));
    OGRFieldDefn name("name", OFTString);
    QCOMPARE(layer->CreateField(&name), OGRERR_NONE);
    OGRFeature* feature = OGRFeature::CreateFeature(layer->GetLayerDefn());
    const OGRPoint point(1, 2, 300); // a height
    feature->SetGeometry(&point);
    feature->SetField("name", toGbk(u"清溪河"_s).data());
    QCOMPARE(layer->CreateFeature(feature), OGRERR_NONE);
    OGRFeature::DestroyFeature(feature);
    GDALClose(file);

    const auto old = openDataset(path, {});
    CGeoDataSets rows = old->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetCur()->GetEnvelope(), RectB(1, 2, 1, 2));
    QCOMPARE(rows.GetFeildString(0), u"清溪河"_s);

    // New ones are written like those, and only if nothing of them is lost.
    QVERIFY(old->BeginEdit());
    QVERIFY(!old->UpdateAttribute(0, {{u"name"_s, FeildType::Char, u"한강"_s}}));
    QVERIFY(old->UpdateAttribute(0, {{u"name"_s, FeildType::Char, u"联通"_s}}));
    QCOMPARE(save(*old), QString());
    QFile table(folder.filePath(u"old.dbf"_s));
    QVERIFY(table.open(QIODevice::ReadOnly));
    QVERIFY(table.readAll().contains(toGbk(u"联通"_s)));
}

/// Their tables say the kind of geometry by name.
void MapFilesTest::oldSpatialiteFiles()
{
    const QString path = folder.filePath(u"older.db"_s);
    {
        SqliteConnection file(path, SqliteConnection::Mode::Create);
        for (const char* statement :
             {"CREATE TABLE spatial_ref_sys (srid INTEGER NOT NULL PRIMARY KEY, auth_name VARCHAR(256) NOT "
              "NULL, "
              "auth_srid INTEGER NOT NULL, ref_sys_name VARCHAR(256), proj4text VARCHAR(2048) NOT NULL)",
              "CREATE TABLE geometry_columns (f_table_name VARCHAR(256) NOT NULL, f_geometry_column "
              "VARCHAR(256) "
              "NOT NULL, type VARCHAR(30) NOT NULL, coord_dimension VARCHAR(8) NOT NULL, srid INTEGER, "
              "spatial_index_enabled INTEGER NOT NULL)",
              "INSERT INTO spatial_ref_sys VALUES(4326,'epsg',4326,'WGS 84','+proj=longlat +datum=WGS84 "
              "+no_defs')",
              "CREATE TABLE maindata (gid INTEGER PRIMARY KEY AUTOINCREMENT,externdata BLOB,ZLEVEL int,"
              "[name] varchar(20))",
              "SELECT AddGeometryColumn('maindata','the_geom',4326,'POINT',2)",
              "SELECT CreateSpatialIndex('maindata','the_geom')"})
            file.Execute(QString::fromLatin1(statement));
    }
    const auto old = openDataset(path, {});
    QVERIFY(old);
    QCOMPARE(old->GetDataType(), FeatureType::Point);
    QVERIFY(old->GetSpatialRef() && old->GetSpatialRef()->IsLatLong());
    QVERIFY(old->BeginEdit());
    CGeoPoint point({116, 39});
    QVERIFY2(old->InsertElement(point, {{u"name"_s, FeildType::Char, u"望江楼"_s}}),
             qPrintable(old->GetError()));
    QCOMPARE(save(*old), QString());
    QVERIFY(old->QueryDataByBound({115, 38, 117, 40}).GetNext());
}

void MapFilesTest::refusedShapesCostNoOthers()
{
    const QString path = folder.filePath(u"shapes.db"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::None), QString());
    const auto store = openDataset(path, {});
    CGeoPoint point({1, 1}), next({2, 2});
    CGeoCollection inner, nested; // SpatiaLite knows no collections in collections
    inner.AddFeature(point.Clone());
    nested.AddFeature(inner.Clone());
    QVERIFY(store->BeginEdit() && store->InsertElement(point));
    QVERIFY(!store->InsertElement(nested));
    QVERIFY2(store->InsertElement(next), qPrintable(store->GetError()));
    QCOMPARE(save(*store), QString());
    QCOMPARE(store->GetAllFeatureId().size(), 2u);
}

/// A plan may have all that it shows in a single one.
void MapFilesTest::largeBlocks()
{
    constexpr int many = 10'001;
    const QString path = folder.filePath(u"plan.dxf"_s);
    QVERIFY(writeFile(path, "0\nSECTION\n2\nHEADER\n0\nENDSEC\n0\nSECTION\n2\nBLOCKS\n0\nBLOCK\n2\nplan\n" +
                                QByteArray("0\nPOINT\n10\n1\n20\n2\n").repeated(many) +
                                "0\nENDBLK\n0\nENDSEC\n0\nSECTION\n2\nENTITIES\n0\nDIMENSION\n2\nplan\n"
                                "0\nENDSEC\n0\nEOF\n"));
    const auto plan = openDataset(path, {});
    QVERIFY(plan);
    QCOMPARE(plan->GetFeatureCount(), many);
}

void MapFilesTest::olmuFiles()
{
    const QString path = folder.filePath(u"town.db"_s), olmu = folder.filePath(u"town.SSD"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"name"_s, FeildType::Char, 30)}, {},
                                             FeatureType::Point),
             QString());
    {
        const auto store = openDataset(path, {});
        QVERIFY(store->BeginEdit());
        for (const auto& [x, name] : {std::pair(1, u"First Hospital"_s), std::pair(5, u"Old Mill"_s)}) {
            CGeoPoint point({double(x), 0});
            QVERIFY(store->InsertElement(point, {{u"name"_s, FeildType::Char, name}}));
        }
        QCOMPARE(save(*store), QString());
    }
    QVERIFY(QFile::copy(path, olmu));
    const auto store = openDataset(olmu, {});
    QVERIFY(store && store->IsReadOnly() && !store->BeginEdit());
    const auto found = [&](const QString& condition) {
        CGeoDataSets rows = store->QueryDataBySql(u"SELECT * FROM maindata WHERE "_s + condition);
        QStringList names;
        while (rows.GetNext())
            names << rows.GetFeildString(rows.GetFeildIndex(u"name"));
        return names.join(u',') + rows.GetError();
    };
    QCOMPARE(found(u"MbrIntersect(4,-1,6,1)"_s), u"Old Mill"_s);
    QCOMPARE(found(u"MbrWithin(0,-1,2,1)"_s), u"First Hospital"_s);
    QCOMPARE(found(u"MbrContains(5,0,5,0)"_s), u"Old Mill"_s);
    QCOMPARE(answerTo([&](auto done) { store->BuildFullTextIndex(u"name"_s, done); }), QString());
    QCOMPARE(found(u"name MATCH 'hospital'"_s), u"First Hospital"_s);
}

void MapFilesTest::othersReadOurs()
{
    PostgisServer server;
    QStringList stores = {folder.filePath(u"shared.dbx"_s)};
    if (server.IsThere())
        stores << server.GetConnection();
    for (const QString& path : stores) {
        QCOMPARE(CGeoDataProvider::CreateDataset(path, u"places"_s, everyFeild(),
                                                 u"+proj=longlat +datum=WGS84 +no_defs"_s,
                                                 FeatureType::Point),
                 QString());
        const auto store = openDataset(path, u"places"_s);
        QVERIFY(store->BeginEdit());
        CGeoPoint point({116.5, 39.5});
        QVERIFY2(store->InsertElement(point, everyValue(u"望江楼"_s, {})), qPrintable(store->GetError()));
        QCOMPARE(save(*store), QString());

        const QString name = path.startsWith(u"NetData"_s)
                                 ? u"PG:host='%1' user=mapper dbname=postgres"_s.arg(server.GetFolder())
                                 : path;
        auto* file = GDALDataset::Open(name.toUtf8().data(), GDAL_OF_VECTOR);
        if (!file && path.startsWith(u"NetData"_s))
            continue; // GDAL's own plug-in isn't there
        QVERIFY2(file, CPLGetLastErrorMsg());
        OGRLayer* layer = file->GetLayerByName("places");
        QVERIFY(layer);
        OGRFeature* row = layer->GetNextFeature();
        QVERIFY(row && row->GetGeometryRef());
        QCOMPARE(row->GetGeometryRef()->toPoint()->getX(), 116.5);
        QCOMPARE(QString::fromUtf8(row->GetFieldAsString("name")), u"望江楼"_s);
        QCOMPARE(row->GetFieldAsInteger64("serial"), 9007199254740993);
        QVERIFY(layer->GetSpatialRef() && layer->GetSpatialRef()->IsGeographic());
        OGRFeature::DestroyFeature(row);
        GDALClose(file);
    }
}

QTEST_GUILESS_MAIN(MapFilesTest)
#include "tst_map_files.moc"
