// 5,000 vehicles with their plates on a map page of 1920 x 1080 pixels. The platform pushes 5,000 positions a
// second while the map is dragged, 60 steps a second. Told are the pictures that came more than a sixtieth of
// a second after their step (at most 1 in 100 should), the processor time of the window for each, and when
// the last position of every vehicle was on the map after the drag (2 seconds).
//
//   bench_fleet_on_map [SECONDS [company]]   with the layers of a company under them

#include <cstdio>
#include <ctime>
#include <thread>

#include <QApplication>
#include <QMouseEvent>
#include <QTest>
#include <QTimer>

#include "demo/demo_platform.h"
#include "mappage/tamsel.h"
#include "program/shell/login_attempt.h"
#include "support/base/files.h"
#include "tests/testing/home.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using SteadyClock = std::chrono::steady_clock;

namespace {

constexpr int vehicles = 5000, positionsPerSecond = 5000, stepsPerSecond = 60;
constexpr auto step = std::chrono::microseconds(1s) / stepsPerSecond;
const PointD town(113.25, 25.35);
constexpr double spacing = 0.0017; ///< degrees between vehicles, so that they fill the window

double threadTime()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void report(const char* what, std::vector<double> times)
{
    constexpr double picture = 1000.0 / stepsPerSecond;
    std::ranges::sort(times);
    const auto over = times.end() - std::ranges::upper_bound(times, picture);
    std::printf("%s: half within %.1f ms, 99 of 100 within %.1f ms, %.1f %% over %.1f ms\n", what,
                times[times.size() / 2], times[times.size() * 99 / 100],
                100.0 * double(over) / double(times.size()), picture);
}

/// Notes when the steps of the drag are seen.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    std::vector<double> delays; ///< milliseconds from each step until it was seen
    std::vector<double>
        work; ///< milliseconds of processor time between two pictures, all that the window does

    void restart()
    {
        delays.clear();
        work.clear();
        lastWork = threadTime();
    }

    bool notify(QObject* receiver, QEvent* event) override
    {
        const bool moved = event->type() == QEvent::MouseMove && receiver->isWidgetType();
        const auto sent = moved ? static_cast<QMouseEvent*>(event)->timestamp() : 0;
        const bool done = QApplication::notify(receiver, event);
        if (moved) {
            steps.push_back(SteadyClock::time_point(std::chrono::microseconds(sent)));
        } else if (event->type() == QEvent::UpdateRequest && !steps.empty()) {
            const double now = threadTime();
            work.push_back(1000 * (now - std::exchange(lastWork, now)));
            for (const auto& time : std::exchange(steps, {}))
                delays.push_back(
                    std::chrono::duration<double, std::milli>(SteadyClock::now() - time).count());
        }
        return done;
    }

private:
    std::vector<SteadyClock::time_point> steps;
    double lastWork = threadTime();
};

/// Lets the vehicles drive, each ten metres every second, all over the picture. In each round they have
/// another speed, by which its positions are known.
void drive(std::stop_token stop, DemoPlatform& platform, int& rounds)
{
    auto next = SteadyClock::now();
    for (int number = 0; !stop.stop_requested() || number % vehicles; ++number) {
        const int vehicle = number % vehicles;
        rounds = number / vehicles + 1;
        const double column = vehicle % 100, row = vehicle / 100;
        platform.moveVehicle(vehicle, town.x + (column - 50) * spacing + rounds * 1e-4,
                             town.y + (row - 25) * spacing, rounds, 90);
        next += std::chrono::microseconds(1s) / positionsPerSecond;
        std::this_thread::sleep_until(next);
    }
}

void dragMap(std::stop_token stop, QWidget* map)
{
    auto next = SteadyClock::now();
    const auto send = [&](QEvent::Type type, const QPointF& place) {
        const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        auto event = new QMouseEvent(type, place, place, button, buttons, Qt::NoModifier);
        event->setTimestamp(quint64(
            std::chrono::duration_cast<std::chrono::microseconds>(SteadyClock::now().time_since_epoch())
                .count()));
        QCoreApplication::postEvent(map, event);
    };
    const auto placeAt = [](int number) {
        const double angle = number / 40.0;
        return QPointF(960 + 300 * std::cos(angle), 540 + 200 * std::sin(angle));
    };
    int number = 0;
    send(QEvent::MouseButtonPress, placeAt(number));
    for (; !stop.stop_requested(); ++number) {
        send(QEvent::MouseMove, placeAt(number));
        next += step;
        std::this_thread::sleep_until(next);
    }
    send(QEvent::MouseButtonRelease, placeAt(number));
}

} // namespace

int main(int argc, char* argv[])
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const Home home;
    Application application(argc, argv);
    const std::chrono::seconds length(argc > 1 ? std::atoi(argv[1]) : 20);

    if (argc > 2 && !QFile::link(QCoreApplication::applicationDirPath() + "/../demo/maps"_L1,
                                 Folders::settings() + "/maps"_L1))
        return 1;

    DemoPlatform platform({.vehicles = vehicles});
    GisInitLib();
    GisSetMapLibOpction(
        {.mapType = 7, .serverUrl = u"http://127.0.0.1:%1/Hallowel.exe"_s.arg(platform.mapPort())});
    QWidget window;
    window.resize(1920, 1080);
    CGisMapPage* page = GisCreateSorvan(&window);
    window.show();
    GisSetMapScreenCenterAndLevel(page, town, 15);

    CDunmarrowApp app;
    std::unordered_map<DeviceId, PuGpsInfo_t> shown;
    QObject::connect(&app.fleet, &FleetState::positionShown, [&](const GIS_CAR_PIN& vehicle) {
        GisAddCarMapPin(page, vehicle, true, true);
        if (shown.insert_or_assign(vehicle.gps.PUID.device(), vehicle.gps).second)
            GisSetCarVisible(page, vehicle.gps.PUID, true);
    });
    LoginAttempt login(app);
    QObject::connect(&login, &LoginAttempt::finished, [&] { app.initialQuery.start(); });
    login.start(u"127.0.0.1"_s, platform.port(), u"operator"_s, QLatin1StringView(DemoPlatform::Password));
    int rounds = 0;
    std::jthread fleet(drive, std::ref(platform), std::ref(rounds));
    if (!QTest::qWaitFor([&] { return shown.size() == vehicles; }, 60'000)) {
        std::printf("only %zu vehicles came\n", shown.size());
        return 1;
    }
    QTest::qWait(3000); // tiles and layers

    application.restart();
    {
        const std::jthread hand(dragMap, window.childAt(960, 540));
        QEventLoop loop; // QTest::qWait would sleep between events
        QTimer::singleShot(length, &loop, &QEventLoop::quit);
        loop.exec();
    }
    fleet.request_stop();
    fleet.join();
    const auto end = SteadyClock::now();
    const auto allNewest = [&] {
        return std::ranges::all_of(shown,
                                   [&](const auto& entry) { return qRound(entry.second.speed) == rounds; });
    };
    const bool complete = QTest::qWaitFor(allNewest, 10'000);
    const double delay = std::chrono::duration<double>(SteadyClock::now() - end).count();
    report("from a step until it is seen", application.delays);
    report("processor time of the window for a picture", application.work);
    std::printf(complete ? "every newest position on the map after %.1f s\n"
                         : "positions are missing after %.1f s\n",
                delay);
    window.grab().save(u"fleet_on_map.png"_s);
    GisReleaseLib();
}
