#include "mapengine/map/core/clip.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/wkt.h"
#include "support/base/bytes.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// Squares and lines of the tests are easiest to read as text.
static std::unique_ptr<CFeature> made(const QString& wkt)
{
    QString error;
    auto feature = FromWkt(wkt, &error);
    if (!feature)
        qWarning("%s", qPrintable(error));
    return feature;
}

class FeaturesTest : public Test
{
    Q_OBJECT

private slots:
    void hits_data();
    void hits();
    void centres_data();
    void centres();
    void circlesAndArcs();
    void everyChangeIsSeenAtOnce();
    void namesStayInTheirAreas();
    void ringsStayClosed();
    void collectionsAreOneFeature();
    void externDataKeepsStyles();
    void externDataBelongsToItsShape();
    void storedExternDataIsUnderstood();
    void clipping();
};

void FeaturesTest::hits_data()
{
    QTest::addColumn<QString>("wkt");
    QTest::addColumn<PointD>("point");
    QTest::addColumn<bool>("isIn");
    QTest::addColumn<RectB>("box");
    QTest::addColumn<bool>("crosses");
    const QString line = u"LINESTRING (0 0, 10 10, 20 0)"_s;
    const QString ring = u"POLYGON ((0 0, 10 0, 10 10, 0 10, 0 0), (2 2, 8 2, 8 8, 2 8, 2 2))"_s;
    const QString both = u"MULTIPOLYGON (((0 0, 1 0, 1 1, 0 0)), ((5 5, 9 5, 9 9, 5 5)))"_s;
    QTest::newRow("point") << u"POINT (3 4)"_s << PointD(3, 4) << true << RectB(3, 4, 9, 9) << true;
    QTest::newRow("line") << line << PointD(5, 5) << true << RectB(4, 4, 6, 6) << true;
    QTest::newRow("beside a line") << line << PointD(5, 6) << false << RectB(8, 0, 12, 4) << false;
    QTest::newRow("line without points")
        << u"LINESTRING EMPTY"_s << PointD() << false << RectB(-1, -1, 1, 1) << false;
    QTest::newRow("area") << ring << PointD(1, 1) << true << RectB(1, 1, 3, 3) << true;
    QTest::newRow("edge of a hole") << ring << PointD(2, 5) << true << RectB(-5, -5, 20, 20) << true;
    QTest::newRow("in a hole") << ring << PointD(5, 5) << false << RectB(3, 3, 7, 7) << false;
    QTest::newRow("one of several") << both << PointD(8, 6) << true << RectB(2, 2, 4, 4) << false;
}

void FeaturesTest::hits()
{
    QFETCH(QString, wkt);
    QFETCH(PointD, point);
    QFETCH(RectB, box);
    const auto feature = made(wkt);
    QTEST(feature->IsPtIn(point), "isIn");
    QTEST(feature->RectCross(box), "crosses");
    if (feature->IsPtIn(point))
        return;
    if (const auto nearest = feature->ClosestPoints(point))
        QVERIFY(feature->GetEnvelope().ptInRect(nearest->point) && nearest->point != point);
}

void FeaturesTest::centres_data()
{
    QTest::addColumn<QString>("wkt");
    QTest::addColumn<std::optional<PointD>>("centre");
    using Centre = std::optional<PointD>;
    QTest::newRow("half way") << u"LINESTRING (0 0, 4 0, 4 0, 4 6)"_s << Centre(PointD(4, 1));
    QTest::newRow("no length") << u"LINESTRING (3 3, 3 3)"_s << Centre();
    QTest::newRow("far from the origin")
        << u"POLYGON ((5000000 5000000, 5000000 5000002, 5000002 5000002, 5000002 5000000, 5000000 5000000))"_s
        << Centre(PointD(5000001, 5000001));
    // The hole takes the left half away, whichever way it runs.
    QTest::newRow("hole one way") << u"POLYGON ((0 0, 4 0, 4 2, 0 2, 0 0), (0 0, 2 0, 2 2, 0 2, 0 0))"_s
                                  << Centre(PointD(3, 1));
    QTest::newRow("hole the other way")
        << u"POLYGON ((0 0, 4 0, 4 2, 0 2, 0 0), (0 0, 0 2, 2 2, 2 0, 0 0))"_s << Centre(PointD(3, 1));
    QTest::newRow("no area") << u"POLYGON ((0 0, 4 2, 8 4, 0 0))"_s << Centre(PointD(4, 2));
    QTest::newRow("two corners") << u"POLYGON ((0 0, 4 2))"_s << Centre();
}

