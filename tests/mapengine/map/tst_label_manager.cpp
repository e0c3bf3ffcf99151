#include "mapengine/map/core/label_manager.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class LabelManagerTest : public Test
{
    Q_OBJECT

private slots:
    void findsRoom_data();
    void findsRoom();
    void sameNamesNearby();
    void crowdedPoints();
    void splitsLongNames();
};

void LabelManagerTest::findsRoom_data()
{
    QTest::addColumn<int>("position");
    QTest::addColumn<bool>("adjust");
    QTest::addColumn<QList<QRectF>>("taken");
    QTest::addColumn<QPointF>("corner"); // of the name; null when there is no room
    // A name of 40 x 10 pixels, 5 from its anchor at (100, 100).
    const QRectF left(50, 99, 10, 5), leftSide(50, 50, 40, 100), everywhere(0, 0, 200, 200);
    QTest::newRow("right") << 2 << false << QList<QRectF>{left} << QPointF(105, 95);
    QTest::newRow("left, taken") << 1 << false << QList<QRectF>{left} << QPointF();
    QTest::newRow("left, then upper left") << 1 << true << QList<QRectF>{left} << QPointF(55, 85);
    QTest::newRow("left, then right") << 1 << true << QList<QRectF>{leftSide} << QPointF(105, 95);
    QTest::newRow("nowhere") << 1 << true << QList<QRectF>{everywhere} << QPointF();
    QTest::newRow("in the middle") << 0 << true << QList<QRectF>{left} << QPointF(80, 95);
    QTest::newRow("as it is") << -1 << true << QList<QRectF>{left} << QPointF(100, 90);
    QTest::newRow("touching") << 2 << false << QList<QRectF>{{147, 95, 5, 5}} << QPointF();
    QTest::newRow("beside") << 2 << false << QList<QRectF>{{150, 95, 5, 5}} << QPointF(105, 95);
    QTest::newRow("no position") << 9 << true << QList<QRectF>{} << QPointF();
}

void LabelManagerTest::findsRoom()
{
    QFETCH(const int, position);
    QFETCH(const bool, adjust);
    QFETCH(const QList<QRectF>, taken);
    QFETCH(const QPointF, corner);
    const QRectF name(100, 90, 40, 10);
    CLabelManager labels;
    QVERIFY(position > 8 || labels.TryShowLabel(name, 5, position, adjust)); // no window, all is free
    labels.SetLabelBound({200, 200});
    for (const QRectF& rect : taken)
        labels.InsertSymbol(rect);
    const auto placed = labels.TryShowLabel(name, 5, position, adjust);
    QCOMPARE(placed.value_or(QRectF()).topLeft(), corner);

    // Outside of the window, however far, nothing is in the way.
    QVERIFY(labels.TryShowLabel({1e12, -1e12, 40, 10}, 5, 2, false));
    labels.InsertLabel({-1e12, 1e12, 40, 10});
    labels.Clear();
    QVERIFY(!labels.IsSymbolCover({0, 0, 200, 200}));
}

void LabelManagerTest::sameNamesNearby()
{
    CLabelManager labels;
    labels.SetLabelBound({1000, 600});
    const auto at = [](double x) { return QRectF(x, 100, 40, 10); };
    labels.InsertLabelDupInfo(1, 1, u"Main Street"_s, at(100));
    labels.InsertLabelDupInfo(1, 1, u"Quay"_s, {0, 0, 7, 7}); // at the very edge
    QVERIFY(labels.IsLabelDup(1, 2, u"Main Street"_s, at(300)));
    QVERIFY(!labels.IsLabelDup(1, 2, u"Main Street"_s, at(400)));
    QVERIFY(!labels.IsLabelDup(1, 1, u"Main Street"_s, at(300)));
    QVERIFY(!labels.IsLabelDup(2, 2, u"Main Street"_s, at(300)));
    QVERIFY(!labels.IsLabelDup(1, 2, u"Quay"_s, at(0)));
}

void LabelManagerTest::crowdedPoints()
{
    CLabelManager labels;
    const QSize density(20, 10);
    const auto insert = [&](int layer, double x, double y) {
        return labels.InsertPointDensity(layer, {x, y}, density);
    };
    QVERIFY(insert(1, 25, 25));
    QVERIFY(!insert(1, 44.9, 34.9));
    QVERIFY(!insert(1, 5.1, 15.1));
    QVERIFY(insert(2, 25, 25));
    QVERIFY(insert(1, 45, 25) && insert(1, 25, 15) && insert(1, -5, -3));
    QVERIFY(!insert(1, -5, -3));
}

void LabelManagerTest::splitsLongNames()
{
    using Lines = std::pair<QString, QString>;
    QCOMPARE(CLabelManager::SplitLabel(u"Town"_s, 0), Lines(u"Town"_s, {}));
    QCOMPARE(CLabelManager::SplitLabel(u"Town"_s, 4), Lines(u"Town"_s, {}));
    QCOMPARE(CLabelManager::SplitLabel(u"HarbourEnd"_s, 4), Lines(u"Harbo"_s, u"urEnd"_s));
    QCOMPARE(CLabelManager::SplitLabel(u"Town(North)"_s, 4), Lines(u"Town"_s, u"(North)"_s));
}

QTEST_MAIN(LabelManagerTest)
#include "tst_label_manager.moc"
