// What edits of MapInfo files leave as it is, and what they can store in those of other programs.

#include <limits>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/gdal.h"
#include "support/base/files.h"
#include "tests/mapengine/stores/file_of_others.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class MapInfoEditsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void newLinesLeaveTheOthers_data();
    void newLinesLeaveTheOthers();
    void refusedValuesKeepTheStyle();
    void refusedValuesCostNoEdit();
    void refusedShapesCostNoEdit();
    void outdatedIndexesAreForgotten();
    void daysAreStored();
    void noNumbersCostNoEdit();
    void russianTextsFillTheirField();
    void emptyFilesKeepTheirLetters();

private:
    /// Says something else in the main file, as GDAL can't.
    static void declare(const QString& path, const QByteArray& before, const QByteArray& after)
    {
        QByteArray text = readFile(path).value_or(QByteArray());
        QVERIFY(text.contains(before));
        QVERIFY(writeFile(path, text.replace(before, after)));
    }

    QTemporaryDir folder;
};

void MapInfoEditsTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    PrepareGdal();
}

void MapInfoEditsTest::newLinesLeaveTheOthers_data()
{
    QTest::addColumn<bool>("isRead");
    QTest::newRow("added at once") << false;
    QTest::newRow("added after a look at the first") << true;
}

/// Some roads, some signs, and so on, each time saved
void MapInfoEditsTest::newLinesLeaveTheOthers()
{
    QFETCH(const bool, isRead);
    const QString path = folder.filePath(isRead ? u"read.tab"_s : u"roads.tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::None), QString());
    const auto roads = openDataset(path, {});
    std::map<int, QByteArray> before;
    for (int edit = 0; edit < 8; ++edit) {
        QVERIFY(roads->BeginEdit());
        for (int i = 0; i < 3; ++i) {
            if (isRead && !before.empty())
                QVERIFY(roads->GetFeatureById({before.begin()->first}).GetNext());
            std::vector<PointD> corners;
            for (int corner = 0; corner < 60; ++corner)
                corners.push_back({double(corner), double((corner * (edit + 3) + i) % 50)});
            CGeoPolyLine road{CCoordSequence(corners)};
            CGeoPoint sign({double(edit), double(i)});
            QVERIFY(edit % 2 == 0 ? roads->InsertElement(road) : roads->InsertElement(sign));
        }
        QCOMPARE(save(*roads), QString());
        std::map<int, QByteArray> now;
        CGeoDataSets rows = openDataset(path, {})->FetchAll();
        while (const CFeature* stored = rows.GetNext())
            now[rows.GetFeatureId()] = ToWkb(*stored);
        for (const auto& [id, shape] : before)
            QCOMPARE(now[id], shape);
        before = now;
    }
}

void MapInfoEditsTest::refusedValuesKeepTheStyle()
{
    const QString path = folder.filePath(u"signs.tab"_s);
    OGRFieldDefn height("height", OFTString);
    height.SetWidth(2); // as many bytes as a small number has
    FileOfOthers(path, 4326, {&height}).Add({1, 2}, {}, "SYMBOL(id:\"mapinfo-sym-35\",c:#ff0000)");
    declare(path, "height Char (2)", "height SmallInt");
    const auto style = [&path] {
        const GDALDatasetUniquePtr file(GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR));
        const OGRFeatureUniquePtr sign(file->GetLayer(0)->GetNextFeature());
        return QByteArray(sign->GetStyleString());
    };
    const QByteArray before = style();
    QVERIFY(before.contains("#ff0000"));

    const auto signs = openDataset(path, {});
    const int sign = signs->GetAllFeatureId().at(0);
    const auto setHeight = [&](int height) {
        return signs->UpdateAttribute(sign, {{u"height"_s, FeildType::Integer, height}});
    };
    QVERIFY(signs->BeginEdit() && !setHeight(40'000) && setHeight(4));
    QCOMPARE(save(*signs), QString());
    QCOMPARE(style(), before);
}

/// GDAL has written those before the one that it refuses.
void MapInfoEditsTest::refusedValuesCostNoEdit()
{
    const QString path = folder.filePath(u"towers.tab"_s);
    OGRFieldDefn floors("floors", OFTInteger), height("height", OFTReal);
    height.SetWidth(6);
    height.SetPrecision(2);
    {
        FileOfOthers file(path, 4326, {&floors, &height});
        file.Add({1, 2}, {1, 1.5});
        file.Add({3, 4}, {2, 2.5});
    }
    const auto towers = openDataset(path, {});
    const std::vector<int> ids = towers->GetAllFeatureId();
    const auto setFloors = [](int number) { return FieldAttrib{u"floors"_s, FeildType::Integer, number}; };
    QVERIFY(towers->BeginEdit());
    QVERIFY(!towers->UpdateAttribute(ids.at(0), {setFloors(3), {u"height"_s, FeildType::Double, 1e9}}));
    QVERIFY(towers->UpdateAttribute(ids.at(1), {setFloors(4)}));
    QCOMPARE(save(*towers), QString());
    CGeoDataSets rows = openDataset(path, {})->FetchAll();
    for (const int wanted : {1, 4}) {
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetFeildInt(0), wanted);
    }
}

/// GDAL has written a row for it.
void MapInfoEditsTest::refusedShapesCostNoEdit()
{
    const QString path = folder.filePath(u"posts.tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::None), QString());
    CGeoPoint post({1, 2});
    const PointD elsewhere{5, 6};
    CGeoPolyLine dot{CCoordSequence(std::vector<PointD>{elsewhere})};
    const auto posts = openDataset(path, {});
    QVERIFY(posts->BeginEdit());
    for (int i = 0; i < 300; ++i)
        QVERIFY(posts->InsertElement(post));
    QCOMPARE(save(*posts), QString());
    QVERIFY(posts->BeginEdit());
    QVERIFY(!posts->InsertElement(dot) && posts->InsertElement(post));
    QCOMPARE(save(*posts), QString());
    QVERIFY(!openDataset(path, {})->GetBound().ptInRect(elsewhere));
}

/// GDAL doesn't change indexes: the file names them no more once something has changed.
void MapInfoEditsTest::outdatedIndexesAreForgotten()
{
    const QString path = folder.filePath(u"wells.tab"_s);
    OGRFieldDefn depth("depth", OFTInteger);
    FileOfOthers(path, 4326, {&depth}).Add({1, 2}, {10});
    declare(path, "depth Integer", "depth Integer Index 1");
    const auto isNamed = [&path] { return readFile(path).value_or(QByteArray()).contains("Index"); };

    const auto wells = openDataset(path, {});
    const int well = wells->GetAllFeatureId().at(0);
    QVERIFY(wells->BeginEdit());
    QCOMPARE(save(*wells), QString());
    QVERIFY(isNamed());
    QVERIFY(wells->BeginEdit() && wells->UpdateAttribute(well, {{u"depth"_s, FeildType::Integer, 20}}));
    QCOMPARE(save(*wells), QString());
    QVERIFY(!isNamed());
    CGeoDataSets rows = openDataset(path, {})->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildInt(0), 20);
}

void MapInfoEditsTest::daysAreStored()
{
    const QString path = folder.filePath(u"halls.tab"_s);
    OGRFieldDefn built("built", OFTDate);
    FileOfOthers(path, 4326, {&built}).Add({1, 2});
    const auto halls = openDataset(path, {});
    const std::vector<FieldAttrib> day = {{u"built"_s, FeildType::DateTime, u"1987-03-01 00:00:00"_s}};
    CGeoPoint hall({3, 4});
    QVERIFY(halls->BeginEdit());
    QVERIFY2(halls->UpdateAttribute(halls->GetAllFeatureId().at(0), day), qPrintable(halls->GetError()));
    QVERIFY2(halls->InsertElement(hall, day), qPrintable(halls->GetError()));
    QCOMPARE(save(*halls), QString());
    CGeoDataSets rows = halls->FetchAll();
    for (int i = 0; i < 2; ++i) {
        QVERIFY(rows.GetNext());
        QVERIFY(rows.GetFeildString(0).startsWith(u"1987-03-01"_s));
    }
}

/// Other programs store them where they know no value. They are never the same as themselves.
void MapInfoEditsTest::noNumbersCostNoEdit()
{
    const QString path = folder.filePath(u"lakes.tab"_s);
    OGRFieldDefn depth("depth", OFTReal);
    FileOfOthers(path, 4326, {&depth}).Add({1, 2}, {std::numeric_limits<double>::quiet_NaN()});
    const auto lakes = openDataset(path, {});
    CGeoPoint lake({3, 4});
    QVERIFY(lakes->BeginEdit() && lakes->InsertElement(lake));
    QCOMPARE(save(*lakes), QString());
}

/// Chinese letters take two bytes, theirs one.
void MapInfoEditsTest::russianTextsFillTheirField()
{
    const QString path = folder.filePath(u"cities.tab"_s), moscow = u"Москва"_s;
    OGRFieldDefn name("name", OFTString);
    name.SetWidth(int(moscow.size()));
    FileOfOthers(path, 4326, {&name}).Add({37, 55});
    declare(path, "WindowsSimpChinese", "WindowsCyrillic");
    const auto cities = openDataset(path, {});
    const int city = cities->GetAllFeatureId().at(0);
    const auto setName = [&](const QString& text) {
        return cities->UpdateAttribute(city, {{u"name"_s, FeildType::Char, text}});
    };
    QVERIFY(cities->BeginEdit() && !setName(moscow + u'!'));
    QVERIFY2(setName(moscow), qPrintable(cities->GetError()));
    QCOMPARE(save(*cities), QString());
    CGeoDataSets rows = openDataset(path, {})->FetchAll();
    QVERIFY(rows.GetNext());
    QCOMPARE(rows.GetFeildString(0), moscow);
}

/// One that is made anew for longer texts has Chinese letters, and not all of the Western ones.
void MapInfoEditsTest::emptyFilesKeepTheirLetters()
{
    const QString path = folder.filePath(u"cafes.tab"_s);
    QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {makeFeild(u"name"_s, FeildType::Char, 4)}, {},
                                             FeatureType::Point),
             QString());
    declare(path, "WindowsSimpChinese", "WindowsLatin1");
    const auto cafes = openDataset(path, {});
    QVERIFY(cafes->BeginEdit());
    for (const QString& text : {u"Café"_s, u"Año"_s}) {
        CGeoPoint cafe({2, 48});
        QVERIFY2(cafes->InsertElement(cafe, {{u"name"_s, FeildType::Char, text}}),
                 qPrintable(cafes->GetError()));
    }
    QCOMPARE(save(*cafes), QString());
}

QTEST_GUILESS_MAIN(MapInfoEditsTest)
#include "tst_mapinfo_edits.moc"
