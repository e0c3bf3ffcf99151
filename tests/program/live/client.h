#pragma once

#include <QSignalSpy>

#include "demo/demo_platform.h"
#include "netclient/session/session.h"
#include "tests/program/live/cameras.h"
#include "tests/testing/home.h"
#include "tests/testing/test.h"

/// On a busy machine the platform takes a while to film a scene for the first time.
inline constexpr int firstPicture = 60'000;

/// The program without its main window, signed in to a platform of its own, with the device list loaded.
struct Client
{
    explicit Client(const DemoOptions& options = {.vehicles = 8},
                    const QString& user = QStringLiteral("operator"))
        : platform(options)
    {
        app.settings.AutoCloseTime = 0;
        if (!RequestLogin(app.library, QStringLiteral("127.0.0.1"), platform.port(), user,
                          QLatin1String(DemoPlatform::Password))
                 .signedIn)
            qWarning("not signed in");
        app.deviceTree.load();
        if (!QTest::qWaitFor([this] { return !app.deviceTree.nodes().empty(); }, 20'000))
            qWarning("no devices");
        cameras = camerasOnLine(app);
        std::erase_if(cameras, [](const VideoRequest& camera) { return camera.PuCategory != 1; });
    }

    /// The platform tells what happens, from now on.
    void subscribe()
    {
        QSignalSpy subscribed(&app.intake, &NotificationIntake::subscribed);
        app.intake.subscribe();
        app.intake.setReady(true);
        if (!subscribed.wait(60'000))
            qWarning("nothing is pushed");
    }

    /// By its place in the platform's list, on line or not.
    VideoRequest vehicle(int number) const
    {
        return app.devices.GetDeviceNode(DeviceId(platform.devices()[size_t(number)].PUID))->device;
    }

    Home home;
    DemoPlatform platform;
    CDunmarrowApp app;
    std::vector<VideoRequest> cameras; ///< of the vehicles on line
};
