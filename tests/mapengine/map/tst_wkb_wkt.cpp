#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/wkb.h"
#include "mapengine/map/core/wkt.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class WkbWktTest : public Test
{
    Q_OBJECT

private slots:
    void textIsReadAndWritten_data();
    void textIsReadAndWritten();
    void faultyTextIsExplained_data();
    void faultyTextIsExplained();
    void binaryGoesRound_data();
    void binaryGoesRound();
    void foreignBinary_data();
    void foreignBinary();
    void nestingIsLimited();
};

void WkbWktTest::textIsReadAndWritten_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("written");
    const auto same = [](const char* name, const QString& text) { QTest::newRow(name) << text << text; };
    QTest::newRow("height") << u"POINT (10 20 30)"_s << u"POINT (10.000000 20.000000)"_s;
    QTest::newRow("origin") << u"POINT (0 0)"_s << u"POINT EMPTY"_s;
    QTest::newRow("ring") << u"\tLINEARRING(0 0,1e1 -1.5)\n and more"_s
                          << u"LINESTRING (0.000000 0.000000, 10.000000 -1.500000)"_s;
    QTest::newRow("faulty end") << u"LINESTRING (0 0, 1 1, x 2)"_s
                                << u"LINESTRING (0.000000 0.000000, 1.000000 1.000000)"_s;
    QTest::newRow("bare points") << u"MULTIPOINT (1 2, 3 4)"_s
                                 << u"MULTIPOINT (1.000000 2.000000, 3.000000 4.000000)"_s;
    QTest::newRow("points") << u"MULTIPOINT ((1 2), (3 4))"_s
                            << u"MULTIPOINT (1.000000 2.000000, 3.000000 4.000000)"_s;
    same("hole", u"POLYGON ((0.000000 0.000000, 1.000000 0.000000, 1.000000 1.000000, 0.000000 0.000000), "
                 "(0.200000 0.200000, 0.400000 0.200000, 0.400000 0.400000, 0.200000 0.200000))"_s);
    same("lines", u"MULTILINESTRING ((1.000000 2.000000, 3.000000 4.000000), (5.000000 6.000000))"_s);
    same("areas", u"MULTIPOLYGON (((1.000000 2.000000, 3.000000 4.000000)), EMPTY)"_s);
    same("collection", u"GEOMETRYCOLLECTION (POINT (1.000000 2.000000), MULTIPOINT (3.000000 4.000000), "
                       "GEOMETRYCOLLECTION EMPTY)"_s);
}

void WkbWktTest::textIsReadAndWritten()
{
    QFETCH(QString, text);
    const auto feature = FromWkt(text);
    QVERIFY(feature);
    QTEST(ToWkt(*feature), "written");
}

void WkbWktTest::faultyTextIsExplained_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("error");
    QTest::newRow("nothing") << QString() << u"Expected word but encountered end of stream"_s;
    QTest::newRow("small letters") << u"point (10 20)"_s << u"Unknown geometry type"_s;
    QTest::newRow("no parentheses") << u"POINT 10 20"_s << u"Expected 'EMPTY' or '(' but encountered "_s;
    QTest::newRow("word") << u"POINT (nan 2)"_s << u"Expected number but encountered word"_s;
    QTest::newRow("too few") << u"LINESTRING (1, 2)"_s << u"Expected number but encountered ','"_s;
    QTest::newRow("not closed") << u"POINT (1 2"_s << u"Expected ')' but encountered"_s;
    QTest::newRow("cut") << u"MULTIPOLYGON (((0 0, 1 1))"_s << u"Expected ')' or ',' but encountered"_s;
}

void WkbWktTest::faultyTextIsExplained()
{
    QFETCH(QString, text);
    QString error;
    QVERIFY(!FromWkt(text, &error));
    QTEST(error, "error");
}

