#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/mem_data_provider.h"
#include "mapengine/map/core/wkt.h"
#include "mapengine/map/core/wrapping_visitors.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

using Ids = std::vector<int>;

class RelationsTest : public Test
{
    Q_OBJECT

private slots:
    void relationsAreThoseOfThisFeature_data();
    void relationsAreThoseOfThisFeature();
    void overlays_data();
    void overlays();
    void neighboursBecomeOne();
    void changedShapesAreJudgedAnew();
    void relationsToAShape_data();
    void relationsToAShape();
    void withinADistance();
};

void RelationsTest::relationsAreThoseOfThisFeature_data()
{
    QTest::addColumn<QString>("one");
    QTest::addColumn<QString>("other");
    QTest::addColumn<QString>("holds"); // W within, C contains, T touches, I intersects
    const QString yard = u"POLYGON ((0 0, 10 0, 10 10, 0 10, 0 0))"_s;
    QTest::newRow("inside") << u"POINT (5 5)"_s << yard << u"WI"_s;
    QTest::newRow("around") << yard << u"LINESTRING (2 2, 3 3)"_s << u"CI"_s;
    QTest::newRow("neighbours") << yard << u"POLYGON ((10 0, 20 0, 20 10, 10 10, 10 0))"_s << u"TI"_s;
    QTest::newRow("parted by a rounding error")
        << yard
        << u"POLYGON ((10.000000000000002 0, 20 0, 20 10, 10.000000000000002 10, 10.000000000000002 0))"_s
        << u"TI"_s;
    QTest::newRow("across") << yard << u"LINESTRING (5 5, 15 5)"_s << u"I"_s;
    QTest::newRow("apart") << yard << u"POINT (11 5)"_s << QString();
    QTest::newRow("nested collection")
        << u"GEOMETRYCOLLECTION (MULTIPOLYGON (((0 0, 9 0, 9 9, 0 0))))"_s << u"POINT (8 2)"_s << u"CI"_s;
}

void RelationsTest::relationsAreThoseOfThisFeature()
{
    QFETCH(QString, one);
    QFETCH(QString, other);
    const auto a = FromWkt(one), b = FromWkt(other);
    QString holds;
    holds += a->IsWithin(*b) ? u"W"_s : QString();
    holds += a->IsContain(*b) ? u"C"_s : QString();
    holds += a->IsTouch(*b) ? u"T"_s : QString();
    holds += a->IsIntersects(*b) ? u"I"_s : QString();
    QTEST(holds, "holds");
    QCOMPARE(a->ClosestPoints(*b).has_value(), !a->IsIntersects(*b));
}

void RelationsTest::overlays_data()
{
    QTest::addColumn<QString>("one");
    QTest::addColumn<QString>("other");
    QTest::addColumn<QList<double>>("areas"); // intersection, union, difference, symmetric difference
    const QString yard = u"POLYGON ((0 0, 10 0, 10 10, 0 10, 0 0))"_s;
    QTest::newRow("far apart") << yard << u"POLYGON ((20 0, 21 0, 21 1, 20 1, 20 0))"_s
                               << QList<double>{0, 101, 100, 101};
    QTest::newRow("one in the other")
        << yard << u"POLYGON ((4 4, 6 4, 6 6, 4 6, 4 4))"_s << QList<double>{4, 100, 96, 96};
    QTest::newRow("overlapping") << yard << u"POLYGON ((5 0, 15 0, 15 10, 5 10, 5 0))"_s
                                 << QList<double>{50, 150, 50, 100};
    QTest::newRow("every member counts")
        << yard << u"MULTIPOLYGON (((1 1, 2 1, 2 2, 1 2, 1 1)), ((9 0, 11 0, 11 10, 9 10, 9 0)))"_s
        << QList<double>{11, 110, 89, 99};
}

static double areaOf(const std::unique_ptr<CFeature>& feature)
{
    if (!feature)
        return 0;
    if (const auto* polygon = dynamic_cast<const CGeoPolygon*>(feature.get()))
        return polygon->GetArea();
    double area = 0;
    const auto& collection = dynamic_cast<const CGeoCollection&>(*feature);
    for (int i = 0; i < collection.GetFeatureCount(); ++i)
        area += areaOf(collection.GetSubFeature(i)->Clone());
    return area;
}

