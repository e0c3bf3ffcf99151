// A day of 86,400 recorded positions, from the demo platform in a process of its own: when is it whole on the
// record page after the click, on map, curve and list (0.5 s)? Then the track is played at the highest speed
// while the map of 1920 x 1080 pixels is dragged, 60 steps a second: which pictures come more than a sixtieth
// of a second after their step (at most 1 in 100)?
//
//   bench_track [SECONDS]

#include <cstdio>
#include <thread>

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QTest>

#include "bench/program_run.h"
#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/playback/page_playback.h"
#include "program/shell/login_attempt.h"
#include "tests/testing/home.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using SteadyClock = std::chrono::steady_clock;

namespace {

constexpr int stepsPerSecond = 60;

/// Notes how long after its step each picture of a drag is there.
class Application : public QApplication
{
public:
    using QApplication::QApplication;

    std::vector<double> delays; ///< milliseconds

    bool notify(QObject* receiver, QEvent* event) override
    {
        const bool moved = event->type() == QEvent::MouseMove && receiver->isWidgetType();
        const auto sent = moved ? static_cast<QMouseEvent*>(event)->timestamp() : 0;
        const bool done = QApplication::notify(receiver, event);
        if (moved)
            steps.push_back(SteadyClock::time_point(std::chrono::microseconds(sent)));
        else if (event->type() == QEvent::UpdateRequest)
            for (const auto& time : std::exchange(steps, {}))
                delays.push_back(
                    std::chrono::duration<double, std::milli>(SteadyClock::now() - time).count());
        return done;
    }

private:
    std::vector<SteadyClock::time_point> steps;
};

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
        next += std::chrono::microseconds(1s) / stepsPerSecond;
        std::this_thread::sleep_until(next);
    }
    send(QEvent::MouseButtonRelease, placeAt(number));
}

int measure(Application& application, CDunmarrowApp& app, std::chrono::seconds length)
{
    CPagePlayback page(app);
    page.resize(1920 + 218, 1080 + 260);
    page.show();
    page.left().calendar().SetSelectedDate(PlatformDay::today().addDays(-1));
    const std::vector<VideoRequest> devices = app.devices.GetVideoRequests();
    const auto vehicle = std::ranges::find_if(devices, &VideoRequest::isVehicle);
    if (vehicle == devices.end())
        return 1;
    page.left().tree().select(vehicle->PUID.channel(DeviceId::Node));
    if (!QTest::qWaitFor([&page] { return page.left().place().has_value(); }, 10'000))
        return 1;
    run(2s); // tiles

    constexpr int positions = 86'399; // until 23:59:59
    for (int i = 0; i < 3; ++i) {
        QElapsedTimer timer;
        timer.start();
        page.left().OpenSelected();
        while (page.bottom().positions().rowCount() < positions && timer.elapsed() < 60'000)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        const qint64 arrived = timer.elapsed();
        page.grab(); // map, curve and list as they are now
        std::printf("%d positions on the page after %lld ms, painted after %lld ms\n",
                    page.bottom().positions().rowCount(), arrived, timer.elapsed());
        run(1s);
    }

    page.bar().button(CToolbarPlayBack::Play)->click();
    page.track().SetPlayMode(VxPlayMode::EightTimes);
    run(1s);
    application.delays.clear();
    {
        const std::jthread hand(dragMap, page.track().childAt(960, 540));
        run(length);
    }
    run(100ms);
    std::vector<double>& delays = application.delays;
    if (delays.empty())
        return 1;
    std::ranges::sort(delays);
    constexpr double picture = 1000.0 / stepsPerSecond;
    const auto late = delays.end() - std::ranges::upper_bound(delays, picture);
    std::printf("a step is seen: half within %.1f ms, 99 of 100 within %.1f ms, %.1f %% over %.1f ms\n",
                delays[delays.size() / 2], delays[delays.size() * 99 / 100],
                100.0 * double(late) / double(delays.size()), picture);
    page.grab().save(u"track.png"_s);
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const Home home;
    Application application(argc, argv);
    const PlatformProcess platform({u"--vehicles"_s, u"12"_s});
    GisInitLib();
    int result = 1;
    {
        CDunmarrowApp app;
        LoginAttempt login(app);
        QObject::connect(&login, &LoginAttempt::finished, [&] { app.initialQuery.start(); });
        login.start(u"127.0.0.1"_s, platform.port, u"operator"_s, u"demo"_s);
        if (QTest::qWaitFor([&app] { return !app.deviceTree.nodes().empty(); }, 30'000))
            result = measure(application, app, std::chrono::seconds(argc > 1 ? std::atoi(argv[1]) : 20));
    }
    GisReleaseLib();
    return result;
}
