#include "program/alarmlog/log_list.h"
#include "program/alarmlog/log_pages.h"
#include "program/alarmlog/log_texts.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/state/device_list.h"
#include "program/views/log_time_span.h"
#include "support/base/files.h"
#include "support/base/time.h"
#include "tests/testing/test.h"

#include <QApplication>
#include <QCalendarWidget>
#include <QDateEdit>
#include <QScrollBar>
#include <QTableView>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

class LogTextsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { QVERIFY(setLanguageFile(Folders::data() + "/Language/ENG/ENG.xml"_L1)); }
    void alarms_data();
    void alarms();
    void locks_data();
    void locks();
    void actions();
    void subtypeFilters();
    void pagesOfALongList();
    void spansStayShort();
    void spansEndNowUntilTheyAreChanged();
    void calendarsShowSixWeeks();
    void aClickLeavesTheColumnsInPlace();
};

namespace {
const DeviceId car(u"4403000101000000000000000001"_s);

CManageList& devices()
{
    static CManageList list;
    if (!list.GetDeviceNode(car)) {
        DEVICE_NODE node;
        node.kind = DeviceNodeKind::Device;
        node.device.PUID = car;
        node.device.GUID = car.channel(DeviceId::Node);
        node.device.PUName = u"car"_s;
        list.AddNode(node);
    }
    return list;
}

AlarmEventLogRow alarm(int type, int subtype)
{
    AlarmEventLogRow row;
    row.PUID = car;
    row.AlarmTime = u"2026-03-07 09:05:01"_s;
    row.AlarmType = type;
    row.AlarmSubType = subtype;
    row.GUName = u"front"_s;
    row.position.Status = 'A';
    return row;
}
} // namespace

void LogTextsTest::alarms_data()
{
    QTest::addColumn<AlarmEventLogRow>("row");
    QTest::addColumn<QString>("expected"); // type, description and image; empty: not listed
    const auto add = [](const char* name, const AlarmEventLogRow& row, const QString& expected) {
        QTest::newRow(name) << row << expected;
    };
    add("motion ends", alarm(1, 0), u"Motion|[Ends]|2"_s);
    add("speeding", alarm(4, 2), u"Vehicle alarm|[Speeding]|0"_s);
    add("route left", alarm(4, 1004), u"Vehicle alarm|[Left the route]|0"_s);

    AlarmEventLogRow row = alarm(4, 14);
    row.ParkTime = 12;
    row.position.Status = 'V';
    add("parked too long, nowhere", row, u"Vehicle alarm|front  [Parked too long] 12\u00A0min|2"_s);
    row = alarm(5, 10);
    row.ICID = u"77"_s;
    add("driver's card", row, u"Driver card|77  [Invalid card]|0"_s);
    row = alarm(30, 1);
    row.vehicles[0].PUName = u"a"_s;
    row.vehicles[1].PUName = u"b"_s;
    add("two vehicles", row, u"Two vehicles|a,b  [Vehicles close together]|0"_s);
    row = alarm(100, 1);
    row.PUIpAddr = u"10.0.0.1"_s;
    add("device on line", row, u"Device online and offline|10.0.0.1  [Online]|2"_s);
    row = alarm(1, 1);
    row.GUID = DeviceId(u"0123456789012345678901234567"_s);
    add("id that is shown", row, u"Motion|0123456789012345678901234567  [Begins]|2"_s);
    row.GUID = DeviceId(u"0123456789012345678901234567001"_s);
    add("id too long to be shown", row, u"Motion|[Begins]|2"_s);
    add("without words", alarm(30, 3), u"Two vehicles||0"_s);
    add("other kinds", alarm(50, 1), u"||-1"_s);
    for (const int type : {6, 7, 15, 17})
        add(qPrintable(u"left out: %1"_s.arg(type)), alarm(type, 1), {});
    row = alarm(1, 1);
    row.AlarmTime.clear();
    add("without a time", row, {});
}

void LogTextsTest::alarms()
{
    QFETCH(AlarmEventLogRow, row);
    QFETCH(QString, expected);
    const auto line = alarmLine(7, row, devices());
    QCOMPARE(line.has_value(), !expected.isEmpty());
    if (!line)
        return;
    QCOMPARE(line->texts.first(3), QStringList({u"7"_s, u"car"_s, row.AlarmTime}));
    QCOMPARE(line->texts[3] + u'|' + line->texts[4] + u'|' + QString::number(line->image), expected);
    QCOMPARE(line->place.has_value(), line->image == 0);
}

