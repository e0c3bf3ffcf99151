// What is stored in shapefiles and MapInfo files, beside what an edit changes.

#include <thread>
#include <tuple>

#include <unistd.h>

#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/stores/engine/store_thread.h"
#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/ogr_dataset.h"
#include "mapengine/stores/ogr/vector_files.h"
#include "support/base/files.h"
#include "tests/mapengine/stores/file_of_others.h"
#include "tests/mapengine/stores/store_testing.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class FileEditsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void onlyTheValueChanges();
    void spoiltCopiesAreRefused_data();
    void spoiltCopiesAreRefused();
    void refusedOnesMoveNoIds();
    void otherKindsAreRefused();
    void rowsThatOthersMarked();
    void columnsThatAreNoTexts();
    void othersFilesStay_data();
    void othersFilesStay();
    void linksLeadToTheFiles();
    void rightsStayAsTheyWere();
    void diskFullForAMoment();
    void diskOfAnotherFileIsFull();

private:
    static std::shared_ptr<CGeoDataProvider> create(const QString& path, FeatureType type,
                                                    const CGeoFeildList& fields = {})
    {
        const QString error = CGeoDataProvider::CreateDataset(path, {}, fields, {}, type);
        if (!error.isEmpty())
            qWarning() << error;
        return openDataset(path, {});
    }

    QTemporaryDir folder;
};

void FileEditsTest::initTestCase()
{
    longestWait = std::chrono::seconds(60);
    PrepareGdal();
}

/// Other programs write more digits than a column declares, and longer numbers than can be read whole.
void FileEditsTest::onlyTheValueChanges()
{
    const QString path = folder.filePath(u"counties.shp"_s), table = folder.filePath(u"counties.dbf"_s);
    OGRFieldDefn area("area", OFTReal), share("share", OFTReal), id("id", OFTReal), name("name", OFTString);
    area.SetWidth(12);
    area.SetPrecision(3);
    share.SetWidth(19);
    share.SetPrecision(11);
    id.SetWidth(20);
    name.SetWidth(5);
    FileOfOthers(path, 4326, {&area, &share, &id, &name}).Add({1, 2}, {1, 1, 1});
    QByteArray content = readFile(table).value_or(QByteArray());
    const QByteArray numbers = "0.0005025161 5.00000012345e-009 1234567890123456789";
    content.replace("       1.000      1.00000000000                   1", numbers);
    QVERIFY(content.contains(numbers) && writeFile(table, content));
    const QByteArray shapes = readFile(folder.filePath(u"counties.shp"_s)).value_or(QByteArray());

    const auto counties = openDataset(path, {});
    const auto areaNow = [&counties] {
        CGeoDataSets rows = counties->FetchAll();
        return rows.GetNext() ? rows.GetFeildDouble(0) : 0;
    };
    QVERIFY(counties->BeginEdit());
    for (const QString& text : {u"Bonn"_s, u"Manassas"_s}) // the second is longer than the column
        QVERIFY2(counties->UpdateAttribute(0, {{u"name"_s, FeildType::Char, text}}),
                 qPrintable(counties->GetError()));
    QCOMPARE(areaNow(), 0.0005025161);
    QCOMPARE(save(*counties), QString());
    content = readFile(table).value_or(QByteArray());
    QVERIFY(content.contains(numbers) && content.contains("Manassas"));
    QCOMPARE(readFile(folder.filePath(u"counties.shp"_s)), shapes);

    // What was there can be put back.
    QVERIFY(counties->BeginEdit());
    for (const QVariant& value : {QVariant(), QVariant(1e13), QVariant(7), QVariant(0.0005025161)})
        QCOMPARE(counties->UpdateAttribute(0, {{u"area"_s, FeildType::Double, value}}), value != 1e13);
    QCOMPARE(save(*counties), QString());
    QCOMPARE(areaNow(), 0.0005025161);
}

void FileEditsTest::spoiltCopiesAreRefused_data()
{
    QTest::addColumn<QString>("file");
    QTest::newRow("shapefile") << u"wells.shp"_s;
    QTest::newRow("MapInfo") << u"wells.tab"_s;
}

