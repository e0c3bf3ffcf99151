// Opens the real program and uses it as an operator would.
//
//   tour --remember PORT         tells the program of a demo platform, so that one click signs in
//   tour --sign-in PICTURE       does that click, waits for the fleet and takes a picture of the main window
//   tour FOLDER [NAME...]        takes pictures of everything, or of the stops named
//
// It ends with 1 when a window did not open or the program logged a warning.

#include <QLocale>
#include <QPushButton>

#include "program/controls/desktop.h"
#include "support/base/seam.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
int failures = 0;

void watchLog(QtMsgType type, const QMessageLogContext&, const QString& text)
{
    std::fprintf(stderr, "%s\n", qPrintable(text));
    // A virtual display says of each thing that it lacks.
    if (type != QtDebugMsg && type != QtInfoMsg && !text.startsWith("This plugin does not support"_L1))
        ++failures;
}

/// What the operator would have chosen and typed the last time.
bool remember(quint16 port)
{
    constexpr int platformMap = 7;
    SysConfig settings = ReadSysConfig();
    settings.SwitchMap = platformMap;
    settings.languageIndex = QLocale::system().language() == QLocale::Chinese ? 0 : 1;
    RememberedUsers users;
    users.ReadUserFile();
    return WriteSysConfig(settings) &&
           users.remember(u"127.0.0.1"_s, port, u"admin"_s, QLatin1String(DemoPlatform::Password));
}

CMainFrame* signIn(const Tour& tour)
{
    tour.find<CLoginDlg>()->findChild<QPushButton*>()->click();
    return tour.find<CMainFrame>();
}

void takePictureOfFleet(const Tour& tour)
{
    int positions = 0;
    QObject::connect(&tour.app.fleet, &FleetState::positionShown, [&positions] { ++positions; });
    CMainFrame* frame = signIn(tour);
    tour.waitFor("the fleet", [&] { return !tour.app.deviceTree.nodes().empty() && positions >= 10; });
    tour.picture(u"main-window"_s, frame);
}

void visitEverything(Tour& tour, const QStringList& names)
{
    for (const EditionLanguageEntry& language : tour.app.languages()) {
        const auto login = tour.find<CLoginDlg>();
        tour.app.LoadLanguage(language.sequence - 1);
        tour.picture(u"login"_s, login);
        signIn(tour);
        for (const Stop& stop : stops) {
            if (names.isEmpty() || names.contains(QLatin1String(stop.name)))
                stop.visit(tour);
        }
        tour.app.SwitchUser();
    }
}

void guarded(const std::function<void()>& tour)
{
    try {
        tour();
    } catch (const Tour::Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        ++failures;
    }
}
} // namespace

int main(int argc, char* argv[])
{
    qInstallMessageHandler(watchLog);
    QApplication application(argc, argv);
    const QStringList arguments = QApplication::arguments();
    if (arguments.size() < 2)
        return 2;
    if (arguments[1] == "--remember"_L1)
        return remember(arguments.value(2).toUShort()) ? 0 : 1;

    const bool signsInOnly = arguments[1] == "--sign-in"_L1;
    std::optional<DemoPlatform> platform;
    if (!signsInOnly) {
        platform.emplace(DemoOptions{.vehicles = 60, .lively = true});
        remember(platform->port());
    }

    Theme::apply();
    provideDesktop();
    CDunmarrowApp app;
    WindowSequence windows(app);
    QObject::connect(&windows, &WindowSequence::ended, &application, &QApplication::quit);
    Tour tour(app, arguments[signsInOnly ? 2 : 1]);
    tour.platform = platform ? &*platform : nullptr;
    QTimer::singleShot(0, &app, [&] {
        guarded([&] { signsInOnly ? takePictureOfFleet(tour) : visitEverything(tour, arguments.sliced(2)); });
        // The way out is an operator's too.
        showMessage.provide([](const QString&, const QString&, MessageKind) { return true; });
        for (QWidget* window : QApplication::topLevelWidgets())
            window->close();
    });
    QApplication::exec();
    return failures ? 1 : 0;
}
