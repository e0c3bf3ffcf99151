// New features in other programs' shapefiles.

#include <ctime>
#include <deque>
#include <limits>

#include <QtEndian>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/ogr_dataset.h"
#include "mapengine/stores/ogr/row_values.h"
#include "support/base/files.h"
#include "support/base/text.h"
#include "tests/mapengine/stores/file_of_others.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class ShapefileEditsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void solidsStay();
    void rowsAloneTakeAnyKind();
    void newOnesKeepTheirDigits();
    void longNumbersAreKeptOrRefused();
    void lostDigitsAreSeen();
    void zerosCostNoEdit();
    void emptyShapesCostNoOthers();
    void oddTablesCostNoEdit_data();
    void oddTablesCostNoEdit();
    void wrongEndsCostNoEdit_data();
    void wrongEndsCostNoEdit();
    void tablesWithoutColumnsGrow_data();
    void tablesWithoutColumnsGrow();
    void refusedEditsHideNothing();
    void largeFilesCanBeEdited_data();
    void largeFilesCanBeEdited();

private:
    QTemporaryDir folder;
};

void ShapefileEditsTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    PrepareGdal();
}

/// Buildings have heights and walls, which no area has.
void ShapefileEditsTest::solidsStay()
{
    const QString path = folder.filePath(u"buildings.shp"_s);
    {
        GDALDriver* driver = GetGDALDriverManager()->GetDriverByName("ESRI Shapefile");
        const GDALDatasetUniquePtr file(driver->Create(path.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr));
        const char* const options[] = {"SHPT=MULTIPATCH", nullptr};
        OGRLayer& layer = *file->CreateLayer("buildings", nullptr, wkbUnknown, const_cast<char**>(options));
        const OGRFeatureUniquePtr building(OGRFeature::CreateFeature(layer.GetLayerDefn()));
        OGRGeometry* walls = nullptr;
        QCOMPARE(OGRGeometryFactory::createFromWkt(
                     "TIN Z (((0 0 5,0 1 6,1 1 7,0 0 5)),((0 0 5,1 1 7,1 0 8,0 0 5)))", nullptr, &walls),
                 OGRERR_NONE);
        building->SetGeometryDirectly(walls);
        QCOMPARE(layer.CreateFeature(building.get()), OGRERR_NONE);
    }
    const auto first = [&path] {
        const GDALDatasetUniquePtr file(GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR));
        const OGRFeatureUniquePtr building(file->GetLayer(0)->GetNextFeature());
        return building->GetGeometryRef()->exportToWkt();
    };
    const std::string before = first();
    const auto buildings = openDataset(path, {});
    CGeoPolygon area = CGeoPolygon::CreateRectangle({0, 0, 2, 1});
    QVERIFY(buildings->BeginEdit());
    const bool isTaken = buildings->InsertElement(area);
    QCOMPARE(save(*buildings), QString());
    QCOMPARE(first(), before);
    QCOMPARE(buildings->GetAllFeatureId().size(), isTaken ? 2u : 1u);
}

/// Rows without shapes may be there before the first shape, which decides of what kind the file is. They stay
/// as they are, whatever their encoding and digits.
void ShapefileEditsTest::rowsAloneTakeAnyKind()
{
    const QString path = folder.filePath(u"plans.shp"_s), table = folder.filePath(u"plans.dbf"_s);
    {
        GDALDriver* driver = GetGDALDriverManager()->GetDriverByName("ESRI Shapefile");
        const GDALDatasetUniquePtr file(driver->Create(path.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr));
        const char* const options[] = {"ENCODING=CP936", nullptr};
        OGRLayer& layer = *file->CreateLayer("plans", nullptr, wkbUnknown, const_cast<char**>(options));
        OGRFieldDefn text("text", OFTString);
        text.SetWidth(9);
        QCOMPARE(layer.CreateField(&text), OGRERR_NONE);
        const OGRFeatureUniquePtr plan(OGRFeature::CreateFeature(layer.GetLayerDefn()));
        plan->SetField(0, "榆");
        QCOMPARE(layer.CreateFeature(plan.get()), OGRERR_NONE);
    }
    constexpr int kindAt = 32;
    for (const QString& name : {path, folder.filePath(u"plans.shx"_s)}) {
        QByteArray content = readFile(name).value_or(QByteArray());
        content[kindAt] = 0;
        QVERIFY(writeFile(name, content));
    }
    const auto plans = openDataset(path, {});
    CGeoPoint plan({1, 2});
    QVERIFY(plans->BeginEdit());
    QVERIFY2(plans->InsertElement(plan), qPrintable(plans->GetError()));
    QCOMPARE(save(*plans), QString());
    QCOMPARE(openDataset(path, {})->GetDataType(), FeatureType::Point);
    QVERIFY(readFile(table).value_or(QByteArray()).contains(toGbk(u"榆"_s)));
}