/// Whatever has gone wrong in an edit, it doesn't reach what nobody has edited.
void FileEditsTest::spoiltCopiesAreRefused()
{
    QFETCH(const QString, file);
    const bool isShapefile = file.endsWith(u"shp"_s);
    const int first = isShapefile ? 0 : 1;
    using Wells = std::vector<std::pair<PointD, std::vector<double>>>;
    const auto make = [&](const QString& name, const Wells& wells, int width = 19) {
        OGRFieldDefn depth("depth", OFTReal);
        depth.SetWidth(width);
        depth.SetPrecision(17);
        QDir(folder.path()).mkdir(name);
        const QString path = folder.filePath(name + u'/' + file);
        FileOfOthers made(path, 4326, {&depth});
        for (const auto& [place, depths] : wells)
            made.Add(place, depths);
        return path;
    };
    const Wells wells = {{{1, 2}, {}}, {{3, 4}, {0.25}}}, more = {wells[0], wells[1], {{5, 6}, {1}}};
    const QString path = make(u"stored"_s, wells);
    const auto refusal = [&path](const QString& edited, const std::set<std::pair<int, int>>& changed = {},
                                 int added = 0) {
        try {
            CompareFiles(path, edited, changed, added);
        } catch (const StoreError& error) {
            return error.text.section(u": "_s, -1);
        }
        return QString();
    };
    const auto wouldChange = [first](const QString& part) {
        return u"%1 of feature %2 would change, too"_s.arg(part).arg(first + 1);
    };
    const QString gaps = u"not all features would be in it"_s;
    const QString same = make(u"same"_s, wells), deeper = make(u"deeper"_s, {wells[0], {{3, 4}, {0.26}}}),
                  grown = make(u"grown"_s, more);
    QCOMPARE(refusal(same), QString());
    QCOMPARE(refusal(make(u"wider"_s, wells, 21)), QString());
    QCOMPARE(refusal(deeper), wouldChange(u"depth"_s));
    QCOMPARE(refusal(deeper, {{first + 1, 0}}), QString());
    QCOMPARE(refusal(make(u"moved"_s, {wells[0], {{3, 4.001}, {0.25}}})), wouldChange(u"the shape"_s));
    QCOMPARE(refusal(make(u"fewer"_s, {wells[0]})), gaps);
    QCOMPARE(refusal(grown), gaps);
    QCOMPARE(refusal(grown, {}, 1), QString());

    if (isShapefile) { // digits that no number in a program has
        const QString table = same.chopped(3) + u"dbf"_s;
        QByteArray content = readFile(table).value_or(QByteArray());
        QVERIFY(writeFile(table, content.replace("0.25000000000000000", "0.25000000000000001")));
        QCOMPARE(refusal(same), wouldChange(u"depth"_s));
    } else {
        GDALDatasetUniquePtr styled(GDALDataset::Open(same.toUtf8().data(), GDAL_OF_VECTOR | GDAL_OF_UPDATE));
        const OGRFeatureUniquePtr well(styled->GetLayer(0)->GetFeature(first + 1));
        well->SetField(0, 0.26); // or GDAL takes it for the same
        well->SetStyleString("SYMBOL(id:\"mapinfo-sym-35\",c:#ff0000)");
        QCOMPARE(styled->GetLayer(0)->SetFeature(well.get()), OGRERR_NONE);
        styled.reset(); // writes it
        QCOMPARE(refusal(same, {{first + 1, 0}}), wouldChange(u"the style"_s));
    }
}

