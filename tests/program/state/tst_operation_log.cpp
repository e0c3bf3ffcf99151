#include <atomic>

#include "program/state/operation_log.h"
#include "support/base/files.h"
#include "tests/testing/full_disk.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class OperationLogTest : public Test
{
    Q_OBJECT

private slots:
    void filtersAndPages();
    void keepsEveryRow();
    void textsAsTheyAre();
    void outlastsAFullDisk();
    void losesNothingThatItRefused();
    void beginsAnewAfterDamage();
};

void OperationLogTest::filtersAndPages()
{
    const Home home;
    CDBConnection database;
    database.CreateLogTable();
    database.CreateLogTable();
    const auto row = [](const char16_t* time, int type, const char16_t* user) {
        return LOG_INFO{QString::fromUtf16(time), type, 0, QString::fromUtf16(user), {}, {}};
    };
    QVERIFY(database.InsertLog(row(u"2014-03-07 23:59:59:500", 4, u"anna")));
    QVERIFY(database.InsertLog(row(u"2014-03-07 10:00:00:000", 3, u"anna")));
    QVERIFY(database.InsertLog(row(u"2014-03-07 09:00:00:000", 3, u"an")));
    QVERIFY(!database.InsertLog(row(u"2014-03-07 09:00:00:000", 4, u"bo")));

    LOG_FILTER filter;
    QCOMPARE(database.QueryLogCount(filter), 3);
    filter.begin = u"2014-03-07 00:00:00"_s;
    QCOMPARE(database.QueryLogCount(filter), 3); // no end, no span
    filter.end = u"2014-03-07 23:59:59"_s;
    QCOMPARE(database.QueryLogCount(filter), 2);
    filter.LogType = 3;
    filter.UserName = u"anna"_s;
    QCOMPARE(database.QueryLogPage(filter, 0, 10)->at(0).LogTime, u"2014-03-07 10:00:00:000"_s);
    filter.UserName = u"' OR 1 --"_s;
    QCOMPARE(database.QueryLogCount(filter), 0);

    const auto page = database.QueryLogPage({}, 1, 10);
    QCOMPARE(page->size(), 2u);
    QCOMPARE(page->front().LogTime, u"2014-03-07 10:00:00:000"_s);
}

void OperationLogTest::keepsEveryRow()
{
    const Home home;
    {
        OperationLog log;
        log.setUser(u"anna"_s);
        for (int i = 0; i < 300; ++i)
            log.AddOperationLog(LogType::Alarm, u"source"_s, QString::number(i));
    }
    CDBConnection database;
    const auto rows = database.QueryLogPage({}, 0, 1000);
    QCOMPARE(rows->size(), 300u);
    for (int i = 0; i < 300; ++i)
        QCOMPARE(rows->at(size_t(i)).MsgContent, QString::number(i));
    QCOMPARE(rows->front().UserName, u"anna"_s);

    // Rows of one moment follow each other; after the clock was set back they have the right time again.
    const auto row = [](const char16_t* time) {
        return LOG_INFO{QString::fromUtf16(time), 1, 0, {}, {}, {}};
    };
    QVERIFY(database.AppendLogs({row(u"2999-01-01 00:00:00:999"), row(u"2999-01-01 00:00:00:999"),
                                 row(u"2998-01-01 00:00:00:000"), row(u"2998-01-01 00:00:00:000")}));
    QStringList times;
    const auto added = database.QueryLogPage({}, 300, 10);
    for (const LOG_INFO& stored : *added)
        times.append(stored.LogTime);
    QCOMPARE(times, QStringList({u"2998-01-01 00:00:00:000"_s, u"2998-01-01 00:00:00:001"_s,
                                 u"2999-01-01 00:00:00:999"_s, u"2999-01-01 00:00:01:000"_s}));
}

