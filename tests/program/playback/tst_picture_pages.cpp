#include "program/state/picture_pages.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class PicturePagesTest : public Test
{
    Q_OBJECT

private slots:
    void sixteenMakeAPage();
    void aPickedPageComesIntoTheMiddle_data();
    void aPickedPageComesIntoTheMiddle();
};

namespace {
/// One a minute.
std::vector<DayPicture> pictures(int count)
{
    std::vector<DayPicture> day;
    for (int i = 0; i < count; ++i)
        day.push_back({QTime(0, 0).addSecs(60 * i)});
    return day;
}
} // namespace

void PicturePagesTest::sixteenMakeAPage()
{
    PicturePages pages;
    QCOMPARE(pages.count(), 0);
    QCOMPARE(pages.first(), pages.last());
    pages.set(pictures(33));
    QCOMPARE(pages.count(), 3);
    QCOMPARE(pages.page(2).size(), 1u);
    QCOMPARE(pages.end(0), QTime(0, 16));
    QCOMPARE(pages.end(2), pages.page(2).front().time);
    QCOMPARE(pages.pageOf(u"00-16-00.1.jpeg"_s), 1);
    QCOMPARE(pages.pageOf(u"00-17-00.1.jpeg"_s), -1);
}

void PicturePagesTest::aPickedPageComesIntoTheMiddle_data()
{
    QTest::addColumn<int>("room");
    QTest::addColumn<int>("picked");
    QTest::addColumn<int>("first");
    QTest::newRow("in the strip") << 4 << 3 << 0;
    QTest::newRow("even") << 4 << 6 << 4;
    QTest::newRow("odd") << 5 << 6 << 4;
    QTest::newRow("at the end") << 4 << 9 << 6;
    QTest::newRow("more room than pages") << 20 << 9 << 0;
}

void PicturePagesTest::aPickedPageComesIntoTheMiddle()
{
    QFETCH(int, room);
    QFETCH(int, picked);
    PicturePages pages;
    pages.setRoom(room);
    pages.set(pictures(160));
    pages.select(picked);
    QTEST(pages.first(), "first");
    QVERIFY(pages.isShown(picked));
    while (pages.scroll(1)) // as far as there are pages
        QVERIFY(pages.last() <= pages.count());
    QCOMPARE(pages.last(), pages.count());
}

QTEST_MAIN(PicturePagesTest)
#include "tst_picture_pages.moc"