/// A value that is set later goes to the feature that it was meant for, and long numbers are read as they
/// were stored.
void FileEditsTest::refusedOnesMoveNoIds()
{
    for (const QString& file : {u"trees.shp"_s, u"trees.tab"_s}) {
        const auto trees =
            create(folder.filePath(file), FeatureType::Point,
                   {makeFeild(u"id"_s, FeildType::BigInt), makeFeild(u"x"_s, FeildType::Double),
                    makeFeild(u"name"_s, FeildType::Char, 9)});
        const auto add = [&trees](qint64 id, double x) {
            CGeoPoint tree({1, 1});
            const bool added = trees->InsertElement(
                tree, {{u"id"_s, FeildType::BigInt, id}, {u"x"_s, FeildType::Double, x}});
            return added ? tree.GetGraphID() : -1;
        };
        constexpr qint64 longNumber = 123456789012345678;
        QVERIFY(trees->BeginEdit());
        std::map<int, qint64> added = {{add(longNumber, 1), longNumber}};
        add(2, 1e300);
        add(longNumber * 10, 1);
        const int last = add(longNumber + 1, 1);
        added[last] = longNumber + 1;
        QCOMPARE(save(*trees), QString());
        QVERIFY(trees->BeginEdit() && trees->UpdateAttribute(last, {{u"name"_s, FeildType::Char, u"elm"_s}}));
        QCOMPARE(save(*trees), QString());
        CGeoDataSets rows = trees->FetchAll();
        while (rows.FetchNext()) {
            QCOMPARE(rows.GetFeildString(2) == "elm"_L1, rows.GetFeatureId() == last);
            if (added.contains(rows.GetFeatureId()))
                QCOMPARE(rows.GetFeildString(0), QString::number(added[rows.GetFeatureId()]));
        }
        QVERIFY(added.size() == 2 && !added.contains(-1));
    }
}

/// Nothing is stored as something else, and one that is refused costs no others.
void FileEditsTest::otherKindsAreRefused()
{
    CGeoMultiPoint points;
    for (const double x : {1, 2})
        points.CopyFeature(CGeoPoint({x, 5}));
    CGeoPolygon area = CGeoPolygon::CreateRectangle({0, 0, 2, 1});
    const auto roads = create(folder.filePath(u"roads.shp"_s), FeatureType::PolyLine),
               mixed = create(folder.filePath(u"mixed.tab"_s), FeatureType::None);
    QVERIFY(roads->BeginEdit() && !roads->InsertElement(area));
    QVERIFY(mixed->BeginEdit() && mixed->InsertElement(area) && !mixed->InsertElement(points));
    QCOMPARE(save(*mixed), QString());
    QCOMPARE(mixed->GetAllFeatureId().size(), 1u);
}

/// Other programs only mark what they delete. It still counts, also when an insertion is taken back.
void FileEditsTest::rowsThatOthersMarked()
{
    const QString path = folder.filePath(u"wells.shp"_s), table = folder.filePath(u"wells.dbf"_s);
    OGRFieldDefn depth("depth", OFTInteger);
    {
        FileOfOthers wells(path, 4326, {&depth});
        for (const int number : {10, 11, 12})
            wells.Add({1, 2}, {double(number)});
    }
    QByteArray content = readFile(table).value_or(QByteArray());
    const qsizetype second = content.lastIndexOf("11") - 8; // right in its 9 letters, behind the mark
    QCOMPARE(content[second], ' ');
    content[second] = '*';
    QVERIFY(writeFile(table, content));

    OgrDataset wells(path);
    const auto value = [](int number) {
        return std::vector<FieldAttrib>{{u"depth"_s, FeildType::Integer, number}};
    };
    wells.Begin();
    for (const bool keep : {false, true}) {
        wells.BeginStep();
        QCOMPARE(wells.Insert(CGeoPoint({3, 4}), value(keep ? 13 : 99)), 3);
        wells.EndStep(keep);
    }
    wells.BeginStep();
    wells.UpdateAttribute(2, value(22));
    wells.EndStep(true);
    wells.Commit();
    CGeoDataSets rows = openDataset(path, {})->FetchAll();
    for (const auto& [id, number] : std::map<int, int>{{0, 10}, {2, 22}, {3, 13}}) {
        QVERIFY(rows.GetNext());
        QCOMPARE(rows.GetFeatureId(), id);
        QCOMPARE(rows.GetFeildInt(0), number);
    }
    QVERIFY(!rows.GetNext());
}

