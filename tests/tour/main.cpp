// Opens the real program and uses it as an operator would.
//
//   tour --remember PORT [locks] tells the program of a demo platform, so that one click signs in; as the
//   edition
//                                for vehicles with electronic locks
//   tour --sign-in PICTURE       does that click, waits for the fleet and takes a picture of the main window
//   tour FOLDER [NAME...]        takes pictures of everything, or of the stops named
//
// It ends with 1 when a window did not open or the program logged a warning.

#include <QDir>
#include <QLocale>

#include "program/controls/desktop.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/xml.h"
#include "tests/testing/home.h"
#include "tests/tour/tour.h"

using namespace Qt::StringLiterals;

namespace {
int failures = 0;

void watchLog(QtMsgType type, const QMessageLogContext&, const QString& text)
{
    std::fprintf(stderr, "%s\n", qPrintable(text));
    // A machine without a desktop says what it lacks.
    if (type != QtDebugMsg && type != QtInfoMsg && !text.startsWith("This plugin does not support"_L1) &&
        !text.startsWith("QStandardPaths: "_L1))
        ++failures;
}

/// Written by hand, never by the program: the edition, and the password of the firmware server.
bool fillSettings(int clientMode)
{
    const QString path = Folders::settings() + "/SysConfig.xml"_L1;
    QFile file(path);
    std::optional<XmlElement> document =
        file.open(QIODevice::ReadOnly) ? parseXml(file.readAll()) : std::nullopt;
    XmlElement* company = document ? document->find(u"Company") : nullptr;
    XmlElement* password = document ? document->find(u"FirmwarePassword") : nullptr;
    if (!company || !password)
        return false;
    company->setAttribute(u"type"_s, QString::number(clientMode));
    password->text = QLatin1String(DemoPlatform::Password);
    return writeFile(path, writeXml(*document));
}

/// The layers that the company gives its operators.
bool bringMaps()
{
    const QDir maps(QCoreApplication::applicationDirPath() + "/../demo/maps"_L1);
    const QDir own(Folders::settings() + "/maps"_L1);
    return own.mkpath(u"."_s) && std::ranges::all_of(maps.entryList(QDir::Files), [&](const QString& name) {
               const auto content = readFile(maps.filePath(name));
               return content && writeFile(own.filePath(name), *content);
           });
}

/// What the operator would have chosen and typed the last time.
bool remember(quint16 port, bool withLocks = false)
{
    SysConfig settings = ReadSysConfig();
    settings.languageIndex = QLocale::system().language() == QLocale::Chinese ? 0 : 1;
    RememberedUsers users;
    users.ReadUserFile();
    // The platform's map server knows places by their names too.
    constexpr int mapServer = 5; // ports after that of the session
    const QString places =
        u"<WebServices><Service name='PlaceSearch' servers='http://127.0.0.1:%1'/></WebServices>"_s.arg(
            port + mapServer);
    return bringMaps() && WriteSysConfig(settings) &&
           fillSettings(withLocks ? ClientMode::Locks : ClientMode::Ordinary) &&
           writeFile(Folders::settings() + "/WebServices.xml"_L1, places.toUtf8()) &&
           users.remember(u"127.0.0.1"_s, port, u"admin"_s, QLatin1String(DemoPlatform::Password));
}

void takePictureOfFleet(const Tour& tour)
{
    int positions = 0, events = 0;
    QObject::connect(&tour.app.fleet, &FleetState::positionShown, [&positions] { ++positions; });
    QObject::connect(&tour.app.events, &EventDispatcher::vehicleEvent, [&events] { ++events; });
    CMainFrame* frame = tour.signIn();
    tour.waitFor("positions and events of the fleet", [&] { return positions >= 10 && events > 0; });
    std::printf("%s\n", qPrintable(tour.picture(u"main-window"_s, frame)));
}

void visitEverything(Tour& tour, const QStringList& names)
{
    const auto visit = [&](const std::vector<Stop>& list) {
        for (const Stop& stop : list) {
            if (names.isEmpty() || names.contains(QLatin1String(stop.name)))
                stop.visit(tour);
        }
    };
    for (const EditionLanguageEntry& language : tour.app.languages()) {
        tour.find<CLoginDlg>();
        tour.app.LoadLanguage(language.sequence - 1);
        visit(loginStops);
        tour.signIn();
        visit(stops);
        visit(livePageStops);
        visit(fleetStops);
        visit(vehicleStops);
        visit(mapToolStops);
        visit(settingsStops);
        visit(deviceStops);
        visit(steeringStops);
        visit(playbackStops);
        visit(mapStoreStops);
        if (QGuiApplication::platformName() != "offscreen"_L1) // that has no mouse to move
            visit(mapEditStops);
        visit(mapLayerStops);
        visit(mapStyleStops);
        visit(mapWindowStops);
        visit(libraryStops);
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
    if (argc < 2)
        return 2;
    if (QByteArray(argv[1]) == "--remember") {
        const QCoreApplication application(argc, argv);
        return remember(QByteArray(argv[2]).toUShort(), argc > 3 && QByteArray(argv[3]) == "locks") ? 0 : 1;
    }

    qInstallMessageHandler(watchLog);
    QApplication application(argc, argv);
    const QStringList arguments = QApplication::arguments();
    const bool signsInOnly = arguments[1] == "--sign-in"_L1;
    std::optional<Home> home;
    std::optional<DemoPlatform> platform;
    if (!signsInOnly) {
        home.emplace();
        platform.emplace(DemoOptions{.vehicles = 60, .lively = true, .firmwareServer = true});
        remember(platform->port());
    }

    Theme::apply();
    provideDesktop();
    playSound.provide({}); // a machine without sound would say so in the log
    CDunmarrowApp app;
    WindowSequence windows(app);
    app.settings.AutoCloseTime = 10; // minutes: a busy machine takes a while to open 25 windows
    Tour tour(app, arguments[signsInOnly ? 2 : 1]);
    tour.platform = platform ? &*platform : nullptr;
    QTimer::singleShot(0, &app, [&] {
        guarded([&] { signsInOnly ? takePictureOfFleet(tour) : visitEverything(tour, arguments.sliced(2)); });
        QApplication::exit();
    });
    QApplication::exec();
    return failures ? 1 : 0;
}