void LogTextsTest::locks_data()
{
    QTest::addColumn<AlarmEventLogRow>("row");
    QTest::addColumn<QString>("expected"); // vehicle, alarm, seal, first lock, station, image
    AlarmEventLogRow row = alarm(7, 1);
    QTest::newRow("by the device's name") << row << u"car|Unseal requested|—|—|—|1"_s;
    row = alarm(7, 11);
    row.CarNumber = u"B 1"_s;
    row.lock.state = 1;
    row.lock.locks[0].type = 2;
    row.ICCardID = u"120"_s;
    row.errcode = 2;
    QTest::newRow("card") << row << u"B 1|Card used|Sealed|Open|Unseal card:120,Not at a station|0"_s;
    row.GasStationID = u"9"_s;
    row.GasStationName = u"North"_s;
    row.errcode = 9;
    QTest::newRow("card at a station")
        << row << u"B 1|Card used|Sealed|Open|Station:North(9),Unseal card:120,Card read|0"_s;
    row = alarm(7, 12);
    QTest::newRow("without station") << row << u"car|Lock fault outside area|—|—||0"_s;
    row.GasStationName = u"North"_s;
    row.MinDistance = 1.5;
    row.position.Status = 'V';
    QTest::newRow("station far away")
        << row << u"car|Lock fault outside area|—|—|Nearest station North() 1.50\u00A0km|2"_s;
    QTest::newRow("unknown") << alarm(7, 14) << QString();
}

void LogTextsTest::locks()
{
    QFETCH(AlarmEventLogRow, row);
    QFETCH(QString, expected);
    const auto line = lockAlarmLine(1, row, devices());
    QCOMPARE(line.has_value(), !expected.isEmpty());
    if (line) {
        const QStringList& t = line->texts;
        QCOMPARE(t.size(), 19);
        QCOMPARE(QStringList({t[2], t[3], t[4], t[5], t[17], QString::number(line->image)}).join(u'|'),
                 expected);
    }
}

void LogTextsTest::actions()
{
    ACTION_LOGS row;
    row.IsRelation = 1;
    row.ActionType = 256;
    row.SubType = 3;
    row.ActionResult = 1;
    const QStringList texts = actionLine(1, row).texts;
    QCOMPARE(texts.size(), 11);
    QCOMPARE(texts.sliced(2, 3).join(u'|') + u'|' + texts.last(),
             u"By the centre|Remote control|Upgrade firmware|Done"_s);
    row.ActionType = 4; // has no subtypes
    QCOMPARE(actionLine(1, row).texts[4], QString());
    QCOMPARE(loginLine({7, 3, u"ann"_s, u"time"_s, u"address"_s}).texts.join(u'|'),
             u"7|ann|time|address|Electronic lock log queries"_s);
}

void LogTextsTest::subtypeFilters()
{
    QCOMPARE(subtypeFilter(4, {0, 24, 25, 29}), u"0100000000000000000000000"
                                                "1a20002"_s);
    QCOMPARE(subtypeFilter(30, {0}), u"010"_s);
    QCOMPARE(subtypeFilter(7, {0, 12}), u"01000000000001"_s);
}

void LogTextsTest::pagesOfALongList()
{
    LogPages pages{250, 0, 100};
    QStringList way;
    const auto go = [&](CRecordCtrl::Move move, int size) {
        pages.start = pages.target(move, size);
        pages.shown = std::min(size, pages.total - pages.start);
        way.append(u"%1-%2"_s.arg(pages.start + 1).arg(pages.start + pages.shown));
    };
    go(CRecordCtrl::Next, 100);
    go(CRecordCtrl::Next, 100);
    QVERIFY(!(pages.moves() & CRecordCtrl::Next));
    go(CRecordCtrl::Previous, 100); // the page before the short one
    go(CRecordCtrl::Last, 100);
    go(CRecordCtrl::Previous, 100);
    go(CRecordCtrl::Next, 200); // another size
    go(CRecordCtrl::Previous, 200);
    QCOMPARE(way.join(u' '), u"101-200 201-250 101-200 151-250 51-150 151-250 1-200"_s);
    QCOMPARE(LogPages().moves(), 0);
    QCOMPARE((LogPages{30, 0, 30}.moves()), 0);
}