void FeaturesTest::centres()
{
    QFETCH(QString, wkt);
    QTEST(made(wkt)->GetCenter(), "centre");
}

void FeaturesTest::circlesAndArcs()
{
    const CGeoPolygon circle = CGeoPolygon::CreateCircle({10, 10}, 2, 4);
    QCOMPARE(circle.GetExteriorRing().getSize(), 7);
    QCOMPARE(circle.GetExteriorRing().getStart(), PointD(12, 10));
    QVERIFY(circle.GetExteriorRing().IsClosed());

    const CCoordSequence arc = CGeoPolyLine::CreateQuarterCircle({0, 0}, 1, 2, 6).GetCoordPairs();
    QCOMPARE(arc.getSize(), 7);
    QVERIFY(arc.getStart().Distance({0, 1}) < 1e-12);
    QVERIFY(arc.getEnd().Distance({-1, 0}) < 1e-12);
}

void FeaturesTest::everyChangeIsSeenAtOnce()
{
    CGeoPolygon square = CGeoPolygon::CreateRectangle(RectB(0, 0, 10, 10));
    square.labelPos = {5, 5};
    QCOMPARE(square.GetEnvelope(), RectB(0, 0, 10, 10));
    square.Move({0, 0}, {100, 0});
    QCOMPARE(square.GetEnvelope(), RectB(100, 0, 110, 10));
    QCOMPARE(square.labelPos, PointD(105, 5));

    // A copy and its original go separate ways.
    const auto copy = square.Clone();
    square.SetExteriorRing(CGeoPolygon::CreateRectangle(RectB(0, 0, 1, 1)).GetExteriorRing());
    QCOMPARE(copy->GetEnvelope(), RectB(100, 0, 110, 10));

    CGeoMultiPolygon both;
    both.CopyFeature(*copy);
    both.CopyFeature(square);
    QCOMPARE(both.GetEnvelope(), RectB(0, 0, 110, 10));
    QCOMPARE(both.UpdatePoint(5, {-7, 0}), PointD(0, 0));
    QCOMPARE(both.GetEnvelope().minX, -7.0);
}

void FeaturesTest::namesStayInTheirAreas()
{
    CGeoPolygon square = CGeoPolygon::CreateRectangle(RectB(0, 0, 10, 10));
    square.Move({0, 0}, {100, 0});
    QCOMPARE(square.CalLabelPos(), PointD(105, 5));

    // Others read the place from the store.
    CGeoPolygon read(square);
    QVERIFY(read.SetExternData(square.GetExternData()));
    QCOMPARE(read.labelPos, PointD(105, 5));

    read.SetExteriorRing(CGeoPolygon::CreateRectangle(RectB(0, 0, 2, 2)).GetExteriorRing());
    QCOMPARE(read.CalLabelPos(), PointD(1, 1));
}

void FeaturesTest::ringsStayClosed()
{
    const auto feature = made(u"POLYGON ((0 0, 9 0, 9 9, 0 9, 0 0), (1 1, 2 1, 2 2, 1 1))"_s);
    const auto& polygon = static_cast<const CGeoPolygon&>(*feature);
    QCOMPARE(feature->UpdatePoint(0, {-1, -1}), PointD(0, 0));
    QCOMPARE(polygon.GetExteriorRing().getEnd(), PointD(-1, -1));
    QCOMPARE(feature->UpdatePoint(8, {3, 1}), PointD(1, 1)); // the hole's last
    QCOMPARE(polygon.GetInteriorRings()[0].getStart(), PointD(3, 1));
    QVERIFY(!feature->UpdatePoint(9, {5, 5}));
    QVERIFY(!feature->UpdatePoint(-1, {5, 5}));

    // An open ring loses no corner.
    CGeoPolygon open(CCoordSequence({{0, 0}, {1, 0}, {1, 1}}));
    open.UpdatePoint(0, {5, 5});
    QCOMPARE(open.GetExteriorRing(), CCoordSequence({{5, 5}, {1, 0}, {1, 1}}));
}

