// A week with 100,000 alarms, listed by the page of the centre's alarm log, and pages of a local log of a
// million rows. The platform runs in a process of its own. Says how long the operator waits and how long the
// window stands still:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/bench_logs

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QPushButton>
#include <QTest>

#include "bench/program_run.h"
#include "demo/demo_platform.h"
#include "program/alarmlog/center_alarm.h"
#include "program/controls/texts.h"
#include "program/state/dunmarrow_app.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int week = 7, alarms = 100'000, logRows = 1'000'000;

int runPlatform()
{
    // The division drops the remainder: 100,000 / 7 gives 14,285 a day, or 99,995 in the week.
    const DemoPlatform platform({.vehicles = 1, .alarmsADay = alarms / week});
    std::printf("%d\n", platform.port());
    // Standard output into a pipe is held back in a buffer. Without the flush the parent would
    // wait in vain for the port.
    std::fflush(stdout);
    return QApplication::exec();
}

void listAlarms(CDunmarrowApp& app)
{
    CDlgCenterAlarm page(app, CDlgCenterAlarm::Alarms::AllButLocks);
    page.resize(1100, 700);
    page.show();
    page.load();
    auto list = page.findChild<LogList*>();
    QPushButton* query = nullptr;
    // The button is known by its text alone. The end of the query is seen by the same text
    // standing there again.
    for (QPushButton* button : page.findChildren<QPushButton*>()) {
        if (button->text() == LoadText(417))
            query = button;
    }
    // Lets the work of showing and loading the page run out before the pauses and the clock begin.
    QTest::qWait(500);
    const Pauses pauses;
    QElapsedTimer time;
    time.start();
    query->click();
    const bool began = QTest::qWaitFor([list] { return list->count() > 0; }, 60'000);
    // The clock runs on after this, so both printed times count from the click.
    const qint64 first = time.elapsed();
    // The text is looked at only after the first row has come, so the button's state from before
    // the click cannot pass for the end of the query.
    if (!began || !QTest::qWaitFor([query] { return query->text() == LoadText(417); }, 300'000)) {
        std::puts("the alarms did not come");
        return;
    }
    std::printf("%d alarms: the first after %lld ms, all after %lld ms; the window stood still for %lld ms\n",
                list->count(), first, time.elapsed(), pauses.longest);
}

void pageLocalLog()
{
    CDBConnection database;
    database.CreateLogTable();
    // A million rows 300 ms apart span 300,000 s, about three and a half days. Beginning four days
    // back keeps the last row in the past.
    QDateTime time = QDateTime::currentDateTime().addDays(-4);
    std::vector<LOG_INFO> rows;
    for (int i = 0; i < logRows; ++i) {
        time = time.addMSecs(300);
        // The second field runs through 1, 2, 3, 4, so each of these values has a quarter of the
        // rows.
        rows.push_back({time.toString(u"yyyy-MM-dd hh:mm:ss:zzz"_s), 1 + i % 4, 0, u"operator"_s, u"source"_s,
                        u"what happened"_s});
    }
    database.AppendLogs(std::move(rows));

    LOG_FILTER filter;
    filter.begin = u"2000"_s;
    filter.end = u"3000"_s;
    for (const int type : {0, int(LogType::Alarm)}) {
        filter.LogType = type;
        QElapsedTimer elapsed;
        elapsed.start();
        const int count = database.QueryLogCount(filter).value_or(0);
        // restart() returns the time so far and begins anew, so the count and each page are timed
        // on their own.
        std::printf("%d local rows counted in %lld ms", count, elapsed.restart());
        // The first, a middle and the last page: with 1,000,000 rows they start at 0, 500,000 and
        // 999,900. This shows whether a page costs more the deeper it lies.
        for (const int start : {0, count / 2, count - 100}) {
            database.QueryLogPage(filter, start, 100);
            std::printf("; a page at %d in %lld ms", start, elapsed.restart());
        }
        std::printf("\n");
    }
}
} // namespace

int main(int argc, char* argv[])
{
    QApplication application(argc, argv);
    // Any argument turns the process into the platform; the parent starts its own program file
    // again with one.
    if (argc > 1)
        return runPlatform();

    const Home home;
    QProcess platform;
    platform.start(QApplication::applicationFilePath(), {u"platform"_s});
    platform.waitForReadyRead(30'000);
    // The child's first line is its port. If none comes in time, toUShort() gives 0.
    const quint16 port = platform.readLine().trimmed().toUShort();

    Theme::apply();
    CDunmarrowApp app;
    if (!RequestLogin(app.library, u"127.0.0.1"_s, port, u"admin"_s, QLatin1String(DemoPlatform::Password))
             .signedIn)
        return 1;
    app.deviceTree.load();
    // The wait keeps the event loop running, through which the device list comes in.
    if (!QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 30'000))
        return 1;
    listAlarms(app);
    pageLocalLog();
    // The child stays in its event loop until it is killed; waiting then lets it end before the
    // QProcess is destroyed.
    platform.kill();
    platform.waitForFinished();
    return 0;
}
