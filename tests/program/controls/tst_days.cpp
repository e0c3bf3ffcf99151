#include <QSignalSpy>

#include "program/controls/calendar.h"
#include "program/controls/num_edit.h"
#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/record_time_line.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// Controls that choose days and moments, and the field for numbers.
class DaysTest : public Test
{
    Q_OBJECT

private slots:
    void everyMomentHasItsPlace_data();
    void everyMomentHasItsPlace();
    void zoomKeepsTheMomentUnderTheMouse();
    void clicksChooseTheMomentThatTheyPoint();
    void playingStaysInViewUntilTheOperatorLooksElsewhere();
    void recordingsElsewhereLeaveNoTrace();
    void calendarStartsWithSunday();
    void rangesReachTheirLongest();
    void greyDaysTurnThePage();
    void noMonthToCome();
    void numbersAreWellFormed_data();
    void numbersAreWellFormed();
};

namespace {
QDateTime at(const char* time)
{
    return PlatformTime::parse(QLatin1String(time));
}

/// Middle of a day's cell in a month that begins on a Sunday.
QPoint cellOf(int day)
{
    return {3 + (day - 1) % 7 * 29 + 14, 42 + (day - 1) / 7 * 20 + 10};
}
} // namespace

// --- The time line ---

void DaysTest::everyMomentHasItsPlace_data()
{
    QTest::addColumn<int>("level");
    for (int level = 0; level < 6; ++level)
        QTest::addRow("level %d", level) << level;
}

void DaysTest::everyMomentHasItsPlace()
{
    QFETCH(int, level);
    TimeAxis axis;
    axis.setWidth(700); // no multiple of the ticks
    axis.setDays(QDate(2026, 3, 8), QDate(2026, 3, 9));
    for (int i = 0; i < level; ++i)
        axis.zoom(true, 350);
    QCOMPARE(axis.level(), level);
    const double perPixel = 12.0 * double(axis.tick()) / 700 / 1000;
    for (int x = 0; x < 700; x += 13) {
        const QDateTime time = axis.time(x);
        QVERIFY(std::abs(axis.x(time) - x) <= 1);
        QVERIFY(std::abs(double(axis.time(0).secsTo(time)) - x * perPixel) <= 1);
    }
    QVERIFY(axis.ticks().size() >= 12);
    for (const QDateTime& tick : axis.ticks())
        QCOMPARE(tick.toMSecsSinceEpoch() % std::min<qint64>(axis.tick(), 3'600'000), 0);
}

void DaysTest::zoomKeepsTheMomentUnderTheMouse()
{
    TimeAxis axis;
    axis.setWidth(720);
    axis.setDays(QDate(2026, 3, 8), QDate(2026, 3, 8));
    axis.scroll(3'600'000); // the day fills the width: nowhere to go
    QCOMPARE(axis.time(0), at("2026-03-08 00:00:00"));
    const QDateTime kept = axis.time(400);
    for (int i = 0; i < 10; ++i)
        axis.zoom(true, 400);
    QVERIFY(std::abs(axis.time(400).secsTo(kept)) <= 5);
    for (int i = 0; i < 10; ++i)
        axis.zoom(false, 700);
    QCOMPARE(axis.time(0), at("2026-03-08 00:00:00"));
    QCOMPARE(axis.x(at("2030-01-01 00:00:00")), 1440); // far away, but a number of pixels
}

void DaysTest::clicksChooseTheMomentThatTheyPoint()
{
    CRecordTimeCtrl line;
    line.resize(90 + 1440 + 18, 128); // a minute each pixel
    line.SetRowCount(5);
    line.SetTimeRange(QDate(2026, 3, 8), QDate(2026, 3, 8));
    line.SetSegments(2, {{at("2026-03-08 08:00:00"), at("2026-03-08 09:00:00"), 1}});
    line.show();
    QSignalSpy chosen(&line, &CRecordTimeCtrl::timeChosen), selected(&line, &CRecordTimeCtrl::rowSelected);
    const auto point = [](int row, int minutes) { return QPoint(90 + minutes, 28 + row * 20 + 10); };

    QTest::mouseClick(&line, Qt::LeftButton, {}, point(1, 500)); // nothing is recorded there
    QCOMPARE(chosen.size(), 0);
    QCOMPARE(selected.takeFirst().at(0), 1);
    QTest::mouseClick(&line, Qt::LeftButton, {}, point(2, 500));
    QCOMPARE(chosen.takeFirst(), (QVariantList{2, at("2026-03-08 08:20:00")}));
    QTest::mousePress(&line, Qt::LeftButton, {}, point(2, 500)); // let go over another row
    QTest::mouseRelease(&line, Qt::LeftButton, {}, point(3, 500));
    QCOMPARE(chosen.size(), 0);
    line.SetSyncMode(true);
    QTest::mouseClick(&line, Qt::LeftButton, {}, point(1, 500));
    QCOMPARE(chosen.size(), 1);
}

