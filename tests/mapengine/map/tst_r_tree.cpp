#include <random>

#include "mapengine/map/core/r_tree.h"
#include "tests/testing/test.h"

class RTreeTest : public Test
{
    Q_OBJECT

private slots:
    void findsWhatASearchOfAllFinds();
};

void RTreeTest::findsWhatASearchOfAllFinds()
{
    std::mt19937 random(7);
    const auto coordinate = [&random] { return double(random() % 1000); };
    const auto anyBox = [&] {
        const double x = coordinate(), y = coordinate();
        return RectB(x, y, x + coordinate() / 50, y + coordinate() / 50);
    };

    CRTree tree;
    QVERIFY(!tree.GetBound().valid);
    std::map<int, RectB> all;
    // Grows, is half emptied, grows again and is emptied.
    for (int step = 0; step < 12000; ++step) {
        const bool grows = step < 3000 || (step >= 5000 && step < 7000);
        if (grows) {
            all[step] = anyBox();
            tree.RTreeInsertRect(all[step], step);
        } else if (!all.empty()) {
            auto any = all.lower_bound(int(random() % 7000));
            if (any == all.end())
                any = all.begin();
            QVERIFY(!tree.RTreeDeleteRect(RectB(2000, 2000, 2001, 2001), any->first));
            QVERIFY(tree.RTreeDeleteRect(any->second, any->first));
            QVERIFY(!tree.RTreeDeleteRect(any->second, any->first));
            all.erase(any);
        }
        if (step % 50 != 0)
            continue;
        const RectB wanted = anyBox();
        std::vector<int> expected;
        RectB bound;
        for (const auto& [id, box] : all) {
            if (box.Intersect(wanted))
                expected.push_back(id);
            bound.UionBox(box);
        }
        std::vector<int> found = tree.Query(wanted);
        std::sort(found.begin(), found.end());
        QCOMPARE(found, expected);
        QCOMPARE(tree.GetBound(), bound);
    }
    QVERIFY(all.empty());
}

QTEST_APPLESS_MAIN(RTreeTest)
#include "tst_r_tree.moc"
