// What an operator does to many vehicles at once, with the demo platform in a process of its own: a message
// to 1,000 of them, 20 of which don't answer, is to be done in 25 s; after a rectangle was drawn around
// 5,000, list and recipients are to stand in 0.3 s.

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTest>

#include "program/live/page_preview.h"
#include "program/state/vehicle_message.h"
#include "tests/testing/home.h"
#include "tests/testing/visible.h"

using namespace Qt::StringLiterals;

namespace {
bool sendMessages(CDunmarrowApp& app)
{
    constexpr size_t all = 1000, silent = 20;
    std::vector<VideoRequest> vehicles = app.devices.GetVideoRequests(true);
    // The platform waits for them as it does for a device that fell silent.
    const std::vector<VideoRequest> offLine = app.devices.GetVideoRequests(false);
    if (vehicles.size() < all || offLine.size() < silent)
        return false;
    vehicles.resize(all);
    for (size_t i = 0; i < silent; ++i)
        vehicles[i * all / silent] = offLine[i];

    VehicleMessage message(app.library, app.deliveries);
    std::optional<size_t> failed;
    QObject::connect(&message, &VehicleMessage::finished,
                     [&failed](const std::vector<VideoRequest>& vehicles) { failed = vehicles.size(); });
    QElapsedTimer time;
    time.start();
    message.send(vehicles, u"请回场"_s, VehicleMessage::Display);
    if (!QTest::qWaitFor([&failed] { return failed.has_value(); }, 60'000))
        return false;
    std::printf("a message to %zu vehicles: %.1f s, %zu without an answer\n", vehicles.size(),
                double(time.elapsed()) / 1000, *failed);
    return time.elapsed() < 25'000 && *failed == silent;
}

bool searchArea(CDunmarrowApp& app, CPagePreview& page)
{
    if (!QTest::qWaitFor([&app] { return app.fleet.waiting() > 0; }, 30'000))
        return false;
    while (app.fleet.showNext()) {
    }
    bool isFast = true;
    for (const char* which : {"first", "second"}) {
        QElapsedTimer time;
        time.start();
        emit page.middle().map().areaSearched(RectB(-180, -90, 180, 90));
        auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
        window->repaint();
        std::printf("%s rectangle around %d vehicles, %zu recipients: %lld ms\n", which,
                    window->findChild<CDlgRegionalSearchVehicles*>()->GetRowCount(),
                    window->findChild<CDlgSMS*>()->targets().size(), static_cast<long long>(time.elapsed()));
        isFast = isFast && time.elapsed() < 300;
    }
    return isFast;
}
} // namespace

int main(int argc, char* argv[])
{
    const Home home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    Theme::apply();

    QProcess platform;
    platform.start(QCoreApplication::applicationDirPath() + "/demo-platform"_L1,
                   {u"--port"_s, u"0"_s, u"--vehicles"_s, u"5000"_s, u"--alarms"_s, u"0"_s});
    if (!platform.waitForReadyRead(30'000))
        return 1;
    const quint16 port = quint16(platform.readLine().split(' ').value(1).chopped(1).toUInt());
    bool isFast = false;
    {
        CDunmarrowApp app;
        CPagePreview page(app);
        page.show();
        if (RequestLogin(app.library, u"127.0.0.1"_s, port, u"operator"_s, u"demo"_s).signedIn) {
            app.deviceTree.load();
            isFast = searchArea(app, page);
            isFast = sendMessages(app) && isFast;
        }
    }
    platform.kill();
    platform.waitForFinished();
    return isFast ? 0 : 1;
}
