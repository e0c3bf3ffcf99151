#pragma once

#include <QObject>

#include "program/state/speciality.h"
#include "support/base/background.h"

class CDunmarrowApp;

/// What the program asks of the platform after each login, one thing after the other, before it shows the
/// main window. After a regained connection it begins anew, or loads only the device tree when it was done.
class InitialQuery : public QObject
{
    Q_OBJECT

public:
    explicit InitialQuery(CDunmarrowApp& app);

    void start();
    /// Ends also what start() asked the platform to push.
    void stop();

signals:
    /// The server lists are in; devices and map data come next.
    void serversKnown();
    void finished();

private:
    void askForMapServers();
    void onDevicesLoaded();

    CDunmarrowApp& app;
    enum class Phase
    {
        NotStarted,
        Asking,
        Finished ///< the main window is shown
    } phase = Phase::NotStarted;
    BackgroundRequest servers;
    BackgroundRequest mapServers;
    BackgroundRequest specialities;
};
