// A day of a vehicle's positions in the rows and litres of the page for fuel
// consumption, then a day of every vehicle in the analysis of recordings. The
// platform runs in a process of its own:
//
//   QT_QPA_PLATFORM=offscreen build/release/bin/bench_analyses [VEHICLES]

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QTest>

#include "bench/program_run.h"
#include "program/fleet/fuel_samples.h"
#include "program/fleet/record_analysis.h"
#include "program/state/dunmarrow_app.h"
#include "support/records/track_frame.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

namespace {
QDateTime yesterday(QTime time)
{
    // The day is taken in the platform's time and parsed as such, so the computer's own time zone
    // does not shift it. The blank at the end of the format parts the date from the time of day.
    const QString day = PlatformTime::fromUtc(Clock::now().addDays(-1)).toString(u"yyyy-MM-dd "_s);
    return PlatformTime::parse(day + time.toString(u"HH:mm:ss"_s));
}

void listDay(CDunmarrowApp& app, const VideoRequest& vehicle)
{
    const auto servers = VodServerQuery(app.library, vehicle);
    // A failed query and an empty answer end alike; front() below needs at least one server.
    if (!servers || servers->empty())
        return void(std::puts("no storage server"));
    FuelSamples samples(app.addressLookup());
    TrackReader reader(app.library);
    bool isOver = false;
    // Records come in batches while the wait below runs the event loop. Each batch goes into the
    // samples as a whole, without the records that hold no position.
    QObject::connect(&reader, &TrackReader::arrived, [&](const std::vector<QByteArray>& records) {
        std::vector<PuGpsInfo_t> positions;
        for (const QByteArray& record : records) {
            if (const auto position = ReadTrackPosition(record))
                positions.push_back(*position);
        }
        samples.add(positions);
    });
    // Connected before the start, so an early end is not missed.
    QObject::connect(&reader, &TrackReader::ended, [&isOver] { isOver = true; });
    QElapsedTimer time;
    time.start();
    reader.start(vehicle, servers->front(), yesterday({0, 0}), yesterday({23, 59, 59}));
    // After a minute without an end nothing is printed of the rows, as they would be only part of
    // a day.
    if (!QTest::qWaitFor([&isOver] { return isOver; }, 60'000))
        return void(std::puts("a day without an end"));
    std::printf("%d rows, %.1f km: whole after %lld ms\n", samples.rowCount(), samples.km(), time.elapsed());
}

void analyseAll(CDunmarrowApp& app)
{
    RecordAnalysis analysis(app.library, app.devices);
    bool isOver = false;
    int withData = 0;
    QObject::connect(&analysis, &RecordAnalysis::analysed,
                     [&withData](const DeviceId&, CGpsInfoTimeCtrl::State state) {
                         // A true comparison adds 1, so vehicles whose day ends in another state
                         // are left out of the count.
                         withData += state == CGpsInfoTimeCtrl::State::HasPositions;
                     });
    QObject::connect(&analysis, &RecordAnalysis::ended, [&isOver] { isOver = true; });
    // Taken when the analysis exists but has not started, so the difference is what the run itself
    // adds.
    const double before = memory();
    QElapsedTimer time;
    time.start();
    // Takes every device that the program lists, each with the same day from its first to its last
    // second.
    analysis.start(app.devices.GetVideoRequests(), {.isStorage = true}, yesterday({0, 0}),
                   yesterday({23, 59, 59}));
    if (!QTest::qWaitFor([&isOver] { return isOver; }, 600'000))
        return void(std::puts("an analysis without an end"));
    std::printf("%d days with positions analysed in %.1f s, with %.0f MB more\n", withData,
                double(time.elapsed()) / 1000, memory() - before);
}
} // namespace

int main(int argc, char** argv)
{
    const Home home;
    QApplication application(argc, argv);
    // The number of vehicles is handed on as text and is not checked here; without an argument it
    // is 100.
    const PlatformProcess platform({u"--vehicles"_s, argc > 1 ? QString::fromLatin1(argv[1]) : u"100"_s});
    {
        // The program goes before the platform's process, which lives until main ends.
        CDunmarrowApp app;
        RequestLogin(app.library, u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s);
        app.deviceTree.load();
        // front() needs a filled device list, so nothing is measured until the tree has nodes.
        if (QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 30'000)) {
            listDay(app, app.devices.GetVideoRequests().front());
            analyseAll(app);
        }
    }
    // No limit is checked here: the printed figures are the result.
    return 0;
}