void RelationsTest::overlays()
{
    QFETCH(QString, one);
    QFETCH(QString, other);
    const auto a = FromWkt(one), b = FromWkt(other);
    const QList<double> areas{areaOf(a->IntersectWith(*b)), areaOf(a->UnionWith(*b)),
                              areaOf(a->Difference(*b)), areaOf(a->SymmetricDifference(*b))};
    QTEST(areas, "areas");
    QVERIFY(areaOf(a->Buffer({.distance = 1})) > areaOf(a) + 40);
}

/// Also when a rounding error parts them.
void RelationsTest::neighboursBecomeOne()
{
    const CGeoPolygon one = CGeoPolygon::CreateRectangle(RectB(0, 0, 10, 10)),
                      other = CGeoPolygon::CreateRectangle(RectB(10.000000000000002, 0, 20, 10));
    const auto both = one.UnionWith(other);
    QCOMPARE(dynamic_cast<const CGeoCollection&>(*both).GetFeatureCount(), 1);
}

void RelationsTest::changedShapesAreJudgedAnew()
{
    CGeoPolygon square = CGeoPolygon::CreateRectangle(RectB(0, 0, 10, 10));
    const CGeoPoint place(PointD(105, 5));
    QVERIFY(!square.IsContain(place));
    square.Move({0, 0}, {100, 0});
    QVERIFY(square.IsContain(place));
    const auto copy = square.Clone();
    square.UpdatePoint(0, {109, 9});
    QVERIFY(!square.IsContain(place));
    QVERIFY(copy->IsContain(place));
}

static Ids idsOf(CGeoDataSets rows)
{
    Ids ids;
    while (const CFeature* feature = rows.GetNext())
        ids.push_back(feature->GetGraphID());
    return ids;
}

void RelationsTest::relationsToAShape_data()
{
    QTest::addColumn<int>("relation");
    QTest::addColumn<Ids>("found");
    QTest::newRow("disjoint") << 2 << Ids{4, 5};
    QTest::newRow("touches") << 3 << Ids{3};
    QTest::newRow("within") << 4 << Ids{1, 3}; // the edge belongs to the shape
    QTest::newRow("overlaps") << 5 << Ids();
    QTest::newRow("intersects") << 7 << Ids{1, 2, 3};
    QTest::newRow("contains") << 8 << Ids{2};
}

void RelationsTest::relationsToAShape()
{
    QFETCH(int, relation);
    CGeoMemDataProvider provider;
    provider.BuildRTreeSpatialIndex();
    for (const QString& wkt :
         {u"POINT (5 4)"_s, u"POLYGON ((-1 -1, 30 -1, 30 30, -1 30, -1 -1))"_s, u"POINT (10 5)"_s,
          u"POINT (1 9)"_s /* in the envelope only */, u"POINT (99 0)"_s})
        provider.InsertElementEx(FromWkt(wkt));
    const auto shape = FromWkt(u"POLYGON ((0 0, 10 0, 10 10, 0 0))"_s);
    QTEST(idsOf(provider.QueryByFeature(*shape, SearchTypeConstants(relation))), "found");
}

void RelationsTest::withinADistance()
{
    CGeoMemDataProvider provider;
    provider.BuildRTreeSpatialIndex();
    for (const double x : {0.0, 10.0, 10.5})
        provider.InsertElementEx(std::make_unique<CGeoPoint>(PointD(x, 0)));
    const auto near = [&](double distance, bool degrees) {
        return idsOf(CGeoDataSets(
            std::make_unique<CDistanceVisitor>(provider.FetchAll(), CGeoPoint(), distance, degrees)));
    };
    QCOMPARE(near(10, false), (Ids{1, 2}));
    QCOMPARE(near(1.12e6, true), (Ids{1, 2})); // a degree is 111 km
}

QTEST_APPLESS_MAIN(RelationsTest)
#include "tst_relations.moc"