/// As changed values do: other programs write more than a column declares.
void ShapefileEditsTest::newOnesKeepTheirDigits()
{
    const QString path = folder.filePath(u"counties.shp"_s);
    OGRFieldDefn area("area", OFTReal);
    area.SetWidth(12);
    area.SetPrecision(3);
    FileOfOthers(path, 4326, {&area}).Add({1, 2}, {1.5});
    const std::vector<double> areas = {1.5, 0.0005025161, 12345678.912, -0.1473179, 2};
    const auto counties = openDataset(path, {});
    QVERIFY(counties->BeginEdit());
    for (size_t i = 1; i < areas.size(); ++i) {
        CGeoPoint county({3, 4});
        QVERIFY(counties->InsertElement(county, {{u"area"_s, FeildType::Double, areas[i]}}));
    }
    QCOMPARE(save(*counties), QString());
    CGeoDataSets rows = counties->FetchAll();
    for (const double wanted : areas) {
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetFeildDouble(0), wanted);
    }
}

/// There is no room for all of their digits.
void ShapefileEditsTest::longNumbersAreKeptOrRefused()
{
    const QString path = folder.filePath(u"lots.shp"_s);
    OGRFieldDefn area("area", OFTReal);
    area.SetWidth(5);
    area.SetPrecision(2);
    FileOfOthers(path, 4326, {&area}).Add({1, 2}, {1.5});
    const auto lots = openDataset(path, {});
    CGeoPoint lot({3, 4});
    constexpr double wanted = 123.41;
    QVERIFY(lots->BeginEdit());
    const bool isTaken = lots->InsertElement(lot, {{u"area"_s, FeildType::Double, wanted}});
    QCOMPARE(save(*lots), QString());
    CGeoDataSets rows = lots->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetNext() != nullptr, isTaken);
    if (isTaken)
        QCOMPARE(rows.GetFeildDouble(0), wanted);
}

/// A new feature is read again, and must have all digits that its column has room for.
void ShapefileEditsTest::lostDigitsAreSeen()
{
    OGRFieldDefn area("area", OFTReal);
    area.SetWidth(12);
    area.SetPrecision(3);
    const auto columns = std::make_unique<OGRFeatureDefn>("counties");
    columns->Reference();
    columns->AddFieldDefn(&area);
    OGRFeature wanted(columns.get()), stored(columns.get());
    wanted.SetField(0, 0.0005025161);
    for (const auto& [value, isSame] : std::map<double, bool>{{0.001, false}, {0.0005025161, true}}) {
        stored.SetField(0, value);
        QCOMPARE(IsSameValue(wanted, stored, 0, true), isSame);
    }
}

/// Other programs write them instead of blanks. GDAL doesn't when it makes a column wider.
void ShapefileEditsTest::zerosCostNoEdit()
{
    const QString path = folder.filePath(u"streets.shp"_s), table = folder.filePath(u"streets.dbf"_s);
    OGRFieldDefn name("name", OFTString);
    name.SetWidth(2);
    {
        FileOfOthers streets(path, 4326, {&name});
        streets.Add({1, 2}, {1});
        streets.Add({3, 4}, {2});
    }
    QByteArray content = readFile(table).value_or(QByteArray());
    QVERIFY(content.contains(" 1  2 "));
    QVERIFY(writeFile(table, content.replace(" 1  2 ", QByteArray(" \0\0 2 ", 6))));
    const auto streets = openDataset(path, {});
    QVERIFY(streets->BeginEdit());
    QVERIFY(streets->UpdateAttribute(1, {{u"name"_s, FeildType::Char, u"Long Street"_s}}));
    QCOMPARE(save(*streets), QString());
}