void FeaturesTest::collectionsAreOneFeature()
{
    const auto merged = [](const QString& a, const QString& b) {
        return CGeoCollection::MergeFeature(*made(a), *made(b));
    };
    QCOMPARE(ToWkt(*merged(u"POINT (1 2)"_s, u"MULTIPOINT (3 4, 5 6)"_s)),
             u"MULTIPOINT (1.000000 2.000000, 3.000000 4.000000, 5.000000 6.000000)"_s);
    QCOMPARE(merged(u"POINT (1 2)"_s, u"LINESTRING (3 4, 5 6)"_s)->GetType(), FeatureType::Collection);

    // Members that are no areas have none.
    CGeoMultiPolygon areas;
    areas.AddFeature(made(u"POLYGON ((0 0, 2 0, 2 2, 0 2, 0 0))"_s));
    areas.AddFeature(made(u"POINT (50 50)"_s));
    QCOMPARE(areas.GetArea(), 4.0);
    QVERIFY(!areas.GetSubFeature(2));

    // Nothing is nearer to a point than the area that holds it.
    QVERIFY(!areas.ClosestPoints({1, 1}));
    QCOMPARE(areas.ClosestPoints({3, 1})->point, PointD(2, 1));

    areas.SetLabel(u"A"_s);
    areas.CopyFeature(areas);
    QCOMPARE(areas.GetFeatureCount(), 4);
    QCOMPARE(areas.GetSubFeature(2)->GetLabel(), u"A"_s);
}

void FeaturesTest::externDataKeepsStyles()
{
    CGeoPoint plain(PointD(1, 2));
    QCOMPARE(plain.GetExternData().size(), 24);
    plain.symbolStyle.LabelStyle = -1;
    QCOMPARE(plain.GetExternData().size(), 24);

    CGeoMultiPolygon styled;
    for (int i = 0; i < 30; ++i)
        styled.AddFeature(CGeoPolygon::CreateCircle({i * 10.0, 0}, 1, 8).Clone());
    styled.symbolStyle = {.LineStyle = 7, .PointHeight = 6, .LineWidth = 2.5F, .BoundColor = 0xff00ff00};
    styled.labelInfo.FontName = u"文泉驿"_s;
    styled.labelInfo.LabelDup = false;
    styled.labelInfo.FontAngle = -30;
    styled.labelInfo.LabelSeparator = true;
    const QByteArray data = styled.GetExternData();

    CGeoMultiPolygon read(styled);
    read.symbolStyle = {};
    read.labelInfo = {};
    QVERIFY(read.SetExternData(data));
    QCOMPARE(read.symbolStyle, styled.symbolStyle);
    QCOMPARE(read.labelInfo, styled.labelInfo);

    // What is cut off keeps its value; without the first part nothing changes.
    read.symbolStyle = {};
    QVERIFY(read.SetExternData(data.first(30 * 16 + 4 + 4 + 2)));
    QCOMPARE(read.symbolStyle, SYMBOL_STYLE{.LineStyle = 7});
    read.symbolStyle = {};
    QVERIFY(!read.SetExternData(data.first(30 * 16 - 1)));
    QCOMPARE(read.symbolStyle, SYMBOL_STYLE());
    ByteWriter cut; // after the first place of 30
    cut.write(7.0);
    cut.write(8.0);
    const PointD before = read.GetSubFeature(0)->labelPos;
    QVERIFY(!read.SetExternData(cut.bytes()));
    QCOMPARE(read.GetSubFeature(0)->labelPos, before);
}