void OperationLogTest::textsAsTheyAre()
{
    const Home home;
    CDBConnection database;
    database.CreateLogTable();
    const QString source = u"O'Brien; DROP TABLE log_info; 京A12345 "_s;
    QVERIFY(database.InsertLog(
        {u"2014-03-07 10:00:00:000"_s, 1, 0, QString(40, u'密'), source + QString(2000, u'x'), source}));
    const LOG_INFO row = database.QueryLogPage({}, 0, 1)->front();
    QCOMPARE(row.UserName, QString(14, u'密')); // 29 bytes hold no half character
    QCOMPARE(row.MsgSrc.left(source.size()), source);
    QCOMPARE(row.MsgSrc.size(), 1023 - 1);
    QCOMPARE(row.MsgContent, source);

    // What is too long for the content stands in the source, whole.
    const QString reason = u"the disk\nis full: "_s + QString(60, u'密');
    {
        OperationLog log;
        log.AddOperationLog(LogType::Operation, u"京A12345"_s, reason);
    }
    const LOG_INFO longer = database.QueryLogPage({}, 1, 1)->front();
    QCOMPARE(longer.MsgSrc, u"京A12345: "_s + QString(reason).replace(u'\n', u' '));
    QVERIFY(longer.MsgContent.startsWith(u"the disk is full: 密"_s));
}

void OperationLogTest::outlastsAFullDisk()
{
    const Home home;
    const auto count = [] { return CDBConnection().QueryLogCount({}).value_or(0); };
    {
        OperationLog log;
        log.AddOperationLog(LogType::Operation, u"a"_s, u"before"_s);
        QTRY_COMPARE(count(), 1);

        static std::atomic<bool> isRefused;
        const auto handler = qInstallMessageHandler(
            [](QtMsgType, const QMessageLogContext&, const QString&) { isRefused = true; });
        {
            const FullDisk full;
            for (int i = 0; i < 20'000; ++i)
                log.AddOperationLog(LogType::Operation, u"a"_s, QString::number(i));
            QTRY_VERIFY(isRefused);
        }
        qInstallMessageHandler(handler);
    } // the end tries once more
    const int kept = count();
    QVERIFY(kept > 10'000); // the one before, too; more when there was room again while some were written
    const auto last = CDBConnection().QueryLogPage({}, kept - 1, 1);
    QCOMPARE(last->at(0).MsgContent, u"19999"_s);
    QVERIFY(!QFile::exists(Folders::settings() + "/logDB.db.damaged"_L1));
}

void OperationLogTest::losesNothingThatItRefused()
{
    const Home home;
    const std::vector<LOG_INFO> rows(2, {u"2014-03-07 10:00:00:000"_s, 1, 0, {}, {}, {}});
    const auto times = [] {
        QStringList times;
        for (const LOG_INFO& row : CDBConnection().QueryLogPage({}, 0, 10).value_or(std::vector<LOG_INFO>()))
            times.append(row.LogTime);
        return times;
    };
    const QStringList wanted{u"2014-03-07 10:00:00:000"_s, u"2014-03-07 10:00:00:001"_s};
    CDBConnection database;
    {
        const FullDisk full; // there isn't even room for a table
        QVERIFY(!database.AppendLogs(rows));
    }
    QVERIFY(database.AppendLogs(rows));
    QCOMPARE(times(), wanted);

    // Somebody takes the file away while the program runs.
    const QString path = Folders::settings() + "/logDB.db"_L1;
    QVERIFY(QFile::rename(path, path + ".old"_L1));
    QVERIFY(!database.AppendLogs(rows));
    QVERIFY(database.AppendLogs(rows));
    QCOMPARE(times().size(), 2);
}

void OperationLogTest::beginsAnewAfterDamage()
{
    const Home home;
    const QString path = Folders::settings() + "/logDB.db"_L1;
    const QByteArray damaged(5000, 'x');
    QVERIFY(writeFile(path, damaged));
    {
        OperationLog log;
        log.AddOperationLog(LogType::Operation, u"a"_s, u"b"_s);
    }
    QCOMPARE(CDBConnection().QueryLogCount({}), 1);
    QCOMPARE(readFile(path + ".damaged"_L1), damaged);
}

QTEST_GUILESS_MAIN(OperationLogTest)
#include "tst_operation_log.moc"