/// A letter for yes and no, and the place of a note in another file, would be lost on other programs.
void FileEditsTest::columnsThatAreNoTexts()
{
    const QString path = folder.filePath(u"halls.shp"_s), table = folder.filePath(u"halls.dbf"_s);
    OGRFieldDefn open("open", OFTString), note("note", OFTString), built("built", OFTDate);
    open.SetWidth(1);
    note.SetWidth(10);
    FileOfOthers(path, 4326, {&open, &note, &built}).Add({1, 2});
    QByteArray content = readFile(table).value_or(QByteArray());
    constexpr int firstKind = 43, secondKind = 75;
    QVERIFY(content.size() > secondKind && content[firstKind] == 'C' && content[secondKind] == 'C');
    content[firstKind] = 'L';
    content[secondKind] = 'M';
    QVERIFY(writeFile(table, content));
    const auto halls = openDataset(path, {});
    const auto set = [&halls](const QString& field, const QString& text) {
        return halls->UpdateAttribute(0, {{field, FeildType::Char, text}});
    };
    QVERIFY(halls->BeginEdit() && set(u"open"_s, u"F"_s));
    QVERIFY(!set(u"open"_s, u"true"_s) && !set(u"open"_s, u"x"_s) && !set(u"note"_s, u"closed"_s));
    CGeoPoint other({3, 4});
    QVERIFY(halls->InsertElement(other, {{u"built"_s, FeildType::DateTime, u"1987-03-01 00:00:00"_s}}));
    QCOMPARE(save(*halls), QString());
    content = readFile(table).value_or(QByteArray());
    QVERIFY(content.contains(" F          ") && content.contains("19870301"));
}

void FileEditsTest::othersFilesStay_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("ending");
    QTest::addColumn<bool>("isRefused"); // as it would have such a file, too
    QTest::newRow("index of a table") << u"town.shp"_s << u"ind"_s << false;
    QTest::newRow("index of a shapefile") << u"town.tab"_s << u"ind"_s << false;
    QTest::newRow("system of a picture") << u"town.shp"_s << u"prj"_s << true;
}

/// Neither a new dataset of the same name takes them away, nor an edit, nor one in its place.
void FileEditsTest::othersFilesStay()
{
    QFETCH(const QString, name);
    QFETCH(const QString, ending);
    QFETCH(const bool, isRefused);
    const QTemporaryDir town;
    const QString path = town.filePath(name), other = town.filePath(u"town."_s + ending);
    const QByteArray content = "of others";
    QVERIFY(writeFile(other, content));
    const auto make = [&path] {
        return CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::Point);
    };
    QCOMPARE(!make().isEmpty(), isRefused);
    if (!isRefused) {
        const auto houses = openDataset(path, {});
        CGeoPoint house({1, 2});
        QVERIFY(houses->BeginEdit() && houses->InsertElement(house));
        QCOMPARE(save(*houses), QString());
        QCOMPARE(make(), QString());
    }
    QCOMPARE(readFile(other), content);
}

/// They stay links. Where one leads to another disk the files can't be replaced together: all stay as they
/// are.
void FileEditsTest::linksLeadToTheFiles()
{
    QTemporaryDir otherDisk(u"/dev/shm/edits-XXXXXX"_s);
    const QDir here(folder.path());
    QVERIFY(otherDisk.isValid() && here.mkdir(u"real"_s) && here.mkdir(u"linked"_s));
    const QString real = here.filePath(u"real/roads.shp"_s), linked = here.filePath(u"linked/roads.shp"_s);
    OGRFieldDefn name("name", OFTString);
    FileOfOthers(real, 4326, {&name}).Add({1, 2});
    for (const QString& ending : {u"shp"_s, u"shx"_s, u"dbf"_s, u"prj"_s})
        QVERIFY(QFile::link(real.chopped(3) + ending, linked.chopped(3) + ending));
    const auto addOne = [&linked] {
        const auto roads = openDataset(linked, {});
        CGeoPoint point({3, 4});
        return roads->BeginEdit() && roads->InsertElement(point) && save(*roads).isEmpty();
    };
    QVERIFY(addOne());
    QVERIFY(QFileInfo(linked).isSymLink());
    QCOMPARE(openDataset(real, {})->GetFeatureCount(), 2);

    const QString index = linked.chopped(3) + u"shx"_s, far = otherDisk.filePath(u"roads.shx"_s);
    QVERIFY(QFile::copy(index, far) && QFile::remove(index) && QFile::link(far, index));
    const auto content = [&real] { return readFile(real).value_or(QByteArray()); };
    const QByteArray before = content();
    QVERIFY(!addOne());
    QCOMPARE(content(), before);
    QCOMPARE(openDataset(linked, {})->GetFeatureCount(), 2);
    QCOMPARE(QDir(here.filePath(u"real"_s)).entryList({u".edit*"_s}, QDir::Dirs | QDir::Hidden),
             QStringList());
}