/// A program that doesn't know the bytes may give a shape other parts: then they are another one's.
void FeaturesTest::externDataBelongsToItsShape()
{
    CGeoMultiPolyline road;
    for (const double x : {113.1, 113.47, 113.84})
        road.AddFeature(std::make_unique<CGeoPolyLine>(CCoordSequence({{x, 30.2}, {x + 0.013, 31}})));
    road.symbolStyle.FrontColor = 0xffff0000;
    CGeoMultiPolyline read(road);
    read.symbolStyle = {};
    QVERIFY(read.SetExternData(road.GetExternData()));
    QCOMPARE(read.symbolStyle, road.symbolStyle);

    for (const int parts : {1, 2, 4, 5}) {
        CGeoMultiPolyline changed;
        for (int i = 0; i < parts; ++i)
            changed.AddFeature(road.GetSubFeature(0)->Clone());
        changed.SetExternData(road.GetExternData());
        QCOMPARE(changed.symbolStyle, SYMBOL_STYLE());
    }
}

void FeaturesTest::storedExternDataIsUnderstood()
{
    QFile file(u"seeds/extern_data/styles"_s); // every field differs from its default
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QByteArray stored = file.readAll();
    CGeoCollection feature;
    feature.AddFeature(std::make_unique<CGeoPolygon>());
    feature.AddFeature(std::make_unique<CGeoPolyLine>());
    QVERIFY(feature.SetExternData(stored));
    QCOMPARE(feature.GetSubFeature(0)->labelPos, PointD(1, 2));
    const SYMBOL_STYLE symbol{2, 3, 4, 5, 6, 7, 45, 2.5F, 0xff112233, 0xff445566, 0x80ffffff, 3};
    QCOMPARE(feature.symbolStyle, symbol);
    const LABEL_INFO label{u"SimSun"_s, 12, 1,   2,  true, -3,   1.5F, true, false, true,
                           8,           3,  700, 90, true, true, true, 50,   true};
    QCOMPARE(feature.labelInfo, label);
    QCOMPARE(feature.GetExternData().sliced(24), stored.sliced(24));

    // Databases may hold all of the buffer into which it was written: 512 bytes, and 24 for each part.
    for (const int rest : {512, 512 + 2 * 24, 512 + 24 + 1}) {
        CGeoCollection read;
        read.AddFeature(std::make_unique<CGeoPolygon>());
        read.AddFeature(std::make_unique<CGeoPolyLine>());
        QCOMPARE(read.SetExternData(stored.leftJustified(rest, '\1')), rest % 8 == 0);
        QCOMPARE(read.symbolStyle, rest % 8 == 0 ? symbol : SYMBOL_STYLE());
    }
}

void FeaturesTest::clipping()
{
    const QRectF box(0, 0, 10, 10);
    const QPolygonF zigzag{{-5, 5}, {5, 5}, {5, 15}, {8, 15}, {8, 5}, {20, 5}, {20, 8}, {9, 8}};
    const std::vector<LinePiece> pieces = ClipLineToBox(zigzag, box);
    QCOMPARE(pieces,
             (std::vector<LinePiece>{
                 {5, {{0, 5}, {5, 5}, {5, 10}}}, {28, {{8, 10}, {8, 5}, {10, 5}}}, {58, {{10, 8}, {9, 8}}}}));
    QVERIFY(ClipLineToBox(QPolygonF{{-5, 5}, {5, 16}}, box).empty());

    const QPolygonF around{{-90, -90}, {90, -90}, {90, 90}, {-90, 90}, {-90, -90}};
    QCOMPARE(ClipRingToBox(around, box).boundingRect(), box);
    QVERIFY(ClipRingToBox(QPolygonF{{20, 0}, {30, 0}, {30, 9}, {20, 0}}, box).isEmpty());
}

QTEST_APPLESS_MAIN(FeaturesTest)
#include "tst_features.moc"