void LogTextsTest::spansStayShort()
{
    LogTimeSpan span(LogTimeSpan::Calendar::Platform, 7, 7);
    const QList<QDateEdit*> dates = span.findChildren<QDateEdit*>();
    const auto shown = [&] { return QStringList({dates[0]->text(), dates[1]->text()}).join(u' '); };
    dates[0]->setDate({2026, 3, 10});
    dates[1]->setDate({2026, 3, 17});
    QCOMPARE(shown(), u"2026-03-10 2026-03-17"_s); // seven days are allowed
    dates[0]->setDate({2026, 3, 1});
    QCOMPARE(shown(), u"2026-03-01 2026-03-08"_s);
    dates[1]->setDate({2026, 2, 20}); // before it begins
    QCOMPARE(shown(), u"2026-02-13 2026-02-20"_s);
    QCOMPARE(span.end().offsetFromUtc(), 8 * 3600);

    // A slip makes no analysis of a year.
    LogTimeSpan year(LogTimeSpan::Calendar::Platform, 366, 1);
    const QDate yesterday = year.start().date();
    year.findChildren<QDateEdit*>()[1]->setDate(yesterday.addDays(-1));
    QCOMPARE(year.start(), QDateTime(yesterday.addDays(-1), QTime(0, 0), Qt::OffsetFromUTC, 8 * 3600));
    QCOMPARE(year.end(), year.start().addSecs(86'399));

    // On the way from one day to another, typed times meet.
    LogTimeSpan typed(LogTimeSpan::Calendar::Platform, 366, 1);
    for (auto time : typed.findChildren<QTimeEdit*>())
        time->setTime({8, 0});
    const QList<QDateEdit*> days = typed.findChildren<QDateEdit*>();
    days[1]->setDate({2026, 3, 8});
    days[0]->setDate({2026, 3, 7});
    QCOMPARE(typed.start().time(), QTime(8, 0));
    QCOMPARE(typed.end(), typed.start().addDays(1));
}

void LogTextsTest::spansEndNowUntilTheyAreChanged()
{
    LogTimeSpan span(LogTimeSpan::Calendar::Platform, 7, 7);
    const auto isNow = [&span] { return std::abs(span.end().secsTo(Clock::now())) < 60; };
    Clock::advance(48h);
    span.endNow(); // a query
    QVERIFY(isNow());
    Clock::advance(1h);
    span.show();
    QVERIFY(isNow());

    span.findChildren<QTimeEdit*>()[0]->setTime({3, 4});
    const QDateTime chosen = span.end();
    Clock::advance(1h);
    span.hide();
    span.show();
    span.endNow();
    QCOMPARE(span.end(), chosen);
    span.reset();
    QVERIFY(isNow());
}

void LogTextsTest::calendarsShowSixWeeks()
{
    Theme::apply();
    LogTimeSpan span(LogTimeSpan::Calendar::Platform, 7, 7);
    const QCalendarWidget* calendar = span.findChild<QDateEdit*>()->calendarWidget();
    QCOMPARE(calendar->locale().language(), QLocale::English);
    calendar->window()->show();
    const auto days = calendar->findChild<QTableView*>();
    constexpr int weeks = 6; // below the names of the days
    QVERIFY(days->viewport()->rect().contains(days->visualRect(days->model()->index(weeks, 1))));
}

void LogTextsTest::aClickLeavesTheColumnsInPlace()
{
    LogList list;
    list.resize(700, 400);
    list.SetHeadings(LoadText(1127));
    list.add({{{u"1"_s, u"vehicle"_s, u"2026-01-01 00:00:00"_s, u"type"_s, u"text"_s}, 0, {}}});
    list.show();
    QVERIFY(QTest::qWaitForWindowActive(&list));
    QVERIFY(list.horizontalScrollBar()->maximum() > 0);
    const QRect cell = list.visualRect(list.model()->index(0, 4));
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, cell.topLeft() + QPoint(20, 5));
    QTest::qWait(QApplication::doubleClickInterval() + 200); // views scroll later
    QCOMPARE(list.horizontalScrollBar()->value(), 0);
    QVERIFY(list.selectionModel()->isRowSelected(0));
    QTest::keyClick(&list, Qt::Key_Right);
    QVERIFY(list.horizontalScrollBar()->value() > 0);
}

QTEST_MAIN(LogTextsTest)
#include "tst_log_texts.moc"
