#pragma once

#include <functional>
#include <stdexcept>

#include "demo/demo_platform.h"
#include "program/shell/window_sequence.h"
#include "tests/testing/visible.h"

/// Drives the program as an operator would, with clicks and keys, and takes pictures on the way.
class Tour
{
public:
    Tour(CDunmarrowApp& app, QString folder) : app(app), folder(std::move(folder)) {}

    CDunmarrowApp& app;
    /// Where the program is signed in, to be told what happens there. Null when it runs elsewhere.
    DemoPlatform* platform = nullptr;

    /// Something did not happen.
    struct Failure : std::runtime_error
    {
        using runtime_error::runtime_error;
    };
    /// Waits until something has happened; a Failure when it doesn't within ten minutes, the time that other
    /// tests have.
    static void waitFor(const char* what, const std::function<bool()>& happened);
    /// Waits until a widget, such as a map, shows the same for a moment.
    static void waitUntilStill(const char* what, QWidget& widget);

    /// The visible window, page or control of a class. Waits for it.
    template <typename Widget>
    Widget* find() const
    {
        waitFor(Widget::staticMetaObject.className(), [] { return visible<Widget>() != nullptr; });
        return visible<Widget>();
    }

    /// Clicks Login, and waits for the main window.
    CMainFrame* signIn() const;

    /// Saves a picture of a widget as NAME.LANGUAGE.png, and returns its path.
    QString picture(const QString& name, QWidget* widget) const;
    /// Opens a menu or a dialog that waits for its answer, takes its picture and closes it.
    void pictureOfPopup(const QString& name, const std::function<void()>& open) const;

private:
    const QString folder;
};

class CMngPreview;
/// Fills a page of live windows and waits until all of them move.
CMngPreview* openWindows(const Tour& tour, int count);

/// A page, window, dialog or menu of the program.
struct Stop
{
    const char* name;          ///< "./tour DIR NAME" visits this one alone
    void (*visit)(Tour& tour); ///< leaves everything as it was
};
/// What there is to see at the login window.
extern const std::vector<Stop> loginStops;
/// What there is to see once the operator is signed in. Each begins at the main window.
extern const std::vector<Stop> stops;
extern const std::vector<Stop> livePageStops;
extern const std::vector<Stop> fleetStops;
extern const std::vector<Stop> vehicleStops;
extern const std::vector<Stop> mapToolStops;
extern const std::vector<Stop> settingsStops;
extern const std::vector<Stop> deviceStops;
extern const std::vector<Stop> steeringStops;
extern const std::vector<Stop> playbackStops;
extern const std::vector<Stop> mapStoreStops;
extern const std::vector<Stop> mapEditStops;
extern const std::vector<Stop> mapLayerStops;
extern const std::vector<Stop> mapStyleStops;
extern const std::vector<Stop> mapWindowStops;
extern const std::vector<Stop> libraryStops;