void ShapefileEditsTest::emptyShapesCostNoOthers()
{
    const QString from = folder.filePath(u"roads.geojson"_s), to = folder.filePath(u"roads.shp"_s);
    QVERIFY(writeFile(from, R"({"type":"FeatureCollection","features":[
{"type":"Feature","properties":{},"geometry":{"type":"LineString","coordinates":[[0,0],[1,1]]}},
{"type":"Feature","properties":{},"geometry":{"type":"LineString","coordinates":[]}},
{"type":"Feature","properties":{},"geometry":{"type":"LineString","coordinates":[[0,0],[2,1]]}}]})"));
    QCOMPARE(CGeoDataProvider::CreateDataset(to, {}, {}, {}, FeatureType::MultiPolyline), QString());
    const auto roads = openDataset(to, {});
    const ImportResult result = copy(*openDataset(from, {}), *roads);
    QCOMPARE(result.error, QString());
    QVERIFY(result.copied >= 2);

    const QString path = folder.filePath(u"trees.shp"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point), QString());
    const auto trees = openDataset(path, {});
    constexpr double nowhere = std::numeric_limits<double>::quiet_NaN();
    CGeoPoint tree({1, 2}), lost({nowhere, nowhere});
    QVERIFY(trees->BeginEdit() && trees->InsertElement(tree));
    trees->InsertElement(lost); // may be refused
    QCOMPARE(save(*trees), QString());
}

void ShapefileEditsTest::oddTablesCostNoEdit_data()
{
    QTest::addColumn<int>("count");
    QTest::addColumn<int>("rows");
    QTest::addColumn<int>("rowSize");
    constexpr int rowSize = 12, longest = 0xFFFF;
    QTest::newRow("a row less than shapes") << 1 << 1 << rowSize;
    QTest::newRow("cut") << 2 << 1 << rowSize;
    QTest::newRow("no room for longer rows") << 2 << 2 << longest;
    QTest::newRow("room for one longer value") << 2 << 2 << longest - 9;
}

/// GDAL gives new features in them an old place, and spoils all rows when a column becomes wider. What is
/// refused costs no other edits.
void ShapefileEditsTest::oddTablesCostNoEdit()
{
    QFETCH(const int, count);
    QFETCH(const int, rows);
    QFETCH(const int, rowSize);
    const QString path = folder.filePath(u"posts.shp"_s), table = folder.filePath(u"posts.dbf"_s);
    OGRFieldDefn number("number", OFTInteger), name("name", OFTString);
    name.SetWidth(2);
    {
        FileOfOthers posts(path, 4326, {&number, &name});
        posts.Add({1, 2}, {1, 1});
        posts.Add({3, 2}, {2, 2});
    }
    constexpr int rowCountAt = 4, rowSizeAt = 10, headSize = 32 * 3 + 1;
    QByteArray content = readFile(table).value_or(QByteArray()).first(headSize);
    content[rowCountAt] = char(count);
    qToLittleEndian(quint16(rowSize), content.data() + rowSizeAt);
    for (int i = 1; i <= rows; ++i)
        content += ("         " + QByteArray::number(i)).leftJustified(rowSize);
    QVERIFY(writeFile(table, content));

    const auto posts = openDataset(path, {});
    constexpr int large = std::numeric_limits<int>::max();
    CGeoPoint post({2. * large - 1, 2});
    const FieldAttrib longName = {u"name"_s, FeildType::Char, u"Long Street"_s},
                      longNumber = {u"number"_s, FeildType::Integer, large};
    QVERIFY(posts->BeginEdit());
    posts->InsertElement(post, {longNumber, longName}); // may be refused
    posts->UpdateAttribute(0, {longName});
    posts->UpdateAttribute(0, {longNumber});
    QVERIFY(posts->UpdateAttribute(
        0, {{u"name"_s, FeildType::Char, u"A"_s}, {u"number"_s, FeildType::Integer, 1}}));
    QCOMPARE(save(*posts), QString());
    CGeoDataSets stored = openDataset(path, {})->FetchAll();
    while (const CFeature* each = stored.GetNext()) {
        QCOMPARE(each->GetEnvelope().minX, 2. * stored.GetFeildInt(0) - 1);
        QCOMPARE(stored.GetFeildString(1), each->GetGraphID() == 0 ? u"A"_s : QString());
    }
}

