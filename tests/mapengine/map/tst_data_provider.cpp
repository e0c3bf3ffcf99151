#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/log_center.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/wkt.h"
#include "mapengine/map/core/wrapping_visitors.h"
#include "support/base/time.h"
#include "tests/testing/test.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

static std::vector<int> idsOf(CGeoDataSets sets)
{
    std::vector<int> ids;
    while (const CFeature* feature = sets.GetNext()) {
        if (feature->GetGraphID() != sets.GetFeatureId() || feature != sets.GetCur())
            return {-1};
        ids.push_back(feature->GetGraphID());
    }
    return ids;
}

using Ids = std::vector<int>;
static const RectB everywhere(-1000, -1000, 1000, 1000);

class DataProviderTest : public Test
{
    Q_OBJECT

private slots:
    void featuresAreFoundWhereTheyAre();
    void idsAreNeverGivenTwice();
    void cursorsSurviveChanges();
    void nearest();
    void copies();
    void fields();
    void numbersAsText();
    void aLogFileForEachDate();
};

void DataProviderTest::featuresAreFoundWhereTheyAre()
{
    CGeoMemDataProvider provider;
    CGeoPoint point(PointD(1, 1));
    QVERIFY(!provider.InsertElement(point));
    QVERIFY(!provider.QueryDataByBound(everywhere));
    provider.BuildRTreeSpatialIndex();
    QVERIFY(provider.InsertElement(point));
    QCOMPARE(point.GetGraphID(), 1);

    // Changed, with the same id: only the new place counts.
    point.SetPoint({50, 50});
    QVERIFY(provider.UpdateFeature(point));
    QCOMPARE(idsOf(provider.QueryDataByBound(RectB(0, 0, 2, 2))), Ids());
    QCOMPARE(idsOf(provider.QueryDataByBound(RectB(49, 49, 51, 51))), Ids{1});
    // The stored object itself is filed anew too.
    QVERIFY(provider.UpdateFeature(*provider.GetFeaturePtrById(1)));
    QCOMPARE(idsOf(provider.QueryDataByBound(RectB(49, 49, 51, 51))), Ids{1});
    QCOMPARE(provider.GetBound(), RectB(50, 50, 50, 50));

    // A place kept free counts, but is passed over.
    QVERIFY(provider.RemoveFeatureEx(1));
    QCOMPARE(provider.GetFeatureCount(), 1);
    QCOMPARE(idsOf(provider.FetchAll()), Ids());
    QVERIFY(!provider.GetBound().valid);
    QVERIFY(provider.UpdateFeature(point));
    QCOMPARE(idsOf(provider.FetchAll()), Ids{1});

    QVERIFY(provider.RemoveFeature(1));
    QVERIFY(!provider.RemoveFeature(1));
    QVERIFY(!provider.UpdateFeature(point));
    QCOMPARE(provider.GetFeatureCount(), 0);
}

void DataProviderTest::idsAreNeverGivenTwice()
{
    CGeoMemDataProvider provider;
    provider.BuildRTreeSpatialIndex();
    CGeoPoint own;
    own.SetGraphID(2);
    QVERIFY(provider.InsertElement(own));
    QVERIFY(!provider.InsertElement(own));
    QVERIFY(!provider.InsertElementEx(own.Clone()));
    for (const int expected : {1, 3}) {
        CGeoPoint point;
        QVERIFY(provider.InsertElement(point));
        QCOMPARE(point.GetGraphID(), expected);
    }
    QVERIFY(provider.RemoveAll());
    QVERIFY(provider.InsertElementEx(std::make_unique<CGeoPoint>()));
    QCOMPARE(provider.GetAllFeatureId(), Ids{4});
}

void DataProviderTest::cursorsSurviveChanges()
{
    CGeoMemDataProvider provider;
    provider.BuildRTreeSpatialIndex();
    for (int i = 0; i < 5; ++i)
        provider.InsertElementEx(std::make_unique<CGeoPoint>(PointD(i, 0)));

    CGeoDataSets sets = provider.QueryDataByBound(everywhere);
    QCOMPARE(sets.GetNext()->GetGraphID(), 1);
    provider.RemoveFeature(2);
    provider.UpdateFeatureEx(provider.GetFeaturePtrById(3)->Clone());
    QCOMPARE(idsOf(std::move(sets)), (Ids{3, 4, 5}));

    CGeoDataSets some = provider.GetFeatureById({5, 2, 9, 3});
    QCOMPARE(some.GetNext()->GetGraphID(), 5);
    QCOMPARE(some.GetNext()->GetGraphID(), 3);
    QCOMPARE(some.GetFeatureId(), 3);
    QVERIFY(!some.GetNext());
    QCOMPARE(some.GetFeatureId(), -1);
    some.Rewind();
    QVERIFY(some.FetchNext());
    QCOMPARE(some.GetFeatureId(), 5);

    // Without a cursor it is as without rows.
    CGeoDataSets none;
    QVERIFY(!none && !none.GetNext());
    QCOMPARE(none.GetFeatureId(), -1);
    QCOMPARE(none.GetFeildString(none.GetFeildIndex(u"name")), QString());
}

