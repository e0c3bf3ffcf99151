// The device tree of a large fleet, from the filled device list to its picture: 20,000 devices with more than
// 100,000 channels. It is to open in under a second, to expand whole in 0.3 s, to be refreshed then in 0.6 s,
// and to show within 0.3 s that the platform is gone.

#include <cstdio>

#include <QApplication>
#include <QElapsedTimer>

#include "demo/demo_platform.h"
#include "program/controls/theme.h"
#include "program/live/device_tree_ctrl.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

int main(int argc, char* argv[])
{
    const Home home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    Theme::apply();

    DemoPlatform platform({.vehicles = 20'000});
    CDunmarrowApp app;
    if (!RequestLogin(app.library, u"127.0.0.1"_s, platform.port(), u"admin"_s,
                      QLatin1String(DemoPlatform::Password))
             .signedIn)
        return 1;
    QElapsedTimer time;
    QObject::connect(&app.deviceTree, &DeviceTree::loaded,
                     [&time] { time.start(); }); // before the view hears of it
    CDeviceTreeCtrl view(app);
    view.resize(210, 800);
    view.show();
    const auto load = [&] {
        time.invalidate();
        app.deviceTree.load();
        while (!time.isValid())
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        view.viewport()->repaint();
        return static_cast<long long>(time.elapsed());
    };
    const auto measure = [&](const char* what, const auto& action) {
        time.start();
        action();
        view.viewport()->repaint();
        std::printf("%-45s %5lld ms\n", what, static_cast<long long>(time.elapsed()));
    };

    const long long opened = load();
    std::printf("%zu nodes\n%-45s %5lld ms\n", app.deviceTree.nodes().size(), "device list to painted tree",
                opened);

    DeviceModel& model = view.devices();
    const QModelIndex top = model.index(0, 0);
    measure("check everything", [&] { model.setData(top, Qt::Checked, Qt::CheckStateRole); });
    measure("search", [&] { model.search(u"A·1234"_s, 200); });
    measure("expand everything", [&] { view.expandRecursively(top); });
    std::printf("%-45s %5lld ms\n", "refresh", load());
    const std::vector<VideoRequest> devices = app.devices.GetVideoRequests(true);
    measure("1,000 devices go off line, all in view", [&] {
        for (size_t i = 0; i < 1000; ++i) {
            app.devices.SetDeviceState(devices[i].PUID, false);
            emit app.events.deviceStateChanged(app.devices.GetDeviceNodes(devices[i].PUID), false);
        }
    });
    measure("the platform is gone", [&] { emit app.events.connectionLost(app.devices.TakeOnlineNodes()); });
    return opened < 1000 ? 0 : 1;
}