void DaysTest::playingStaysInViewUntilTheOperatorLooksElsewhere()
{
    CRecordTimeCtrl line;
    line.resize(90 + 720 + 18, 128);
    line.SetRowCount(1);
    line.SetSyncMode(true);
    line.SetTimeRange(QDate(2026, 3, 8), QDate(2026, 3, 8));
    line.show();
    const auto isMarked = [&line] { // white, from the top of the row on
        const QImage picture = line.grab().toImage();
        for (int x = 90; x < 90 + 720; ++x) {
            if (picture.pixelColor(x, 60) == QColor(Theme::strongText))
                return true;
        }
        return false;
    };
    for (int i = 0; i < 5; ++i)
        QTest::mouseDClick(&line, Qt::LeftButton, {}, {100, 5}); // an hour is in view now
    line.SetRowTime(0, at("2026-03-08 12:00:00"));
    QVERIFY(isMarked());
    QTest::keyClick(&line, Qt::Key_Home);
    line.SetRowTime(0, at("2026-03-08 12:00:01"));
    QVERIFY(!isMarked());
}

void DaysTest::recordingsElsewhereLeaveNoTrace()
{
    CRecordTimeCtrl line;
    line.resize(90 + 720 + 18, 128);
    line.SetRowCount(1);
    line.SetTimeRange(QDate(2026, 3, 8), QDate(2026, 3, 8));
    line.SetSegments(0, {{at("2026-03-08 08:00:00"), at("2026-03-08 09:00:00"), 1}});
    line.show();
    const auto isDrawn = [&line] {
        const QImage picture = line.grab().toImage();
        for (int x = 90; x < picture.width(); ++x) {
            if (picture.pixelColor(x, 40) == QColor(Theme::onLine))
                return true;
        }
        return false;
    };
    QVERIFY(isDrawn());
    for (int i = 0; i < 5; ++i)
        QTest::mouseDClick(&line, Qt::LeftButton, {}, {800, 5}); // the end of the day
    QVERIFY(!isDrawn());
}

// --- The calendar ---

void DaysTest::calendarStartsWithSunday()
{
    CNewCalendarWnd calendar;
    calendar.SetSelectedDate(QDate(2026, 2, 10)); // its 1st is a Sunday
    calendar.show();
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, cellOf(1));
    QCOMPARE(calendar.firstDay(), QDate(2026, 2, 1));
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, cellOf(28));
    QCOMPARE(calendar.firstDay(), QDate(2026, 2, 28));
}

void DaysTest::rangesReachTheirLongest()
{
    CNewCalendarWnd calendar;
    calendar.SetSelectedDate(QDate(2026, 2, 10));
    calendar.SetMaxSelectDays(2);
    calendar.show();
    for (const auto& [from, to, first, last] :
         {std::tuple(2, 1, 1, 2), {10, 20, 10, 11}, {10, 3, 9, 10}, {28, 28, 28, 28}}) {
        QTest::mousePress(&calendar, Qt::LeftButton, {}, cellOf(from));
        QTest::mouseMove(&calendar, cellOf(to));
        QTest::mouseRelease(&calendar, Qt::LeftButton, {}, cellOf(to));
        QTest::mouseMove(&calendar, cellOf(15));
        QCOMPARE(calendar.firstDay(), QDate(2026, 2, first));
        QCOMPARE(calendar.lastDay(), QDate(2026, 2, last));
    }
}

void DaysTest::greyDaysTurnThePage()
{
    CNewCalendarWnd calendar;
    calendar.SetSelectedDate(QDate(2026, 1, 20)); // its 1st is a Thursday
    calendar.SetDayMark(QDate(2026, 1, 20));
    calendar.show();
    QSignalSpy turned(&calendar, &CNewCalendarWnd::monthChanged);
    QTest::mouseClick(&calendar, Qt::LeftButton, {}, cellOf(4));
    QCOMPARE(calendar.firstDay(), QDate(2025, 12, 31));
    QCOMPARE(calendar.month(), QDate(2025, 12, 1));
    QCOMPARE(turned.size(), 1); // so that its days are marked
}

void DaysTest::noMonthToCome()
{
    CNewCalendarWnd calendar;
    const auto buttons = calendar.findChildren<CPngButton*>(); // month and year, back and forward
    QVERIFY(!buttons[1]->isEnabled() && !buttons[3]->isEnabled());
    const QDate today = PlatformDay::today();
    calendar.SetSelectedDate(QDate(today.year() - 1, 12, 1));
    calendar.show();
    buttons[3]->click(); // December of this year may be still to come
    QCOMPARE(calendar.month(), QDate(today.year(), today.month(), 1));
}

// --- The field ---

void DaysTest::numbersAreWellFormed_data()
{
    using Format = CNumEdit::Format;
    QTest::addColumn<Format>("format");
    QTest::addColumn<int>("longest");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("taken");
    QTest::newRow("no leading zero") << Format::Integer << 10 << u"00120a"_s << u"120"_s;
    QTest::newRow("too long") << Format::Integer << 3 << u"12345"_s << u"123"_s;
    QTest::newRow("fraction") << Format::Decimal << 10 << u".05.2.5"_s << u"0.25"_s;
    QTest::newRow("bytes") << Format::Text << 5 << u"京A;京京"_s << u"京A京"_s;
}

void DaysTest::numbersAreWellFormed()
{
    QFETCH(CNumEdit::Format, format);
    QFETCH(int, longest);
    QFETCH(QString, typed);
    CNumEdit edit;
    edit.SetFormat(format, longest, u';');
    for (const QChar character : typed)
        edit.insert(character);
    QTEST(edit.text(), "taken");
}

QTEST_MAIN(DaysTest)
#include "tst_days.moc"