void DataProviderTest::nearest()
{
    CGeoMemDataProvider provider;
    provider.BuildRTreeSpatialIndex();
    QCOMPARE(provider.FetchAll().Nearest({0, 0}), -1);
    for (const QString& wkt : {u"LINESTRING EMPTY"_s, u"POINT (9 9)"_s, u"LINESTRING (0 8, 20 8)"_s,
                               u"POLYGON ((0 0, 7 0, 7 7, 0 7, 0 0))"_s})
        provider.InsertElementEx(FromWkt(wkt));
    QCOMPARE(provider.FetchAll().Nearest({9, 8.9}), 2);
    QCOMPARE(provider.FetchAll().Nearest({3, 7.8}), 3);
    QCOMPARE(provider.FetchAll().Nearest({3, 6.9}), 4); // inside
}

void DataProviderTest::copies()
{
    CGeoMemDataProvider source, target;
    source.BuildRTreeSpatialIndex();
    target.BuildRTreeSpatialIndex();
    source.SetSpatialRef(u"+proj=longlat +datum=WGS84 +no_defs"_s);
    target.SetSpatialRef(CProjection::CreateProjection(900913)->GetDefinition());
    auto own = std::make_unique<CGeoPoint>(PointD(0, 0));
    target.InsertElementEx(std::move(own));
    for (int i = 0; i < 2500; ++i)
        source.InsertElementEx(std::make_unique<CGeoPoint>(PointD(90, 0)));

    std::vector<int> progress;
    std::optional<ImportResult> result;
    target.Import(
        source, [&](int percent) { progress.push_back(percent); },
        [&](const ImportResult& copied) { result = copied; });
    source.RemoveAll();
    QTRY_VERIFY(result);
    QCOMPARE(result->error, QString());
    QCOMPARE(result->copied, 2500);
    QCOMPARE(progress, (std::vector{0, 40, 80, 100}));
    QCOMPARE(target.GetFeatureCount(), 2501); // under new ids
    QVERIFY(qAbs(target.GetBound().maxX - 10018754.17) < 0.01);
}

void DataProviderTest::fields()
{
    const CGeoFeildList list{{.name = u"Name"_s, .declaredLength = 50},
                             {.name = u"speed"_s, .type = FeildType::Double, .declaredLength = 50}};
    QCOMPARE(GetFeildIndex(list, u"SPEED"), 1);
    QCOMPARE(GetFeildIndex(list, u"colour"), -1);
    QCOMPARE(list[0].GetLength(), 50);
    QCOMPARE(list[1].GetLength(), 8);
    QCOMPARE(list[1].GetTypeName(), u"double"_s);
    QVERIFY(list[1].IsNumric() && !list[0].IsNumric());
}

void DataProviderTest::numbersAsText()
{
    const std::pair<double, QString> cases[] = {{2000000, u"2000000"_s},
                                                {100000, u"100000"_s},
                                                {0, u"0"_s},
                                                {-0.1, u"-0.1"_s},
                                                {0.00025, u"0.00025"_s},
                                                {1e300, u"1e+300"_s},
                                                {1 / 3.0, u"0.3333333333333333"_s}};
    for (const auto& [number, text] : cases)
        QCOMPARE(NumberText(number), text);
}

void DataProviderTest::aLogFileForEachDate()
{
    QTemporaryDir folder;
    CLogCenter log;
    log.SetLogPath(folder.filePath(u"missing"_s));
    log.WriteLog(u"lost"_s);
    log.SetLogPath(folder.path());
    log.WriteLog(u"表不存在"_s);
    // The same day of the month, a year and more later.
    const QDate today = Clock::now().toLocalTime().date();
    Clock::advance(std::chrono::days(today.daysTo(today.addMonths(12))));
    log.WriteLog(u"next"_s);
    const QStringList files = QDir(folder.path()).entryList(QDir::Files);
    QCOMPARE(files.size(), 2);
    QCOMPARE(files[0], today.toString(u"yyyy-MM-dd"_s) + u".log"_s);
    QFile first(folder.filePath(files[0]));
    QVERIFY(first.open(QIODevice::ReadOnly));
    const QString line = QString::fromUtf8(first.readAll());
    QVERIFY2(QRegularExpression(u"^\\[\\d\\d:\\d\\d:\\d\\d\\]表不存在\\r\\n$"_s).match(line).hasMatch(),
             qPrintable(line));
}

QTEST_GUILESS_MAIN(DataProviderTest)
#include "tst_data_provider.moc"