void ShapefileEditsTest::wrongEndsCostNoEdit_data()
{
    QTest::addColumn<QString>("ending");
    QTest::addColumn<int>("end");
    QTest::addColumn<bool>("isTaken");
    QTest::newRow("before the last shape") << u"shp"_s << 100 << false;
    QTest::newRow("within the last shape") << u"shp"_s << 140 << false;
    QTest::newRow("before the end of the file") << u"shx"_s << 116 << true;
}

/// GDAL adds new shapes where the head says that a file ends.
void ShapefileEditsTest::wrongEndsCostNoEdit()
{
    QFETCH(const QString, ending);
    QFETCH(const int, end);
    QFETCH(const bool, isTaken);
    const QString path = folder.filePath(u"gates.shp"_s), part = path.chopped(3) + ending;
    OGRFieldDefn number("number", OFTInteger);
    {
        FileOfOthers gates(path, 4326, {&number});
        gates.Add({1, 2}, {1});
        gates.Add({2, 2}, {2});
    }
    constexpr int sizeAt = 24, word = 2;
    QByteArray content = readFile(part).value_or(QByteArray()) + QByteArray(64, '\0');
    qToBigEndian(quint32(end / word), content.data() + sizeAt);
    QVERIFY(writeFile(part, content));

    const auto gates = openDataset(path, {});
    CGeoPoint gate({3, 2});
    QVERIFY(gates->BeginEdit());
    QCOMPARE(gates->InsertElement(gate, {{u"number"_s, FeildType::Integer, 3}}), isTaken);
    QVERIFY(gates->UpdateAttribute(0, {{u"number"_s, FeildType::Integer, 1}}));
    QCOMPARE(save(*gates), QString());
    CGeoDataSets stored = openDataset(path, {})->FetchAll();
    int count = 0;
    for (; const CFeature* each = stored.GetNext(); ++count)
        QCOMPARE(each->GetEnvelope().minX, double(stored.GetFeildInt(0)));
    QCOMPARE(count, isTaken ? 3 : 2);
}

void ShapefileEditsTest::tablesWithoutColumnsGrow_data()
{
    QTest::addColumn<bool>("hasTable");
    QTest::newRow("no columns") << true;
    QTest::newRow("no table") << false;
}

/// GDAL gives new features no rows in them.
void ShapefileEditsTest::tablesWithoutColumnsGrow()
{
    QFETCH(const bool, hasTable);
    const QString path = folder.filePath(u"storms.shp"_s), table = folder.filePath(u"storms.dbf"_s);
    FileOfOthers(path, 4326).Add({1, 2});
    constexpr int rowsBeginAt = 8, rowSizeAt = 10, headSize = 32;
    QByteArray head = readFile(table).value_or(QByteArray()).first(headSize);
    head[rowsBeginAt] = headSize + 1;
    head[rowSizeAt] = 1;
    QVERIFY(hasTable ? writeFile(table, head + "\r \x1A") : QFile::remove(table));

    const auto storms = openDataset(path, {});
    QVERIFY(storms->GetFeildList().empty());
    for (int count = 2; count <= 4; count += 2) {
        CGeoPoint one({3, 4}), other({5, 6});
        QVERIFY(storms->BeginEdit());
        QVERIFY2(storms->InsertElement(one), qPrintable(storms->GetError()));
        QVERIFY2(storms->InsertElement(other), qPrintable(storms->GetError()));
        QCOMPARE(save(*storms), QString());
        QCOMPARE(storms->GetAllFeatureId().size(), size_t(count) + 1);
    }
}