void WkbWktTest::binaryGoesRound_data()
{
    QTest::addColumn<QString>("wkt");
    QTest::addColumn<qsizetype>("size");
    QTest::newRow("point") << u"POINT (1 2)"_s << qsizetype(21);
    QTest::newRow("line") << u"LINESTRING (1 2, 3 4, 5 6)"_s << qsizetype(9 + 3 * 16);
    QTest::newRow("hole") << u"POLYGON ((0 0, 9 0, 9 9, 0 9, 0 0), (1 1, 2 1, 2 2, 1 2, 1 1))"_s
                          << qsizetype(177);
    QTest::newRow("points") << u"MULTIPOINT (1 2, 3 4)"_s << qsizetype(9 + 2 * 21);
    QTest::newRow("lines") << u"MULTILINESTRING ((1 2, 3 4), EMPTY)"_s << qsizetype(9 + 41 + 9);
    QTest::newRow("mixed")
        << u"GEOMETRYCOLLECTION (POINT (1 2), GEOMETRYCOLLECTION (POINT (3 4)), POINT (5 6))"_s
        << qsizetype(9 + 21 + 9 + 21 + 21);
}

void WkbWktTest::binaryGoesRound()
{
    QFETCH(QString, wkt);
    const auto feature = FromWkt(wkt);
    const QByteArray wkb = ToWkb(*feature);
    QTEST(wkb.size(), "size");
    const auto read = FromWkb(wkb);
    QVERIFY(read);
    QCOMPARE(ToWkt(*read), ToWkt(*feature));
    QCOMPARE(read->GetType(), feature->GetType());
}

void WkbWktTest::foreignBinary_data()
{
    QTest::addColumn<QByteArray>("hex");
    QTest::addColumn<QString>("read"); // empty: refused
    const QByteArray one = "000000000000F03F", two = "0000000000000040";
    const QByteArray point = "0101000000" + one + two;
    const QString asText = u"POINT (1.000000 2.000000)"_s;
    QTest::newRow("big-endian") << QByteArray("00000000013FF00000000000004000000000000000") << asText;
    QTest::newRow("with height") << "0101000080" + one + two + two << asText;
    QTest::newRow("with height, written newly") << "01E9030000" + one + two + two << asText;
    QTest::newRow("with height and measure") << "01BC0B000001000000" + ("01B90B0000" + one + two + two + two)
                                             << u"MULTIPOINT (1.000000 2.000000)"_s;
    QTest::newRow("cut") << point.chopped(2) << QString();
    QTest::newRow("no number") << "0101000000" + one + "000000000000F07F" << QString();
    QTest::newRow("unknown kind") << "0108000000" + one + two << QString();
    QTest::newRow("more points announced") << "010200000003000000" + one + two + one + two << QString();
    QTest::newRow("no ring") << QByteArray("010300000000000000") << QString();
    QTest::newRow("endless rings") << QByteArray("0103000000FFFFFFFF00000000") << QString();
    // Members have their own byte order, and each begins where the one before ends.
    QTest::newRow("mixed members") << "010400000002000000" + point +
                                          "00000000013FF00000000000004000000000000000"
                                   << u"MULTIPOINT (1.000000 2.000000, 1.000000 2.000000)"_s;
    QTest::newRow("faulty members") << "010700000003000000010300000000000000" + point + "0109000000"
                                    << u"GEOMETRYCOLLECTION (POINT (1.000000 2.000000))"_s;
}

void WkbWktTest::foreignBinary()
{
    QFETCH(QByteArray, hex);
    const auto feature = FromWkb(QByteArray::fromHex(hex));
    QTEST(feature ? ToWkt(*feature) : QString(), "read");
}

void WkbWktTest::nestingIsLimited()
{
    QVERIFY(FromWkb(QByteArray::fromHex("010700000001000000").repeated(100000)));
    QString error;
    QVERIFY(!FromWkt(u"GEOMETRYCOLLECTION ("_s.repeated(100000), &error));
    QCOMPARE(error, u"Too many collections in each other"_s);
}

QTEST_APPLESS_MAIN(WkbWktTest)
#include "tst_wkb_wkt.moc"