/// Also where the first feature makes all files anew, and where they are hidden.
void FileEditsTest::rightsStayAsTheyWere()
{
    const QString path = folder.filePath(u".sheds.shp"_s);
    const auto sheds = create(path, FeatureType::None);
    const auto rights = [&path] {
        const QFileInfo file(path);
        return std::tuple(file.ownerId(), file.groupId(), file.permissions());
    };
    std::ignore = chown(path.toUtf8().data(), 1, 2); // only the administrator can
    QVERIFY(QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::WriteGroup));
    const auto before = rights();
    CGeoPoint shed({1, 2});
    QVERIFY(sheds->BeginEdit() && sheds->InsertElement(shed));
    QCOMPARE(save(*sheds), QString());
    QVERIFY(rights() == before);
}

/// Space that comes back in time hides no gaps.
void FileEditsTest::diskFullForAMoment()
{
    std::vector<PointD> places;
    for (int i = 0; i < 2000; ++i)
        places.push_back({i / 100., double(i % 2)});
    const CGeoPolyLine road{CCoordSequence(places)};
    for (const QString& file : {u"roads.tab"_s, u"roads2.shp"_s}) {
        const QString path = folder.filePath(file);
        QCOMPARE(CGeoDataProvider::CreateDataset(path, {}, {}, {}, FeatureType::PolyLine), QString());
        for (rlim_t room = 20'000; room < 200'000; room += 9'000) {
            OgrDataset roads(path);
            roads.Begin();
            const auto add = [&roads, &road] {
                roads.BeginStep();
                try {
                    roads.Insert(road, {});
                    roads.EndStep(true);
                } catch (const StoreError&) {
                    roads.EndStep(false);
                }
            };
            {
                const FullDisk full(room);
                add();
                add();
            }
            add();
            try {
                roads.Commit();
            } catch (const StoreError&) {
                continue; // all is as before
            }
        }
        CGeoDataSets rows = openDataset(path, {})->FetchAll();
        int count = 0;
        for (; const CFeature* stored = rows.GetNext(); ++count) {
            size_t near = 0;
            stored->ForEachVertex([&](const PointD& place) {
                near += near < places.size() && place.Distance(places[near]) < 1e-3;
            });
            QCOMPARE(near, places.size());
        }
        QVERIFY(count >= 3);
    }
}

void FileEditsTest::diskOfAnotherFileIsFull()
{
    const QString path = folder.filePath(u"here.shp"_s), other = folder.filePath(u"there.shp"_s);
    for (const QString& each : {path, other})
        QCOMPARE(CGeoDataProvider::CreateDataset(each, {}, {}, {}, FeatureType::Point), QString());
    OgrDataset here(path);
    here.Begin();
    std::thread([&other] {
        OgrDataset there(other);
        there.Begin();
        const FullDisk full;
        QVERIFY_THROWS_EXCEPTION(StoreError, there.Insert(CGeoPoint({1, 2}), {}); there.Commit());
    }).join();
    here.Insert(CGeoPoint({1, 2}), {});
    here.Commit();
    QCOMPARE(openDataset(path, {})->GetFeatureCount(), 1);
}

QTEST_GUILESS_MAIN(FileEditsTest)
#include "tst_file_edits.moc"