/// Another program has replaced the file. Where an edit can't begin it is read as it is now.
void ShapefileEditsTest::refusedEditsHideNothing()
{
    const QString path = folder.filePath(u"wells.shp"_s), newer = folder.filePath(u"newer.shp"_s);
    FileOfOthers(path, 4326).Add({1, 2});
    {
        FileOfOthers file(newer, 4326);
        file.Add({1, 2});
        file.Add({3, 4});
    }
    struct : IRowSink
    {
        void Begin(const CGeoFeildList&) override { count = 0; }
        bool Add(FoundRow) override { return ++count; }
        int count = 0;
    } found;
    OgrDataset wells(path);
    wells.Find({}, found);
    QCOMPARE(found.count, 1);
    for (const QString& ending : {u"dbf"_s, u"shx"_s, u"shp"_s})
        QCOMPARE(std::rename(qPrintable(newer.chopped(3) + ending), qPrintable(path.chopped(3) + ending)), 0);
    {
        const FullDisk full;
        QVERIFY_THROWS_EXCEPTION(StoreError, wells.Begin());
    }
    wells.Find({}, found);
    QCOMPARE(found.count, 2);
}

void ShapefileEditsTest::largeFilesCanBeEdited_data()
{
    QTest::addColumn<QString>("text"); // of three bytes
    QTest::newRow("plain") << u"elm"_s;
    QTest::newRow("Chinese") << u"榆"_s;
}

/// Also where nothing says how their texts are written. The window waits for it.
void ShapefileEditsTest::largeFilesCanBeEdited()
{
    QFETCH(const QString, text);
    constexpr int columns = 250, rows = 100'000, width = 3;
    const QString stem = folder.filePath(u"trees."_s), path = stem + u"shp"_s;
    {
        std::deque<OGRFieldDefn> kinds; // they can't be moved
        std::vector<OGRFieldDefn*> all;
        for (int i = 0; i < columns; ++i) {
            all.push_back(&kinds.emplace_back(qPrintable(u"kind%1"_s.arg(i)), OFTString));
            kinds.back().SetWidth(width);
        }
        FileOfOthers(path, 4326, all).Add({1, 2});
    }
    // The same tree many times
    constexpr int languageAt = 29, rowCountAt = 4, sizeAt = 24, shapesBeginAt = 100, shapeSize = 28,
                  entrySize = 8, word = 2;
    const auto write = [&stem](const QString& ending, qsizetype headSize, const QByteArray& row,
                               const auto& changeHead) {
        QByteArray head = readFile(stem + ending).value_or(QByteArray()).first(headSize);
        changeHead(head);
        QVERIFY(writeFile(stem + ending, head + row.repeated(rows)));
    };
    const auto saySize = [](int rowSize) {
        return [rowSize](QByteArray& head) {
            qToBigEndian(quint32((shapesBeginAt + rows * rowSize) / word), head.data() + sizeAt);
        };
    };
    const QByteArray shapes = readFile(path).value_or(QByteArray()),
                     index = readFile(stem + u"shx"_s).value_or(QByteArray());
    write(u"shp"_s, shapesBeginAt, shapes.sliced(shapesBeginAt), saySize(shapeSize));
    write(u"shx"_s, shapesBeginAt, index.sliced(shapesBeginAt), saySize(entrySize)); // all lead to the first
    write(u"dbf"_s, 33 + 32 * columns, ' ' + text.toUtf8().repeated(columns), [](QByteArray& head) {
        qToLittleEndian(quint32(rows), head.data() + rowCountAt);
        head[languageAt] = 0;
    });
    QVERIFY(QFile::remove(stem + u"cpg"_s));

    const auto trees = openDataset(path, {});
    QCOMPARE(trees->GetFeatureCount(), rows);
    const std::clock_t before = std::clock(); // of this program alone, however busy the machine is
    QVERIFY2(trees->BeginEdit(), qPrintable(trees->GetError()));
    // Half a second is usual. It takes nine when GDAL reads each text.
    const double seconds = double(std::clock() - before) / CLOCKS_PER_SEC;
    QVERIFY2(seconds < 4, qPrintable(QString::number(seconds)));
    QCOMPARE(save(*trees), QString());
}

QTEST_GUILESS_MAIN(ShapefileEditsTest)
#include "tst_shapefile_edits.moc"
